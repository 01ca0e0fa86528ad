/** What the cross-checks did with the facts of a version. Views are judged on their reasoning and counted apart. */
import { KINDS } from '../../../../shared/question/answer/deep-structure'
import type { DeepAnswer } from '../../../../shared/question/answer/deep-synthesis'
import type { CheckedClaim, CheckFinding } from '../../../../shared/question/checks'
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../../shared/question/vocabulary'
import { claimById } from '../../../../shared/rules/claim-ids'
import { isFact } from '../../../../shared/rules/claim-nature'
import { textClaimIds } from '../../../../shared/rules/deep-answer'
import { COUNTED_VERDICTS } from '../../../../shared/rules/verdicts/check-verdicts'
import { isTakenBack } from '../../../selectors/findings'
import { isWarnMark } from '../../../selectors/marks'
import { checkOf, settledClaims, standingClaims } from '../../../selectors/version'
import type { Translate } from '../../../texts/i18n'
import { seatProduct } from '../../model/seats'

const wasChecked = ({ verdict }: CheckFinding) => verdict !== 'not_checked'

export function viewClaimCount(version: VersionState): number {
  return SEAT_SLOTS.flatMap((slot) => version.initial[slot]?.claims ?? []).filter((claim) => !isFact(claim))
    .length
}

function factFindings(version: VersionState, reviewer: SeatSlot): CheckFinding[] {
  const findings = checkOf(version, reviewer)?.findings ?? []
  return findings.filter(({ targetClaimId }) => isFact(claimById(version, targetClaimId)))
}

/** Shown as "facts checked", so a finding that says "not checked" does not count. */
export function factFindingCount(version: VersionState): number {
  return SEAT_SLOTS.flatMap((reviewer) => factFindings(version, reviewer)).filter(wasChecked).length
}

/** One line for each reviewer. One who judged no fact gets none: its silence is no all-clear. */
export function factCheckLines(t: Translate, view: QuestionView, version: VersionState): string[] {
  return SEAT_SLOTS.flatMap((reviewer) => {
    const findings = factFindings(version, reviewer).filter(wasChecked)
    if (findings.length === 0) return []
    const target = otherSlot(reviewer)
    return t('chat.detail.checks.line', {
      rev: seatProduct(view, version, reviewer, 'check'),
      target: seatProduct(view, version, target),
      n: new Set(findings.map(({ targetClaimId }) => targetClaimId)).size,
      result: resultText(t, version, findings),
    })
  })
}

function resultText(t: Translate, version: VersionState, findings: readonly CheckFinding[]): string {
  const counts = [
    ...COUNTED_VERDICTS.map(
      (verdict) => [verdict, findings.filter((each) => each.verdict === verdict).length] as const,
    ),
    ['takenBack', findings.filter((each) => isTakenBack(version, each)).length] as const,
  ]
  const parts = counts.flatMap(([key, n]) => (n === 0 ? [] : t(`chat.summary.result.${key}`, { n })))
  return parts.join(t('chat.comma'))
}

/** The facts that the check did not let pass as they stand. Of a deep answer nothing else tells what it has left out. */
export function openFacts(version: VersionState): CheckedClaim[] {
  const settled = settledClaims(version)
  const isOpen = ({ claim: { claimId }, mark }: CheckedClaim) => {
    const end = settled.get(claimId)
    const isTold = end === undefined || (end === 'dropped' && version.answer?.tier === 'deep')
    return isTold && (mark === 'conditional' || isWarnMark(mark))
  }
  return standingClaims(version).filter((entry) => isFact(entry.claim) && isOpen(entry))
}

export function usedClaimIds(answer: DeepAnswer): Set<string> {
  const inStructure = KINDS.flatMap(
    (kind) => answer.structure?.[kind].flatMap(({ claimIds }) => claimIds) ?? [],
  )
  return new Set([...textClaimIds(answer), ...inStructure])
}
