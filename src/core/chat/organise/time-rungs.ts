/** A phase that ran out of time stands a rung higher each time, and its requests say so and ask for less. */
import type { SeatPhase } from '../../../shared/question/vocabulary'
import type { SeatRequest } from '../../seats/seat-request'

type Limits = SeatRequest['limits']

export const RUNG_LINES = Object.freeze({
  1: 'An earlier window of this step ran out of time before it finished. Keep your own reasoning short and reply directly.',
  2: 'An earlier window of this step ran out of time twice. Do not search the web again: answer from the material you were given, and keep the reply as short as the format allows.',
  3: 'This step has run out of time three times. Reply with the least the format allows: the answer first, no preamble.',
})

/** The words by which the window tells what each rung changed. */
const CHANGED = Object.freeze({
  1: ['shorter_reasoning'],
  2: ['shorter_reasoning', 'no_new_search', 'fewer_points'],
  3: ['shorter_reasoning', 'no_new_search', 'fewer_points', 'shortest_reply'],
} as const)

/** The phases whose replies are bounded by the limits. */
const SHRINKING_PHASES: readonly SeatPhase[] = Object.freeze(['initial', 'respond', 'cross_check'])
const SECOND_RUNG_SHARE = 0.75
const LAST_RUNG_ISSUES = 3

export function changedTokens(rung: number): string[] {
  return rung <= 0 ? [] : [...CHANGED[rowOf(rung)]]
}

export function adaptRequest(request: SeatRequest, rung: number): SeatRequest {
  if (rung <= 0) return request
  const row = rowOf(rung)
  const line = rung > row ? `${RUNG_LINES[row]} (window ${rung + 1})` : RUNG_LINES[row]
  return {
    ...request,
    instructions: [...request.instructions, line],
    limits:
      row > 1 && SHRINKING_PHASES.includes(request.phase) ? shrunk(request.limits, row) : request.limits,
  }
}

/** Rungs above the third change nothing more. */
function rowOf(rung: number): keyof typeof RUNG_LINES {
  if (rung >= 3) return 3
  return rung >= 2 ? 2 : 1
}

function shrunk({ minClaims, maxClaims, maxIssues }: Limits, row: number): Limits {
  const share = (limit: number, least: number) => Math.max(least, Math.floor(limit * SECOND_RUNG_SHARE))
  return {
    minClaims,
    maxClaims: Math.min(maxClaims, row === 2 ? share(maxClaims, minClaims) : Math.max(minClaims, 1)),
    maxIssues: Math.min(maxIssues, row === 2 ? share(maxIssues, 1) : LAST_RUNG_ISSUES),
  }
}
