/** The chat service: it owns the questions in memory, and every request about a question ends here. */
import { chatSeatsView } from '../../seats/seat-choices'
import type { SweepProgress } from '../store/index-sweep'
import type { ChatListIndex } from '../store/list-index'
import { ChatQuestionStore } from '../store/question-store'
import { askQuestion } from './ask'
import type { ChatService } from './chat-operations'
import { interject } from './controls/interject'
import { continueCheck, interruptNow, stop, wrapUpQuestion } from './controls/run-controls'
import { switchSeat } from './controls/switch-seat'
import type { ChatServiceDeps } from './deps'
import { prepareMaterials } from './materials'
import { getQuestion, shownItem } from './reads'
import { ServiceCore } from './service-core'
import { AUTO_REVIVE_DELAY_MS, AutoRevive, reviveByItself } from './upkeep/auto-revive'
import { CHAT_DISPOSE_WAIT_MS, disposeService } from './upkeep/dispose'
import { recoverOne } from './upkeep/recovery'
import { removeQuestion } from './upkeep/remove'
import { SweepDriver } from './upkeep/sweep-driver'

type IndexedChatService = ChatService & {
  /** Whether the list index is still being built. */
  readonly indexing: boolean
  /** One slice of the index's self-heal. The service drives it by itself until somebody calls this. */
  reconcileStep(budgetMs?: number): Promise<SweepProgress>
}

/**
 * Builds one store and one ServiceCore, and the returned methods close over them, so all
 * operations work on the same questions in memory. Without an index the store is given null.
 */
export function createChatService(
  deps: ChatServiceDeps,
  index: ChatListIndex | null = null,
): IndexedChatService {
  const store = new ChatQuestionStore(deps.userData, index, deps.log, deps.files)
  const service = new ServiceCore(deps, store)
  // Only an explicit false turns this off; leaving autoResume undefined keeps it on.
  const autoRevive = deps.autoResume === false ? null : autoReviveOf(service)
  const recover = (questionId: string) => recoverOne(service, autoRevive, questionId)
  const get = (questionId: string) => getQuestion(service, questionId, recover)

  // This loop runs before the service is returned, so no caller can reach a question listed as
  // running before recovery was called for it.
  for (const { questionId } of store.runningItems()) recover(questionId)
  const sweep = new SweepDriver(service, { get, recover })
  let disposal: Promise<void> | null = null

  return {
    get,
    list: () => {
      sweep.startSweepNow()
      return store.list().map((item) => shownItem(service, item))
    },
    listPage: (input) => {
      sweep.startSweepNow()
      const page = store.listPage(input)
      // Only the items are replaced by their shown form; the page's other fields pass through as
      // the store gave them.
      return { ...page, items: page.items.map((item) => shownItem(service, item)) }
    },
    seats: () => chatSeatsView(deps.settings),
    prepareMaterials: (inputs) => prepareMaterials(service, inputs),
    ask: (input) => askQuestion(input, service),
    // The rest parameter carries text, mode, inputs and begunOn on in order, so what a caller
    // leaves out takes the defaults of interject: mode 'soft' and no inputs. Being async, it turns
    // a synchronous throw into a rejected promise.
    interject: async (questionId, ...message) => await interject(service, questionId, ...message),
    switchSeat: async (questionId, slot, seat) => await switchSeat(service, questionId, slot, seat),
    interruptNow: (questionId) => interruptNow(service, questionId),
    stop: (questionId) => stop(service, questionId),
    continueCheck: (questionId) => continueCheck(service, questionId),
    wrapUp: (questionId) => wrapUpQuestion(questionId, service),
    remove: (questionId) => removeQuestion(service, questionId),
    dispose: (waitMs = CHAT_DISPOSE_WAIT_MS) => {
      sweep.disarm()
      // The first call starts the disposal and later calls get the same promise, so their waitMs
      // has no effect: after dispose(1000), a dispose(5000) still runs with 1000.
      disposal ??= disposeService(service, autoRevive, waitMs)
      return disposal
    },
    reconcileStep: (budgetMs) => sweep.reconcileStep(budgetMs),
    // A getter, because a plain property would keep the value from the moment of creation.
    get indexing() {
      return store.indexing
    },
  }
}

function autoReviveOf(service: ServiceCore): AutoRevive {
  // AutoRevive gets a callback that takes only the question's id; the service is bound here.
  const start = (questionId: string) => reviveByItself(service, questionId)
  return new AutoRevive(service.deps.userData, start, service.deps.log, AUTO_REVIVE_DELAY_MS, service.after)
}
