/** The engine finds letters in leaves and brickwork too. Its own confidence tells those from real text. */

/** In per cent. */
const CONFIDENCE = Object.freeze({ convincing: 75, kept: 50 })

/** Two Chinese characters, or a word or number of three: shorter ones turn up by chance. */
const WORD = /\p{Script=Han}{2}|[\p{L}\p{N}](?:[.,:]?[\p{L}\p{N}]){2}/u

type RecognisedLine = { readonly text: string; readonly confidence: number }

/** None unless some line shows that the picture holds text at all; then the bar for the others is lower. */
export function trustedLines<Line extends RecognisedLine>(lines: readonly Line[]): readonly Line[] {
  if (!lines.some(({ text, confidence }) => confidence >= CONFIDENCE.convincing && WORD.test(text))) return []
  return lines.filter(({ confidence }) => confidence >= CONFIDENCE.kept)
}
