/** The organisers ask one seat at a time. */
import type { Diagnostic } from '../../../shared/question/diagnostic'
import type { VersionState } from '../../../shared/question/version-state'
import type { SeatRequest } from '../../seats/seat-request'
import type { GroupTerms } from '../runner/phase-call'
import type { OrganizeContext } from './organize-context'

/** What `parse` made of the reply; null when the call failed or the reply was of no use. */
export async function askSeat<Value extends object>(
  runner: OrganizeContext['runner'],
  version: VersionState,
  request: SeatRequest,
  parse: (reply: unknown) => Value | null,
  terms?: GroupTerms,
): Promise<Value | null | 'interrupted'> {
  const calls = [{ slot: request.slot, phase: request.phase, request, parse }]
  const { results, interrupted } = await runner.run(version, calls, {}, terms)
  return interrupted ? 'interrupted' : (results[request.slot] ?? null)
}

/** Enters what a reader noted into the version, and hands its reading on. */
export function recorded<Reading extends { readonly diagnostics: readonly Diagnostic[] }>(
  version: VersionState,
  reading: Reading,
): Reading {
  for (const diagnostic of reading.diagnostics) version.diagnostics.push(diagnostic)
  return reading
}
