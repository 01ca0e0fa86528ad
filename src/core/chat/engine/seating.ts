/** The seats of a question. A seat is let in only when it can do nothing but answer and, with web on, search. */
import { posix } from 'node:path'
import type { SeatAccess, SeatIdentity } from '../../../shared/question/identity'
import type { QuestionSnapshot } from '../../../shared/question/snapshot'
import { SEAT_SLOTS, type SeatSlot, type WebAccess } from '../../../shared/question/vocabulary'
import type { SeatVendor } from '../../../shared/seats/seat-providers'
import type { ChatSeat } from '../../seats/chat-seat'
import type { Seats } from '../runner/phase-call'

type AccessBySlot = Partial<Record<SeatSlot, SeatAccess>>

export class Seating {
  readonly slots: readonly SeatSlot[]
  /** Checks, evidence and the organiser exist only where two seats answer. */
  readonly isPair: boolean
  readonly #web: WebAccess
  readonly #access: AccessBySlot = {}

  /** Throws for a seat that is missing or may not sit here. `directory` is where the question's pages are kept. */
  constructor(
    readonly seats: Seats,
    { tier, web }: QuestionSnapshot,
    private readonly directory: string | null,
  ) {
    this.isPair = tier !== 'single'
    this.slots = this.isPair ? SEAT_SLOTS : ['A']
    this.#web = web
    for (const slot of this.slots) this.#access[slot] = admit(this.seat(slot), slot)
    this.#check(this.#access)
  }

  seat(slot: SeatSlot): ChatSeat {
    const seat = this.slots.includes(slot) ? this.seats[slot] : undefined
    if (seat === undefined) throw new Error(`chat_seat_missing: ${slot}`)
    return seat
  }

  vendorOf(slot: SeatSlot): SeatVendor {
    return this.seat(slot).identity().vendor
  }

  identityOf(slot: SeatSlot): SeatIdentity {
    return this.captureIdentity(slot, this.seat(slot))()
  }

  /**
   * A reader of the producer's identity, with the access that the slot has now, even if another seat takes the slot later.
   */
  captureIdentity(slot: SeatSlot, producer: ChatSeat): () => SeatIdentity {
    const access = this.#access[slot]
    return () => ({ ...producer.identity(), ...(access === undefined ? {} : { access: { ...access } }) })
  }

  /** Nothing changes when it throws. */
  replace(slot: SeatSlot, seat: ChatSeat): void {
    if (!this.slots.includes(slot)) throw new Error(`chat_seat_not_in_tier: ${slot}`)
    const access = admit(seat, slot)
    this.#check({ [slot]: access })
    this.seats[slot] = seat
    this.#access[slot] = access
  }

  #check(access: AccessBySlot): void {
    if (this.directory !== null) checkQuestionDirectory(this.directory, access)
    checkWebAccess(this.#web, access)
  }
}

export function admit(seat: ChatSeat, slot: SeatSlot): SeatAccess {
  if (seat.slot !== slot) throw new Error(`chat_seat_slot_mismatch: ${slot} holds ${seat.slot}`)
  const { writesFiles, runsCommands, web, workspace } = seat.capabilities()
  if (writesFiles || runsCommands) {
    throw new Error(
      `chat_seat_not_read_only: ${slot} writesFiles=${writesFiles} runsCommands=${runsCommands}`,
    )
  }
  if (web !== 'none' && web !== 'read_only_search') throw new Error(`chat_seat_web_access: ${slot} ${web}`)
  return { writesFiles: false, runsCommands: false, web, workspace }
}

/** A seat must not get at the stored pages, against which its quotes are tested. */
export function checkQuestionDirectory(directory: string, access: AccessBySlot): void {
  const folder = comparable(directory)
  for (const slot of SEAT_SLOTS) {
    const workspace = access[slot]?.workspace
    if (workspace === undefined || workspace === null) continue
    const own = comparable(workspace)
    if (own.startsWith(folder) || folder.startsWith(own)) {
      throw new Error(`chat_source_directory_in_seat_workspace: ${slot}`)
    }
  }
}

export function checkWebAccess(web: WebAccess, access: AccessBySlot): void {
  const searching = SEAT_SLOTS.find((slot) => (access[slot]?.web ?? 'none') !== 'none')
  if (web === 'off' && searching !== undefined)
    throw new Error(`chat_seat_web_search_while_offline: ${searching}`)
}

/** With one closing slash, and in lower case for the file systems that ignore it. */
function comparable(path: string): string {
  return posix.join(path, '/').toLowerCase()
}
