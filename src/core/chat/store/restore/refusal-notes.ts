/** A stored question is assessed at every read; why it is refused is logged only once. */
import type { StoreLog } from '../store-log'
import type { RefusalDetail } from '../validation/refusal'

type RefusalNote = RefusalDetail & {
  readonly questionId: string
  /** The policy's own assessment, the one for the window, or the making of the read-only view. */
  readonly stage: 'assess' | 'get' | 'degraded'
}

export type NoteRefusal = (note: RefusalNote) => void

export function refusalNoter(log: StoreLog): NoteRefusal {
  const noted = new Set<string>()
  return ({ questionId, stage, reason, code }) => {
    const key = [questionId, stage, reason, code].join('/')
    if (noted.has(key)) return
    noted.add(key)
    log('chat saved record unreadable', { questionId, stage, reason, code })
  }
}
