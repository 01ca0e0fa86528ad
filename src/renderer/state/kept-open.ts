/** What the user opened once and finds open from then on, after a restart too, until it is folded again. */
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
