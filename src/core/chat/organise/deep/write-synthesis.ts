/**
 * Gets a synthesis written inside the version's window. One slow seat must not use the window up: the organiser
 * has half of the time, then a shorter try at a shorter text, and what is left goes to the other seat.
 */
import type { DeepSynthesis } from '../../../../shared/question/answer/deep-synthesis'
import type { ChatBudget } from '../../../../shared/question/budget'
import type { VersionState } from '../../../../shared/question/version-state'
import { otherSlot, type SeatSlot } from '../../../../shared/question/vocabulary'
import type { SeatRequest } from '../../../seats/seat-request'
import type { SynthesisShape } from '../../prompts/requests/synthesis-writing'
import { ORGANIZER_MIN_ATTEMPT_MS, ORGANIZER_SHARES } from '../../runner/budget'
import { askSeat } from '../ask-seat'
import type { OrganizeContext } from '../organize-context'
import { cutsOf, hadItsTry, hasNoted, lastFailureCause, unusableBy } from './version-memory'

/** Failures that asking the same seat again cannot mend. */
const NOT_WORTH_RETRYING: readonly string[] = Object.freeze([
  'quota',
  'signed_out',
  'bad_key',
  'cli_too_old',
  'refused',
])

export type OrganizerTimePlan = { readonly firstMs: number; readonly retryMs: number; readonly minMs: number }

export type SynthesisWriteInput = {
  readonly runner: OrganizeContext['runner']
  readonly budget: ChatBudget
  readonly version: VersionState
  readonly parse: (slot: SeatSlot, reply: unknown) => DeepSynthesis | null
  readonly request: (slot: SeatSlot, shape: SynthesisShape, compact: boolean) => SeatRequest
}

export type AttemptResult = {
  readonly value: DeepSynthesis | null
  /** The whole run was cut, not just this attempt at its own deadline. */
  readonly stopped: boolean
}

export type SynthesisWriteResult =
  | { readonly kind: 'written'; readonly synthesis: DeepSynthesis; readonly organizer: SeatSlot }
  | { readonly kind: 'interrupted' }
  /** The seats had their try, and it came to nothing. */
  | { readonly kind: 'unfinished' }
  /** No seat could be asked at all, as without a network. */
  | { readonly kind: 'failed' }

/** Null when the time left is too short to split among three attempts. */
export function organizerPlanOf(budget: ChatBudget, remainingMs: number): OrganizerTimePlan | null {
  const { first, retry } = budget.organizerShares ?? ORGANIZER_SHARES
  const minMs = minAttemptMs(budget)
  const firstMs = Math.max(minMs, Math.floor(remainingMs * first))
  const retryMs = Math.max(minMs, Math.floor(remainingMs * retry))
  return remainingMs >= firstMs + retryMs + minMs ? { firstMs, retryMs, minMs } : null
}

function minAttemptMs(budget: ChatBudget): number {
  return budget.organizerMinAttemptMs ?? ORGANIZER_MIN_ATTEMPT_MS
}

export async function writeSynthesis(asked: SynthesisWriteInput): Promise<SynthesisWriteResult> {
  const { runner, budget, version } = asked
  const notedBefore = version.diagnostics.length
  let hasReply = false
  const input: SynthesisWriteInput = {
    ...asked,
    parse: (slot, reply) => {
      hasReply = true
      return asked.parse(slot, reply)
    },
  }
  const unwritten = (): SynthesisWriteResult => ({
    kind: hasReply || hadItsTry(version, notedBefore) ? 'unfinished' : 'failed',
  })
  const first = version.organizer
  const second = otherSlot(first)
  const minMs = minAttemptMs(budget)
  const plan = organizerPlanOf(budget, runner.remainingMs())

  const full = endOfWriting(first, await attempt(input, first, false, plan?.firstMs ?? null))
  if (full !== null) return full

  const leftMs = runner.remainingMs()
  if (
    leftMs >= 2 * minMs &&
    !NOT_WORTH_RETRYING.includes(lastFailureCause(version, first, notedBefore) ?? '')
  ) {
    version.diagnostics.push({ code: 'organizer_retry', slot: first, detail: 'compact' })
    const retryMs = Math.min(plan?.retryMs ?? Math.floor(leftMs / 2), leftMs - minMs)
    const compact = endOfWriting(first, await attempt(input, first, true, Math.max(minMs, retryMs)))
    if (compact !== null) return compact
  }

  if (runner.remainingMs() < minMs) return unwritten()
  version.diagnostics.push({ code: 'organizer_switched', slot: second, detail: `from ${first}` })
  return endOfWriting(second, await attempt(input, second, false, null)) ?? unwritten()
}

/** Null when the attempt leaves room for another. */
function endOfWriting(organizer: SeatSlot, { value, stopped }: AttemptResult): SynthesisWriteResult | null {
  if (value !== null) return { kind: 'written', synthesis: value, organizer }
  return stopped ? { kind: 'interrupted' } : null
}

/** One seat's try. A seat that cannot fill the structure is asked for paragraphs, within the same deadline. */
export async function attempt(
  input: SynthesisWriteInput,
  slot: SeatSlot,
  compact: boolean,
  deadlineMs: number | null,
): Promise<AttemptResult> {
  const { runner, version } = input
  const cut = { code: 'organizer_attempt_cut', slot, detail: compact ? 'compact' : 'full' }
  const deadline = deadlineMs === null ? undefined : runner.deadlineAfter(deadlineMs)
  const terms = { isNeeded: true, deadline, softCut: cut }
  const ask = (shape: SynthesisShape) =>
    askSeat(runner, version, input.request(slot, shape, compact), (reply) => input.parse(slot, reply), terms)
  const unusableBefore = unusableBy(version, slot)
  const cutsBefore = cutsOf(version)
  const degraded = compact || hasNoted(version, 'reply_shape_fallback')

  let result = await ask(degraded ? 'paragraphs' : 'structure')
  if (result === null && !degraded && unusableBy(version, slot) > unusableBefore)
    result = await ask('paragraphs')
  if (result === 'interrupted') return { value: null, stopped: cutsOf(version) === cutsBefore }
  return { value: result, stopped: false }
}
