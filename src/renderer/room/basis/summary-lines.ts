/** The sentences of the check summary: who checked whom, who wrote the answer, and what the sources came to. */
import type { CheckFinding, CrossCheckRecord } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot, type SeatSlot } from '../../../shared/question/vocabulary'
import { reviewOfText, standsAsWritten } from '../../../shared/rules/deep-answer'
import { otherDecision, reversalsOf } from '../../../shared/rules/dispute'
import { allFindings, COUNTED_VERDICTS } from '../../../shared/rules/verdicts/check-verdicts'
import { asAnswered } from '../../answer/model/as-answered'
import { replyLine } from '../../answer/model/reply-line'
import { seatProduct, templateSeatName } from '../../answer/model/seats'
import { isTakenBack, judgedClaims, keyClaimRelation, wrongConclusions } from '../../selectors/findings'
import { misquotingClaims } from '../../selectors/sources/located-quotes'
import { sourceItems } from '../../selectors/sources/source-items'
import { adoptedStatements, checkOf, isClaimless, isRunningVersion, phasesOf } from '../../selectors/version'
import type { Translate } from '../../texts/i18n'
import { claimWord } from '../../texts/labels/checks'
import { fetchCounts, openMatters } from './sections'

/**
 * What the checks did to the reply, in the words of the line below it; else whether the seats agree on the key claims.
 * Null while neither can be said.
 */
export function verdictLine(
  t: Translate,
  view: QuestionView,
  version: VersionState,
): { readonly text: string; readonly warn: boolean } | null {
  const { answer } = version
  const { count, reservations } = openMatters(view, version)
  // The count includes the reservations, so a larger count means that disagreements or held points
  // are open: 3 with 2 reservations is open, 2 with 2 is not.
  const isOpen = count > reservations.length
  const hasRemarks = isOpen || reversalsOf(version).length > 0
  // Applies to quick answers only, when the summary was edited, a matter is open or a decision was
  // reversed.
  const isQuickChanged = answer?.tier === 'quick' && (answer.summaryEdits?.length || hasRemarks)
  if (isQuickChanged || reservations.length > 0) {
    // Falls back to the same view and version as openMatters does, so the line describes the reply
    // that was counted.
    const read = asAnswered(view, version) ?? { view, version }
    const { makers: text, warn } = replyLine(t, read.view, read.version)
    return { text, warn }
  }
  const relation = keyClaimRelation(version)
  // What they disagreed on may not be in the answer any more.
  if (relation === null || (relation === 'differ' && answer !== null && !isOpen)) return null
  if (relation === 'differ') return { text: t('chat.summary.diff'), warn: true }
  // Reached only when the seats agree on the key claims. Conclusions judged wrong outrank
  // misquotes: the misquote text is used only if no seat is named here, and plain agreement only
  // if neither applies.
  const seats = wrongConclusions(version).map((slot) => seatProduct(view, version, slot))
  const misquoting = misquotingClaims(version).length
  if (seats.length === 0 && misquoting > 0)
    return { text: t('chat.summary.sameButMisquoted', { n: misquoting }), warn: true }
  if (seats.length === 0) return { text: t('chat.summary.same'), warn: false }
  return { text: t('chat.summary.sameButConclusion', { seats: seats.join(t('chat.joiner')) }), warn: true }
}

/** Null while the reviewer has nothing to check, or has not begun. */
export function checkLine(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  reviewer: SeatSlot,
): string | null {
  const target = otherSlot(reviewer)
  const answer = version.initial[target]
  // These values fill the placeholders of all the texts below. A target with no answer yet counts
  // as 0 claims, which selects the wording for a check of the answer as a whole.
  const who = {
    rev: seatProduct(view, version, reviewer, 'check'),
    target: seatProduct(view, version, target),
    n: answer?.claims.length ?? 0,
  }

  // A saved check is reported even while the version is still running; the phases are consulted
  // only when there is none.
  const check = checkOf(version, reviewer)
  if (check !== undefined) {
    const k = judgedClaims(version, check).length
    return t(`chat.summary.${checkKey(check, who.n, k)}`, {
      ...who,
      k,
      result: checkResult(t, version, check),
    })
  }
  // Without a check, a running version speaks only once this reviewer's own cross_check phase is
  // listed; the other seat's phase does not count.
  if (isRunningVersion(view, version)) {
    const begun = phasesOf(view, version).some(
      ({ slot, phase }) => slot === reviewer && phase === 'cross_check',
    )
    return begun ? t(`chat.summary.${who.n > 0 ? 'checkPending' : 'checkAnswerPending'}`, who) : null
  }
  // The run is over and no check came of it. That is worth saying only if there was an answer to
  // check.
  return answer === undefined ? null : t('chat.summary.checkMissing', who)
}

/** A letter or a word of thanks may claim nothing: then the check is one of the answer as a whole. */
function checkKey(check: CrossCheckRecord, claims: number, judged: number) {
  // Of 3 claims, 3 judged give "check", 1 gives "checkSome" and 0 gives "checkNone". With no
  // claims, a single finding with a real verdict is enough for "checkAnswer".
  if (claims > 0) return judged === claims ? 'check' : judged > 0 ? 'checkSome' : 'checkNone'
  return allFindings(check).some(({ verdict }) => verdict !== 'not_checked')
    ? 'checkAnswer'
    : 'checkAnswerNone'
}

function checkResult(t: Translate, version: VersionState, check: CrossCheckRecord): string {
  const isOver = (finding: CheckFinding) => isTakenBack(version, finding)
  // Pairs a text key with a number, in the order they are read out. Verdicts are counted over the
  // claim findings only, while those taken back are counted over allFindings.
  const counts = [
    ...COUNTED_VERDICTS.map(
      (verdict) =>
        [`result.${verdict}`, check.findings.filter((each) => each.verdict === verdict).length] as const,
    ),
    ['result.takenBack', allFindings(check).filter(isOver).length] as const,
    ['unjudged', check.unjudgedEssential.length] as const,
    ['capped', check.cappedTargets?.length ?? 0] as const,
  ]
  // Zero counts are dropped, so counts of 2, 0 and 1 give two parts. If the parts below are empty
  // as well, the joined string is empty and the "none" text takes its place.
  const parts = counts.filter(([, n]) => n > 0).map(([key, n]) => t(`chat.summary.${key}`, { n }))
  return (
    [
      ...parts,
      (check.conclusionFindings ?? []).some(isOver) ? '' : conclusionPart(t, check),
      editsPart(t, check),
      otherDecision(version, check.reviewer) && t('chat.tpl.decidesOtherwise'),
    ]
      .filter(Boolean)
      .join(t('chat.comma')) || t('chat.summary.result.none')
  )
}

function editsPart(t: Translate, check: CrossCheckRecord): string {
  const n = changesOfOther(check)
  return n > 0 ? t('chat.summary.edits', { n }) : ''
}

/** Of the other seat's answer. */
function changesOfOther({ edits = [] }: CrossCheckRecord): number {
  // Edits to the reviewer's own answer are left out, and a check without an edits list counts as
  // 0.
  return edits.filter(({ isOwn }) => !isOwn).length
}

/** Empty for a check saved before conclusions were checked. */
function conclusionPart(t: Translate, check: CrossCheckRecord): string {
  const { conclusionFindings } = check
  if (conclusionFindings === undefined) return ''
  // Looks at the first conclusion finding alone. An empty list, or a verdict outside the counted
  // ones, gives undefined and ends in the "none" text.
  const gravest = COUNTED_VERDICTS.find((verdict) => verdict === conclusionFindings[0]?.verdict)
  // A quick answer is judged with the changes in it.
  if (gravest === 'supported' && changesOfOther(check) > 0) return t('chat.summary.conclusion.supportedSo')
  return t(`chat.summary.conclusion.${gravest ?? 'none'}`)
}

/** Null where nobody wrote or ordered anything beyond the answers themselves. */
export function writingLine(t: Translate, view: QuestionView, version: VersionState): string | null {
  const { answer, synthesis } = version
  // Has to come before the test for a missing answer, or a version without claims would be said to
  // await writing.
  if (isClaimless(version)) return null
  // A synthesis without an answer means the text exists and its review is pending; without either,
  // the writing itself is.
  if (answer === null)
    return t(synthesis ? 'chat.summary.writingReviewPending' : 'chat.summary.writingPending')
  if (standsAsWritten(version.answer)) return t('chat.by.deepUnorganised')
  const org = seatProduct(view, version, answer.organizer, 'organize')
  switch (answer.tier) {
    case 'single':
      return t('chat.by.single', { seat: templateSeatName(view, version, answer.organizer) })
    case 'quick': {
      const claim = claimWord(t, version)
      const n = adoptedStatements(version).length
      // Adopted statements take precedence over the plan that was used, so the organizer's plan is
      // mentioned only when none were adopted.
      if (n > 0) {
        const model = templateSeatName(view, version, answer.organizer, 'organize')
        return t('chat.cq.by', { n, claim, org: model })
      }
      return answer.planUsed === 'organizer'
        ? t('chat.summary.writingQuick', { org })
        : t('chat.by.quickHostDefault', { claim })
    }
    case 'deep': {
      const who = { org, rev: seatProduct(view, version, answer.reviewer, 'review') }
      // Approved and missing reviews have their own texts; every other outcome is reported as
      // open, with the number of reservations.
      const review = reviewOfText(version, answer)
      if (review === 'approved') return t('chat.summary.writingDeepApproved', who)
      if (review === 'missing') return t('chat.summary.writingDeepMissing', who)
      return t('chat.summary.writingDeepOpen', { ...who, n: answer.reservations.length })
    }
  }
}

/**
 * Gives one line when the web was off or no sources exist, otherwise the source counts and, if any
 * statement was adopted or refused, a second line about those.
 */
export function sourcesLines(t: Translate, view: QuestionView, version: VersionState): string[] {
  if (version.snapshot.web !== 'on') return [t('sources.notice.network_disabled')]
  if (view.sources.length === 0) return [t('chat.source.none')]
  // Counts only sources whose quote was found word for word; a source without a quote is not
  // included.
  const located = sourceItems(view, version).filter(({ quote }) => quote?.status === 'verbatim').length
  const adopted = adoptedStatements(version)
  // An adopted statement that replaces something is a correction, and the rest are additions: 5
  // adopted with 2 replacing give a = 2 and b = 3. Refused ones are counted apart, by having a
  // reason.
  const corrections = adopted.filter(({ source }) => source?.replaces).length
  const refused = version.sourceDecisions?.filter(({ reason }) => reason !== null).length ?? 0
  const statements = { a: corrections, b: adopted.length - corrections, c: refused }
  return [
    t('chat.summary.sources', { ...fetchCounts(view), located }),
    // A correction in the reply may rest on a page without any statement.
    ...(adopted.length + refused > 0 ? [t('chat.cq.counts', statements)] : []),
  ]
}
