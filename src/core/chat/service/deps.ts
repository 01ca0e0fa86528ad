/** Everything outside the chat service, as it is handed in. */
import type { IpcPushes } from '../../../shared/ipc/pushes'
import type { QuestionView } from '../../../shared/question/view'
import type { Language } from '../../../shared/question/vocabulary'
import type { FileOperations } from '../../files/atomic-write'
import type { DocumentReader } from '../../materials/material-reading'
import type { ReaderTools } from '../../materials/tools/reader-tools'
import type { SeatFactory } from '../../seats/chat-seat'
import type { ManagedSearchFactory } from '../../seats/managed-search'
import type { SeatChoiceDeps } from '../../seats/seat-choices'
import type { After } from '../../tasks/after'
import type { SourcePort } from '../../web/source-record'
import type { ChatWaitGate } from '../engine/auto/wait-gate'
import type { RestorePolicy } from '../store/restore/restore-policy'

type ChatPushChannel = 'chat.updated' | 'chat.event' | 'chat.stream'

/** What the service tells the windows. A payload is shared with the service and must not be changed. */
export type ChatPush = {
  [Channel in ChatPushChannel]: [channel: Channel, payload: IpcPushes[Channel]]
}[ChatPushChannel]

export type ChatServiceDeps = SeatChoiceDeps & {
  /** Holds the questions in "chat", and the seats' workspaces in "chat-seats". */
  readonly userData: string
  /** Without one the program reads no web page itself. */
  readonly sourcePort?: SourcePort | null
  /** The programs that read attached files; asked when there is one to read. */
  readonly readerTools?: () => Promise<ReaderTools>
  /** Reads documents in place of the program's own readers. */
  readonly extract?: DocumentReader
  /** The language of a question that names none. */
  readonly language: () => Language
  readonly seatFactory: SeatFactory
  readonly push: (...push: ChatPush) => void
  readonly log: (message: string, fields?: Readonly<Record<string, unknown>>) => void
  /** Whether a question goes on without the user's doing; on unless it is false. */
  readonly autoResume?: boolean
  readonly waitGate?: ChatWaitGate
  /** The title that the question was given on another device. */
  readonly keptTitle?: (view: QuestionView) => string | null
  readonly restorePolicy?: RestorePolicy
  /** Throws to forbid a call of any model. */
  readonly assertAiInvocation?: () => void
  readonly managedSearchFactory?: ManagedSearchFactory
  /** Boundaries laid over the budget of every tier. */
  readonly stopAfterMs?: number
  readonly hardCapMs?: number
  readonly now?: () => number
  /** Sets the service's own timers. */
  readonly after?: After
  readonly files?: Partial<FileOperations>
}
