/**
 * What a check held against a claim or a whole answer, and has ended: whoever raised it gave it up, or that very thing was
 * put right. Whoever tells of an objection asks here, and never reads the first verdict alone.
 */
import { says } from '../../../markdown/difference'
import type { AnswerEdit, CheckFinding, ClaimMark, CrossCheckRecord } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../question/vocabulary'
import { claimById } from '../../claim-ids'
import { isFact } from '../../claim-nature'
import { correctedClaimIds, organisedAnswer, textClaimIds } from '../../deep-answer'
import { textsOf } from '../../summaries'
import {
  allFindings,
  isContested,
  refutes,
  type SettledTargets,
  type Settlement,
} from '../../verdicts/check-verdicts'
import { givesWay, otherDecision } from '../changes/beginnings'
import { editsThatAre } from '../changes/fates'
import { changesByOther, hasSpoken, writtenSummary } from '../changes/proposed'
import { speaksOf } from '../changes/remarks'
import { claimsGivenUp } from '../changes/reversals'
import { upheldEdits } from '../changes/upheld'
import { changesAboutWhole, isRefuted, keepsOtherBeginning } from '../changes/whole-objections'
import { DIFFERING } from '../reply/edited-reply'
import { unheardSeats } from '../reply/judges'
import { leadingReplies, type SeatReply } from '../reply/leading-reply'

export function settledTargets(version: VersionState): SettledTargets {
  return version.snapshot.tier === 'deep' ? settledInDeep(version) : settledInQuick(version)
}

/**
 * The claims of which a deep answer names no disagreement, and the seat that had to give way wrote that very text or has
 * approved it: whoever objected to a claim that stands, or whose claim stands corrected or was left out. What was held against
 * an answer for its claims ends with them.
 */
function settledInDeep(version: VersionState): SettledTargets {
  const { answer, checked, conclusionChecks } = version
  const organised = organisedAnswer(answer)
  if (!organised) return new Map()
  const { structure, review, organizer } = organised
  const items = structure ? [...structure.insights, ...structure.proposals, ...structure.risks] : []
  const given = new Set([...textClaimIds(organised), ...items.flatMap(({ claimIds }) => claimIds)])
  const corrected = correctedClaimIds(organised)
  const settled = new Map<string, Settlement>()
  for (const { claim, owner, mark } of checked ?? []) {
    const end = corrected.has(claim.claimId) ? 'corrected' : given.has(claim.claimId) ? 'kept' : 'dropped'
    const gaveWay = end === 'kept' ? otherSlot(owner) : owner
    // Whoever accepts a claim has not given up its condition, nor judged what it could not.
    if (end === 'kept' && !isContested(mark)) continue
    // A reply can say what it names no claim for, and whoever still objects to it has not given way.
    if (end === 'dropped' && review === 'open_items') continue
    if (review === 'approved' || gaveWay === organizer) settled.set(claim.claimId, end)
  }
  for (const id of structure?.disagreements.flatMap(({ claimIds }) => claimIds) ?? []) settled.delete(id)
  for (const slot of SEAT_SLOTS) {
    const target = conclusionChecks?.[slot]?.finding?.targetClaimId
    const end = endOfWhole(version, slot, settled)
    if (target && end) settled.set(target, end)
  }
  return settled
}

function settledInQuick(version: VersionState): SettledTargets {
  const read = version.checked === null ? [] : leadingReplies(version)
  const [first, rival] = read
  if (first === undefined) return new Map()
  const claims = settledClaims(version, read)
  const wholes = SEAT_SLOTS.flatMap((slot) => {
    const target = version.conclusionChecks?.[slot]?.finding?.targetClaimId
    // Both stand because neither author has given up what it holds against the other's.
    const end = rival && isRefuted(version, slot) ? null : endOfWhole(version, slot, claims)
    const isRead = read.some((reply) => reply.slot === slot)
    return target && end ? [[target, end === 'corrected' && !isRead ? 'dropped' : end] as const] : []
  })
  const settled = new Map([...claims, ...wholes])
  const left = rival ? [] : leftBehind(version, first, settled)
  return new Map([...settled, ...left.map((id) => [id, 'dropped'] as const)])
}

/**
 * What was corrected in the answer that is not read, where its author finds no fault with the one that is. It has not given up
 * what it kept when it was asked, nor what is put right by a claim that it would limit, nor that by which it changes the
 * reply, nor its advice where it would still decide otherwise.
 */
function leftBehind(version: VersionState, read: SeatReply, settled: SettledTargets): readonly string[] {
  const author = otherSlot(read.slot)
  const { [author]: own, [read.slot]: corrections } = version.crossChecks
  if (!own || !corrections || unheardSeats(version).length > 0) return []
  const openIn = (check: CrossCheckRecord) =>
    allFindings(check).filter(({ targetClaimId }) => !settled.has(targetClaimId))
  const limited = idsOf(openIn(own).filter(({ verdict }) => verdict === 'conditional'))
  const refused = editsThatAre('refused', version, author)
  const kept = refused.filter(
    (edit) => hasSpoken(edit) || ownClaimsOf([edit]).some((id) => limited.includes(id)),
  )
  const changing = read.edits.filter(({ kind, isOwn }) => kind !== 'added' && !isOwn)
  const upheld = [
    ...kept.map(({ claimIds = [] }) => claimIds),
    ...changing.map(({ ownClaimIds = [] }) => ownClaimIds),
  ]
  // A change that names no claim may be about any.
  if (openIn(own).some(refutes) || upheld.some((ids) => ids.length === 0)) return []
  const left = idsOf(openIn(corrections).filter(refutes)).filter((id) => !upheld.flat().includes(id))
  return otherDecision(version, author) === null ? left : left.filter((id) => isFact(claimById(version, id)))
}

function idsOf(findings: readonly CheckFinding[]): string[] {
  return findings.map(({ targetClaimId }) => targetClaimId)
}

/** By what the changes name that were agreed to or taken back. */
function settledClaims(version: VersionState, read: readonly SeatReply[]): SettledTargets {
  const settled = new Map<string, Settlement>()
  const settle = (ids: readonly string[], end: Settlement) => {
    for (const id of ids) settled.set(id, end)
  }
  for (const slot of SEAT_SLOTS) {
    const takenBack = editsThatAre('takenBack', version, slot)
    settle(ownClaimsOf(takenBack), 'dropped')
    settle(claimsOf(takenBack), 'kept')
  }
  const refused: AnswerEdit[] = []
  const changed: (readonly [ids: readonly string[], end: Settlement])[] = []
  for (const slot of SEAT_SLOTS) {
    const reply = read.find((each) => each.slot === slot)
    const edits = reply?.edits.filter(({ isOwn }) => !isOwn)
    const own = reply
      ? reply.edits.filter(({ isOwn, kind }) => isOwn && !DIFFERING.has(kind))
      : upheldEdits(version, slot).filter(({ isOwn, isAgreed }) => isOwn && isAgreed)
    changed.push([claimsOf(own), 'amended'])
    if (!reply) changed.push([claimsMistaken(version, slot), 'amended'])
    // A change without a place in the text is agreed to all the same.
    const inReply = edits?.filter(({ kind }) => !DIFFERING.has(kind))
    const agreed = inReply ?? agreedEdits(version, slot)
    changed.push([claimsOf(agreed), reply ? 'corrected' : 'dropped'])
    const judged = edits ?? editsThatAre('refused', version, slot)
    refused.push(...judged.filter((edit) => !agreed.includes(edit)))
    settle(
      agreed.filter(hasSpoken).flatMap((edit) => acceptedBy(version, edit)),
      'kept',
    )
  }
  // What its own author agreed to change is not kept, though the other one may have accepted it.
  for (const [ids, end] of changed) settle(ids, end)
  for (const id of SEAT_SLOTS.flatMap((slot) => claimsGivenUp(version, slot)))
    if (settled.get(id) === 'kept') settled.set(id, 'dropped')
  settle(
    claimsLeftAlone(version, read).filter((id) => !settled.has(id)),
    'amended',
  )
  // A claim that says two things may have been put right in one of them.
  for (const id of claimsOf(refused)) settled.delete(id)
  return settled
}

/** Those of a reply that is not read in which its author has seen a mistake that it put right in the other one. */
function claimsMistaken(version: VersionState, slot: SeatSlot): readonly string[] {
  const mistakes = editsThatAre('agreed', version, otherSlot(slot)).flatMap(
    ({ ownPassage }) => ownPassage || [],
  )
  const claims = version.initial[slot]?.claims ?? []
  return claims
    .filter(({ text }) => mistakes.some((words) => says(text, words)))
    .map(({ claimId }) => claimId)
}

/** Whoever finds a claim of the other seat wrong stands by none of its own that says the same, unless that is read. */
function claimsLeftAlone({ answer, checked }: VersionState, read: readonly SeatReply[]): readonly string[] {
  const pairs = answer?.tier === 'quick' ? (answer.equivalentClaims ?? []) : []
  const entryOf = (id: string) => checked?.find(({ claim }) => claim.claimId === id)
  return pairs
    .flatMap(([one, other]) => [[one, other] as const, [other, one] as const])
    .flatMap(([own, other]) => {
      const { owner, mark } = entryOf(own) ?? {}
      const isRead = read.some(({ slot }) => slot === owner)
      return !isRead && mark === 'agreed' && entryOf(other)?.mark === 'disputed' ? own : []
    })
}

/**
 * Whoever agrees to a change accepts what it rests on, whatever it said of that before. A condition on it stands, unless the
 * change takes away the very words that were to limit it.
 */
function acceptedBy(version: VersionState, edit: AnswerEdit): readonly string[] {
  const undone = { passage: edit.text, text: edit.passage }
  return ownClaimsOf([edit]).filter((id) => {
    const { owner, mark, finding } = version.checked?.find(({ claim }) => claim.claimId === id) ?? {}
    if (!owner || !finding || mark !== 'conditional') return true
    const reply = textsOf(writtenSummary(version, owner)).join('\n')
    return speaksOf(finding.proposedCorrection ?? finding.checkableReason, reply)(undone)
  })
}

function claimsOf(edits: readonly AnswerEdit[]): string[] {
  return edits.flatMap(({ claimIds = [] }) => claimIds)
}

function ownClaimsOf(edits: readonly AnswerEdit[]): string[] {
  return edits.flatMap(({ ownClaimIds = [] }) => ownClaimIds)
}

/**
 * Nobody asks the author of an answer that is not read about the changes in it. It agrees to one if it has confirmed all that
 * this rests on; what the other answer says nothing about, it has not given up.
 */
function agreedEdits(version: VersionState, slot: SeatSlot): readonly AnswerEdit[] {
  const agreed = editsThatAre('agreed', version, slot)
  if (unheardSeats(version).includes(slot)) return agreed
  const confirmed = (version.crossChecks[slot]?.findings ?? []).flatMap(({ verdict, targetClaimId }) =>
    verdict === 'supported' ? targetClaimId : [],
  )
  const unasked = changesByOther(version, slot).filter(
    ({ word, ownClaimIds = [] }) =>
      !hasSpoken({ word }) && ownClaimIds.length > 0 && ownClaimIds.every((id) => confirmed.includes(id)),
  )
  return [...agreed, ...unasked]
}

/** Null while what the other seat holds against the whole of an answer stands. */
function endOfWhole(version: VersionState, slot: SeatSlot, settled: SettledTargets): Settlement | null {
  const isWrong = isContested(version.conclusionChecks?.[slot]?.mark ?? 'agreed')
  if (isWrong && givesWay(version, slot)) return 'corrected'
  if (isWrong && givesWay(version, otherSlot(slot))) return 'kept'
  if (isWrong && keepsOtherBeginning(version, slot)) return null
  const changes = changesAboutWhole(version, slot)
  const agreed = agreedEdits(version, slot)
  const takenBack = editsThatAre('takenBack', version, slot)
  const ends = [
    ...changes.map((edit) =>
      agreed.includes(edit) ? 'corrected' : takenBack.includes(edit) ? 'kept' : null,
    ),
    ...claimsLikeWhole(version, slot).map((id) => settled.get(id) ?? null),
  ]
  if (ends.length === 0 || ends.includes(null)) return null
  if (ends.every((end) => end === 'kept')) return 'kept'
  // What puts one claim right says nothing of a condition on the whole, unless it speaks of it.
  return isWrong || changes.length > 0 ? 'corrected' : null
}

/** The claims for which an answer may have been called wrong as a whole, or right on a condition. */
export function claimsLikeWhole({ checked, conclusionChecks }: VersionState, slot: SeatSlot): string[] {
  const { mark: whole = 'agreed' } = conclusionChecks?.[slot] ?? {}
  const isLike = (mark: ClaimMark) => (isContested(whole) ? isContested(mark) : mark === whole)
  return (checked ?? []).flatMap(({ owner, mark, claim }) =>
    owner === slot && isLike(mark) ? claim.claimId : [],
  )
}
