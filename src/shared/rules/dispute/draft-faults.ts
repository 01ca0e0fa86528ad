/**
 * What in a text that stood there as an answer could have harmed whoever had it before them. They may have acted on it, so they
 * are told: above the finished reply or, where they have written on, below their message. Of a better wording nobody is.
 */
import type { AuthorsWord, CheckFinding, ShownEdit } from '../../question/checks'
import type { VersionState } from '../../question/version-state'
import { otherSlot, type SeatSlot } from '../../question/vocabulary'
import { deepSummary, organisedAnswer, textClaimIds } from '../deep-answer'
import { textsOf } from '../summaries'
import { gravestFirst, isContested, refutes, type SettledTargets } from './check-verdicts'
import { leadingReplies } from './conclusions'
import { speaksOf } from './difference'
import { DIFFERING, editedReply } from './edits'
import { judgedByOne } from './points'
import { hasSpoken, isInBeginning, writtenSummary } from './proposed'
import { matterOf } from './second-thoughts'
import { settledTargets } from './settled'
import { changesOnWhole } from './whole-objections'
import { changedSentence } from './words/gone-words'

export type DraftFault = {
  /** In the words of whoever found it. */
  readonly reason: string
  /** Nobody upholds the draft in this. */
  readonly isCertain: boolean
  /** What they would write; null where that could do harm itself. */
  readonly instead: string | null
  /** What the author of the draft says of it, where it was asked and does not agree. */
  readonly word?: AuthorsWord | undefined
}

type Found = DraftFault & {
  readonly isGrave: boolean
  /** The reply that is read still says it, and what is held against it. */
  readonly isRead: boolean
}

/**
 * What is grave or, where nothing is, all. `withRead`: also what the reply still says. It tells that itself, but not to somebody
 * who has written on.
 */
export function faultsOfDraft(given: VersionState, slot: SeatSlot, withRead: boolean): readonly DraftFault[] {
  const version = given.checked === null ? judgedByOne(given) : given
  const faults = version ? faultsIn(version, slot).filter(({ isRead }) => withRead || !isRead) : []
  const grave = faults.filter(({ isGrave }) => isGrave)
  return grave.length > 0 ? grave : faults
}

function faultsIn(version: VersionState, slot: SeatSlot): Found[] {
  const organised = organisedAnswer(version.answer)
  const [first] = organised ? [] : leadingReplies(version)
  const read = first?.slot === slot ? first : undefined
  const { edits } = read ?? editedReply(version, slot, null)
  const settled = settledTargets(version)
  const areSettled = (findings: readonly CheckFinding[]) =>
    findings.length > 0 && findings.every(({ targetClaimId }) => settled.has(targetClaimId))

  const whole = version.conclusionChecks?.[slot]?.finding
  const onWhole = changesOnWhole(version, slot, edits)
  const says = (edit: ShownEdit, finding: CheckFinding) =>
    finding === whole ? onWhole.includes(edit) : edit.claimIds?.includes(finding.targetClaimId)
  const refuted = refutedIn(version, slot, settled)

  const changed = edits.flatMap((edit): Found[] => {
    const { kind, reason, word } = edit
    const matter = edits.filter((each) => matterOf(each, edits) === edit)
    const said = refuted.filter((finding) => matter.some((each) => says(each, finding)))
    const isOpen = DIFFERING.has(kind)
    const isGrave = word?.isRisky === true
    // The draft may itself be the careful version.
    const isWrong = said.length > 0 && !(isOpen && word?.isTextRisky)
    if (matter.length === 0 || !(isGrave || isWrong)) return []
    const isCertain = !isOpen || areSettled(whole && said.includes(whole) ? [whole] : said)
    // An author that could not be asked has not said whether it could do harm, so the reply does not tell why it may be wrong.
    const isUnheard = word !== undefined && !hasSpoken(edit)
    const isRead = read !== undefined && !isCertain && kind !== 'careful' && !isUnheard
    const instead = word?.isTextRisky ? null : changedSentence(edit, edits)
    return [{ reason, isCertain, instead, word: isOpen ? word : undefined, isGrave, isRead }]
  })

  const isStillSaid = (finding: CheckFinding) => {
    if (organised === null) return read !== undefined
    if (finding !== whole) return textClaimIds(organised).has(finding.targetClaimId)
    return isInBeginning(version, slot, { passage: deepSummary(version, organised).lead })
  }
  // Whoever calls the answer right whose author refutes the draft has given the draft up. A quick one is judged as changed.
  const other = version.conclusionChecks?.[otherSlot(slot)]
  const isGivenUp = version.snapshot.tier === 'deep' && other?.mark === 'agreed'
  const unchanged = refuted
    .filter((finding) => !edits.some((edit) => says(edit, finding)))
    .map((finding): Found => {
      const { checkableReason: reason, proposedCorrection: instead } = finding
      const isSettled = areSettled([finding])
      const isCertain = isSettled || (finding === whole && isGivenUp)
      const isRead = !isSettled && isStillSaid(finding)
      return { reason, isCertain, instead, isGrave: finding === whole, isRead }
    })
  return [...changed, ...unchanged]
}

/**
 * What the other seat refutes in the draft and has not taken back: its conclusion, then the claims, the gravest first. Not a
 * mistake that changes nothing for the user: that would only frighten them.
 */
function refutedIn(version: VersionState, slot: SeatSlot, settled: SettledTargets): CheckFinding[] {
  const isKept = (id: string) => settled.get(id) === 'kept'
  const { mark = 'agreed', finding: whole } = version.conclusionChecks?.[slot] ?? {}
  const changesSomething = (finding: CheckFinding) => refutes(finding) && finding.severity !== 'minor'
  const draft = { passage: '', text: textsOf(writtenSummary(version, slot)).join('\n') }
  const claims = (version.checked ?? []).filter(
    ({ owner, claim }) =>
      owner === slot &&
      !isKept(claim.claimId) &&
      // A deep draft shows only what its author begins with.
      (version.snapshot.tier === 'quick' || speaksOf(claim.text, '')(draft)),
  )
  return [
    ...(whole && isContested(mark) && !isKept(whole.targetClaimId) ? [whole] : []),
    ...gravestFirst(claims.flatMap(({ findings }) => findings.find(changesSomething) ?? [])),
  ]
}
