/**
 * What a user is told first who has acted on a draft: what to do now, or else what is right. The AI that checked the draft
 * writes that sentence (`news`), since no verdict tells whether its reader could come to harm. It stands
 * - above the draft, from the first check on
 * - then above the text that has taken the place of the draft
 * - or below the user's next message, if there is one.
 */
import { says } from '../../../markdown/difference'
import { shortened } from '../../../markdown/quoting'
import type { AnswerEdit, CheckFinding, ShownEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, type SeatSlot } from '../../../question/vocabulary'
import {
  correctedClaimIds,
  deepSummary,
  organisedAnswer,
  textClaimIds,
  writtenAnswer,
} from '../../deep-answer'
import { isContested, refutes } from '../../verdicts/check-verdicts'
import { editsThatAre } from '../changes/fates'
import { isCareful } from '../changes/harm'
import {
  allChanges,
  changesByOther,
  hasEveryChangeAWord,
  hasSpoken,
  isInBeginning,
  ownCorrections,
  wasHeard,
  writtenText,
} from '../changes/proposed'
import { sharedButUncorrected } from '../changes/upheld'
import { aboutWhole, changesAboutWhole, isCalledWrong } from '../changes/whole-objections'
import { DIFFERING, editedReply } from '../reply/edited-reply'
import { asInView } from '../reply/judges'
import { leadingReplies } from '../reply/leading-reply'
import { judgedSoFar } from './points'
import { claimsLikeWhole, settledTargets } from './settled'

export type DraftFault = {
  readonly news: string
  /** The AI that says so. */
  readonly by: SeatSlot
  /**
   * - `wrong`: both AIs say so.
   * - `doubtful`: only one does, but the draft's words are read no more.
   * - `disputed`: only one does, and the words are still read, or nobody has asked the other AI.
   */
  readonly standing: 'wrong' | 'doubtful' | 'disputed'
}

/** A longer sentence fills the window. */
const NEWS_MAX = 400

/** `withRead`: also tell of disputed words that still stand in the reply. A user who has written on no longer looks there. */
export function faultsOfDraft(given: VersionState, slot: SeatSlot, withRead: boolean): readonly DraftFault[] {
  // The writer of a deep answer has weighed all that the checks say of both drafts. If it says that nobody needs to be
  // warned, that counts while the version runs, and then only if a review came and each of its objections was answered.
  const written = writtenAnswer(given)
  const isAnswered = written?.reservations.length === (written?.kept ?? []).length
  const isJudged = given.closedAs === null || (written?.review !== 'missing' && isAnswered)
  if (written?.news || (written?.news === null && isJudged))
    return faultOf(written.news, written.review === 'approved' ? 'wrong' : 'doubtful', written.organizer)
  const version = given.checked === null ? judgedSoFar(given, slot) : given
  if (!version) return []

  const draft = draftIn(version, slot)
  const { edits, findings, whole, isOpen } = draft
  const ofFinding = (finding: CheckFinding, news = finding.news) => faultFound(draft, finding, news, withRead)
  const faults = [...faultsChanged(draft), ...findings.flatMap((finding) => ofFinding(finding))]
  // An objection to the whole draft has no such sentence: its reason is told if nothing else is.
  const isToldByChange = edits.some((edit) => draft.isOnWhole(edit) && isOpen(edit))
  const hasWarning = faults.length > 0 || isToldByChange || findings.some((finding) => finding.news)
  const isGivenUp = changesAboutWhole(version, slot).some(({ held }) => held === 'passage')
  return hasWarning || isGivenUp || !whole ? faults : ofFinding(whole, whole.checkableReason)
}

/**
 * The reviewer's warnings of the draft that it has taken back, each with what a user has to know now who has followed it (`news`).
 * - If the author was not heard, `news` may be empty.
 * - A warning that the reviewer stands by is not among them, though the draft's author refutes it: the author may err.
 * - A reviewer that was not heard has withdrawn nothing.
 */
export function withdrawnWarnings(
  version: VersionState,
  slot: SeatSlot,
): readonly Readonly<Record<'warning' | 'news', string>>[] {
  const reviewer = otherSlot(slot)
  if (!wasHeard(version, reviewer)) return []
  // Where the author was not heard, what the reviewer has accepted for its own reply tells what is right.
  const accepted = changesByOther(version, reviewer).filter(
    ({ word, news }) => word?.right === 'text' && news,
  )
  const [only = null] = accepted.length === 1 ? accepted : []
  // After a stop the author may never speak.
  const given = changesByOther(version, slot).filter(({ held, word }) => held === 'passage' && !word)
  const withdrawn = version.closedAs === null ? [] : given
  return [...editsThatAre('takenBack', version, slot), ...withdrawn].flatMap((edit) => {
    const isHeard = hasSpoken(edit)
    const [warning, news] = [edit.news, isHeard ? edit.word?.news : only?.news].map(readable)
    return warning && (news || !isHeard) ? { warning, news: news ?? '' } : []
  })
}

type Draft = ReturnType<typeof draftIn>

/** The draft as it stands by now, with what is held against it. */
function draftIn(version: VersionState, slot: SeatSlot) {
  const organised = organisedAnswer(version.answer)
  const [first] = organised
    ? []
    : leadingReplies(version.snapshot.tier === 'deep' ? asInView(version) : version)
  const read = first?.slot === slot ? first : undefined
  const { edits } = read ?? editedReply(version, slot, null)
  const settled = settledTargets(version)
  const { mark = 'agreed', finding, findings = [] } = version.conclusionChecks?.[slot] ?? {}
  // Praise for the whole draft settles nothing.
  const whole = isContested(mark) ? finding : null
  const onWhole = aboutWhole(version, slot, edits)
  const isOnWhole = (edit: ShownEdit) => onWhole.includes(edit)
  const isOpen = ({ kind }: ShownEdit) => DIFFERING.has(kind)
  const ofClaims = (version.checked ?? []).flatMap((entry) => (entry.owner === slot ? entry.findings : []))
  return {
    version,
    slot,
    organised,
    isRead: read !== undefined,
    edits,
    settled,
    whole,
    findings: [...findings, ...ofClaims],
    isOnWhole,
    isOpen,
  }
}

/** What the two AIs would change in the draft, in the order in which a user follows it. */
function faultsChanged({ version, slot, isRead, edits, findings, isOpen }: Draft): readonly DraftFault[] {
  // The draft's author may have corrected a mistake in the other reply that it has made in the draft too.
  const shared = sharedButUncorrected(
    editedReply(version, otherSlot(slot), null).edits,
    edits.filter(({ news }) => news),
  )
  const refuted = findings.filter(refutes).map(({ targetClaimId }) => targetClaimId)
  // Nobody is asked about a reply that is not read. But the author's correction is sure if the other AI has refuted the same
  // claim.
  const foundByBoth = ownCorrections(version, slot).filter(
    (edit) => !hasSpoken(edit) && edit.claimIds?.some((id) => refuted.includes(id)),
  )
  /** The other AI says already what to do about the same words. */
  const isToldByOther = ({ isOwn, passage }: ShownEdit) =>
    isOwn && edits.some((other) => !other.isOwn && other.news && says(other.passage, passage))
  const ofEdit = (edit: ShownEdit): readonly DraftFault[] => {
    if (!hasSpoken(edit) && isToldByOther(edit)) return []
    // Older questions have no `news`. There the reason of a harmful change tells what to do.
    const { news = edit.word?.isRisky ? edit.reason : null, kind } = edit
    const proposer = edit.isOwn ? edit.slot : otherSlot(edit.slot)
    // Who has given its warning up warns of nothing. But the judge may see that the old words could do harm.
    const isGivenUp = edit.held === 'passage'
    if (isGivenUp && !isCareful(edit)) return []
    const by = isGivenUp ? otherSlot(proposer) : proposer
    if (!hasSpoken(edit))
      return faultOf(news, foundByBoth.some((own) => haveSameClaim(own, edit)) ? 'wrong' : 'disputed', by)
    if (!isOpen(edit)) return faultOf(news, 'wrong', by)
    // Until both AIs have spoken, the proposer may still uphold what the author refuses.
    return isHeeded(edit) || !hasEveryChangeAWord(version)
      ? faultOf(news, isRead && kind !== 'careful' ? 'disputed' : 'doubtful', by)
      : []
  }
  const text = writtenText(version, slot)
  const placeOf = (edit: ShownEdit) =>
    text.indexOf((edit.slot === slot ? edit.passage : edit.ownPassage) ?? '')
  return [
    ...[...edits, ...shared].sort((one, other) => placeOf(one) - placeOf(other)).flatMap(ofEdit),
    ...foundByBoth.flatMap((own) =>
      edits.some((edit) => edit.news && haveSameClaim(own, edit)) ? [] : faultOf(own.news, 'wrong', slot),
    ),
  ]
}

/** What a finding of the other AI's check tells of the draft. */
function faultFound(
  { version, slot, organised, isRead, settled }: Draft,
  { targetClaimId: id, verdict, news: warning }: CheckFinding,
  news: string | undefined,
  withRead: boolean,
): readonly DraftFault[] {
  const by = otherSlot(slot)
  const isOfWhole = id === version.conclusionChecks?.[slot]?.finding?.targetClaimId
  if (settled.get(id) === 'kept') return []
  const isUnweighed = warning !== undefined && !organised
  // The draft's author may err in calling the reviewer wrong, so the warning stays until the answer is written. A user who
  // has written on gets no answer that weighs the two drafts.
  if (isUnweighed && isCalledWrong(version, by) && version.readFrom !== undefined) return []
  // What a deep answer leaves out need not have been wrong. Its writer names the claims that it has corrected.
  const corrected = organised && correctedClaimIds(organised)
  const isPutRight =
    settled.has(id) &&
    (!corrected || (isOfWhole ? claimsLikeWhole(version, slot) : [id]).some((each) => corrected.has(each)))
  // The draft had left out a condition, and an answer that both AIs approve of names it.
  const isMet = verdict === 'conditional' && organised?.review === 'approved'
  const isAsked = organised !== null || allChanges(version, slot).some(hasSpoken)
  if (isPutRight || isMet) return faultOf(news, isAsked ? 'wrong' : 'disputed', by)

  const isStillSaid = !organised
    ? isRead
    : isOfWhole
      ? isInBeginning(version, slot, { passage: deepSummary(version, organised).lead })
      : textClaimIds(organised).has(id)
  if (!isStillSaid) return faultOf(news, 'doubtful', by)
  return withRead || isUnweighed ? faultOf(news, 'disputed', by) : []
}

function haveSameClaim({ claimIds = [] }: AnswerEdit, other: AnswerEdit): boolean {
  return claimIds.some((id) => other.claimIds?.includes(id))
}

function faultOf(
  given: string | null | undefined,
  standing: DraftFault['standing'],
  by: SeatSlot,
): readonly DraftFault[] {
  const news = readable(given)
  return news === null ? [] : [{ news, by, standing }]
}

/** Null for a sentence that says nothing. */
function readable(given: string | null | undefined): string | null {
  if (!given || !/[\p{L}\p{N}]/u.test(given)) return null
  return given.length > NEWS_MAX ? shortened(given, NEWS_MAX) : given
}

/** Whether the judge doesn't stand by the draft's words, or says that only they could do harm. */
function isHeeded(edit: ShownEdit): boolean {
  return edit.word?.right !== 'passage' || isCareful(edit)
}
