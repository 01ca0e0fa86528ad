/** A list of any length that draws only the rows near its view, reveals one of them, and is walked by arrow keys. */
import {
  defaultRangeExtractor,
  type Range,
  useVirtualizer,
  type VirtualItem,
  type Virtualizer,
} from '@tanstack/react-virtual'
import {
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { flushSync } from 'react-dom'
import { Button } from '../../controls/button'
import { type RowElements, rowElements } from './row-elements'

const SIDEBAR_OVERSCAN = 10
const NO_LAYOUT_ROWS = 40
const LOAD_MORE_PAUSE_MS = 150
const UNKNOWN_ROW_HEIGHT = 40
const VIEW_BEFORE_LAYOUT = Object.freeze({ width: 248, height: 640 })

const ARROW_STEPS: Readonly<Record<string, number>> = Object.freeze({ ArrowDown: 1, ArrowUp: -1 })

type Keyed = { readonly key: string }

type SidebarVirtualListProps<Item> = {
  readonly items: readonly Item[]
  /** The element that scrolls; it is also the one that the list's place is measured from. */
  readonly scrollRef: RefObject<HTMLElement | null>
  readonly estimate: (item: Item) => number
  readonly focusable?: (item: Item) => boolean
  readonly renderItem: (item: Item) => ReactNode
  /** Each new key is brought into view once, as soon as an item has it. */
  readonly revealKey?: string
}

export function SidebarVirtualList<Item extends Keyed>(props: SidebarVirtualListProps<Item>) {
  const { items, scrollRef, estimate, focusable = () => true, renderItem, revealKey } = props
  const listRef = useRef<HTMLDivElement>(null)
  const listTop = useOffsetTop(listRef)
  // The row in use stays drawn however far it is scrolled away, or it would lose its focus, menu or drag.
  const [heldKey, setHeldKey] = useState<string>()
  const heldIndex = useIndexOf(items, heldKey)

  const virtualizer = useVirtualizer({
    count: items.length,
    getScrollElement: () => scrollRef.current,
    estimateSize: (index) => (items[index] === undefined ? UNKNOWN_ROW_HEIGHT : estimate(items[index])),
    // A new function here makes the library place every row anew.
    getItemKey: useCallback((index: number) => items[index]?.key ?? index, [items]),
    rangeExtractor: useCallback((range: Range) => rangeWith(range, heldIndex), [heldIndex]),
    // Drawing rows and laying them out then are two short tasks, not one long one.
    useFlushSync: false,
    measureElement: observedHeight,
    overscan: SIDEBAR_OVERSCAN,
    initialRect: VIEW_BEFORE_LAYOUT,
    scrollMargin: listTop,
    // The bars above the list stay in view, and must not cover the row that is scrolled to.
    scrollPaddingStart: listTop,
  })

  useReveal(revealKey, useIndexOf(items, revealKey), (index) => {
    const { range } = virtualizer
    const inView = range !== null && index >= range.startIndex && index <= range.endIndex
    if (!inView) virtualizer.scrollToIndex(index, { align: 'center' })
  })

  function onKeyDown(event: KeyboardEvent, from: number): void {
    const step = ARROW_STEPS[event.key]
    if (step === undefined || usesArrowKeys(event.target)) return
    const index = nextFocusable(items, from, step, focusable)
    if (index === undefined) return
    event.preventDefault()
    flushSync(() => setHeldKey(items[index]?.key))
    virtualizer.scrollToIndex(index, { align: 'auto' })
    listRef.current
      ?.querySelector<HTMLElement>(`[data-index="${index}"] :is(button, [tabindex])`)
      ?.focus({ preventScroll: true })
  }

  const placed = useRowsToDraw(virtualizer, heldIndex)
  const hasLayout = placed.length > 0
  const drawn = hasLayout ? placed : items.slice(0, NO_LAYOUT_ROWS).map((_, index) => ({ index, start: 0 }))
  const drawnKeys = drawn.flatMap(({ index }) => items[index]?.key ?? [])
  const elements = useRowElements(drawnKeys, virtualizer.isScrolling)

  // Each time, since an element may have been handed on to a row of another height.
  useLayoutEffect(() => {
    if (!hasLayout) return
    virtualizer.measureElement(null)
    for (const row of listRef.current?.children ?? []) virtualizer.measureElement(row)
  })

  return (
    <div
      ref={listRef}
      className="list"
      style={hasLayout ? { height: virtualizer.getTotalSize() } : undefined}
    >
      {drawn.map(({ index, start }) => {
        const item = items[index]
        if (item === undefined) return null
        return (
          <div
            key={elements.get(item.key)}
            role="none"
            className={hasLayout ? 'list__row' : undefined}
            style={hasLayout ? { top: start - listTop } : undefined}
            data-index={index}
            data-key={item.key}
            onFocus={() => setHeldKey(item.key)}
            onKeyDown={(event) => onKeyDown(event, index)}
          >
            {renderItem(item)}
          </div>
        )
      })}
    </div>
  )
}

type LoadMoreButtonProps = {
  readonly label: string
  readonly disabled: boolean
  readonly onVisible: () => void
}

/** The last row while there are more pages. It loads one by itself, once, unless it only flew by. */
export function LoadMoreButton({ label, disabled, onVisible }: LoadMoreButtonProps) {
  const load = useEffectEvent(onVisible)
  useEffect(() => {
    const timer = setTimeout(() => load(), LOAD_MORE_PAUSE_MS)
    return () => clearTimeout(timer)
  }, [])
  return (
    <Button look="quiet" small className="list__more" disabled={disabled} onClick={() => onVisible()}>
      {label}
    </Button>
  )
}

/** After a leap every row is new, so those out of view wait for the next step of the scrolling, or for its end. */
function useRowsToDraw(list: Virtualizer<HTMLElement, Element>, heldIndex: number): readonly VirtualItem[] {
  const rows = list.getVirtualItems()
  const { startIndex = 0, endIndex = 0 } = list.range ?? {}
  const startBefore = useRef(startIndex)
  useEffect(() => {
    startBefore.current = startIndex
  })
  const leapt = list.isScrolling && Math.abs(startIndex - startBefore.current) > 2 * SIDEBAR_OVERSCAN
  if (!leapt) return rows
  return rows.filter(({ index }) => index === heldIndex || (index >= startIndex && index <= endIndex))
}

function useRowElements(rows: readonly string[], isScrolling: boolean): RowElements {
  const before = useRef<RowElements>(new Map())
  const elements = rowElements(rows, before.current, isScrolling)
  useLayoutEffect(() => {
    before.current = elements
  })
  return elements
}

/** -1 while no item has the key. */
function useIndexOf(items: readonly Keyed[], key: string | undefined): number {
  return useMemo(() => (key === undefined ? -1 : items.findIndex((item) => item.key === key)), [items, key])
}

/** Follows the bars and notices that come and go above the list, without ever forcing a layout. */
function useOffsetTop(ref: RefObject<HTMLElement | null>): number {
  const [top, setTop] = useState(0)
  useEffect(() => {
    const list = ref.current
    if (list?.parentElement == null) return
    const observer = new ResizeObserver(() => setTop(list.offsetTop))
    observer.observe(list.parentElement)
    return () => observer.disconnect()
  }, [ref])
  return top
}

/** Waits for the browser to report a new row's height; asking for it would force a layout. */
function observedHeight(
  row: Element,
  entry: ResizeObserverEntry | undefined,
  list: Virtualizer<HTMLElement, Element>,
): number {
  return (
    entry?.borderBoxSize[0]?.blockSize ??
    list.measurementsCache[list.indexFromElement(row)]?.size ??
    UNKNOWN_ROW_HEIGHT
  )
}

function useReveal(key: string | undefined, index: number, reveal: (index: number) => void): void {
  const revealed = useRef<string>(undefined)
  const revealNow = useEffectEvent(reveal)
  useEffect(() => {
    if (index === -1 || key === revealed.current) return
    revealed.current = key
    revealNow(index)
  }, [key, index])
}

function rangeWith(range: Range, heldIndex: number): number[] {
  const indexes = defaultRangeExtractor(range)
  if (heldIndex === -1 || indexes.includes(heldIndex)) return indexes
  return heldIndex < range.startIndex ? [heldIndex, ...indexes] : [...indexes, heldIndex]
}

function usesArrowKeys(target: EventTarget): boolean {
  return target instanceof Element && target.closest('[role="menu"], input, textarea, select') !== null
}

function nextFocusable<Item>(
  items: readonly Item[],
  from: number,
  step: number,
  focusable: (item: Item) => boolean,
): number | undefined {
  for (let index = from + step; ; index += step) {
    const item = items[index]
    if (item === undefined) return undefined
    if (focusable(item)) return index
  }
}
