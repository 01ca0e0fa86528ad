/** What the room derives from the shown question. These functions take a damaged view as well as a sound one. */
import type { QuestionView } from '../../shared/question/view'
import { QUESTION_TIERS, type QuestionTier } from '../../shared/question/vocabulary'
import type { ChatSeatsView } from '../../shared/seats/chat-seats'
import type { SeatProvider } from '../../shared/seats/seat-providers'
import { seatRows } from '../selectors/seat-rows'
import type { LampKind } from '../selectors/stages'
import { currentVersion } from '../selectors/version'

export type UnreadableReason = 'state_unreadable' | 'seat_pair_invalid' | 'other_device'

export type ComposerState = 'idle' | 'running' | 'done' | 'closed'

export type TopbarSeats = {
  readonly a: SeatProvider
  readonly b: SeatProvider | null
  /** In the order of the seats; empty unless the question runs. */
  readonly lamps: readonly LampKind[]
}

/** With such a reason, nothing of the view but its id, title, run and `degraded` may be relied on. */
export function unreadableReason({ run, degraded }: QuestionView): UnreadableReason | null {
  const reason = run.notResumableReason
  if (reason === 'other_device') return degraded === undefined ? null : reason
  return reason === 'state_unreadable' || reason === 'seat_pair_invalid' ? reason : null
}

export function composerState(view: QuestionView | null, resumable: boolean): ComposerState {
  if (view === null) return 'idle'
  if (!resumable) return 'closed'
  return view.run.status === 'running' ? 'running' : 'done'
}

/** The seats of a readable question. */
export function questionSeats(view: QuestionView): TopbarSeats {
  const running = view.run.status === 'running' ? currentVersion(view) : undefined
  return {
    a: view.seats.A.provider,
    b: view.tier === 'single' ? null : view.seats.B.provider,
    lamps: running === undefined ? [] : seatRows(view, running).map((row) => row.lamp),
  }
}

/** The seats that a new question of this tier would get. */
export function configuredSeats(seats: ChatSeatsView | null, tier: QuestionTier): TopbarSeats | null {
  if (seats === null) return null
  return tier === 'single'
    ? { a: seats.single, b: null, lamps: [] }
    : { a: seats[tier].A, b: seats[tier].B, lamps: [] }
}

/** What a new question takes over from a closed one, as far as it can still be read. */
export function askedAgain(view: QuestionView): {
  readonly text: string
  readonly tier?: QuestionTier | undefined
} {
  const text: unknown = view.degraded?.question ?? view.snapshot.question
  return {
    text: typeof text === 'string' ? text : '',
    tier: QUESTION_TIERS.find((tier) => tier === view.tier),
  }
}
