/** Whose first answer stands at the top of a version that no organiser wrote: the best founded one. */
import type { FirstAnswer } from '../../../shared/question/answer/first-answer'
import type { ClaimMark } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import { advisingSlot } from '../../../shared/rules/quick-groups'
import { present } from './version-state'

const BEST_FIRST: readonly ClaimMark[] = ['agreed', 'conditional', 'one_sided', 'unsupported', 'disputed']

export function leadingAnswer(version: VersionState): FirstAnswer | null {
  const advising = advisingSlot(version)
  const rank = ({ slot }: FirstAnswer) =>
    slot === advising ? -1 : BEST_FIRST.indexOf(version.conclusionChecks?.[slot]?.mark ?? 'one_sided')
  return present(version.initial).sort((one, other) => rank(one) - rank(other))[0] ?? null
}
