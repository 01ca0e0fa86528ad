/** How the two seats would have a draft, in their own words. */
import { differenceOf, isEitherIn } from '../../../shared/markdown/difference'
import type { ShownEdit } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot, type SeatSlot } from '../../../shared/question/vocabulary'
import {
  bySentence,
  changedWords,
  changeInWords,
  changesByOther,
  type EditedSentence,
  editedReply,
  isWarning,
} from '../../../shared/rules/dispute'
import type { Translate } from '../../texts/i18n'
import { seatProduct } from './seats'

/** Few sentences are cut, and none before what is new in it. */
const BEFORE_MAX = 100

type DraftProposals = {
  readonly lines: readonly string[]
  /** The other seat would take out words that the draft's author would keep. */
  readonly differ: boolean
}

/**
 * A change that both seats want is told once, as the other seat's. A seat whose own reply somebody is warned of is quoted only
 * with its warnings: the rest of its advice could talk the user out of a draft that is right.
 */
export function draftProposals(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  slot: SeatSlot,
): DraftProposals {
  const { edits } = editedReply(version, slot, null)
  const [own, others] = [edits.filter(({ isOwn }) => isOwn), edits.filter(({ isOwn }) => !isOwn)]
  const alike = others.filter((edit) => edit.isByBoth || own.some((each) => areAlike(each, edit)))
  const further = own.filter((edit) => !others.some((each) => areAlike(each, edit)))
  // The author's sentences also have the changes that both want. Else the author would seem to keep those old words.
  const byAuthor = bySentence([...further, ...alike]).filter((sentence) =>
    sentence.edits.some(({ isOwn }) => isOwn),
  )
  const isWarnedOf = changesByOther(version, otherSlot(slot)).some(isWarning)
  const quoted = others.filter((edit) => !isWarnedOf || isWarning(edit))
  const linesOf = (by: SeatSlot, sentences: readonly EditedSentence[]) =>
    sentences.flatMap((sentence) =>
      proposalLine(t, seatProduct(view, version, by, 'check'), asProposed(sentence, sentences)),
    )
  return {
    lines: [...linesOf(otherSlot(slot), bySentence(quoted)), ...linesOf(slot, byAuthor)],
    differ: others.some((edit) => {
      const { gone } = differenceOf(edit)
      const isChangedToo = own.some((each) => isEitherIn(differenceOf(each).gone, gone))
      return gone !== '' && !alike.includes(edit) && !isChangedToo
    }),
  }
}

/**
 * If the seat would change the words around the sentence's changes too, they are left out: else it would seem to say what it
 * calls wrong.
 */
function asProposed(sentence: EditedSentence, all: readonly EditedSentence[]): EditedSentence {
  const wordsOf = ({ edits, gaps }: EditedSentence) =>
    gaps.map((gap, at) => gap + (edits[at]?.passage ?? '')).join('')
  const own = wordsOf(sentence)
  const isAlone = all.every((other) => {
    const words = wordsOf(other)
    return other === sentence || !(own.includes(words) || words.includes(own))
  })
  const isEnd = (at: number) => at === 0 || at === sentence.gaps.length - 1
  return isAlone ? sentence : { ...sentence, gaps: sentence.gaps.map((gap, at) => (isEnd(at) ? '' : gap)) }
}

/** Whether both changes turn a sentence into the same new one. One of them may replace more of its words than the other. */
function areAlike(one: ShownEdit, other: ShownEdit): boolean {
  const sentenceWith = (words: 'passage' | 'text', { around = ['', ''], ...edit }: ShownEdit) =>
    around.join(edit[words])
  return (['passage', 'text'] as const).every(
    (words) => sentenceWith(words, one) === sentenceWith(words, other),
  )
}

function proposalLine(t: Translate, reviewer: string, sentence: EditedSentence): string | [] {
  const [edit, another] = sentence.edits
  if (edit === undefined) return []
  const { kind, ...words } = changeInWords(edit)
  // Several changes of a sentence are told at once: one alone would seem to keep the words that the next one replaces.
  return another !== undefined || kind === 'wouldWrite'
    ? t('chat.reply.wouldSay', { reviewer, text: changedWords(sentence, BEFORE_MAX) })
    : t(`chat.reply.${kind}`, { reviewer, ...words })
}
