/** Puts changes of the same sentence together, so that it is read once, with all that was changed in it. */
import type { ShownEdit } from '../../../../../shared/question/checks'
import { withoutMarks } from '../../../../../shared/rules/corrections/marks'

export type EditedSentence = {
  /** In the order in which they stand there. */
  readonly edits: readonly ShownEdit[]
  /** The words before the first change, between each two, and behind the last. */
  readonly gaps: readonly string[]
}

type Placed = { readonly edit: ShownEdit; readonly start: number; readonly end: number }

export function bySentence(edits: readonly ShownEdit[]): EditedSentence[] {
  const sentences = new Map<string, Placed[]>()
  for (const [place, edit] of edits.entries()) {
    const [before, behind] = edit.around ?? ['', '']
    const passage = withoutMarks(edit.passage.trim())
    const start = before.length
    const end = start + passage.length
    const words = before + passage + behind
    const others = sentences.get(words) ?? []
    const isFree = others.every((other) => end <= other.start || start >= other.end)
    // Without words around it, nothing tells where it stands.
    const key = edit.around && isFree ? words : `\n${place}`
    sentences.set(key, [...(key === words ? others : []), { edit, start, end }])
  }
  return [...sentences].map(([words, placed]) => inOneSentence(words, placed))
}

function inOneSentence(words: string, placed: readonly Placed[]): EditedSentence {
  const [only] = placed
  if (placed.length === 1 && only) return { edits: [only.edit], gaps: only.edit.around ?? [] }
  const sorted = [...placed].sort((one, other) => one.start - other.start)
  const ends = [0, ...sorted.map(({ end }) => end)]
  return {
    edits: sorted.map(({ edit }) => edit),
    gaps: ends.map((end, at) => words.slice(end, sorted[at]?.start)),
  }
}
