/** A new question. It is on disk before the ask resolves, and an ask that fails leaves nothing behind. */
import { realpathSync } from 'node:fs'
import { join } from 'node:path'
import { errorClassOf } from '../../../shared/basics/error-class'
import { errorCode } from '../../../shared/basics/error-code'
import type { IpcInputs } from '../../../shared/ipc/inputs'
import type { QuestionTier } from '../../../shared/question/vocabulary'
import { newSourceFenceNonce } from '../../materials/fence/source-fence'
import { MATERIALS_DIRECTORY } from '../../materials/intake/material-files'
import { discardQuestionDirectory } from '../../materials/intake/read-materials'
import { type ResolvedSeatPair, resolveSeatPair, resolveSingleSeat } from '../../seats/seat-choices'
import { removeSeatWorkspaces, removeUnsavedQuestionDirectory } from '../store/question-folders'
import { createSnapshot } from '../version/snapshot'
import type { ChatServiceDeps } from './deps'
import { type LiveQuestion, type QuestionFacts, seatingOf } from './live/live-question'
import { openQuestion } from './live/open-question'
import { startRun } from './live/run'
import { refreshLive } from './live/write'
import { takeMaterials } from './materials'
import { budget, webAccessFrom } from './question-settings'
import { NOT_SAVED, type ServiceCore } from './service-core'
import { removeQuestion } from './upkeep/remove'

export async function askQuestion(
  input: IpcInputs['chat.ask'],
  service: ServiceCore,
): Promise<{ readonly questionId: string }> {
  service.assertServing()
  const { deps } = service
  const { text, language = deps.language(), materials: files = [], ...wishes } = input
  const seats = resolveSeats(deps, input.tier)
  const facts = newQuestion(service, input.tier, seats)
  const { questionId } = facts
  try {
    const { accepted, materials, forgetReadings } = await takeMaterials(service, facts, files, 1)
    service.assertMayRun(questionId)
    const web = webAccessFrom(deps.settings)
    const snapshot = createSnapshot({ ...wishes, question: text, language, web, materials: accepted })
    const live = openQuestion(
      service,
      { ...facts, materials, materialCount: accepted.length },
      { snapshot, organizer: seats.organizer },
    )
    startRun(service, live, () => live.engine.run())
    await refreshLive(service, live)
    // That first file holds no version, and could never run again after a crash. The run has opened one meanwhile.
    await service.writes.ended(questionId)
    if (neverWritten(service, live)) throw new Error(NOT_SAVED)
    forgetReadings()
    return { questionId }
  } catch (error) {
    await abandonUnsaved(service, facts)
    throw error
  }
}

function resolveSeats(deps: ChatServiceDeps, tier: QuestionTier): ResolvedSeatPair {
  if (tier !== 'single') return resolveSeatPair(tier, deps)
  const seat = resolveSingleSeat(deps)
  return { A: seat, B: seat, organizer: 'A' }
}

/** Makes the question's folder. */
function newQuestion(service: ServiceCore, tier: QuestionTier, seats: ResolvedSeatPair): QuestionFacts {
  const { store, deps, now } = service
  const questionId = store.newQuestionId()
  return {
    questionId,
    directory: madeFolder(service, questionId),
    createdAt: now(),
    tier,
    budget: budget(deps, tier),
    searchMode: 'new',
    ...seatingOf(seats.A, seats.B),
    materials: [],
    materialCount: 0,
    seatSwitches: [],
    status: 'running',
    offers: [],
    failure: null,
    seq: 0,
    epoch: newSourceFenceNonce(),
    view: null,
  }
}

/** A full disk or a locked chat folder shows here first, and the user is told the same as for a failed write. */
function madeFolder({ store, begun }: ServiceCore, questionId: string): string {
  begun.add(questionId)
  try {
    return realpathSync(store.questionDirectory(questionId))
  } catch (cause) {
    throw new Error(NOT_SAVED, { cause })
  }
}

/** A write can fail with the file in place; such a question is kept, if it holds a version to go on from. */
function neverWritten({ store }: ServiceCore, { questionId, persistenceError }: LiveQuestion): boolean {
  return persistenceError && !store.read(questionId)?.versions.length
}

/**
 * The folder may hold copies of the user's files, and no list would ever show it. Each step is tried. Those copies go
 * before what marks the folder as unsaved.
 */
async function abandonUnsaved(service: ServiceCore, { questionId, directory }: QuestionFacts): Promise<void> {
  const wasShown = Boolean(service.live.get(questionId)?.view)
  const steps = [
    () =>
      service.live.has(questionId)
        ? removeQuestion(service, questionId)
        : discardQuestionDirectory(join(directory, MATERIALS_DIRECTORY)),
    () => removeUnsavedQuestionDirectory(service.store.root, questionId, directory),
    () => removeSeatWorkspaces(service.deps.userData, questionId),
  ]
  for (const step of steps) {
    try {
      await step()
    } catch (error) {
      const cause = errorCode(error) ?? errorClassOf(error)
      service.deps.log('chat unsaved question cleanup failed', { questionId, cause })
    }
  }
  if (wasShown && !service.disposing) service.push('chat.updated', { questionId, view: null })
}
