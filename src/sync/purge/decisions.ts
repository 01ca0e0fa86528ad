/** What a device does about the zones that it finds, and about its user's answer to a pause. All pure. */
import type { PurgeMark } from '../engine/snapshot'
import type { EpochReason } from '../protocol/zones'
import type { EpochMetaVerdict } from '../records/epoch-meta'
import { type PurgeState, settled, settledOn } from './state'

export const PURGE_CHOICES = ['keepAndReupload', 'clearLocal', 'turnOff'] as const
type PurgeChoice = (typeof PURGE_CHOICES)[number]
export const DEFAULT_PURGE_CHOICE: PurgeChoice = 'keepAndReupload'

const REMOTE_PURGE_STEPS = [
  'cancelInFlight',
  'discardUnsynced',
  'clearDataset',
  'adoptEpoch',
  'announce',
] as const
export type RemotePurgeStep = (typeof REMOTE_PURGE_STEPS)[number]

export type CycleInput = {
  readonly accountOk: boolean
  /** The generations whose zones are listed. */
  readonly generations: readonly number[]
  /** The epoch-metas that were read, by generation. */
  readonly verdicts: ReadonlyMap<number, EpochMetaVerdict>
  /**
   * While a purge is pending, its absence makes the cycle idle, as the mark cannot be compared.
   */
  readonly writeMark?: number
}

type PauseReason = NonNullable<PurgeState['pausedFor']>
type Move = { readonly epoch: number; readonly next: PurgeState }

export type CreateDecision = Move & { readonly kind: 'create'; readonly uploadLocal: boolean }
export type RemotePurgeDecision = Move & {
  readonly kind: 'remotePurge'
  readonly steps: readonly RemotePurgeStep[]
}
export type PauseDecision = {
  readonly kind: 'pause'
  readonly why: PauseReason
  /** Whether the user is to be told. */
  readonly notice: boolean
  readonly next: PurgeState
}

/**
 * `next` is the state to go on with, and nothing here stores it. "idle" and "resumePurge" carry
 * none, so they leave the state as it was.
 */
export type CycleDecision =
  | { readonly kind: 'idle'; readonly why: 'accountMismatch' | 'switchOff' | 'purgePending' }
  | { readonly kind: 'hold'; readonly why: 'metaMissing'; readonly next: PurgeState }
  | (Move & { readonly kind: 'sync' })
  | (Move & { readonly kind: 'join'; readonly uploadLocal: boolean })
  | CreateDecision
  | RemotePurgeDecision
  | PauseDecision
  | { readonly kind: 'resumePurge'; readonly pending: Required<PurgeMark> }
  | { readonly kind: 'voidPurge'; readonly next: PurgeState }

type ChoicePlan =
  | { readonly kind: 'refused'; readonly why: 'notPaused' | 'unknownChoice' }
  | { readonly kind: 'clearLocal' }
  | { readonly kind: 'turnOff' }
  | CreateDecision

/**
 * The order matters: a wrong account or a switch that is off stops everything, and a pending purge
 * is dealt with before any zone is looked at.
 */
export function decideCycle(state: PurgeState, input: CycleInput): CycleDecision {
  if (!input.accountOk) return { kind: 'idle', why: 'accountMismatch' }
  if (!state.syncSwitch) return { kind: 'idle', why: 'switchOff' }
  if (state.purgePending !== null) return markerDecision(state, state.purgePending, input.writeMark)
  // The highest generation ever seen never falls, even when zones vanish: known 5 with zones 1 and
  // 2 stays 5. A new zone numbered one above it thus does not reuse a number that this device has
  // seen.
  const seen = { ...state, knownEpoch: Math.max(state.knownEpoch, ...input.generations) }
  if (seen.syncState === 'never') return first(seen, input)
  return seen.creatingFresh === undefined ? running(seen, input) : creating(seen, seen.creatingFresh, input)
}

/**
 * Decides from the state alone, without a look at the zones. With 4 as the known epoch,
 * "keepAndReupload" creates 5 and uploads what this device holds.
 */
export function planChoice(state: PurgeState, choice: string): ChoicePlan {
  if (state.syncState !== 'paused') return { kind: 'refused', why: 'notPaused' }
  if (choice === 'keepAndReupload') return makeOwn(state, state.knownEpoch + 1, true)
  if (choice === 'clearLocal' || choice === 'turnOff') return { kind: choice }
  return { kind: 'refused', why: 'unknownChoice' }
}

/** The generations whose epoch-meta can change the decision, highest first. */
export function metaWanted(state: PurgeState, generations: readonly number[]): number[] {
  // The floor itself is left out. Synced at 2 and creating 5 gives 4, so the meta of 5 is still
  // read; with nothing being created it is 2.
  const floor = state.syncState === 'never' ? 0 : Math.max(state.syncEpoch, (state.creatingFresh ?? 1) - 1)
  return highestFirst(generations, floor)
}

/** The generations whose own epoch-meta vouches for them, highest first. */
export function trustedAbove(
  generations: readonly number[],
  verdicts: CycleInput['verdicts'],
  floor: number,
): { readonly epoch: number; readonly reason: EpochReason }[] {
  return highestFirst(generations, floor).flatMap((epoch) => {
    const verdict = verdicts.get(epoch)
    // The meta must name the generation of the zone that holds it: one for 3 found in zone 4 does
    // not count.
    return verdict?.status === 'valid' && verdict.epoch === epoch ? [{ epoch, reason: verdict.reason }] : []
  })
}

/** An unfinished purge ends by clearing this device, so it goes on only if nothing was written since. */
function markerDecision(state: PurgeState, mark: PurgeMark, writeMark: number | undefined): CycleDecision {
  if (writeMark === undefined) return { kind: 'idle', why: 'purgePending' }
  const { fromEpoch, toEpoch } = mark
  // A mark without `toEpoch` cannot be resumed, and neither can one whose write mark differs from
  // the present one.
  if (toEpoch !== undefined && mark.writeMark === writeMark) {
    return { kind: 'resumePurge', pending: { fromEpoch, toEpoch, writeMark } }
  }
  // `awayFromSync` makes `running` pause at a purge by another device, where it would otherwise
  // clear this one unasked.
  return { kind: 'voidPurge', next: { ...state, purgePending: null, awayFromSync: true } }
}

/** A device that has not synced since it was last wiped. */
function first(seen: PurgeState, { generations, verdicts }: CycleInput): CycleDecision {
  // The highest vouched zone wins, whether purged or fresh, and nothing is uploaded from here.
  const [newest] = trustedAbove(generations, verdicts, 0)
  if (newest) return join(seen, newest.epoch, false)
  const begun = seen.creatingFresh
  // The zone that this device began is there without a valid meta, so making it goes on under the
  // same number. Any other listed zone without one means waiting.
  if (begun !== undefined && generations.includes(begun)) return makeOwn(seen, begun, false)
  return generations.length > 0 ? hold(seen) : makeOwn(seen, begun ?? seen.knownEpoch + 1, false)
}

/** A device that has synced, and has begun to make the zone `begun`. */
function creating(seen: PurgeState, begun: number, { generations, verdicts }: CycleInput): CycleDecision {
  // One below `begun`, so that the begun zone itself counts once its meta is valid.
  const trusted = trustedAbove(generations, verdicts, begun - 1)
  // `creatingFresh` is cleared so that the next cycle goes to `running` and does not take up the
  // creation again.
  if (trusted.some(isPurge)) return pause({ ...seen, creatingFresh: undefined }, 'purgeWhileAway', true)
  if (trusted[0]) return join(seen, trusted[0].epoch, true)
  // Begun 4 with only 5 listed holds until the meta of 5 can be read; with both 4 and 5 listed, 4
  // is continued.
  const isOvertaken = !generations.includes(begun) && generations.some((epoch) => epoch > begun)
  return isOvertaken ? hold(seen) : makeOwn(seen, begun, true)
}

function running(seen: PurgeState, { generations, verdicts }: CycleInput): CycleDecision {
  const isPaused = seen.syncState === 'paused'
  const trusted = trustedAbove(generations, verdicts, seen.syncEpoch)
  if (trusted[0]) {
    const { epoch } = trusted[0]
    // One purge anywhere above the synced epoch decides, not just the newest zone: a purge at 5
    // followed by a fresh 6 is still a purge, and 6 is the epoch to adopt.
    if (!trusted.some(isPurge)) return join(seen, epoch, true)
    // A device that is paused or was away leaves the clearing to its user. The notice is given
    // once, not again while it is paused for this same reason.
    if (isPaused || seen.awayFromSync)
      return pause(seen, 'purgeWhileAway', seen.pausedFor !== 'purgeWhileAway')
    return { kind: 'remotePurge', epoch, steps: REMOTE_PURGE_STEPS, next: settledOn(seen, epoch) }
  }
  // Higher zones that nothing vouches for do not disturb a device whose own zone is still listed:
  // synced at 3 with 3 and an unproven 4, it stays on 3.
  if (generations.includes(seen.syncEpoch))
    return { kind: 'sync', epoch: seen.syncEpoch, next: settled(seen) }
  // Its own zone is gone and a higher one is unproven, so it waits, since that one may yet turn
  // out to be a purge.
  if (generations.some((epoch) => epoch > seen.syncEpoch)) return hold(seen)
  // No zone at or above the synced epoch is left. An earlier reason for the pause is kept, and a
  // device already paused gives no second notice.
  return pause(seen, seen.pausedFor ?? 'zoneLost', !isPaused)
}

function makeOwn(state: PurgeState, epoch: number, uploadLocal: boolean): CreateDecision {
  return { kind: 'create', epoch, uploadLocal, next: settledOn(state, epoch) }
}

function join(state: PurgeState, epoch: number, uploadLocal: boolean): CycleDecision {
  return { kind: 'join', epoch, uploadLocal, next: settledOn(state, epoch) }
}

function hold(next: PurgeState): CycleDecision {
  return { kind: 'hold', why: 'metaMissing', next }
}

function pause(state: PurgeState, why: PauseReason, notice: boolean): PauseDecision {
  return { kind: 'pause', why, notice, next: { ...state, syncState: 'paused', pausedFor: why } }
}

function isPurge({ reason }: { readonly reason: EpochReason }): boolean {
  return reason === 'purge'
}

/**
 * The floor is excluded and duplicates go: 3, 1, 3, 5 above 1 gives 5, 3. The sort works on a
 * copy, so the caller's list keeps its order.
 */
function highestFirst(generations: readonly number[], floor: number): number[] {
  return [...new Set(generations)].filter((epoch) => epoch > floor).sort((a, b) => b - a)
}
