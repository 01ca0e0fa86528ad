/**
 * What the checks hold against the reply that is read, one point for each matter. The window, the copied text and the prompts
 * all take it from here, so that they tell of the same objections.
 */
import { areSame, says, wordsIn } from '../../../markdown/difference'
import type { AnswerClaim, Summary } from '../../../question/answer/first-answer'
import type { CheckedClaim, CheckFinding, ShownEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { otherSlot, type SeatSlot } from '../../../question/vocabulary'
import { correctedClaimIds, organisedAnswer, textClaimIds } from '../../deep-answer'
import { isContested, type SettledTargets } from '../../verdicts/check-verdicts'
import { checkConclusion, markClaims } from '../../verdicts/claim-marks'
import { givesWay, otherDecision } from '../changes/beginnings'
import { areBothHarmful, canHarm, isHarmlessAddition, isOnlyNewHarmful, warnsOfHarm } from '../changes/harm'
import { matterOf } from '../changes/matters'
import { changesByOther, isInBeginning, openingChanges } from '../changes/proposed'
import { remarkOf, touchesOn } from '../changes/remarks'
import { claimsOfUnnamed } from '../changes/unnamed-claims'
import { changesAbout, isSaidByRefused } from '../changes/whole-objections'
import { IN_TEXT } from '../reply/agreed-changes'
import { beginningOf } from '../reply/changes-in-words'
import { DIFFERING } from '../reply/edited-reply'
import { leadingReplies, type SeatReply } from '../reply/leading-reply'
import { hasRiskyBeginning } from '../reply/order'
import { settlingOf } from '../reply/safe-either-way'
import { claimsLikeWhole, settledTargets } from './settled'

/**
 * - `premise`: the question takes something for granted that is wrong. That is no objection to the reply.
 * - `otherwise`: the reply is sound, but in the user's place the other AI would decide the other way.
 * - `rival`: the other AI's reply says the opposite. That stands for all that the two hold against each other, but for a
 *   further step that could do harm. `couldHarm`: one of the two AIs says that the opposite could do harm, and nobody says so
 *   of the reply.
 * - `whole`: an objection to the reply as a whole that no change of it makes.
 * - `change`: other words for a passage. `consequences` are the changes of the same matter, which only follow from this one.
 * - `claim`: a claim that is called wrong, and that no change corrects. If a page has corrected it since, `replacement` says
 *   how.
 */
type Held =
  | { readonly kind: 'premise' | 'otherwise'; readonly reason: string }
  | { readonly kind: 'rival'; readonly summary: Summary; readonly couldHarm: boolean }
  | { readonly kind: 'whole'; readonly finding: CheckFinding }
  | { readonly kind: 'change'; readonly edit: ShownEdit; readonly consequences: readonly ShownEdit[] }
  | { readonly kind: 'claim'; readonly entry: CheckedClaim; readonly replacement: AnswerClaim | null }

export type Point = Held & {
  /** The AI whose words are objected to. */
  readonly slot: SeatSlot
  /** The two AIs still say different things about it. */
  readonly isOpen: boolean
}

export type ChangePoint = Extract<Point, { kind: 'change' }>

/**
 * In the order in which they are read. Before both checks are in there are none, since the second check may take back what
 * the first one says. If the version has ended with one check, that one counts.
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
    const authorSeesHarm = changes.some(
      ({ edit }) => isOnlyNewHarmful(edit) && isInBeginning(version, slot, edit),
    )
    const rivalSeesHarm = hasRiskyBeginning(version, rival.slot) && !hasRiskyBeginning(version, slot)
    const couldHarm = authorSeesHarm || rivalSeesHarm
    const opposite = { kind: 'rival', slot, isOpen: true, summary: rival.summary, couldHarm } as const
    return [opposite, ...[...onWhole, ...changes].filter(isApart)]
  }
  const otherwise = otherDecision(version, otherSlot(slot))
  // After a stop, an AI may have given up a change that its judge has never seen.
  const givenUp = changesByOther(version, slot).filter(({ held }) => held === 'passage')
  const byOther = [...edits.filter(({ isOwn }) => !isOwn), ...givenUp]
  const changed = new Set([
    ...[...edits, ...givenUp].flatMap(({ claimIds = [] }) => claimIds),
    ...claimsOfUnnamed(version, slot, byOther),
  ])
  return [
    ...(otherwise ? [{ kind: 'otherwise', slot, isOpen: true, reason: otherwise } as const] : []),
    ...onWhole,
    ...changes,
    ...claimPoints(version, settled, ({ claimId }, owner) => owner === slot && !changed.has(claimId)),
  ]
}

/** Whether the dispute is about a step that could do harm, and that the beginnings of the two replies don't mention. */
function isFurtherRisk(
  version: VersionState,
  { slot, edit, consequences }: ChangePoint,
  rival: Summary,
): boolean {
  const told = wordsIn(beginningOf(rival))
  const isInBeginnings = (each: ShownEdit) =>
    isInBeginning(version, slot, each) || says(told, wordsIn(each.text))
  return canHarm(edit) && ![edit, ...consequences].some(isInBeginnings)
}

/**
 * A version that has ended before both checks were in, reduced to the reply that is read and the check of it. Null if one of
 * them is missing, or if the version still runs.
 */
function judgedByOne(version: VersionState): VersionState | null {
  if (version.closedAs === null) return null
  const [reply] = leadingReplies(version)
  const check = reply && version.crossChecks[otherSlot(reply.slot)]
  return check ? judgedSoFar({ ...version, crossChecks: { [check.reviewer]: check } }, reply.slot) : null
}

/** The version reduced to this one reply, and to what the check of it says so far. */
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

/** Whether the text of the reply does not say it already. */
export function isBesideText(point: Point): boolean {
  return point.kind !== 'change' || !IN_TEXT.has(point.edit.kind)
}

/**
 * Whether the other AI would only add something that the author refuses, and nobody would come to harm without it. That is
 * told in the detail, since below a right answer it would only unsettle.
 */
export function isIdle(point: Point): boolean {
  if (point.kind !== 'change' || !point.isOpen || point.edit.word?.right !== 'passage') return false
  return [point.edit, ...point.consequences].every(isHarmlessAddition)
}

/** What is told below the reply: all that its text does not tell. */
export function pointsBelow(points: readonly Point[]): readonly Point[] {
  const isHarmful = (point: Point) =>
    point.kind === 'change' && point.isOpen && point.edit.word?.isTextRisky === true
  return points.flatMap((point) => {
    // The opposite alone could do harm: to tell it would talk the user out of the precaution.
    if (point.kind === 'rival' && point.couldHarm) return []
    // An AI whose change could do harm may ask for the same here, in words that nobody has judged.
    if (point.kind === 'whole')
      return points.some((other) => isHarmful(other) && isOnSame(point, other)) ? [] : point
    if (point.kind !== 'change') return point
    if (isIdle(point)) return []
    const changes = [point.edit, ...point.consequences]
    const [edit, ...consequences] = changes.filter((each) => !isToldInText(each))
    if (edit === undefined) return []
    if (!isHarmful(point)) return { ...point, edit, consequences }
    // New words that could do harm are told in the detail only. If the old words could too, the reasons of both AIs are told,
    // once.
    if (!areBothHarmful(point.edit) || changes.some(isToldInText)) return []
    return { ...point, edit: { ...edit, passage: '', text: '' }, consequences: [] }
  })
}

function isOnSame({ finding }: Extract<Point, { kind: 'whole' }>, other: Point): boolean {
  return other.kind === 'change' && touchesOn(remarkOf(finding), other.edit)
}

function isToldInText({ kind, around }: ShownEdit): boolean {
  return IN_TEXT.has(kind) || kind === 'open' || kind === 'careful' || (kind === 'unplaced' && !!around)
}

/** Whether the new words stand in the reply: both AIs agree on them, or they are the careful ones. */
export function bringsItsWords({ edit: { kind } }: ChangePoint): boolean {
  return IN_TEXT.has(kind) || kind === 'careful'
}

/** Objections to the question and to the reply as a whole, unless a change or an objection to a claim says the same. */
function pointsOnWhole(version: VersionState, { slot }: SeatReply, settled: SettledTargets): Point[] {
  const { premiseIssue } = version.crossChecks[otherSlot(slot)] ?? {}
  const { mark = 'agreed', finding } = version.conclusionChecks?.[slot] ?? {}
  const isToldElsewhere =
    isSaidByRefused(version, slot) ||
    (isContested(mark) && claimsLikeWhole(version, slot).some((id) => !settled.has(id)))
  // If the reviewer's own advice could do harm, nobody is told on which condition it accepts this reply.
  const reviewer = otherSlot(slot)
  const isUnfit =
    mark === 'conditional' &&
    !givesWay(version, reviewer) &&
    openingChanges(version, reviewer).some(warnsOfHarm)
  const isSettled = finding && settled.has(finding.targetClaimId)
  const isHeld = finding && mark !== 'agreed' && !isSettled && !isToldElsewhere && !isUnfit
  return [
    ...(premiseIssue && changesAbout(version, slot, premiseIssue).length === 0
      ? [{ kind: 'premise', slot, isOpen: false, reason: premiseIssue } as const]
      : []),
    ...(isHeld ? [{ kind: 'whole', slot, isOpen: true, finding } as const] : []),
  ]
}

/**
 * One point for each matter. What both AIs put right is told as the other AI's change alone. `settling`, what the user can do
 * that is right either way, is read above the reply already. It is not told again, nor is that of a dispute that is read in the
 * text.
 */
export function changePoints(
  { slot, edits }: Pick<SeatReply, 'slot' | 'edits'>,
  settling: string | null,
): ChangePoint[] {
  const toldOnce = (edit: ShownEdit): ShownEdit => {
    const isReadBefore = edit.kind !== 'below' || edit.word?.settle === settling
    return edit.word && isReadBefore ? { ...edit, word: { ...edit.word, settle: null } } : edit
  }
  const isRepeated = (edit: ShownEdit) =>
    edit.isOwn && edits.some((other) => !other.isOwn && areSame(other, edit))
  return edits
    .filter((edit) => matterOf(edit, edits) === edit && !isRepeated(edit))
    .map((edit) => ({
      kind: 'change',
      // If the author would correct itself, the other AI speaks for the old words.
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
