/**
 * Tells of a stored question what has become of each change that the two AIs have proposed, and where the user reads of it.
 * Whoever follows a complaint finds here which rule has made the text.
 */
import { voicesOf } from '../../../src/core/chat/version/voices'
import { foldSpace } from '../../../src/shared/basics/fold-space'
import { areSame } from '../../../src/shared/markdown/difference'
import { shortened } from '../../../src/shared/markdown/quoting'
import type { AnswerEdit, EditKind, JudgesWord, ShownEdit } from '../../../src/shared/question/checks'
import type { VersionState } from '../../../src/shared/question/version-state'
import type { QuestionView } from '../../../src/shared/question/view'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../src/shared/question/vocabulary'
import {
  type Fate,
  fatesOf,
  faultsOfDraft,
  hasEveryChangeAWord,
  hasSpoken,
  leadingReplies,
  pointsBelow,
  pointsHeld,
  replyToStore,
  withdrawnWarnings,
} from '../../../src/shared/rules/dispute'
import { firstInSight } from '../../../src/shared/rules/what-was-read'

/** Two changes then fill a screen's width, and twenty its height. */
const WORDS_MAX = 60

/**
 * The `satisfies` in these three tables makes a new fate, kind or word without its wording an
 * error of the type check, so that no "undefined" gets into a report.
 */
const FATES = Object.freeze({
  agreed: 'agreed',
  refused: 'in dispute',
  takenBack: 'taken back',
} as const satisfies Record<Fate, string>)

/**
 * A change whose reply is not read has no kind at all, so its wording stands where the kind is
 * looked up.
 */
const KINDS = Object.freeze({
  corrected: 'made in the text',
  added: 'added to the text',
  unplaced: 'without one place in the text',
  open: 'the old words are read, and the text tells of the new ones',
  careful: 'the new words are read, as the careful ones',
  below: 'the old words are read',
} as const satisfies Record<EditKind, string>)

const WORDS = Object.freeze({
  text: 'for the new words',
  passage: 'for the old words',
  unsure: 'not sure',
} as const satisfies Record<JudgesWord['right'], string>)

/**
 * The names are looked up for each version by itself, from its own voices and the phases of the
 * whole question.
 */
export function explained({ versions, timing }: QuestionView): string {
  return versions
    .map((version) => versionExplained(version, voicesOf(version, timing.phases).authors))
    .join('\n\n')
}

type Names = Readonly<Record<SeatSlot, string>>

/**
 * Puts two accounts side by side: the edits stored with the answer, and those that today's rules
 * make of the same version. Where they differ for a change, the report gives both.
 */
function versionExplained(version: VersionState, names: Names): string {
  const { snapshot, initial, answer } = version
  // The newest addition stands for what was asked; the first question is quoted only where nothing
  // was added.
  const asked = snapshot.additions.at(-1)?.text ?? snapshot.question
  const read = leadingReplies(version).map(({ slot }) => names[slot])
  // The stored answer is taken out, so that the edits come from what the seats said and not from
  // an earlier result.
  const today = replyToStore({ ...version, answer: null }, { authors: names, reviewers: names }).summaryEdits
  // Without a quick answer nothing is stored to compare with. Both accounts are then the same, and
  // no line about today's rules appears.
  const stored = answer?.tier === 'quick' ? answer.summaryEdits : today
  const changes = SEAT_SLOTS.flatMap((proposer) =>
    fatesOf(version, proposer).map(([edit, fate]) => {
      // The author is the seat whose reply would change, not the one who wants the change. If A
      // proposes an edit with `isOwn`, the author is A; without it, B.
      const author = edit.isOwn ? proposer : otherSlot(proposer)
      // A stored "open" that is "corrected" today reads "the old words are read, and the text
      // tells of the new ones; by today's rules made in the text". Equal kinds yield false there,
      // which the filter below drops.
      const [kind, kindNow] = [stored, today].map((edits) => kindIn(edits, author, edit))
      const places = [
        kind ? KINDS[kind] : 'its reply is not read',
        kind !== kindNow && `by today's rules ${kindNow ? KINDS[kindNow] : 'its reply would not be read'}`,
        ...placesOf(version, author, edit),
      ]
      // The empty first entry becomes the blank line that parts this change from what stands
      // before it.
      return [
        '',
        `   ${names[proposer]} in ${author === proposer ? 'its own' : `${names[author]}'s`} reply: ${quoted(edit.text)} for ${quoted(edit.passage)}`,
        `     ${wordsOn(edit, names, proposer)}: ${FATES[fate]}`,
        `     ${places.filter(Boolean).join('; ')}`,
      ].join('\n')
    }),
  )
  // A seat without a first answer gets no line here, though its name can still appear in the
  // changes.
  return [
    `${snapshot.questionVersion}. ${quoted(asked)} (${snapshot.tier})`,
    ...SEAT_SLOTS.flatMap((slot) =>
      initial[slot] ? `   ${names[slot]}: ${quoted(initial[slot].conclusion)}` : [],
    ),
    `   Read: ${read.join(' and ') || 'nothing'}`,
    ...(hasEveryChangeAWord(version) ? [] : ['   Not every change has its last word yet.']),
    ...(changes.length > 0 ? changes : ['   No changes were proposed.']),
  ].join('\n')
}

/** What each AI says of the change by now. */
function wordsOn({ held, word }: AnswerEdit, names: Names, proposer: SeatSlot): string {
  // `held` is the proposer's own word by now, `word` that of the other seat. Either may be
  // missing, and a word may be there without counting as spoken, so silence is told apart from
  // "not sure".
  const judged = word && hasSpoken({ word }) ? WORDS[word.right] : 'not heard'
  const kept = held ? WORDS[held] : 'not asked'
  return `${names[proposer]} ${kept}, ${names[otherSlot(proposer)]} ${judged}`
}

/** What became of the change in this list; undefined where its reply is not read. */
function kindIn(
  edits: readonly ShownEdit[] | undefined,
  author: SeatSlot,
  edit: AnswerEdit,
): EditKind | undefined {
  // The slot must match too, because both replies can have a change of the same words, and
  // `areSame` is given nothing about whose reply is meant.
  return edits?.find((shown) => shown.slot === author && areSame(shown, edit))?.kind
}

/** Where else the user reads of it. */
function placesOf(version: VersionState, author: SeatSlot, edit: AnswerEdit): readonly string[] {
  // A change can also stand below as a consequence of another one, without a point of its own, so
  // both places are searched.
  const isBelow = pointsBelow(pointsHeld(version)).some(
    (point) =>
      point.kind === 'change' && [point.edit, ...point.consequences].some((each) => areSame(each, edit)),
  )
  // Of a draft that nobody has seen, nobody is told.
  const isInSight = [firstInSight(version), version.readFrom].includes(author)
  // `faultsOfDraft` and `withdrawnWarnings` tell of a whole reply; the news is what ties one of
  // their entries to this change.
  const faults = isInSight ? faultsOfDraft(version, author, false) : []
  const fault = faults.find(({ news }) => news === edit.news)
  const withdrawn = isInSight ? withdrawnWarnings(version, author) : []
  const isWithdrawn = withdrawn.some(({ warning }) => warning === edit.news)
  // Parts that do not apply are empty strings and drop out, so the list is empty for a change that
  // is told of nowhere else.
  return [
    isBelow ? 'told below the reply' : '',
    fault ? `above the reply, as ${fault.standing}: ${quoted(fault.news)}` : '',
    isWithdrawn ? `above the reply, as a wrong warning: ${quoted(edit.news ?? '')}` : '',
  ].filter(Boolean)
}

/**
 * Space is folded before the words are cut, so that line breaks neither split a line of the report
 * nor use up the 60 characters. A closing full stop goes too: "It keeps for 3 months." is quoted
 * without it.
 */
function quoted(words: string): string {
  return `"${shortened(foldSpace(words), WORDS_MAX)}"`
}
