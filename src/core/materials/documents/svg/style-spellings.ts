/** Every way to spell a word in a style: a renderer resolves character references first, then CSS escapes. */
import type { Steps } from '../../../tasks/steps'
import { mapPieces } from '../../containers/long-text'

/** The most zeros in front of a character reference's number that the patterns allow for. */
const MAX_PADDING = 8
const OVERLONG_PADDING = new RegExp(`(&#x?)0{${MAX_PADDING}}0+`, 'gi')

/** In any letter case. It finds all spellings only in a text that went through `withoutPadding`. */
export function anySpellingOf(word: string): RegExp {
  return new RegExp([...word].map(inCss).join(''), 'i')
}

/** The same characters, with references short enough for a search that looks only so far ahead. */
export function* withoutPadding(xml: string): Steps<string> {
  if (!xml.includes('&')) return xml
  const pieces = yield* mapPieces(xml, /&/, (piece) =>
    piece.replace(OVERLONG_PADDING, (_, opening) => `${opening}0`),
  )
  return pieces.join('')
}

/** The character itself, or a backslash and then the character or its code, which white space may end. */
function inCss(character: string): string {
  const codes = codesOf(character).map((code) => [...code.toString(16)].map(inXml).join(''))
  const space = anyOf([...' \t\n\r\f'].map(inXml))
  const byCode = `${inXml('0')}{0,4}${anyOf(codes)}${space}{0,2}`
  return anyOf([inXml(character), inXml('\\') + anyOf([byCode, inXml(character)])])
}

function inXml(character: string): string {
  const numbers = codesOf(character)
  const zeros = `0{0,${MAX_PADDING}}`
  const decimal = zeros + anyOf(numbers.map(String))
  const hexadecimal = `x${zeros}${anyOf(numbers.map((code) => code.toString(16)))}`
  // One literal only: the pattern ignores case, and two alternatives that match alike multiply its backtracking.
  const literal = `\\x${character.charCodeAt(0).toString(16).padStart(2, '0')}`
  return anyOf([literal, `&#${anyOf([decimal, hexadecimal])};`])
}

function codesOf(character: string): number[] {
  return [...new Set([character.toLowerCase(), character.toUpperCase()])].map((one) => one.charCodeAt(0))
}

function anyOf(patterns: readonly string[]): string {
  return `(?:${patterns.join('|')})`
}
