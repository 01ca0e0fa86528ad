/** The pop-ups of a list of rows, of which at most one is open. */
import { useState } from 'react'

export type PopUp = { readonly open: boolean; readonly onToggle: () => void }

/** Gives the pop-up of the row with a key. Opening one closes the other. */
export function useOneOpen<Key extends string | number>(): (key: Key) => PopUp {
  const [openKey, setOpenKey] = useState<Key | null>(null)
  return (key) => ({ open: key === openKey, onToggle: () => setOpenKey(key === openKey ? null : key) })
}
