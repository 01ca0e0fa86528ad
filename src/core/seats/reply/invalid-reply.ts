/** How every reader reports a reply that does not fit its form. */
import type { z } from 'zod'
import type { Diagnostic } from '../../../shared/question/diagnostic'
import type { SeatSlot } from '../../../shared/question/vocabulary'

export type ReadIssue = Pick<z.core.$ZodIssue, 'path' | 'message'>

/** The diagnostics are saved with the question, and a long list can be amiss in every entry. */
const ISSUES_SHOWN = 100

export function invalidReply(slot: SeatSlot, issues: readonly ReadIssue[]): Diagnostic {
  const told = issues.slice(0, ISSUES_SHOWN).map((issue) => `${issue.path.join('.')}: ${issue.message}`)
  if (issues.length > ISSUES_SHOWN) told.push(`and ${issues.length - ISSUES_SHOWN} more`)
  return { code: 'reply_invalid', slot, detail: told.join('; ') }
}

const PATCH_ISSUES_SHOWN = 3

/** Why a patch that does not fit its form cannot be used. */
export function invalidPatch(issues: readonly ReadIssue[]): string {
  const shown = issues.slice(0, PATCH_ISSUES_SHOWN)
  return `invalid: ${shown.map((issue) => `${issue.path.join('.')} ${issue.message}`).join('; ')}`
}
