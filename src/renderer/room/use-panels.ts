/** Where the basis panel stands: beside the centre when there is room for both, else in a drawer. */
import { type RefObject, useCallback, useLayoutEffect, useState } from 'react'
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

/** Beside the answer the panel stays open, in later questions too, until the user closes it. A drawer closes with its question. */
export function useChatPanels(narrow: boolean) {
  const [drawer, setDrawer] = useState(false)
  const beside = useKeptOpen(({ basisPanel }) => basisPanel)
  const [focusSource, setFocusSource] = useState<string | null>(null)

  const setShown = useCallback(
    (open: boolean) => (narrow ? setDrawer(open) : keepOpen('basisPanel', open)),
    [narrow],
  )
  const onCite = useCallback(
    (sourceId: string) => {
      setFocusSource(sourceId)
      setShown(true)
    },
    [setShown],
  )

  function reset(): void {
    setDrawer(false)
    setFocusSource(null)
  }

  return { shown: narrow ? drawer : beside, setShown, focusSource, onCite, reset }
}
