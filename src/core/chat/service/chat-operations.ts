/** What the window's requests ask of the chat service, and so what every guard in front of it answers like. */
import type { IpcInputs } from '../../../shared/ipc/inputs'
import type { ChatListItem, ChatListPage } from '../../../shared/library'
import type { MaterialView } from '../../../shared/question/materials'
import type { QuestionView } from '../../../shared/question/view'
import type { InterjectionMode, SeatSlot } from '../../../shared/question/vocabulary'
import type { ChatSeatsView } from '../../../shared/seats/chat-seats'
import type { MaterialInput } from '../../materials/intake/reading'

type Awaitable<Value> = Value | Promise<Value>

export interface ChatService {
  list(): Awaitable<readonly ChatListItem[]>
  listPage(input: IpcInputs['chat.listPage']): Awaitable<ChatListPage>
  /** Answers at once, because a guard decides by it before an operation that answers at once. */
  get(questionId: string): QuestionView | null
  /** Resolves once the question is saved and running. */
  ask(input: IpcInputs['chat.ask']): Promise<{ readonly questionId: string }>
  interject(
    questionId: string,
    text: string,
    mode: InterjectionMode,
    materials: readonly MaterialInput[],
    /** Whose draft the user was reading when they began to write. */
    begunOn?: SeatSlot,
  ): Promise<{ readonly messageId: string; readonly questionVersion: number }>
  interruptNow(questionId: string): Awaitable<{ readonly escalated: boolean; readonly reason: string | null }>
  switchSeat(
    questionId: string,
    slot: SeatSlot,
    seat: IpcInputs['chat.switchSeat']['seat'],
  ): Promise<{ readonly switched: boolean; readonly reason: string | null; readonly resumed: boolean }>
  stop(questionId: string): Awaitable<{ readonly stopped: boolean; readonly reason?: string }>
  continueCheck(questionId: string): Awaitable<{ readonly started: boolean; readonly reason?: string }>
  wrapUp(questionId: string): Awaitable<{ readonly wrapped: boolean; readonly reason?: string }>
  remove(questionId: string): Promise<{ readonly deleted: boolean }>
  seats(): ChatSeatsView
  prepareMaterials(
    materials: readonly MaterialInput[],
  ): Promise<{ readonly materials: readonly MaterialView[] }>
  /** Stops every running question and writes it as interrupted; waits 3 s at most unless told otherwise. */
  dispose(waitMs?: number): Promise<void>
}
