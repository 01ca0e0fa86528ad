/** Pages that a seat named and the program did not open. The engine notes them on the version, and the window tells. */
import type { VersionState } from '../question/version-state'
import type { SeatSlot } from '../question/vocabulary'

export const NOT_OPENED = 'page_not_opened'

export type NotOpenedPage = { readonly address: string; readonly slot: SeatSlot | null }

/** Each address once. */
export function notOpenedPages({ diagnostics }: Pick<VersionState, 'diagnostics'>): NotOpenedPage[] {
  const pages = new Map<string, NotOpenedPage>()
  for (const { code, slot, detail } of diagnostics) {
    if (code === NOT_OPENED && !pages.has(detail)) pages.set(detail, { address: detail, slot })
  }
  return [...pages.values()]
}
