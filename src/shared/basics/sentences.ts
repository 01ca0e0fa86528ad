/** Cuts a text into sentences, by Chinese and Western punctuation alike. */

/**
 * The mark that ends a sentence. A Western one needs white space after it, which the point in "3.5" has not, and behind that
 * of "8 a.m. and" the sentence goes on.
 */
const END_MARK = /[。！？；\n]|[!?;](?=\s|$)|\.(?=\s|$)(?![^\S\n]+\p{Ll})/u
/** The closing marks after it, and the blanks after those. */
const CLOSING = /[*”"’)）」』\]】`]*[ \t\u3000]*/
/** The point of a number that counts ends none, as in "31. Juli" or "2. Stir", nor do those of "z. B." and "Dr.". */
const NO_END = String.raw`\d{1,2}|\p{Ll}(?=\.\s\p{L}\.)|\p{Ll}\.\s\p{L}|Mrs?|Ms|Dr|St|Nr|Abs|approx|bzw|ca|e\.g|i\.e`
const SENTENCE_END = new RegExp(
  String.raw`(?<!(?:^|[\s(])(?:${NO_END})(?=\.))(?:${END_MARK.source})${CLOSING.source}`,
  'gu',
)

/** Whether a sentence ends with this character; `next` is absent at the end of the text. */
export function endsSentence(character: string, next = ''): boolean {
  return (character + next).search(END_MARK) === 0
}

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

/** What stands before a place and behind it in the sentences that it touches. */
export function sentenceAround(
  text: string,
  { start, end }: { readonly start: number; readonly end: number },
): readonly [before: string, behind: string] {
  let [from, to] = [0, 0]
  for (const sentence of splitSentences(text)) {
    if (to <= start) from = to
    to += sentence.length
    if (to >= end && to > start) break
  }
  return [text.slice(from, start), text.slice(end, to)]
}
