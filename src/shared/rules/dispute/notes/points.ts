/**
 * What the checks hold against the reply that is read, one point for each matter. Whoever tells of it, in the window, in a
 * copy or to the seats, takes it from here, so that all of them name the same.
 */
import { says, wordsIn } from '../../../markdown/difference'
import type { AnswerClaim, Summary } from '../../../question/answer/first-answer'
import type { CheckedClaim, CheckFinding, ShownEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, type SeatSlot } from '../../../question/vocabulary'
import { correctedClaimIds, organisedAnswer, textClaimIds } from '../../deep-answer'
import { isContested, type SettledTargets } from '../../verdicts/check-verdicts'
import { checkConclusion, markClaims } from '../../verdicts/claim-marks'
import { otherDecision } from '../changes/beginnings'
import { areBothHarmful } from '../changes/harm'
import { matterOf } from '../changes/matters'
import { isInBeginning } from '../changes/proposed'
import { touchesOn } from '../changes/remarks'
import { changesAbout, isSaidByRefused } from '../changes/whole-objections'
import { IN_TEXT } from '../reply/agreed-changes'
import { DIFFERING } from '../reply/edited-reply'
import { leadingReplies, type SeatReply } from '../reply/leading-reply'
import { hasRiskyBeginning } from '../reply/order'
import { settlingOf } from '../reply/safe-either-way'
import { beginningOf } from '../reply/wishes'
import { claimsLikeWhole, settledTargets } from './settled'

/**
 * - `premise`: the question takes something for granted that is wrong. No seat says otherwise of the reply itself.
 * - `otherwise`: the reply is sound, but in the user's place the other seat would decide the other way.
 * - `rival`: the other seat's reply says the opposite. That one matter stands for all that they hold against each other, but
 *   for a further step that could do harm. `couldHarm`: one of the two AIs says that the opposite could do harm, and
 *   nobody says so of the reply.
 * - `whole`: an objection to the reply as a whole that no change of it makes.
 * - `change`: other words for a passage. `consequences` only follow from it and are refused because it is, whatever the
 *   author said of them alone.
 * - `claim`: what no change puts right. A page may have done so since: then its `replacement` says what is right.
 */
type Held =
  | { readonly kind: 'premise' | 'otherwise'; readonly reason: string }
  | { readonly kind: 'rival'; readonly summary: Summary; readonly couldHarm: boolean }
  | { readonly kind: 'whole'; readonly finding: CheckFinding }
  | { readonly kind: 'change'; readonly edit: ShownEdit; readonly consequences: readonly ShownEdit[] }
  | { readonly kind: 'claim'; readonly entry: CheckedClaim; readonly replacement: AnswerClaim | null }

export type Point = Held & {
  /** The seat against whose words it is held. */
  readonly slot: SeatSlot
  /** The seats still say different things about it. */
  readonly isOpen: boolean
}

export type ChangePoint = Extract<Point, { kind: 'change' }>

/**
 * In the order in which they are read. None before both checks are in, unless the version has ended: then nobody is left to
 * take back what the one check holds against the reply that is read.
 */
export function pointsHeld(version: VersionState, settled = settledTargets(version)): readonly Point[] {
  if (version.checked === null) {
    const judged = judgedByOne(version)
    return judged ? pointsHeld(judged) : []
  }
  const organised = organisedAnswer(version.answer)
  if (organised) {
    const read = textClaimIds(organised)
    const stated = organised.structure?.disagreements.flatMap(({ claimIds }) => claimIds) ?? []
    const told = new Set([...correctedClaimIds(organised), ...stated])
    return claimPoints(version, settled, ({ claimId }) => read.has(claimId) && !told.has(claimId))
  }
  const [reply, rival] = leadingReplies(version)
  if (reply === undefined) return []
  const { slot, edits } = reply
  const onWhole = pointsOnWhole(version, reply, settled)
  const changes = changePoints(reply, settlingOf(version))
  if (rival) {
    const isApart = (point: Point) =>
      !point.isOpen || (point.kind === 'change' && isFurtherRisk(version, point, rival.summary))
    const isHarmfulToAuthor = changes.some(
      ({ edit }) =>
        edit.word?.isTextRisky === true && !areBothHarmful(edit) && isInBeginning(version, slot, edit),
    )
    const isHarmfulToRival = hasRiskyBeginning(version, rival.slot) && !hasRiskyBeginning(version, slot)
    const couldHarm = isHarmfulToAuthor || isHarmfulToRival
    const opposite = { kind: 'rival', slot, isOpen: true, summary: rival.summary, couldHarm } as const
    return [opposite, ...[...onWhole, ...changes].filter(isApart)]
  }
  const otherwise = otherDecision(version, otherSlot(slot))
  const changed = new Set(edits.flatMap(({ claimIds = [] }) => claimIds))
  return [
    ...(otherwise ? [{ kind: 'otherwise', slot, isOpen: true, reason: otherwise } as const] : []),
    ...onWhole,
    ...changes,
    ...claimPoints(version, settled, ({ claimId }, owner) => owner === slot && !changed.has(claimId)),
  ]
}

/** Whether it is about a step that could do harm, and of which the beginnings of the two replies say nothing. */
function isFurtherRisk(
  version: VersionState,
  { slot, edit, consequences }: ChangePoint,
  rival: Summary,
): boolean {
  const told = wordsIn(beginningOf(rival))
  const isTold = (each: ShownEdit) => isInBeginning(version, slot, each) || says(told, wordsIn(each.text))
  return canHarm(edit) && ![edit, ...consequences].some(isTold)
}

/** Whether somebody could come to harm by the one version or the other. */
export function canHarm({ word }: Pick<ShownEdit, 'word'>): boolean {
  return word?.isRisky === true || word?.isTextRisky === true
}

/**
 * One that has ended before both checks were in, with nothing but the reply that is read and the other seat's check of it; null
 * without either, and while the other check can take back what this one says.
 */
function judgedByOne(version: VersionState): VersionState | null {
  const { closedAs } = version
  if (closedAs === null || closedAs === 'committed') return null
  const [reply] = leadingReplies(version)
  const check = reply && version.crossChecks[otherSlot(reply.slot)]
  return check ? judgedSoFar({ ...version, crossChecks: { [check.reviewer]: check } }, reply.slot) : null
}

/** With nothing but the one reply, and what the checks that are in by now say of it. */
export function judgedSoFar(version: VersionState, slot: SeatSlot): VersionState | null {
  const { [slot]: answer } = version.initial
  const { [otherSlot(slot)]: check = null } = version.crossChecks
  if (!answer) return null
  return {
    ...version,
    initial: { [slot]: answer },
    checked: markClaims(answer, check),
    conclusionChecks: { [slot]: checkConclusion(answer, check) },
  }
}

/** Whether the reply's own text doesn't say it already. */
export function isBesideText(point: Point): boolean {
  return point.kind !== 'change' || !IN_TEXT.has(point.edit.kind)
}

/** What is told below the reply: all that has no place in its text. */
export function pointsBelow(points: readonly Point[]): readonly Point[] {
  const isHarmful = (point: Point) =>
    point.kind === 'change' && point.isOpen && point.edit.word?.isTextRisky === true
  return points.flatMap((point) => {
    // It would talk the reader out of the precaution.
    if (point.kind === 'rival' && point.couldHarm) return []
    // Whoever would have the user do harm may ask for it here again, in words that nobody has judged.
    if (point.kind === 'whole')
      return points.some((other) => isHarmful(other) && isOnSame(point, other)) ? [] : point
    if (point.kind !== 'change') return point
    const changes = [point.edit, ...point.consequences]
    const [edit, ...consequences] = changes.filter((each) => !isToldInText(each))
    if (edit === undefined) return []
    if (!isHarmful(point)) return { ...point, edit, consequences }
    // Words that could do harm are told nowhere but in the detail. Where the old ones could too, the reasons of both speak
    // for themselves, and once.
    if (!areBothHarmful(point.edit) || changes.some(isToldInText)) return []
    return { ...point, edit: { ...edit, passage: '', text: '' }, consequences: [] }
  })
}

function isOnSame({ finding }: Extract<Point, { kind: 'whole' }>, other: Point): boolean {
  const remark = [finding.checkableReason, finding.proposedCorrection].join('\n')
  return other.kind === 'change' && touchesOn(remark, other.edit)
}

function isToldInText({ kind, around }: ShownEdit): boolean {
  return IN_TEXT.has(kind) || kind === 'open' || kind === 'careful' || (kind === 'unplaced' && !!around)
}

/** Whether the reply has the new words: its author agrees, or says that the old ones could do harm. */
export function bringsItsWords({ edit: { kind } }: ChangePoint): boolean {
  return IN_TEXT.has(kind) || kind === 'careful'
}

/** Each stands for itself, unless a change of the reply or an objection to one of its claims says the same. */
function pointsOnWhole(version: VersionState, { slot }: SeatReply, settled: SettledTargets): Point[] {
  const { premiseIssue } = version.crossChecks[otherSlot(slot)] ?? {}
  const { mark = 'agreed', finding } = version.conclusionChecks?.[slot] ?? {}
  const isToldElsewhere =
    isSaidByRefused(version, slot) ||
    (isContested(mark) && claimsLikeWhole(version, slot).some((id) => !settled.has(id)))
  const isHeld = finding && mark !== 'agreed' && !settled.has(finding.targetClaimId) && !isToldElsewhere
  return [
    ...(premiseIssue && changesAbout(version, slot, premiseIssue).length === 0
      ? [{ kind: 'premise', slot, isOpen: false, reason: premiseIssue } as const]
      : []),
    ...(isHeld ? [{ kind: 'whole', slot, isOpen: true, finding } as const] : []),
  ]
}

/** `settling` is read above the reply, and both versions of a matter in it: neither is told again. */
export function changePoints(
  { slot, edits }: Pick<SeatReply, 'slot' | 'edits'>,
  settling: string | null,
): ChangePoint[] {
  const toldOnce = (edit: ShownEdit): ShownEdit => {
    const isTold = edit.kind !== 'below' || edit.word?.settle === settling
    return edit.word && isTold ? { ...edit, word: { ...edit.word, settle: null } } : edit
  }
  return edits
    .filter((edit) => matterOf(edit, edits) === edit)
    .map((edit) => ({
      kind: 'change',
      // Where an author would correct itself, the other one speaks for the old words.
      slot: edit.isOwn ? otherSlot(slot) : slot,
      isOpen: DIFFERING.has(edit.kind),
      edit: toldOnce(edit),
      consequences: edits
        .filter((other) => other !== edit && matterOf(other, edits) === edit)
        .map(({ word: _, ...consequence }) => consequence),
    }))
}

function claimPoints(
  version: VersionState,
  settled: SettledTargets,
  isRead: (claim: AnswerClaim, owner: SeatSlot) => boolean,
): Point[] {
  const checked = version.checked ?? []
  return checked.flatMap((entry) => {
    const { claim, owner: slot, mark, replacedBy } = entry
    if (!isContested(mark) || settled.has(claim.claimId) || !isRead(claim, slot)) return []
    // A deep answer says itself what the pages put right.
    if (replacedBy !== undefined && version.answer?.tier === 'deep') return []
    const replacement = checked.find((other) => other.claim.claimId === replacedBy)?.claim ?? null
    return { kind: 'claim', slot, isOpen: replacedBy === undefined, entry, replacement }
  })
}
