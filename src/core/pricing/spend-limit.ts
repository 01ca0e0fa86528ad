/** The question that is asked before seat calls start: has a seat spent what it may? */
import type { ChatBudget } from '../../shared/question/budget'
import type { TimingReport } from '../../shared/question/timing'
import type { SpendHold } from '../../shared/question/version-state'
import { SEAT_SLOTS, type SeatSlot } from '../../shared/question/vocabulary'
import { billedPerToken, identityOf, seatMeteringOf } from './seat-metering'
import {
  DEFAULT_SPEND_LINE_USD,
  nextLineAbove,
  raisedLineUsd,
  raisesReaching,
  type UserLines,
  userLineBase,
} from './spend-line'

const SEAT_OUTPUT_TOKEN_CAP = 600_000

export type SpendLimit =
  | {
      readonly slot: SeatSlot
      readonly kind: 'usd'
      readonly spent: number
      /** The line in force. */
      readonly cap: number
      /** The line that a raise offers. */
      readonly next: number
      /**
       * "unavailable": something billed could not be priced; `spent` is the part that could. "ceiling": a part of it is
       * counted at the ceiling price.
       */
      readonly metering?: SpendHold['metering']
    }
  | {
      readonly slot: SeatSlot
      readonly kind: 'output'
      /** Output tokens, as the cap. */
      readonly spent: number
      readonly cap: number
    }

export type SpendReading = UserLines & {
  /** Output tokens count from here; absent for the whole version. */
  readonly windowStartedAt?: number
  /** Whether the dollar line does not hold for this version. */
  readonly waiveUsd?: boolean
}

/** The first limit that a seat has reached, dollars before tokens; null when calls may start. */
export function spendLimitHit(
  report: TimingReport,
  budget: Pick<ChatBudget, 'seatOutputTokenCap'>,
  questionVersion: number,
  raises = 0,
  reading: SpendReading = {},
): SpendLimit | null {
  if (reading.waiveUsd !== true) {
    const [first, second] = SEAT_SLOTS.flatMap(
      (slot) => dollarLimit(report, questionVersion, slot, raises, reading) ?? [],
    )
    if (first !== undefined && second !== undefined && first.metering !== 'unavailable') {
      // The user is asked once: the raises that the second seat needs count for both.
      const needed = raisesReaching(lineBase(report, second.slot, reading), second.next)
      const line = raisedLineUsd(lineBase(report, first.slot, reading), needed)
      return { ...first, next: Math.max(first.next, line) }
    }
    if (first !== undefined) return first
  }

  const cap = budget.seatOutputTokenCap ?? SEAT_OUTPUT_TOKEN_CAP
  for (const slot of SEAT_SLOTS) {
    const spent = seatMeteringOf(report, questionVersion, slot, reading.windowStartedAt).outputTokens
    if (spent >= cap) return { slot, kind: 'output', spent, cap }
  }
  return null
}

function lineBase(report: TimingReport, slot: SeatSlot, lines: UserLines): number {
  const vendor = identityOf(report, slot)?.vendor
  return vendor === undefined ? DEFAULT_SPEND_LINE_USD : userLineBase(lines, vendor)
}

function dollarLimit(
  report: TimingReport,
  questionVersion: number,
  slot: SeatSlot,
  raises: number,
  lines: UserLines,
): Extract<SpendLimit, { kind: 'usd' }> | null {
  const identity = identityOf(report, slot)
  if (identity === null || !billedPerToken(identity)) return null
  const base = lineBase(report, slot, lines)
  const cap = raisedLineUsd(base, raises)
  const { usd, unmetered, pricedUsd, atCeiling } = seatMeteringOf(report, questionVersion, slot)

  if (unmetered && identity.billing === 'api') {
    return { slot, kind: 'usd', spent: pricedUsd, cap, next: cap, metering: 'unavailable' }
  }
  // With a line of 0 nothing may be spent, so not even the first call may start.
  if (cap === 0 || (usd !== null && usd >= cap)) {
    const spent = usd ?? 0
    const next = nextLineAbove(base, raises, spent)
    return { slot, kind: 'usd', spent, cap, next, ...(atCeiling && { metering: 'ceiling' }) }
  }
  return null
}
