/** Words out of a text that has no marks but those of code, as they are read elsewhere. */
import { foldSpace } from '../basics/fold-space'

/** Whether a code that begins in the words goes on behind them. */
export function endsInCode(words: string): boolean {
  return words.split('`').length % 2 === 0
}

/** With each half of a code's marks that stands outside the words; `before` is what the text begins with. */
export function cutOut(before: string, words: string): string {
  const [opening, closing] = [before, before + words].map((text) => (endsInCode(text) ? '`' : ''))
  return `${opening}${words}${closing}`.replaceAll('``', '')
}

/** A tag would begin a line that seems to be somebody else's. In code it is what the text is about. */
export function withoutLineTags(text: string): string {
  return text.replace(/(`+)[^`].*?\1(?!`)|<br ?\/?>/gi, (written) =>
    written.startsWith('`') ? written : ' ',
  )
}

/** A further line, or a code that goes on, would no longer stand under the name of its author. */
export function inOneParagraph(remark: string): string {
  return cutOut('', foldSpace(withoutLineTags(remark)))
}

/** In a text that is kept, no reader of it shall take anything for a tag or a link. */
export function withoutTags(text: string): string {
  return withoutLineTags(text).replace(/(`+)[^`].*?\1(?!`)|<(?=[/!?a-z])|\](?=\()/gi, (written) =>
    written.startsWith('`') ? written : `${written} `,
  )
}

/** That of "8 a.m." is part of the word. */
const LAST_STOP = /(?:[,;，；。]|(?<!\.\p{L})\.)$/u

/** The first line, cut between words where it has any. */
export function shortened(text: string, longest: number): string {
  const [line = '', ...further] = text.trim().split('\n', 2)
  const isLong = line.length > longest
  const start = isLong
    ? [...line]
        .slice(0, longest)
        .join('')
        .replace(/\s+\S*$/, '')
    : line
  return cutOut('', start.replace(LAST_STOP, '')) + (isLong || further.length > 0 ? '…' : '')
}

/** Part of a table's row, as it reads within a sentence. */
export function withoutCellEnds(words: string): string {
  const row = words.trim()
  if (!row.startsWith('|') && !row.endsWith('|')) return words
  const cells = row.split('|').map((cell) => cell.trim())
  return cells.filter((cell) => cell !== '').join(', ')
}
