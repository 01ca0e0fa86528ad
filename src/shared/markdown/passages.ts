/** Finds a passage that a model copied out of a Markdown text, whether or not it copied the marks too. */
import { clusterEnd, foldChar, isCjkUnit } from '../basics/characters'
import type { Sheet } from './sheet'

/** A text as it is searched. In the text, the character of a letter stands from `at` to `past`. */
export type Reading = {
  readonly letters: string
  readonly at: (letter: number) => number
  readonly past: (letter: number) => number
}

/** Scripts that part their words. "265" is none in "1,265", and "art" none in "start". */
const WORD = /[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{Nd}]/u

export function asWritten({ text }: Sheet): Reading {
  return { letters: text, at: (letter) => letter, past: (letter) => letter + 1 }
}

/**
 * Without marks, and as on a keyboard, since a model that copies quotes, dashes or Chinese commas may write them so. Blanks
 * count as one, and beside Chinese or the bar of a table as none.
 */
export function inPlainLetters({ text, marks }: Pick<Sheet, 'text' | 'marks'>): Reading {
  const places: number[] = []
  let letters = ''
  let joinsLast = true
  let blank = -1
  for (let at = 0, past = 0; at < text.length; at = past) {
    past = clusterEnd(text, at)
    const folded = marks.has(at) ? '' : foldChar(text.slice(at, past))
    if (folded === '') continue
    if (folded === ' ') {
      if (blank === -1) blank = at
      continue
    }
    const joins = folded === '|' || isCjkUnit(folded.charCodeAt(0))
    if (blank !== -1 && !joinsLast && !joins) {
      letters += ' '
      places.push(blank)
    }
    blank = -1
    joinsLast = joins
    letters += folded
    // One character may become three letters.
    for (let unit = 0; unit < folded.length; unit += 1) places.push(at)
  }
  const placeOf = (letter: number) => places[letter] ?? text.length
  return { letters, at: placeOf, past: (letter) => clusterEnd(text, placeOf(letter)) }
}

/** Of a text without marks. Most English ones are as typed already. */
export function asTyped(text: string): string {
  return /[^ -~]|[|]| {2}/.test(text) ? inPlainLetters({ text, marks: new Map() }).letters : text.trim()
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
