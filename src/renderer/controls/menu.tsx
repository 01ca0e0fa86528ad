/** A short list of actions that hangs from the control that opened it. It is open for as long as it is drawn. */
import {
  type ComponentProps,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react'
import { createPortal } from 'react-dom'
import './menu.css'

type MenuProps = {
  readonly label: string
  /** The control that opened the menu. It gets the focus back. */
  readonly anchor: HTMLElement
  /** Called after a choice, on Escape and Tab, and when a press, the wheel or the focus goes elsewhere. */
  readonly onClose: () => void
  readonly children: ReactNode
}

/** Between the menu and its anchor, and between the menu and the window's edge. */
const GAP_PX = 4

export function Menu({ label, anchor, onClose, children }: MenuProps) {
  const menuRef = useRef<HTMLDivElement>(null)

  useLayoutEffect(() => {
    const menu = menuRef.current
    if (menu === null) return
    place(menu, anchor.getBoundingClientRect())
    itemsOf(menu)[0]?.focus()
  }, [anchor])

  function closeIfOutside(target: EventTarget | null): void {
    const isOurs = target instanceof Node && (menuRef.current?.contains(target) || anchor.contains(target))
    if (target !== null && !isOurs) onClose()
  }

  const onPress = useEffectEvent(({ target }: Event) => closeIfOutside(target))
  useEffect(() => {
    const listener = (event: Event) => onPress(event)
    document.addEventListener('pointerdown', listener)
    // The menu stands still, and would be left behind by an anchor that scrolls away.
    document.addEventListener('wheel', listener)
    return () => {
      document.removeEventListener('pointerdown', listener)
      document.removeEventListener('wheel', listener)
    }
  }, [])

  function close(): void {
    anchor.focus()
    onClose()
  }

  function onKeyDown(event: KeyboardEvent<HTMLElement>): void {
    const next = itemAfterKey(itemsOf(event.currentTarget), event.key)
    if (next !== undefined) next.focus()
    else if (event.key === 'Escape' || event.key === 'Tab') close()
    else return
    event.preventDefault()
    event.stopPropagation()
  }

  return createPortal(
    <div
      ref={menuRef}
      className="menu"
      role="menu"
      aria-label={label}
      onKeyDown={onKeyDown}
      onClick={close}
      onBlur={({ relatedTarget }) => closeIfOutside(relatedTarget)}
    >
      {children}
    </div>,
    document.body,
  )
}

export function MenuItem({
  danger = false,
  ...rest
}: ComponentProps<'button'> & { readonly danger?: boolean }) {
  return (
    <button
      type="button"
      role="menuitem"
      className={danger ? 'menu__item menu__item--danger' : 'menu__item'}
      tabIndex={-1}
      // Pointer and keys move one and the same highlight.
      onPointerMove={({ currentTarget }) => currentTarget.focus()}
      {...rest}
    />
  )
}

function itemsOf(menu: HTMLElement): readonly HTMLElement[] {
  return [...menu.querySelectorAll<HTMLElement>('[role="menuitem"]:not(:disabled)')]
}

function itemAfterKey(items: readonly HTMLElement[], key: string): HTMLElement | undefined {
  const current = items.findIndex((item) => item.matches(':focus'))
  switch (key) {
    case 'ArrowDown':
      return items[(current + 1) % items.length]
    case 'ArrowUp':
      return items.at(Math.max(current, 0) - 1)
    case 'Home':
      return items[0]
    case 'End':
      return items.at(-1)
    default:
      return undefined
  }
}

/** Under the anchor with their right edges in line; above it where the window ends too soon. */
function place(menu: HTMLElement, anchor: DOMRect): void {
  const below = anchor.bottom + GAP_PX
  const fitsBelow = below + menu.offsetHeight + GAP_PX <= innerHeight
  menu.style.top = `${fitsBelow ? below : Math.max(GAP_PX, anchor.top - GAP_PX - menu.offsetHeight)}px`
  menu.style.left = `${Math.max(GAP_PX, anchor.right - menu.offsetWidth)}px`
}
