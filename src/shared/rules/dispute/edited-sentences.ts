/** Puts changes of the same sentence together, so that it is read once, with all that was changed in it. */
import { cutOut } from '../../markdown/quoting'
import type { ShownEdit } from '../../question/checks'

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

/** As it would read with all its changes. */
export function changedSentence(sentence: EditedSentence): string {
  return sentenceWith('text', sentence)
}

/** With the old words of all its changes, or with the new ones. */
export function sentenceWith(words: 'passage' | 'text', { edits, gaps }: EditedSentence): string {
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
