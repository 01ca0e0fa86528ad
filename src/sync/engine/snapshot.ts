/** What the engine keeps between runs, inside the sidecar, and the check that it passes before it is restored. */
import { z } from 'zod'
import { isRecord } from '../../shared/basics/is-record'
import { nameProblem } from '../records/diagnostics'
import { isQuarantineReason, type QuarantineReason } from '../records/inbound-rules'

/** A purge that this device began and has not finished. */
export type PurgeMark = { readonly fromEpoch: number; readonly toEpoch?: number; readonly writeMark?: number }

/** The stored state of a generation driver. */
export type PurgeSnapshot = {
  /**
   * At least `syncEpoch`, which is 0 exactly while `syncState` is 'never'. `purgeSnapshot` refuses
   * a stored state that breaks either rule.
   */
  readonly knownEpoch: number
  readonly syncEpoch: number
  readonly syncState: 'never' | 'active' | 'paused'
  readonly purgePending: PurgeMark | null
  /**
   * Set exactly while `syncState` is 'paused', and null in the two other states.
   */
  readonly pausedFor: 'zoneLost' | 'purgeWhileAway' | null
  readonly awayFromSync: boolean
  readonly creatingFresh?: number
  readonly remoteNoticeOwed?: true
}

export type QuarantineRow = {
  readonly recordType: string
  readonly recordName: string
  readonly reason: QuarantineReason
}

/** "released": the user has agreed that a lost zone is filled again. */
export type ZoneLoss = 'paused' | 'released'

export type EngineSnapshot = {
  readonly boundAccountId: string | null
  readonly changeToken: string | null
  /**
   * Only the keys are kept, not their versions: the engine's constructor marks each one again,
   * which gives it a new version.
   */
  readonly pendingKeys: readonly string[]
  readonly quarantined?: readonly QuarantineRow[]
  readonly quarantineDropped?: number
  readonly purge?: PurgeSnapshot
  /** A refill is owed. */
  readonly reconcile?: true
  readonly zoneLost?: ZoneLoss
  /**
   * Keys of records that an earlier account held. A key that is also queued is left out when the
   * snapshot is made, because the user has changed that record since.
   */
  readonly unreported?: readonly string[]
}

export class SnapshotRejectedError extends RangeError {
  override readonly name = 'SnapshotRejectedError'

  constructor(readonly reason: string) {
    super(`snapshot refused: ${reason}`)
  }
}

const count = z.int().nonnegative()
const generation = z.int().positive()
const text = z.string().min(1)

/**
 * A mark without `toEpoch` is valid. With one, the target must lie above the start: 3 to 4 passes,
 * 3 to 3 does not.
 */
const purgeMark = z
  .object({ fromEpoch: generation, toEpoch: generation.optional(), writeMark: count.optional() })
  .refine(({ fromEpoch, toEpoch }) => toEpoch === undefined || toEpoch > fromEpoch)

/**
 * The fields are checked against each other as well as one by one. `syncEpoch` 1 with 'never' is
 * refused, and so is 'paused' with `pausedFor` null, or `creatingFresh` 2 while `syncEpoch` is
 * already 2.
 */
const purgeSnapshot = z
  .object({
    knownEpoch: count,
    syncEpoch: count,
    syncState: z.enum(['never', 'active', 'paused']),
    purgePending: purgeMark.nullable(),
    pausedFor: z.enum(['zoneLost', 'purgeWhileAway']).nullable(),
    awayFromSync: z.boolean(),
    creatingFresh: generation.optional(),
    remoteNoticeOwed: z.literal(true).optional(),
  })
  .refine(
    ({ knownEpoch, syncEpoch, syncState, pausedFor, creatingFresh }) =>
      syncEpoch <= knownEpoch &&
      (creatingFresh === undefined || creatingFresh > syncEpoch) &&
      (syncState === 'never') === (syncEpoch === 0) &&
      (syncState === 'paused') === (pausedFor !== null),
  )

const quarantineRows = z.array(
  z.object({ recordType: text, recordName: text, reason: z.custom<QuarantineReason>(isQuarantineReason) }),
)
/**
 * The prefix has to be checked here, since `parseKey` takes whatever is not "F/" or "C/" for a
 * body: "X/q" would be queued as the body of "q". A bare "F/" has no id and is refused too.
 */
const pendingKeys = z.array(z.string().regex(/^[FCB]\/.+$/))
const quarantineExtras = z.object({
  quarantineDropped: count.optional(),
  quarantined: z.array(z.object({ recordName: text.refine((name) => !nameProblem(name)) })).optional(),
})

/**
 * The parsed result is dropped, so the caller goes on with the stored object itself, including
 * keys that the schema does not name.
 */
function fits(schema: z.ZodType, value: unknown): boolean {
  return schema.safeParse(value).success
}

export function validMark(value: unknown): value is PurgeMark {
  return fits(purgeMark, value)
}

function isPurgeSnapshot(value: unknown): value is PurgeSnapshot {
  return fits(purgeSnapshot, value)
}

/** The reason for which a stored snapshot is refused; null when it is accepted. */
export function validateSnapshot(stored: unknown): string | null {
  if (!isRecord(stored)) return 'notAnObject'
  // The engine writes no version into its snapshots, so a missing one has to pass like 1.
  if (!fits(z.literal(1).optional(), stored.version)) return 'unknownVersion'
  if (!fits(text.nullable(), stored.boundAccountId)) return 'badBoundAccount'
  if (!fits(text.nullable(), stored.changeToken)) return 'badChangeToken'
  // With no bound account the next cycle binds whichever one is signed in, and would then pull
  // there with a token from elsewhere.
  if (stored.changeToken !== null && stored.boundAccountId === null) return 'tokenWithoutAccount'
  if (!Array.isArray(stored.pendingKeys)) return 'pendingKeysMissing'
  if (!fits(pendingKeys, stored.pendingKeys)) return 'badPendingKey'
  if (!fits(quarantineRows.optional(), stored.quarantined)) return 'badQuarantined'
  if (stored.purge !== undefined && !isPurgeSnapshot(stored.purge)) return 'badPurgeState'
  if (!fits(z.enum(['paused', 'released']).optional(), stored.zoneLost)) return 'badZoneLost'
  if (!fits(z.array(text).optional(), stored.unreported)) return 'badUnreported'
  return null
}

export function snapshotExtraProblem(stored: unknown): 'badQuarantined' | null {
  return fits(quarantineExtras, stored) ? null : 'badQuarantined'
}

export function assertSnapshot(stored: unknown): asserts stored is EngineSnapshot {
  // The extras come second, so a snapshot with several problems is reported under the first reason
  // that `validateSnapshot` finds.
  const reason = validateSnapshot(stored) ?? snapshotExtraProblem(stored)
  if (reason !== null) throw new SnapshotRejectedError(reason)
}
