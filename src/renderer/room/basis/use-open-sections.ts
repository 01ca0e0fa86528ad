/** Which sections of the panel are open. The user decides, except when there is something new to show them. */
import { useState } from 'react'
import type { SectionName } from './sections'

const OPEN_BY_DEFAULT: readonly SectionName[] = ['summary', 'disputes', 'sources']

/** The disagreements open once, when the first appears; the sources open whenever another one is focused. */
export function useOpenSections(hasDisputes: boolean, focusSource: string | null) {
  const [open, setOpen] = useState(OPEN_BY_DEFAULT)
  const [disputesShown, setDisputesShown] = useState(hasDisputes)
  const [lastFocus, setLastFocus] = useState(focusSource)
  const show = (name: SectionName) => setOpen((names) => (names.includes(name) ? names : [...names, name]))

  if (hasDisputes && !disputesShown) {
    setDisputesShown(true)
    show('disputes')
  }
  if (focusSource !== lastFocus) {
    setLastFocus(focusSource)
    if (focusSource !== null) show('sources')
  }

  const toggle = (name: SectionName) =>
    setOpen((names) => (names.includes(name) ? names.filter((each) => each !== name) : [...names, name]))
  return { open, toggle }
}
