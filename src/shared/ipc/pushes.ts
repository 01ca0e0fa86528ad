/** What each push channel carries. */
import type { ChatEventEnvelope, DraftFrame, WaitingFrame } from '../question/events'
import type { QuestionView } from '../question/view'
import type { ModelCatalogView } from '../seats/model-catalog-view'
import type { SeatVendor } from '../seats/seat-providers'

export type IpcPushes = {
  'modelCatalog.updated': ModelCatalogView
  'chat.event': ChatEventEnvelope
  /** A view of null stands for a removed question. */
  'chat.updated': { readonly questionId: string; readonly view: QuestionView | null }
  'chat.stream': DraftFrame | WaitingFrame
  'appMenu.openSettings': Readonly<Record<string, never>>
  'consent.required': { readonly providers: readonly SeatVendor[] }
}
