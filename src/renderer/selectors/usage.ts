/** Sums of what the vendors reported for the seat calls. A sum says whether it is all there was. */
import { sumOrNull } from '../../shared/basics/sum-of'
import type { PhaseRow } from '../../shared/question/timing'
import type { UsageRow } from '../../shared/question/usage'
import { cutByRestart } from './timing'

type UsageField = 'output' | 'costUsd'

/** Not `whole`: the value is only the known part. Where nothing is known there is no sum, but null. */
export type UsageSum = { readonly value: number; readonly whole: boolean }

/** Over several calls: whole when each of them has reported, and every report has the figure. */
export function usageOfCalls(calls: readonly PhaseRow[], field: UsageField): UsageSum | null {
  const value = knownSum(
    calls.flatMap((call) => call.usage),
    field,
  )
  return value === null ? null : { value, whole: calls.every((call) => isReported(call.usage, field)) }
}

/** Of one call: whole only when the call and each of its turns ended and reported the figure. */
export function usageOfCall(call: PhaseRow, field: UsageField): UsageSum | null {
  const value = knownSum(call.usage, field)
  const allReported = isReported(call.usage, field)
  // Older files have no list of turns.
  if (value === null || (call.turns === undefined && !allReported)) return null
  const turns = call.turns ?? []
  const ended = call.endedAt !== null && !cutByRestart(call)
  // A seat behind an API reports no turns; a call that it completed has told all there was.
  const turnsReported =
    turns.length === 0
      ? call.outcome === 'completed' && call.usage.every((row) => row.unmetered !== true)
      : turns.every((turn) => turn.endedAt !== null && isReported(turn.usage, field))
  return { value, whole: ended && turnsReported && allReported }
}

function knownSum(usage: readonly UsageRow[], field: UsageField): number | null {
  const known = usage.flatMap((row) => row[field] ?? [])
  return sumOrNull(known)
}

function isReported(usage: readonly UsageRow[], field: UsageField): boolean {
  return usage.length > 0 && usage.every((row) => row[field] !== undefined)
}
