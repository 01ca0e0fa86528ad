/** A seat as the engine calls it, and the function that makes one. */
import type { SeatAccess, SeatIdentity } from '../../shared/question/identity'
import type { SeatSlot } from '../../shared/question/vocabulary'
import type { SeatProvider } from '../../shared/seats/seat-providers'
import type { SeatSearchLimits } from '../../shared/seats/seat-search'
import type { MaterialSource } from '../materials/material-source'
import type { SeatCallMarks } from './call/call-marks'
import type { SearchLedgers } from './call/search-ledger'
import type { ManagedSearchState } from './managed-search'
import type { SeatRequest } from './seat-request'

/** Why a reply could not be read at all. */
export type ReplyFailure = 'empty_reply' | 'non_json_reply' | 'cut_reply'

/** The addresses that a reply's own web search found, cleaned; null when it made no search. */
export type SearchedAddresses = ReadonlySet<string> | null

export interface ChatSeat {
  readonly slot: SeatSlot
  identity(): SeatIdentity
  capabilities(): SeatAccess
  /** Who answered that request, where that can differ from `identity`. */
  identityFor?(request: SeatRequest): SeatIdentity
  /** Asked with the very record that was given to `call`. */
  replyFailure?(request: SeatRequest): ReplyFailure | null
  /** Of the reply to that request. Asked with the very record that was given to `call`. */
  searchedAddresses?(request: SeatRequest): SearchedAddresses
  /** Whether its vendor refuses it the web search that the question allows. */
  lacksSearch?(): boolean
  /**
   * The reply as a JSON value, normally an object; null when none could be read. A seat that answers alone may do so in
   * plain words, which come as a text. Rejects with a `SeatFailure`, and with the abort error once the signal has
   * aborted.
   */
  call(request: SeatRequest, marks: SeatCallMarks, signal: AbortSignal): Promise<unknown>
  /** Resolves when the seat has let go of what it holds. */
  close?(): Promise<void>
  /** Resolves when the seat has no work left. */
  idle?(): Promise<void>
}

export type SeatFactory = (
  slot: SeatSlot,
  provider: SeatProvider,
  /** A folder of the seat's own, for seats that work in one. */
  workspace: string,
  materials?: MaterialSource | null,
  /** Given when the seats may search the web. */
  search?: SeatSearchLimits | null,
  /** For searches that the program runs for a seat; the API seats have no use for it. */
  managedSearch?: ManagedSearchState | null,
  searchLedgers?: SearchLedgers | null,
) => ChatSeat
