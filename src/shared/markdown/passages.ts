/** Finds a passage that a model copied out of a Markdown text, whether or not it copied the marks too. */
import type { Sheet } from './sheet'

/** A text as it is searched. `at` tells where in the text a letter stands. */
export type Reading = { readonly letters: string; readonly at: (letter: number) => number }

const CURLY: Readonly<Record<string, string>> = { '“': '"', '”': '"', '„': '"', '‘': "'", '’': "'" }
/** A model that copies these may write them as on a keyboard, and a dash or a minus as a hyphen. */
const TYPED = /[“”„‘’\u2010-\u2014\u2212\s]/g
/** Scripts that part their words. "265" is none in "1,265", and "art" none in "start". */
const WORD = /[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{Nd}]/u

export function asWritten({ text }: Sheet): Reading {
  return { letters: text, at: (letter) => letter }
}

/** Without marks and doubled blanks, and as typed. */
export function inPlainLetters({ text, marks }: Sheet): Reading {
  const typed = asTyped(text)
  const places: number[] = []
  let letters = ''
  for (let index = 0; index < typed.length; index += 1) {
    const letter = typed[index] ?? ''
    if (marks.has(index) || (letter === ' ' && letters.endsWith(' '))) continue
    letters += letter
    places.push(index)
  }
  return { letters, at: (letter) => places[letter] ?? text.length }
}

/** Letter for letter. */
export function asTyped(text: string): string {
  return text.replace(TYPED, (sign) => CURLY[sign] ?? (/\s/.test(sign) ? ' ' : '-'))
}

/** Words that stand in more places than these are meant in none of them. */
const PLACES_MAX = 50

/** Where the words begin, as whole words, among the letters. */
export function placesOf(words: string, letters: string): number[] {
  const places: number[] = []
  if (words === '') return places
  let at = letters.indexOf(words)
  for (; at !== -1 && places.length < PLACES_MAX; at = letters.indexOf(words, at + words.length)) {
    if (isWhole(letters, at, at + words.length - 1)) places.push(at)
  }
  return places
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
