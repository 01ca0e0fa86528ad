/** Puts the changes of one sentence together, so that the sentence is told once, with all that was changed in it. */
import { cutDown } from '../../../markdown/cut-down'
import type { Change } from '../../../markdown/placing'
import { cutOut } from '../../../markdown/quoting'
import type { ShownEdit } from '../../../question/checks'
import { writtenIn } from '../../written-in'
import { differing, quotable } from './changes-in-words'

export type EditedSentence = {
  /** In the order in which they stand there. */
  readonly edits: readonly ShownEdit[]
  /** The words before the first change, between each two, and behind the last. */
  readonly gaps: readonly string[]
}

type Sentence = Pick<EditedSentence, 'gaps'> & { readonly edits: readonly Change[] }

type Placed = { readonly edit: ShownEdit; readonly start: number; readonly end: number }

export function bySentence(edits: readonly ShownEdit[]): EditedSentence[] {
  const sentences = new Map<string, { readonly words: string; readonly placed: Placed[] }>()
  for (const [place, edit] of edits.entries()) {
    const [before, behind] = edit.around ?? ['', '']
    const start = before.length
    const end = start + edit.passage.length
    const words = before + edit.passage + behind
    const others = sentences.get(words)?.placed ?? []
    const changed = edit.around?.join(edit.text)
    // The same sentence may stand in several places, or the same change be proposed twice.
    if (others.some((other) => other.edit.around?.join(other.edit.text) === changed)) continue
    const isFree = others.every((other) => end <= other.start || start >= other.end)
    // A change without words around it has no sentence.
    const key = edit.around && isFree ? words : `\n${place}`
    sentences.set(key, { words, placed: [...(key === words ? others : []), { edit, start, end }] })
  }
  return [...sentences.values()].map(inOneSentence)
}

/**
 * The sentence as it reads with all its changes: "31 May" alone would tell the user nothing.
 * - A long sentence begins at most `before` letters before what is new, in Chinese half as many.
 * - Of a sentence that is gone, the old words are struck through.
 */
export function newWords(sentence: Sentence, before: number, longest?: number): string {
  const [old, fresh] = differing(sentenceWith('passage', sentence), sentenceWith('text', sentence))
  if (fresh.trim() === '') return `~~${quotable(old)}~~`
  const start = cutDown(old, fresh).start - (writtenIn(fresh) === 'zh' ? before / 2 : before)
  if (start <= 0) return quotable(fresh, longest)
  const rest = fresh.slice(start).replace(/^[^\s\p{Script=Han}]*\s/u, '')
  return `…${quotable(cutOut(fresh.slice(0, fresh.length - rest.length), rest), longest)}`
}

function sentenceWith(words: 'passage' | 'text', { edits, gaps }: Sentence): string {
  const pieces = gaps.map((gap, at) => gap + (edits[at]?.[words] ?? ''))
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
