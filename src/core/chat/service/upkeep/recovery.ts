/** No run survives the process: a question that an earlier one left "running" is rewritten as interrupted. */
import { validateForRecovery } from '../../store/validation/saved-question'
import { asInterrupted } from '../interruption'
import type { ServiceCore } from '../service-core'
import type { AutoRevive } from './auto-revive'

/** A file that does not hold is never rewritten. Never throws. */
export function recoverOne(service: ServiceCore, autoRevive: AutoRevive | null, questionId: string): void {
  const { store, deps } = service
  if (service.live.has(questionId) || service.isGone(questionId)) return
  try {
    const stored = store.read(questionId)
    if (stored?.run.status !== 'running') return
    validateForRecovery(stored)
    store.savedDirectory(questionId)
    const cut = asInterrupted(stored)
    store.write({ ...cut, run: { ...cut.run, offers: [], resumable: false } })
    autoRevive?.offer(questionId, stored.versions.at(-1))
  } catch {
    deps.log('chat restart record not rewritten', { questionId })
  }
}
