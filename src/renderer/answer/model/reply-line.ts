/**
 * The one line below a reply that stands alone: who wrote it, what the other seat did, and the pages that bear it out. Where a
 * check is missing, the text above the reply says so too.
 */
import type { DeepAnswer } from '../../../shared/question/answer/deep-synthesis'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot } from '../../../shared/question/vocabulary'
import { organisedAnswer, reviewOfText } from '../../../shared/rules/deep-answer'
import {
  bringsItsWords,
  hasSpoken,
  IN_TEXT,
  isBesideText,
  isHarmlessAddition,
  isIdle,
  isInBeginning,
  judgedSoFar,
  type Point,
} from '../../../shared/rules/dispute'
import { presentMark } from '../../../shared/rules/quick-groups'
import { hasJudged } from '../../../shared/rules/verdicts/check-verdicts'
import { prelimOf } from '../../selectors/preliminary'
import { stageOf } from '../../selectors/stages'
import { currentVersion, isRunningVersion, settledClaims } from '../../selectors/version'
import type { Translate } from '../../texts/i18n'
import { dotted } from '../../texts/labels/dotted'
import { hasSeenDraft } from '../draft/frame-store'
import { asAnswered } from './as-answered'
import { type Site, supportingSites } from './reply-pages'
import { seatProduct } from './seats'
import {
  heldPoints,
  isBeingDecided,
  isCheckedBeside,
  isDraft,
  isLeftAsDraft,
  isUpheld,
  reviewersDoubt,
  verdictOf,
} from './verdict'

type Makers = {
  readonly text: string
  /** Something in the answer is unsettled. */
  readonly warn: boolean
  /** The same in short, for above the text, where a reader could take it for a checked answer. */
  readonly above?: string
  /** The AI whose check of the text is missing, and is not awaited any more. */
  readonly uncheckedBy?: string
}

type ReplyLine = {
  /** Who wrote the reply, and what the other seat did. */
  readonly makers: string
  readonly warn: boolean
  /** The same, with what became of the draft that was read. */
  readonly beginning: string
  /** Only the first ones are named. */
  readonly sites: readonly Site[]
  /** How many more there are, in short. */
  readonly more: string
  /** All of it. */
  readonly text: string
}

const SITES_NAMED = 2

export function replyLine(t: Translate, view: QuestionView, version: VersionState): ReplyLine {
  const { text: makers, warn } = makersOf(t, view, version)
  const beginning = dotted(t, [makers, replacedText(t, view, version)])
  const all = supportingSites(view, version)
  const sites = all.slice(0, SITES_NAMED)
  const more = all.length > SITES_NAMED ? t('chat.media.more', { n: all.length - SITES_NAMED }) : ''
  const names = sites.map(({ host }) => host).join(t('chat.joiner'))
  return { makers, warn, beginning, sites, more, text: dotted(t, [beginning, names, more]) }
}

/**
 * What stands above a reply once the version has ended: that a check is missing or finds it wrong, and that the question is
 * paused at the spend cap. Null for a checked reply, and for one that nobody was to check.
 * `isWarned`: a warning of this very text stands there too, which says more than that a check is missing.
 */
export function standingAbove(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  isWarned: boolean,
): string | null {
  const slot = verdictOf(view, version)?.slot
  if (slot === undefined || version.snapshot.tier === 'single' || isRunningVersion(view, version)) return null
  const isStopped = version === currentVersion(view) && view.run.status === 'stopped_at_boundary'
  const isPaused = isStopped && version.stoppedBy === 'spend'
  const parts = [!isWarned && makersOf(t, view, version).above, isPaused && t('chat.reply.above.paused')]
  return dotted(t, parts) || null
}

/** The AI that has not checked the text that is read, though no check is awaited any more. */
export function uncheckedBy(t: Translate, view: QuestionView, version: VersionState): string | undefined {
  const read = asAnswered(view, version) ?? { view, version }
  return makersOf(t, read.view, read.version).uncheckedBy
}

function makersOf(t: Translate, view: QuestionView, version: VersionState): Makers {
  const { answer } = version
  const organised = organisedAnswer(answer)
  if (organised) return deepMakers(t, view, version, organised)
  const verdict = verdictOf(view, version)
  if (verdict === null) return { text: '', warn: false }
  const { slot, edits } = verdict
  const owner = seatProduct(view, version, slot)
  if (version.snapshot.tier === 'single') return { text: t('chat.reply.alone', { owner }), warn: false }

  const reviewer = seatProduct(view, version, otherSlot(slot), 'check')
  const isUnderCheck = isBeingChecked(view, version) || isCheckedBeside(view, version)
  if (isUnderCheck || isBeingDecided(view, version))
    return { text: t('chat.reply.draft', { owner }), warn: false }
  const check = version.crossChecks[otherSlot(slot)]
  if (check === undefined || !hasJudged(check)) {
    const text = t('chat.reply.unchecked', { owner, reviewer })
    const above = t('chat.reply.above.unchecked', { reviewer })
    return { text, warn: true, above, uncheckedBy: reviewer }
  }
  const points = heldPoints(view, version).filter((point) => !isIdle(point))
  const open = points.filter(({ isOpen }) => isOpen)
  // The author agrees to such a change, but it has no place in the text. That is no dispute, yet the text keeps the mistake.
  const isUnplaced = (point: Point) =>
    point.kind === 'change' && isBesideText(point) && point.edit.isOwn !== true
  const n = open.length || points.filter(isUnplaced).length
  if (n > 0) {
    // Where the other check is missing, the author was not asked, so its silence tells nothing. A reviewer
    // that only adds something contradicts nobody.
    const isHeard = open.some(
      (point) =>
        point.kind !== 'change' ||
        (version.checked === null ? !isHarmlessAddition(point.edit) : hasSpoken(point.edit)),
    )
    // `point.slot` stands by the old words. Where the reply's author would correct itself, that is the other seat.
    const isByBoth = open.some((point) => isWordedByBoth(point) || point.slot !== slot)
    const isOnBeginning = (point: Point) =>
      point.kind === 'rival' || (point.kind === 'change' && isInBeginning(version, slot, point.edit))
    const isUnsure = open.every(isOnBeginning) && reviewersDoubt(view, version, slot) !== undefined
    const key = isByBoth ? 'bothDiffer' : isUnsure ? 'doubts' : isHeard ? 'differs' : 'proposes'
    const text = t(`chat.reply.${key}`, { owner, reviewer, n })
    // The text of an answer is made of what both AIs say. A draft that was left as it is tells nothing of the objection.
    // Nobody is sent to an opposite reply that could do harm.
    const isTold = open.some((point) => point.kind !== 'rival' || !point.couldHarm)
    const isRefuted = isLeftAsDraft(version) && key === 'differs' && isTold
    return { text, warn: true, ...(isRefuted && { above: t('chat.reply.above.differs', { reviewer, n }) }) }
  }
  // The text is called a draft above: the deep answer is still to be made of it.
  const mayChange = isRunningVersion(view, version) && isDraft(view, version)
  if (mayChange) return { text: t('chat.reply.draft', { owner }), warn: false }
  const settled = settledClaims(version)
  // Where the other check is missing, the one of this reply counts all the same.
  const checked = version.checked ?? judgedSoFar(version, slot)?.checked
  // What the author takes for granted about the user, the other seat cannot know either.
  const isPartly = checked?.some(({ owner: by, mark, claim: { claimId, essential, kind } }) => {
    const isUnjudged =
      presentMark({ claimId, mark }, settled) === 'one_sided' && settled.get(claimId) !== 'amended'
    return by === slot && essential && kind !== 'assumption' && isUnjudged
  })
  const isCorrected = edits.some(({ kind, isOwn }) => kind === 'corrected' && !isOwn)
  // Some words were changed on the word of one AI and a page, or stand there though their author would correct them.
  const isUnheard = edits.some((edit) => (IN_TEXT.has(edit.kind) ? !hasSpoken(edit) : edit.isOwn))
  const key = isUnheard ? 'partly' : isCorrected ? 'corrected' : isPartly ? 'partly' : 'checked'
  return { text: t(`chat.reply.${key}`, { owner, reviewer }), warn: false }
}

/** Whether words of both seats are read: those of a change stand in the text, or the other reply is told too. */
function isWordedByBoth(point: Point): boolean {
  return (point.kind === 'rival' && !point.couldHarm) || (point.kind === 'change' && bringsItsWords(point))
}

/** In the deep tier the checks go on: with the pages that they ask for. */
function isBeingChecked(view: QuestionView, version: VersionState): boolean {
  const isDeep = version.snapshot.tier === 'deep'
  return isDeep && isRunningVersion(view, version) && stageOf(view, version) === 'checking'
}

function deepMakers(t: Translate, view: QuestionView, version: VersionState, answer: DeepAnswer): Makers {
  const { organizer, reviewer: reviewing, reservations } = answer
  const review = reviewOfText(version, answer)
  const owner = seatProduct(view, version, organizer, 'organize')
  const reviewer = seatProduct(view, version, reviewing, 'review')
  if (review === 'missing' && isRunningVersion(view, version))
    return { text: t('chat.reply.bothDraft', { owner, reviewer }), warn: false }
  if (review === 'approved') return { text: t('chat.reply.joint', { owner, reviewer }), warn: false }
  const n = reservations.length
  if (review === 'missing' || n === 0) {
    const text = t('chat.reply.unreviewed', { owner, reviewer })
    const above = t('chat.reply.above.unreviewed', { reviewer })
    return { text, warn: true, above, uncheckedBy: reviewer }
  }
  return { text: t('chat.reply.reservations', { owner, reviewer, n }), warn: true }
}

/** Tells a user who has read the other seat's draft that this reply was chosen over it. To others that would say nothing. */
function replacedText(t: Translate, view: QuestionView, version: VersionState): string | null {
  const isChoice = version.snapshot.outputScope.kind === 'choice'
  if (organisedAnswer(version.answer) || isChoice) return null
  // The draft is still what is read.
  if (isBeingDecided(view, version)) return null
  const first = prelimOf(version)?.slot
  if (first === undefined || !hasSeenDraft(view, version, first) || isUpheld(view, version, first))
    return null
  if (heldPoints(view, version).some((point) => point.isOpen && isWordedByBoth(point))) return null
  return t('chat.reply.replaced', { seat: seatProduct(view, version, first) })
}
