/** Cuts a text into sentences, by Chinese and Western punctuation alike. */

/**
 * The mark that ends a sentence, the closing marks after it, and the blanks after those. A Western mark needs
 * white space after it, which the point in "3.5" has not.
 */
const SENTENCE_END = /(?:[。！？；\n]|[.!?;](?=\s|$))[*”"’)）」』\]】`]*[ \t\u3000]*/g

/** Joined, the sentences give the text back. */
export function splitSentences(text: string): string[] {
  const sentences: string[] = []
  let start = 0
  for (const { index, 0: ending } of text.matchAll(SENTENCE_END)) {
    sentences.push(text.slice(start, index + ending.length))
    start = index + ending.length
  }
  return start < text.length ? [...sentences, text.slice(start)] : sentences
}
