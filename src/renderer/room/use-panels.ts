/** Where the basis panel stands: beside the centre when there is room for both, else in a drawer. */
import { type RefObject, useLayoutEffect, useState } from 'react'
import { keepOpen, useKeptOpen } from '../state/kept-open'

/** The least width of the centre column beside the basis panel, in pixels. */
export const CENTRE_MIN = 680

const DEFAULT_WIDTHS = Object.freeze({ '--rightpanel-w': 348, '--gutter': 12 })

export function useNarrow(room: RefObject<HTMLElement | null>): boolean {
  const [narrow, setNarrow] = useState(false)
  useLayoutEffect(() => {
    const element = room.current
    if (element === null) return
    const measure = () => setNarrow(isNarrow(element))
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [room])
  return narrow
}

function isNarrow(room: HTMLElement): boolean {
  const style = getComputedStyle(room)
  const pixels = (name: keyof typeof DEFAULT_WIDTHS) =>
    Number.parseFloat(style.getPropertyValue(name)) || DEFAULT_WIDTHS[name]
  return room.clientWidth - pixels('--rightpanel-w') - pixels('--gutter') < CENTRE_MIN
}

/** A source that the user followed from an answer. */
type Followed = {
  readonly sourceId: string
  readonly questionVersion: number
  /** The question's versions at that time. */
  readonly versions: number | undefined
  /** Counts up, so that following the same source again shows it again. */
  readonly nth: number
}

/**
 * Beside the answer the panel stays open, in later questions too, until the user closes it. A drawer closes with its
 * question. Either tells of the newest answer, or of an older one from which a source was followed, until the next begins.
 */
export function useChatPanels(narrow: boolean, versions: number | undefined) {
  const [drawer, setDrawer] = useState(false)
  const beside = useKeptOpen(({ basisPanel }) => basisPanel)
  const [followed, setFollowed] = useState<Followed | null>(null)
  const focus = followed?.versions === versions ? followed : null
  const shown = narrow ? drawer : beside

  function setShown(open: boolean): void {
    if (narrow) setDrawer(open)
    else keepOpen('basisPanel', open)
  }

  return {
    shown,
    focusSource: focus?.sourceId ?? null,
    followed: focus?.nth,
    shownVersion: focus?.questionVersion,
    close: () => setShown(false),
    toggle: () => {
      setFollowed(null)
      setShown(!shown)
    },
    onCite: (sourceId: string, questionVersion: number, open: boolean) => {
      setFollowed((last) => ({ sourceId, questionVersion, versions, nth: (last?.nth ?? 0) + 1 }))
      if (open) setShown(true)
    },
    reset: () => {
      setDrawer(false)
      setFollowed(null)
    },
  }
}
