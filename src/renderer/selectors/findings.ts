/** What the two cross-checks of a version found, and what a stopped version has still to do. */
import type { AnswerClaim } from '../../shared/question/answer/first-answer'
import type { CheckFinding, CrossCheckRecord } from '../../shared/question/checks'
import type { VersionState } from '../../shared/question/version-state'
import type { QuestionView } from '../../shared/question/view'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../shared/question/vocabulary'
import { conclusionsCoincide, reversalsOf, unheardSeats } from '../../shared/rules/dispute'
import { allFindings, ISSUE_VERDICTS } from '../../shared/rules/verdicts/check-verdicts'
import { isWarnMark } from './marks'
import { checkedById, checkOf, landedSlots, phasesOf, settledClaims, standingClaims } from './version'

/** Either a finding, or how the reviewer corrects the question's premise. */
export type FindingRow = { readonly reviewer: SeatSlot; readonly target: SeatSlot } & (
  | { readonly finding: CheckFinding; readonly premise: null }
  | { readonly finding: null; readonly premise: string }
)

export type StopItem =
  | { readonly kind: 'bothInitial' | 'organize' | 'review' }
  | { readonly kind: 'initial'; readonly slot: SeatSlot }
  /** What the author makes of the changes in its reply. */
  | { readonly kind: 'decision'; readonly reviewer: SeatSlot; readonly target: SeatSlot }
  | {
      readonly kind: 'check'
      readonly reviewer: SeatSlot
      readonly target: SeatSlot
      /** The open findings; null while the check is pending. */
      readonly found: number | null
    }

/**
 * What a check found wrong and nobody has taken back. A claim that was put right counts still; one that was left out, or
 * gave its place to a statement of a source, does not.
 */
export function openFindings(version: VersionState, check: CrossCheckRecord): CheckFinding[] {
  const checked = checkedById(version)
  const settled = settledClaims(version)
  return allFindings(check).filter(
    ({ verdict, targetClaimId }) =>
      ISSUE_VERDICTS.has(verdict) &&
      !['dropped', 'kept'].includes(settled.get(targetClaimId) ?? '') &&
      checked.get(targetClaimId)?.replacedBy === undefined,
  )
}

/** Whether the reviewer has given up its objection since. */
export function isTakenBack(version: VersionState, { verdict, targetClaimId }: CheckFinding): boolean {
  return ISSUE_VERDICTS.has(verdict) && settledClaims(version).get(targetClaimId) === 'kept'
}

/** Where a seat thought again. Objections to claims that were corrected are left out, since they were right. */
export function toldReversals(version: VersionState): ReturnType<typeof reversalsOf> {
  const settled = settledClaims(version)
  return reversalsOf(version).filter(({ objection }) => settled.get(objection.targetClaimId) !== 'corrected')
}

/** The claims of the other seat on which the check passed a verdict. */
export function judgedClaims(version: VersionState, { target, findings }: CrossCheckRecord): AnswerClaim[] {
  const judged = new Set(
    findings.filter(({ verdict }) => verdict !== 'not_checked').map(({ targetClaimId }) => targetClaimId),
  )
  return version.initial[target]?.claims.filter(({ claimId }) => judged.has(claimId)) ?? []
}

/** What corrects the premise first; within each kind, the check that ended first. */
export function findingRows(view: QuestionView, version: VersionState): FindingRow[] {
  const calls = phasesOf(view, version)
  const endOf = ({ reviewer }: CrossCheckRecord) =>
    calls.find((row) => row.slot === reviewer && row.phase === 'cross_check')?.endedAt ??
    Number.MAX_SAFE_INTEGER
  const checks = checksOf(version).sort((a, b) => endOf(a) - endOf(b))
  return [
    ...checks.flatMap(({ reviewer, target, premiseIssue }) =>
      premiseIssue ? [{ reviewer, target, finding: null, premise: premiseIssue }] : [],
    ),
    ...checks.flatMap((check) =>
      openFindings(version, check).map((finding) => ({
        reviewer: check.reviewer,
        target: check.target,
        finding,
        premise: null,
      })),
    ),
  ]
}

/**
 * Both seats judged something of the other's and objected to nothing. Having no open findings is less: a check may
 * be missing, may have declined, or may have found a fault that a source statement has mended since.
 */
export function bothFoundNothing(version: VersionState): boolean {
  return SEAT_SLOTS.every((slot) => {
    const check = checkOf(version, slot)
    if (check === undefined || check.premiseIssue || check.otherwise || (check.edits ?? []).length > 0)
      return false
    const verdicts = allFindings(check).map(({ verdict }) => verdict)
    return verdicts.includes('supported') && !verdicts.some((verdict) => ISSUE_VERDICTS.has(verdict))
  })
}

/**
 * Null while neither can be said. It is no all-clear if a lesser claim was judged wrong, a change was proposed, or a
 * reviewer would decide the other way.
 */
export function keyClaimRelation(version: VersionState): 'differ' | 'agree' | null {
  const checks = checksOf(version)
  if (checks.some((check) => refutesKeyClaim(version, check))) return 'differ'
  if (
    checks.some(
      (check) => (check.edits ?? []).length > 0 || check.otherwise || check.findings.some(isRefutal),
    )
  )
    return null
  const keyClaims = standingClaims(version).filter((entry) => entry.claim.essential)
  return keyClaims.length > 0 && keyClaims.every((entry) => entry.mark === 'agreed') ? 'agree' : null
}

/** Once both checks are in, the reply itself says what is open in it. */
export function differsSoFar(version: VersionState): boolean {
  return version.checked === null && keyClaimRelation(version) === 'differ'
}

const isRefutal = ({ verdict }: CheckFinding) => verdict === 'incorrect'

function refutesKeyClaim(version: VersionState, check: CrossCheckRecord): boolean {
  const checked = checkedById(version)
  const settled = settledClaims(version)
  const isOpen = (claimId: string) => checked.get(claimId)?.replacedBy === undefined && !settled.has(claimId)
  const keyClaimIds = new Set(
    version.initial[check.target]?.claims
      .filter(({ essential, claimId }) => essential && isOpen(claimId))
      .map((claim) => claim.claimId),
  )
  return check.findings.some(
    ({ verdict, targetClaimId }) => verdict === 'incorrect' && keyClaimIds.has(targetClaimId),
  )
}

export function wrongConclusions(version: VersionState): SeatSlot[] {
  const settled = settledClaims(version)
  return SEAT_SLOTS.filter((slot) => {
    const check = version.conclusionChecks?.[slot]
    return isWarnMark(check?.mark) && !settled.has(check?.finding?.targetClaimId ?? '')
  })
}

/** Both seats came to the same conclusion word for word, so their checks are only brief. */
export function briefCounterCheck({ initial: { A, B } }: VersionState): boolean {
  return A !== undefined && B !== undefined && conclusionsCoincide(A, B)
}

export function stopItems(version: VersionState): {
  readonly done: StopItem[]
  readonly pending: StopItem[]
} {
  const done: StopItem[] = []
  const pending: StopItem[] = []
  const add = (item: StopItem, isDone: boolean) => (isDone ? done : pending).push(item)
  const { answer } = version

  const landed = landedSlots(version)
  if (landed.length === 2) add({ kind: 'bothInitial' }, true)
  else for (const slot of SEAT_SLOTS) add({ kind: 'initial', slot }, landed.includes(slot))

  for (const reviewer of SEAT_SLOTS) {
    const target = otherSlot(reviewer)
    const check = checkOf(version, reviewer)
    const found = check === undefined ? null : openFindings(version, check).length
    add({ kind: 'check', reviewer, target, found }, check !== undefined)
  }

  for (const target of unheardSeats(version)) {
    add({ kind: 'decision', reviewer: otherSlot(target), target }, false)
  }

  add({ kind: 'organize' }, answer !== null || version.synthesis !== null)
  if (version.snapshot.tier === 'deep') {
    add({ kind: 'review' }, answer?.tier === 'deep' && answer.review !== 'missing')
  }
  return { done, pending }
}

function checksOf(version: VersionState): CrossCheckRecord[] {
  return SEAT_SLOTS.flatMap((slot) => checkOf(version, slot) ?? [])
}
