/** Brings a stored question back into memory when the user acts on it. Starts nothing and writes nothing. */
import type { SourceRecord } from '../../../shared/question/sources'
import type { QuestionView } from '../../../shared/question/view'
import { newSourceFenceNonce } from '../../materials/fence/source-fence'
import { assertSwitchable, namedSeat } from '../../seats/seat-choices'
import { asResumable } from '../store/restore/assess-stored'
import { validateLocalSnapshots } from '../store/restore/local-files'
import { asPriced } from '../store/restore/priced-question'
import { RestoreRefusal } from '../store/validation/refusal'
import { savedSequence, validateCommonSaved } from '../store/validation/saved-question'
import { dropNotices } from '../version/version-state'
import type { ChatServiceDeps } from './deps'
import { asInterrupted } from './interruption'
import { type LiveQuestion, type Seating, seatingOf } from './live/live-question'
import { openQuestion } from './live/open-question'
import { letGo, retire } from './live/run'
import { canBeWrittenAgain, writeRest } from './live/write'
import { webAccessFrom } from './question-settings'
import type { ServiceCore } from './service-core'

/** The live question. All who ask while it is being revived share the one revive. */
export function revive(service: ServiceCore, questionId: string): Promise<LiveQuestion> {
  service.assertAvailable(questionId)
  const live = service.live.get(questionId)
  const unsaved = live !== undefined && canBeWrittenAgain(live) ? live : null
  const known = service.reviving.get(questionId) ?? (unsaved === null ? live : undefined)
  if (known !== undefined) return Promise.resolve(known)
  const reviving = Promise.resolve()
    .then(() => (unsaved === null ? buildRevived(questionId, service) : reviveUnsaved(service, unsaved)))
    .finally(() => service.reviving.delete(questionId))
  service.reviving.set(questionId, reviving)
  return reviving
}

async function reviveUnsaved(service: ServiceCore, unsaved: LiveQuestion): Promise<LiveQuestion> {
  await giveBack(service, unsaved)
  const live = await buildRevived(unsaved.questionId, service)
  const { current } = live.engine.state
  // The file may still show a running question. A full disk has ended that run, and not a restart.
  if (current !== null) dropNotices(current, ['app_restarted'])
  return live
}

/** Leaves a question to its file, as the end of the application does. */
async function giveBack(service: ServiceCore, live: LiveQuestion): Promise<void> {
  // A run that is retired while it ends would look as if the end of the application had cut it.
  await live.running
  retire(live)
  await letGo(service, live)
  service.assertAvailable(live.questionId)
  writeRest(service, live)
  await service.deps.sourcePort?.reopenQuestion(live.directory)
  service.live.delete(live.questionId)
}

/** The stored question, if it has the form of one; throws otherwise. */
export function readValid({ store }: ServiceCore, questionId: string): QuestionView {
  const stored = store.read(questionId)
  if (stored === null) throw new Error('CHAT_QUESTION_UNKNOWN: no such readable question')
  validateCommonSaved(stored)
  return stored
}

export function assertPolicyBound({ policy }: ServiceCore): void {
  if (!policy.binding) throw new RestoreRefusal('dependency_unfrozen', 'policy_unbound')
}

export async function buildRevived(questionId: string, service: ServiceCore): Promise<LiveQuestion> {
  const stored = readValid(service, questionId)
  assertPolicyBound(service)
  const directory = service.store.savedDirectory(questionId)
  const { records, budget } = await certify(service, stored, directory)
  service.assertMayRun(questionId)

  const { snapshot, organizer, versions, timing, run, failure } = asInterrupted(asPriced(stored))
  const missingSources = missingSourcesOf(stored, directory, records)
  const sequence = savedSequence(stored)
  const facts = {
    questionId,
    directory,
    createdAt: stored.createdAt,
    tier: stored.tier,
    budget,
    searchMode: 'restore',
    ...seatingNow(service.deps, stored),
    materials: stored.materials ?? [],
    materialCount: Math.max(0, ...snapshot.materials.map(({ id }) => Number(id.slice(1)))),
    seatSwitches: stored.seatSwitches ?? [],
    status: run.status,
    offers: [],
    failure,
    seq: sequence.seq ?? 0,
    epoch: sequence.epoch ?? newSourceFenceNonce(),
    // An action that is refused after the revive writes nothing, and must leave the question as it was shown.
    view: asInterrupted(asResumable(stored)),
  } as const
  const restored = {
    versions,
    timing,
    records,
    missingSources,
    interruptedAt: stored.updatedAt,
    webNow: stored.web === 'on' ? webAccessFrom(service.deps.settings) : 'off',
    runStatus: run.status,
    failureReason: failure?.reason ?? null,
  } as const
  return openQuestion(service, facts, { snapshot, organizer, restored })
}

/** Lets the policy hold the question against its folder. It may refuse the question, but not change it. */
async function certify(service: ServiceCore, stored: QuestionView, directory: string) {
  const reason = service.policy.assess(stored, directory)
  if (reason !== null) throw new RestoreRefusal(reason, 'assess_refused')
  service.assertMayRun(stored.questionId)
  const certified = await service.policy.certify(structuredClone(stored), directory)
  if (JSON.stringify(certified.view) !== JSON.stringify(stored)) {
    throw new RestoreRefusal('state_unreadable', 'certify_view_changed')
  }
  return certified
}

function missingSourcesOf(
  stored: QuestionView,
  directory: string,
  records: readonly SourceRecord[],
): string[] {
  const registered = new Set(records.map(({ sourceId }) => sourceId))
  const unregistered = stored.sources.map(({ record }) => record.sourceId).filter((id) => !registered.has(id))
  return [...new Set([...validateLocalSnapshots(stored, directory, records), ...unregistered])]
}

/** The stored seats, held against the models that their vendors list today. */
function seatingNow(deps: ChatServiceDeps, { tier, seats: { A, B } }: QuestionView): Seating {
  if (tier === 'single') return seatingOf(namedSeat(A.provider, deps))
  assertSwitchable(A.provider, B.provider)
  return seatingOf(namedSeat(A.provider, deps), namedSeat(B.provider, deps))
}
