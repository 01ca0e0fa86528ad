/** Embeddings, overrides and isolates. One that is left open turns round whatever follows it on the line. */
const DIRECTION_MARKS = /[\u202A-\u202E\u2066-\u2069]/g

/** For a model's words where other words follow in the same text. Right-to-left letters keep their direction. */
export function withoutDirectionMarks(text: string): string {
  return text.replace(DIRECTION_MARKS, '')
}
