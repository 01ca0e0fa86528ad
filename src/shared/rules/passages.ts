/** Finds a passage that a model copied out of a Markdown text, whether or not it copied the marks too. */

/** `opened` and `closed` are the marks that the passage holds one half of, for whoever replaces it. */
export type PassagePlace = {
  readonly start: number
  readonly end: number
  readonly opened: string
  readonly closed: string
}

const MARK = /[*_`~]/
const EDGE_MARKS = /^[*_`~]+/
const PAIRED_MARKS = ['**', '~~', '`'] as const
const QUOTES: Readonly<Record<string, string>> = { '“': '"', '”': '"', '„': '"', '‘': "'", '’': "'" }
/** Scripts that part their words. "265" is none in "1,265", and "art" none in "start". */
const WORD = /[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{Nd}]/u

/** Every place of the passage, as whole words. `replacement` may have marks of its own, which then take those around it. */
export function locatePassage(text: string, passage: string, replacement = passage): PassagePlace[] {
  const { letters, at } = plain(text)
  const sought = plain(passage).letters.trim()
  if (sought === '') return []
  const places: PassagePlace[] = []
  for (
    let found = letters.indexOf(sought);
    found !== -1;
    found = letters.indexOf(sought, found + sought.length)
  ) {
    const last = found + sought.length - 1
    if (!isWhole(letters, found, last)) continue
    places.push(placeOf(text, at[found] ?? 0, (at[last] ?? 0) + 1, passage, replacement))
  }
  return places
}

/** The text without its marks, and where in it each letter stands. */
function plain(text: string): { letters: string; at: readonly number[] } {
  const at: number[] = []
  let letters = ''
  for (let index = 0; index < text.length; index += 1) {
    const letter = text[index] ?? ''
    const isBlank = /\s/.test(letter)
    if (MARK.test(letter) || (isBlank && letters.endsWith(' '))) continue
    letters += isBlank ? ' ' : (QUOTES[letter] ?? letter)
    at.push(index)
  }
  return { letters, at }
}

function isWhole(letters: string, first: number, last: number): boolean {
  const joins = (inside: number, outside: number, beyond: number) => {
    if (!WORD.test(letters[inside] ?? '')) return false
    const next = letters[outside] ?? ''
    const isDecimal =
      /[.,]/.test(next) && /\d/.test(letters[inside] ?? '') && /\d/.test(letters[beyond] ?? '')
    return WORD.test(next) || isDecimal
  }
  return !joins(first, first - 1, first - 2) && !joins(last, last + 1, last + 2)
}

function placeOf(
  text: string,
  first: number,
  past: number,
  passage: string,
  replacement: string,
): PassagePlace {
  const before = edgeMarks(passage, replacement)
  const after = reversed(edgeMarks(reversed(passage), reversed(replacement)))
  const start = before !== '' && text.endsWith(before, first) ? first - before.length : first
  const end = after !== '' && text.startsWith(after, past) ? past + after.length : past
  const halves = PAIRED_MARKS.filter((mark) => text.slice(start, end).split(mark).length % 2 === 0)
  const isOpen = (mark: string) => text.slice(0, start).split(mark).length % 2 === 0
  return {
    start,
    end,
    opened: halves.filter((mark) => !isOpen(mark)).join(''),
    closed: halves.filter(isOpen).join(''),
  }
}

function edgeMarks(passage: string, replacement: string): string {
  return EDGE_MARKS.exec(passage)?.[0] ?? EDGE_MARKS.exec(replacement)?.[0] ?? ''
}

function reversed(text: string): string {
  return [...text].reverse().join('')
}
