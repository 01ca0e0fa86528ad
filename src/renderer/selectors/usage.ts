/** Sums of what the vendors reported for the seat calls. A sum says how exact it is. */
import { sumOrNull } from '../../shared/basics/sum-of'
import type { PhaseRow } from '../../shared/question/timing'
import type { UsageRow } from '../../shared/question/usage'
import { cutByRestart } from './timing'

type UsageField = 'output' | 'costUsd'

/**
 * "atLeast": the value is only the known part. "atMost": a part was never told, and stands in the value with the most
 * that it can be. Where nothing is known there is no sum, but null.
 */
export type UsageSum = { readonly value: number; readonly precision: 'exact' | 'atLeast' | 'atMost' }

/** Over several calls: complete when each of them has reported, and every report has the figure. */
export function usageOfCalls(calls: readonly PhaseRow[], field: UsageField): UsageSum | null {
  const usage = calls.flatMap((call) => call.usage)
  return sumOfKind(
    usage,
    field,
    calls.every((call) => isReported(call.usage, field)),
  )
}

/** Of one call: complete only when the call and each of its turns ended and reported the figure. */
export function usageOfCall(call: PhaseRow, field: UsageField): UsageSum | null {
  const allReported = isReported(call.usage, field)
  // Older files have no list of turns.
  if (call.turns === undefined && !allReported) return null
  const turns = call.turns ?? []
  // A bound covers all that a cut call may have used, unless a further attempt is under way.
  const isBounded = call.usage.some((row) => row.bound) && call.openUsage === undefined
  const ended = call.endedAt !== null && !cutByRestart(call)
  // A seat behind an API reports no turns; a call that it completed has told all there was.
  const turnsReported =
    turns.length === 0
      ? call.outcome === 'completed' && call.usage.every((row) => row.unmetered !== true)
      : turns.every((turn) => turn.endedAt !== null && isReported(turn.usage, field))
  return sumOfKind(call.usage, field, allReported && (isBounded || (ended && turnsReported)))
}

function sumOfKind(usage: readonly UsageRow[], field: UsageField, complete: boolean): UsageSum | null {
  const told = usage.filter((row) => row.bound !== true)
  const value = knownSum(complete ? usage : told, field)
  if (value === null) return null
  if (!complete) return { value, precision: 'atLeast' }
  return { value, precision: told.length === usage.length ? 'exact' : 'atMost' }
}

function knownSum(usage: readonly UsageRow[], field: UsageField): number | null {
  const known = usage.flatMap((row) => row[field] ?? [])
  return sumOrNull(known)
}

function isReported(usage: readonly UsageRow[], field: UsageField): boolean {
  return usage.length > 0 && usage.every((row) => row[field] !== undefined)
}
