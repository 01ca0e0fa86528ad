/** Which sections of the panel are open. The user decides, except when there is something new to show them. */
import { useState } from 'react'
import type { SectionName } from './sections'

const OPEN_BY_DEFAULT: readonly SectionName[] = ['summary', 'disputes', 'sources']

/** The disagreements open once, when the first appears; the sources open whenever another number is followed. */
export function useOpenSections(hasDisputes: boolean, followed: string | null) {
  const [open, setOpen] = useState(OPEN_BY_DEFAULT)
  const [disputesShown, setDisputesShown] = useState(hasDisputes)
  const [lastFollowed, setLastFollowed] = useState(followed)
  const show = (name: SectionName) => setOpen((names) => (names.includes(name) ? names : [...names, name]))

  if (hasDisputes && !disputesShown) {
    setDisputesShown(true)
    show('disputes')
  }
  if (followed !== lastFollowed) {
    setLastFollowed(followed)
    if (followed !== null) show('sources')
  }

  const toggle = (name: SectionName) =>
    setOpen((names) => (names.includes(name) ? names.filter((each) => each !== name) : [...names, name]))
  return { open, toggle }
}
