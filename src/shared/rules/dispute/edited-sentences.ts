/** Puts changes of the same sentence together, so that it is read once, with all that was changed in it. */
import { cutDown } from '../../markdown/cut-down'
import { cutOut, endsInCode, shortened } from '../../markdown/quoting'
import type { ShownEdit } from '../../question/checks'
import { writtenIn } from '../written-in'
import { differing, quotable } from './wishes'

export type EditedSentence = {
  /** In the order in which they stand there. */
  readonly edits: readonly ShownEdit[]
  /** The words before the first change, between each two, and behind the last. */
  readonly gaps: readonly string[]
}

type Placed = { readonly edit: ShownEdit; readonly start: number; readonly end: number }

export function bySentence(edits: readonly ShownEdit[]): EditedSentence[] {
  const sentences = new Map<string, { readonly words: string; readonly placed: Placed[] }>()
  for (const [place, edit] of edits.entries()) {
    const [before, behind] = edit.around ?? ['', '']
    const start = before.length
    const end = start + edit.passage.length
    const words = before + edit.passage + behind
    const others = sentences.get(words)?.placed ?? []
    const isFree = others.every((other) => end <= other.start || start >= other.end)
    // Without words around it, nothing tells where it stands.
    const key = edit.around && isFree ? words : `\n${place}`
    sentences.set(key, { words, placed: [...(key === words ? others : []), { edit, start, end }] })
  }
  return [...sentences.values()].map(inOneSentence)
}

/**
 * The sentence as it reads with all its changes: "31 May" says nothing to whoever has forgotten what it is about. A long one
 * begins at most so many letters before what is new, in Chinese half as many. What was only taken out is struck.
 */
export function newWords(sentence: EditedSentence, before: number): string {
  return struck(wordsFrom(sentence, before))
}

function wordsFrom(sentence: EditedSentence, before: number): string {
  const [old, fresh] = differing(
    sentenceWith(({ passage }) => passage, sentence),
    sentenceWith(withGone, sentence),
  )
  const start = cutDown(old, fresh).start - (writtenIn(fresh) === 'zh' ? before / 2 : before)
  if (start <= 0) return quotable(fresh)
  const rest = fresh.slice(start).replace(/^[^\s\p{Script=Han}]*\s/u, '')
  return `…${quotable(cutOut(fresh.slice(0, fresh.length - rest.length), rest))}`
}

/** Stand around what is gone until the rest has lost its marks. */
const [GONE, END] = ['\u{e000}', '\u{e001}']

/** The new text, with what was only taken out of the old one. */
function withGone({ passage, text }: ShownEdit): string {
  const { start, end, fresh } = cutDown(passage, text)
  const gone = passage.slice(start, end)
  if (/[\p{L}\p{N}]/u.test(fresh) || !/[\p{L}\p{N}]/u.test(gone)) return text
  return passage.slice(0, start) + GONE + gone + END + fresh + passage.slice(end)
}

function struck(words: string): string {
  const [before = '', ...rest] = words.split(GONE)
  return rest.reduce((read, piece) => {
    const [gone = '', behind = ''] = piece.split(END)
    const mark = endsInCode(read) ? '`' : ''
    // Between a word and a comma the marks would mark nothing.
    const [lead = ''] = /^[\s,;:，；：、]*/.exec(gone) ?? []
    const old = shortened(gone.slice(lead.length), gone.length)
    return `${read}${mark}${lead}~~${mark}${old}${mark}~~${mark}${behind}`.replaceAll('``', '')
  }, before)
}

function sentenceWith(words: (edit: ShownEdit) => string, { edits, gaps }: EditedSentence): string {
  const pieces = gaps.map((gap, at) => gap + (edits[at] ? words(edits[at]) : ''))
  // Each piece of a code has marks of its own.
  return pieces.join('').replaceAll('``', '')
}

function inOneSentence({ words, placed }: { readonly words: string; readonly placed: readonly Placed[] }) {
  const sorted = [...placed].sort((one, other) => one.start - other.start)
  const part = (start: number, end?: number) => cutOut(words.slice(0, start), words.slice(start, end))
  return {
    edits: sorted.map(({ edit, start, end }) => ({
      ...edit,
      passage: part(start, end),
      text: cutOut(words.slice(0, start), edit.text),
    })),
    gaps: [0, ...sorted.map(({ end }) => end)].map((end, at) => part(end, sorted[at]?.start)),
  }
}
