/**
 * Struck words are marked as in Markdown. They are not dropped, since a former price is worth knowing. One word may come in
 * several pieces, so these are marked first with signs that no text has, and get one pair of marks once the line is whole.
 */
const STARTS = '\ufdd0'
const ENDS = '\ufdd1'
const PIECE = /\S(?:.*\S)?/g
const BETWEEN_PIECES = /\ufdd1([^\S\n]*)\ufdd0/g
/** Line by line a longer text would hold the event loop. */
const MAX_IN_LINES = 10_000
const SIGNS = /[\ufdd0\ufdd1]/g

/** What a slice of a text with such signs may begin with. */
export const OUTSIDE_STRIKES = /[^\s\ufdd0\ufdd1]/g

/** All of the text, whatever in it is struck already. */
export function struck(text: string): string {
  const words = hasStruck(text) ? text.replace(SIGNS, '') : text
  return words.length > MAX_IN_LINES ? STARTS + words + ENDS : words.replace(PIECE, `${STARTS}$&${ENDS}`)
}

export function hasStruck(text: string): boolean {
  return text.includes(STARTS)
}

/** Also of a slice that begins within struck words. `replace` would leave all the copying to the caller's join. */
export function withStrikes(text: string): string {
  if (!hasStruck(text) && !text.includes(ENDS)) return text
  return text.split(BETWEEN_PIECES).join('').split(SIGNS).join('~~')
}
