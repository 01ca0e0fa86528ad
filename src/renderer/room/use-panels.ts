/** Where the basis panel stands: beside the centre when there is room for both, else in a drawer. */
import { type RefObject, useCallback, useLayoutEffect, useState } from 'react'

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

export function useChatPanels(narrow: boolean) {
  const [drawer, setDrawer] = useState(false)
  const [focusSource, setFocusSource] = useState<string | null>(null)

  const onCite = useCallback(
    (sourceId: string) => {
      setFocusSource(sourceId)
      if (narrow) setDrawer(true)
    },
    [narrow],
  )

  function reset(): void {
    setDrawer(false)
    setFocusSource(null)
  }

  return { drawer, setDrawer, focusSource, onCite, reset }
}
