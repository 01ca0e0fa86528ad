/**
 * What the flows of the chat service share. They interleave at their waits and stay consistent by three rules: the
 * question's availability is checked again after every wait, the actions of one question run one after another,
 * and every flag here is read at the moment it is needed.
 */
import type { QuestionView } from '../../../shared/question/view'
import { MaterialCache } from '../../materials/intake/material-cache'
import { type After, afterMsInBackground } from '../../tasks/after'
import { Queues } from '../../tasks/queues'
import type { ChatQuestionStore } from '../store/question-store'
import { type NoteRefusal, refusalNoter } from '../store/restore/refusal-notes'
import { localRestorePolicy, type RestorePolicy } from '../store/restore/restore-policy'
import type { ChatPush, ChatServiceDeps } from './deps'
import type { LiveQuestion, QuestionRecord } from './live/live-question'
import { settled } from './settled'

export const NOT_SAVED = 'CHAT_QUESTION_NOT_SAVED: storage_unavailable'

export class ServiceCore {
  readonly now: () => number
  readonly after: After
  readonly policy: RestorePolicy
  readonly noteRefusal: NoteRefusal
  readonly materialCache = new MaterialCache()
  readonly live = new Map<string, LiveQuestion>()
  readonly reviving = new Map<string, Promise<LiveQuestion>>()
  /** The actions of each question. */
  readonly actions = new Queues<string>()
  /** The writes of each question. */
  readonly writes = new Queues<string>()
  /** The questions whose folder this run has made; until an ask has read its files, that is all there is of one. */
  readonly begun = new Set<string>()
  /** A deleted id is refused for as long as the service lives. */
  readonly removed = new Set<string>()
  disposing = false
  /** The last writes of the shutdown are made; none may follow. */
  shutdownWritten = false

  constructor(
    readonly deps: ChatServiceDeps,
    readonly store: ChatQuestionStore,
  ) {
    this.now = deps.now ?? Date.now
    this.after = deps.after ?? afterMsInBackground
    this.noteRefusal = refusalNoter(deps.log)
    this.policy = deps.restorePolicy ?? localRestorePolicy(deps.assertAiInvocation, this.noteRefusal)
  }

  isGone(questionId: string, live?: QuestionRecord): boolean {
    return this.disposing || this.removed.has(questionId) || live?.disposed === true
  }

  assertServing(): void {
    if (this.disposing) throw new Error('CHAT_QUESTION_NOT_RESUMABLE: service_disposing')
  }

  assertAvailable(questionId: string, live?: QuestionRecord): void {
    if (live?.persistenceError) throw new Error('CHAT_QUESTION_NOT_RESUMABLE: storage_unavailable')
    if (this.isGone(questionId, live)) throw new Error('CHAT_QUESTION_NOT_RESUMABLE: lifecycle_closed')
  }

  /** The check before anything that leads to the call of a model. */
  assertMayRun(questionId: string, live?: QuestionRecord): void {
    this.assertAvailable(questionId, live)
    this.policy.assertAiInvocation()
  }

  /** Runs the body after the question's earlier actions. Throws at once for a question that is gone. */
  action<Answer>(questionId: string, body: () => Promise<Answer>): Promise<Answer> {
    this.assertAvailable(questionId)
    return this.actions.run(questionId, body)
  }

  /** For good: a page that is still on its way is not written into the question's folder. Never rejects. */
  closeSources({ directory }: QuestionRecord): Promise<void> {
    return settled(() => this.deps.sourcePort?.invalidateQuestion(directory))
  }

  /** Answers whether the push left. */
  push(...push: ChatPush): boolean {
    try {
      this.deps.push(...push)
      return true
    } catch {
      // A window that cannot be told reads the question when it opens it; the run must not suffer for it.
      return false
    }
  }

  /** The view under the title that it was given on another device. */
  shown<View extends QuestionView>(view: View): View {
    const title = keptTitleOf(this.deps, view)
    return title === null || title === view.title ? view : { ...view, title }
  }
}

export function keptTitleOf(deps: Pick<ChatServiceDeps, 'keptTitle'>, view: QuestionView): string | null {
  try {
    return deps.keptTitle?.(view) || null
  } catch {
    // The question's own title serves as well.
    return null
  }
}
