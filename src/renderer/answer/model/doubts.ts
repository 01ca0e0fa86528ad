/** What is unsettled about a reply that stands alone, in words, since nobody need open anything to learn of a doubt. */
import type { DeepAnswer } from '../../../shared/question/answer/deep-synthesis'
import type { CheckedClaim } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot, SEAT_SLOTS } from '../../../shared/question/vocabulary'
import { organisedAnswer, standsAsWritten } from '../../../shared/rules/deep-answer'
import { isWarnMark } from '../../selectors/marks'
import { closedUserPages } from '../../selectors/sources/reading'
import { checkedById, isAnalysisClipped, landedSlots, settledClaims } from '../../selectors/version'
import type { Translate } from '../../texts/i18n'
import { noWebText } from '../../texts/labels/sources'
import { textClaimIds } from '../bodies/paragraph-claims'
import { objection } from '../bodies/row-notes'
import { correctedClaimIds } from './claim-notes'
import { changesBelow, objectionToAll } from './objections'
import { withCites } from './put-right'
import { seatProduct } from './seats'
import { type ChosenVerdict, isBeingDecided, verdictsOf } from './verdict'

/** Without `warn` it is a limit of the answer rather than a doubt about something in it. */
export type Doubt = { readonly text: string; readonly warn: boolean }

export function doubtsOf(t: Translate, view: QuestionView, version: VersionState): Doubt[] {
  const { answer, notices } = version
  const verdicts = verdictsOf(view, version)
  // Two replies have each its objections below them.
  const [verdict, rival] = verdicts
  const organised = organisedAnswer(answer)
  const claims = organised ? doubtedClaims(version, organised) : doubtsOfSeat(version, verdicts)
  const isClipped = answer?.tier === 'single' && isAnalysisClipped(version, answer.organizer)
  return [
    ...(rival === undefined && verdict ? heldAgainst(t, view, version, verdict).map(warning) : []),
    ...claims.map((entry) => warning(claimDoubt(t, view, version, entry))),
    ...(isUnmerged(version) ? [{ text: t('chat.reply.notMerged'), warn: false }] : []),
    ...(isClipped ? [{ text: t('chat.detail.single.clipped'), warn: false }] : []),
    ...webLimits(t, view, version).map((text) => ({ text, warn: false })),
    ...(notices.includes('source_text_trimmed') ? [{ text: t('chat.reply.trimmed'), warn: false }] : []),
  ]
}

/** What the other seat holds against the reply, as far as the reply does not tell it. A deep check changes no text. */
function heldAgainst(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  verdict: ChosenVerdict,
): string[] {
  if (isBeingDecided(view, version)) return []
  const isAsWritten = version.answer === null || standsAsWritten(version.answer)
  const hasNoEdits = version.crossChecks[otherSlot(verdict.slot)]?.edits === undefined
  const objections = isAsWritten && hasNoEdits ? objectionToAll(t, view, version, verdict.slot) : []
  return [
    ...premiseDoubt(t, view, version, verdict),
    ...objections,
    ...changesBelow(t, view, version, verdict),
  ]
}

/** Where the check changes the reply, the reply says so itself. */
function premiseDoubt(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  { slot, deep }: ChosenVerdict,
): string[] {
  const { premiseIssue, edits } = version.crossChecks[otherSlot(slot)] ?? {}
  if (deep || !premiseIssue || edits === undefined || edits.length > 0) return []
  const reviewer = seatProduct(view, version, otherSlot(slot), 'check')
  return [t('chat.reply.premise', { reviewer, reason: premiseIssue })]
}

function isUnmerged(version: VersionState): boolean {
  return standsAsWritten(version.answer) && landedSlots(version).length > 1
}

/** The claims in a deep answer's text that the other seat objects to, and that the text neither corrects nor settles. */
export function doubtedClaims(version: VersionState, answer: DeepAnswer): CheckedClaim[] {
  const checked = checkedById(version)
  const corrected = correctedClaimIds(answer)
  const settled = settledClaims(version)
  return [...textClaimIds(answer)]
    .filter((id) => !corrected.has(id) && !settled.has(id))
    .flatMap((id) => checked.get(id) ?? [])
    .filter(({ replacedBy, mark }) => replacedBy === undefined && isWarnMark(mark))
}

/** The same of a seat's own reply at the top. Where both stand there, each has its objections beside it. */
function doubtsOfSeat(version: VersionState, [verdict, rival]: readonly ChosenVerdict[]): CheckedClaim[] {
  if (verdict === undefined || rival !== undefined) return []
  const settled = settledClaims(version)
  const told = new Set(verdict.edits.flatMap(({ claimIds = [] }) => claimIds))
  // A page may have replaced the claim since, but not the words of the reply. In a deep answer it stands below them.
  const isPutRight = ({ replacedBy }: CheckedClaim) =>
    replacedBy !== undefined && standsAsWritten(version.answer)
  return (version.checked ?? []).filter(
    (row) =>
      row.owner === verdict.slot &&
      isWarnMark(row.mark) &&
      !settled.has(row.claim.claimId) &&
      !told.has(row.claim.claimId) &&
      !isPutRight(row),
  )
}

/** What the two still say otherwise about in it. A page that both went by has settled the rest. */
export function disputedClaims(version: VersionState, verdicts: readonly ChosenVerdict[]): CheckedClaim[] {
  return doubtsOfSeat(version, verdicts).filter(({ replacedBy }) => replacedBy === undefined)
}

function claimDoubt(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  { claim, owner, mark, finding, replacedBy }: CheckedClaim,
): string {
  const statement = replacedBy && checkedById(version).get(replacedBy)?.claim
  if (statement) return t('chat.reply.putRight', { text: withCites(statement), old: claim.text })
  const quote = t('chat.detail.quote', { text: claim.text })
  if (finding === null) return quote
  const reviewer = seatProduct(view, version, otherSlot(owner), 'check')
  const [reason = ''] = objection(t, reviewer, mark, {
    reason: finding.checkableReason,
    proposedCorrection: null,
  })
  return `${quote} ${reason}`
}

/** That a page was not opened which the user named says too that the web was off. */
function webLimits(t: Translate, view: QuestionView, version: VersionState): string[] {
  const n = closedUserPages(view, version).length
  if (n > 0) return [t('chat.reply.notOpened', { n })]
  const web = needsWeb(version) ? noWebText(t, view, version) : null
  return web === null ? [] : [web]
}

/** A letter or a sum needs no page. */
function needsWeb({ initial }: VersionState): boolean {
  return SEAT_SLOTS.some((slot) =>
    initial[slot]?.claims.some(({ kind, evidenceIds }) => kind === 'fact' && evidenceIds.length === 0),
  )
}

function warning(text: string): Doubt {
  return { text, warn: true }
}
