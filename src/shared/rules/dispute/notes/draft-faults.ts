/**
 * What somebody is told first who has acted on a draft: what to do now, or else what is right. Whoever checked the draft says so
 * itself, since no verdict tells whether its reader would come to harm. It stands above the text that has taken the draft's
 * place or, where they have written on, below their message.
 */
import type { CheckFinding, ShownEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, type SeatSlot } from '../../../question/vocabulary'
import { correctedClaimIds, deepSummary, organisedAnswer, textClaimIds } from '../../deep-answer'
import { hasSpoken, isInBeginning } from '../changes/proposed'
import { leftInOwn } from '../changes/second-thoughts'
import { changesOnWhole } from '../changes/whole-objections'
import { leadingReplies } from '../reply/conclusions'
import { DIFFERING, editedReply } from '../reply/edits'
import { isContested } from '../verdicts/check-verdicts'
import { judgedByOne } from './points'
import { claimsLikeWhole, settledTargets } from './settled'

export type DraftFault = {
  readonly news: string
  /**
   * - `wrong`: nobody upholds the draft in this.
   * - `doubtful`: somebody does, but its words are read no more.
   * - `disputed`: they still are.
   */
  readonly standing: 'wrong' | 'doubtful' | 'disputed'
}

/** `withRead`: also what the reply tells itself, but not to somebody who has written on. */
export function faultsOfDraft(given: VersionState, slot: SeatSlot, withRead: boolean): readonly DraftFault[] {
  const version = given.checked === null ? judgedByOne(given) : given
  if (!version) return []
  const organised = organisedAnswer(version.answer)
  const [first] = organised ? [] : leadingReplies(version)
  const read = first?.slot === slot ? first : undefined
  const { edits } = read ?? editedReply(version, slot, null)
  // Whoever corrects the other reply may have made the same mistake in the draft.
  const others = read || !first ? editedReply(version, otherSlot(slot), null) : first
  const shared = leftInOwn(
    others.edits,
    edits.filter(({ news }) => news),
  )
  const settled = settledTargets(version)
  const { mark = 'agreed', finding: whole, findings = [] } = version.conclusionChecks?.[slot] ?? {}

  const onWhole = changesOnWhole(version, slot, edits)
  const isOpen = (edit: ShownEdit) => {
    const targets = whole && onWhole.includes(edit) ? [whole.targetClaimId] : (edit.claimIds ?? [])
    return DIFFERING.has(edit.kind) && !(targets.length > 0 && targets.every((id) => settled.has(id)))
  }
  const ofEdit = (edit: ShownEdit): readonly DraftFault[] => {
    // Before there was news, the reason of what could do harm told what to do.
    const { news = edit.word?.isRisky ? edit.reason : null, kind } = edit
    if (!news) return []
    if (!isOpen(edit)) return [{ news, standing: 'wrong' }]
    return isHeeded(edit) ? [{ news, standing: read && kind !== 'careful' ? 'disputed' : 'doubtful' }] : []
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
  // Whoever calls the answer right whose author refutes the draft has given the draft up. A quick one is judged as changed.
  const isLeft =
    version.snapshot.tier === 'deep' && version.conclusionChecks?.[otherSlot(slot)]?.mark === 'agreed'
  const ofFinding = (finding: CheckFinding, news = finding.news): readonly DraftFault[] => {
    if (!news || settled.get(finding.targetClaimId) === 'kept') return []
    // A reply that both approve of says a condition that the draft had left out.
    const isMet = finding.verdict === 'conditional' && organised?.review === 'approved'
    if (isPutRight(finding) || isMet || (isLeft && finding.targetClaimId === whole?.targetClaimId))
      return [{ news, standing: 'wrong' }]
    if (!isStillSaid(finding)) return [{ news, standing: 'doubtful' }]
    return withRead ? [{ news, standing: 'disputed' }] : []
  }

  const ofClaims = (version.checked ?? []).flatMap((entry) => (entry.owner === slot ? entry.findings : []))
  const faults = [
    ...[...edits, ...shared].flatMap(ofEdit),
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

/** Whether the draft's author gives it up in this, could not be asked, or says that only the old words could do harm. */
function isHeeded({ word }: ShownEdit): boolean {
  const isCareful = word?.isRisky === true && !word.isTextRisky
  return isCareful || word?.right === 'text' || !hasSpoken({ word })
}
