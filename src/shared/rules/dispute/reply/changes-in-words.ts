/**
 * A change that was not made, in words that can be quoted beside or below the reply: what its proposer would add, drop or
 * write.
 */
import { foldSpace } from '../../../basics/fold-space'
import { splitSentences } from '../../../basics/sentences'
import { cutDown, hasSeveralWords, isAddition } from '../../../markdown/cut-down'
import { isFigure } from '../../../markdown/figures'
import { LINE_MARK } from '../../../markdown/marks'
import { cutOut, shortened, withoutCellEnds, withoutLineTags } from '../../../markdown/quoting'
import { plainWords, sheetOf } from '../../../markdown/sheet'
import type { Summary } from '../../../question/answer/first-answer'
import type { ShownEdit } from '../../../question/checks'
import { withoutAddresses } from '../../../web-addresses'
import { authorsTextsOf } from '../../summaries'

export type ChangeInWords = {
  readonly kind: 'wouldAdd' | 'wouldDrop' | 'wouldWrite'
  readonly passage: string
  readonly text: string
}

type Changes = { readonly edit: ShownEdit; readonly consequences: readonly ShownEdit[] }

/**
 * Of a change, then of those that follow from it, unless they only number an item otherwise. The same words are told once.
 */
export function changesInWords({
  edit,
  consequences,
}: Changes): readonly [ChangeInWords, ...ChangeInWords[]] {
  const first = changeInWords(edit)
  const says = ({ passage, text }: ChangeInWords) => text !== '' && uncounted(passage) !== uncounted(text)
  const further = new Map(consequences.map(changeInWords).map((change) => [change.text, change]))
  further.delete(first.text)
  return [first, ...[...further.values()].filter(says)]
}

const uncounted = (item: string) => item.replace(/^\d{1,3}(?=[.)、]|$)/, '')

/** A longer sentence is not told twice for one word in it. */
const SENTENCE_MAX = 100

/** Only the sentences of the passage that differ. Around a single word the sentence is told too. */
export function changeInWords({
  passage,
  text,
  around: [before, behind] = ['', ''],
}: ShownEdit): ChangeInWords {
  const [old, fresh] = differing(passage, text, before)
  const cut = cutDown(old, fresh)
  const gone = old.slice(cut.start, cut.end)
  const part = (words: string) => quotable(cutOut(old.slice(0, cut.start), words.trim()))
  if (old.trim() === '' || isAddition(old, cut))
    return { kind: 'wouldAdd', passage: '', text: part(cut.fresh) }
  // The rest of an amount says nothing alone, as in "1 hour 30 minutes".
  const isClearAlone = hasSeveralWords(gone) && !/^\s*\p{N}/u.test(gone)
  if (fresh.trim() === '' || (cut.fresh === '' && isClearAlone))
    return { kind: 'wouldDrop', passage: part(gone), text: '' }
  const sentence = differing(before + passage + behind, before + text + behind)
  const isAmount = isFigure(old) && /[\p{L}\p{Sc}%°]/u.test(old)
  const isClear = isAmount || hasSeveralWords(old) || sentence[0].length > SENTENCE_MAX
  const [instead, wished] = isClear ? [old, fresh] : sentence
  return { kind: 'wouldWrite', passage: quotable(instead), text: quotable(wished) }
}

/** The sentences that differ. `before` is what the first one begins with. */
export function differing(passage: string, text: string, before = ''): readonly [old: string, fresh: string] {
  const { start, end, fresh } = cutDown(passage, text, splitSentences)
  const left = before + passage.slice(0, start)
  return [cutOut(left, passage.slice(start, end).trimEnd()), cutOut(left, fresh.trimEnd())]
}

/** The first two sentences of a reply, which say what its author holds. The end of a line ends a sentence too. */
export function beginningOf(summary: Summary): string {
  const [first = ''] = authorsTextsOf(summary).filter((text) => text.trim() !== '')
  const sentences = splitSentences(withoutAddresses(plainWords(sheetOf(first))).replace(FENCE, ''))
    .map((sentence) => sentence.replace(LINE_MARK, ''))
    .filter((sentence) => /[\p{L}\p{N}]/u.test(sentence))
  const second = sentences.findIndex((sentence, place) => place > 0 && !/[;；]\s*$/.test(sentence))
  const told = second === -1 ? sentences : sentences.slice(0, second + 1)
  // In Chinese no blank parts them.
  const words = foldSpace(told.join('\n').replace(/(?<=[。！？；：])\s+/g, '')).replace(/[:：]$/, '')
  return words.length > BEGINNING_MAX ? shortened(words, BEGINNING_MAX) : words
}

/** The line that opens or closes a block of code, which may name its language. */
const FENCE = /^[ \t]*(?:`{3}|~{3}).*$/gm
const BEGINNING_MAX = 300
const QUOTED_MAX = 160

/** The first line, without marks but those of code, and without addresses: one that did not enter the reply may be a trap. */
export function quotable(words: string, longest = QUOTED_MAX): string {
  const plain = (line: string) =>
    withoutAddresses(plainWords(sheetOf(withoutCellEnds(withoutLineTags(line).replace(OPENING, '')))))
  return shortened(words.trim().replace(/^.*/, plain), longest)
}

/** The bullet of an item, or a sign that ends the words before or joins these to them. */
const OPENING = /^(?:[-*+•–.!?]\s|[,;，；。！？])\s*/
