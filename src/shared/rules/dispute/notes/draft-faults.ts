/**
 * What somebody is told first who has acted on a draft: what to do now, or else what is right. Whoever checked the draft says so
 * itself, since no verdict tells whether its reader would come to harm. It stands above the text that has taken the draft's
 * place or, where they have written on, below their message.
 */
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
import { textsOf } from '../../summaries'
import { firstInSight } from '../../what-was-read'
import { changesIn, correctionsOf, hasSpoken, isInBeginning, writtenSummary } from '../changes/proposed'
import { leftInOwn } from '../changes/second-thoughts'
import { changesOnWhole } from '../changes/whole-objections'
import { DIFFERING, editedReply } from '../reply/edits'
import { leadingReplies } from '../reply/leading-reply'
import { isContested, refutes } from '../verdicts/check-verdicts'
import { judgedByOne } from './points'
import { claimsLikeWhole, settledTargets } from './settled'

export type DraftFault = {
  readonly news: string
  /** Who says so. */
  readonly by: SeatSlot
  /**
   * - `wrong`: both do.
   * - `doubtful`: the other one does not, but the draft's words are read no more.
   * - `disputed`: they still are, or nobody has asked the other one.
   */
  readonly standing: 'wrong' | 'doubtful' | 'disputed'
}

/** A longer sentence fills the window. */
const NEWS_MAX = 400

/** `withRead`: also what the reply tells itself, but not to somebody who has written on. */
export function faultsOfDraft(given: VersionState, slot: SeatSlot, withRead: boolean): readonly DraftFault[] {
  const written = slot === firstInSight(given) ? writtenAnswer(given) : null
  // Whoever writes a deep answer has weighed all that the checks say of the first draft, but alone it silences nobody.
  const isAnswered = written?.reservations.length === (written?.kept ?? []).length
  if (written?.news || (written?.news === null && written.review !== 'missing' && isAnswered))
    return faultOf(written.news, written.review === 'approved' ? 'wrong' : 'doubtful', written.organizer)
  const version = given.checked === null ? judgedByOne(given) : given
  if (!version) return []
  const organised = organisedAnswer(version.answer)
  const [first] = organised ? [] : leadingReplies(version)
  const read = first?.slot === slot ? first : undefined
  const { edits } = read ?? editedReply(version, slot, null)
  // Whoever corrects the other reply may have made the same mistake in the draft.
  const others = editedReply(version, otherSlot(slot), null)
  const shared = leftInOwn(
    others.edits,
    edits.filter(({ news }) => news),
  )
  const settled = settledTargets(version)
  const { mark = 'agreed', finding: whole, findings = [] } = version.conclusionChecks?.[slot] ?? {}

  const onWhole = changesOnWhole(version, slot, edits)
  const tell = (given: string | null | undefined, standing: DraftFault['standing'], by = otherSlot(slot)) =>
    faultOf(given, standing, by)
  const isOpen = (edit: ShownEdit) => {
    const isOnWhole = whole && isContested(mark) && onWhole.includes(edit)
    const targets = isOnWhole ? [whole.targetClaimId] : (edit.claimIds ?? [])
    return DIFFERING.has(edit.kind) && !(targets.length > 0 && targets.every((id) => settled.has(id)))
  }
  const ofClaims = (version.checked ?? []).flatMap((entry) => (entry.owner === slot ? entry.findings : []))
  const isRefuted = (id: string) =>
    ofClaims.some((finding) => finding.targetClaimId === id && refutes(finding))
  // Nobody is asked about a reply that is not read, but the other one may have found the same mistake.
  const foundByBoth = correctionsOf(version, slot).filter(
    (edit) => !hasSpoken(edit) && edit.claimIds?.some(isRefuted),
  )
  const ofEdit = (edit: ShownEdit): readonly DraftFault[] => {
    // Before there was news, the reason of what could do harm told what to do.
    const { news = edit.word?.isRisky ? edit.reason : null, kind } = edit
    const by = edit.isOwn ? edit.slot : otherSlot(edit.slot)
    if (!hasSpoken(edit))
      return tell(news, foundByBoth.some((own) => haveSameClaim(own, edit)) ? 'wrong' : 'disputed', by)
    if (!isOpen(edit)) return tell(news, 'wrong', by)
    return isHeeded(edit) ? tell(news, read && kind !== 'careful' ? 'disputed' : 'doubtful', by) : []
  }

  const isStillSaid = ({ targetClaimId }: CheckFinding) => {
    if (organised === null) return read !== undefined
    if (targetClaimId !== whole?.targetClaimId) return textClaimIds(organised).has(targetClaimId)
    return isInBeginning(version, slot, { passage: deepSummary(version, organised).lead })
  }
  /** What a deep answer only leaves out need not have been wrong: whoever wrote it names what it has put right. */
  const isPutRight = ({ targetClaimId: id }: CheckFinding) => {
    if (!settled.has(id) || !organised) return settled.has(id)
    const corrected = correctedClaimIds(organised)
    const ids = id === whole?.targetClaimId ? claimsLikeWhole(version, slot) : [id]
    return ids.some((each) => corrected.has(each))
  }
  const isAsked = organised !== null || changesIn(version, slot).some(hasSpoken)
  const ofFinding = (finding: CheckFinding, news = finding.news): readonly DraftFault[] => {
    if (settled.get(finding.targetClaimId) === 'kept') return []
    // A reply that both approve of says a condition that the draft had left out.
    const isMet = finding.verdict === 'conditional' && organised?.review === 'approved'
    if (isPutRight(finding) || isMet) return tell(news, isAsked ? 'wrong' : 'disputed')
    if (!isStillSaid(finding)) return tell(news, 'doubtful')
    return withRead ? tell(news, 'disputed') : []
  }

  // In the order in which its reader has done what it says.
  const draft = textsOf(writtenSummary(version, slot)).join('\n')
  const placeOf = (edit: ShownEdit) =>
    draft.indexOf((edit.slot === slot ? edit.passage : edit.ownPassage) ?? '')
  const faults = [
    ...[...edits, ...shared].sort((one, other) => placeOf(one) - placeOf(other)).flatMap(ofEdit),
    ...foundByBoth.flatMap((own) =>
      edits.some((edit) => edit.news && haveSameClaim(own, edit)) ? [] : tell(own.news, 'wrong', slot),
    ),
    ...[...findings, ...ofClaims].flatMap((finding) => ofFinding(finding)),
  ]
  if (
    faults.length > 0 ||
    !whole ||
    !isContested(mark) ||
    edits.some((edit) => onWhole.includes(edit) && isOpen(edit))
  )
    return faults
  return ofFinding(whole, whole.checkableReason)
}

function haveSameClaim({ claimIds = [] }: AnswerEdit, other: AnswerEdit): boolean {
  return claimIds.some((id) => other.claimIds?.includes(id))
}

/** None for a sentence that says nothing. */
function faultOf(
  given: string | null | undefined,
  standing: DraftFault['standing'],
  by: SeatSlot,
): readonly DraftFault[] {
  if (!given || !/[\p{L}\p{N}]/u.test(given)) return []
  return [{ news: given.length > NEWS_MAX ? shortened(given, NEWS_MAX) : given, by, standing }]
}

/** Whether the other one gives the old words up, or says that only they could do harm. */
function isHeeded({ word }: ShownEdit): boolean {
  return word?.right === 'text' || (word?.isRisky === true && !word.isTextRisky)
}
