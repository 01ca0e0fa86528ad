/**
 * What the user finds open in later answers and after a restart, until it is folded: the basis panel that its own button
 * opened, and every answer's detail for those who once kept that open. Nothing turns the latter on any more.
 */
import { create } from 'zustand'
import { type AppearanceSettings, saveAppearance } from './appearance'

type KeptOpen = Pick<AppearanceSettings, 'answerDetail' | 'basisPanel'>

export const useKeptOpen = create<KeptOpen>(() => ({ answerDetail: false, basisPanel: false }))

export function restoreKeptOpen({ answerDetail, basisPanel }: KeptOpen): void {
  useKeptOpen.setState({ answerDetail, basisPanel })
}

export function keepOpen(part: keyof KeptOpen, open: boolean): void {
  if (useKeptOpen.getState()[part] === open) return
  useKeptOpen.setState({ [part]: open })
  saveAppearance({ [part]: open }).catch(() => {
    // It stays as the user left it for as long as the window is there.
  })
}
