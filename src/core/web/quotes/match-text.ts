/** Folds a page or a quote into the form in which the two are compared, and keeps the way back to the original. */

import { clusterEnd, foldChar, isCjkUnit } from '../../../shared/basics/characters'
import { RAISED_DIGITS } from '../../../shared/basics/raised-digits'
import { runInSlices, runSteps, type Steps } from '../../tasks/steps'

export type MatchText = {
  readonly text: string
  /** For each unit of `text`, where its cluster starts in the original; for a space, the last cluster of its run. */
  readonly map: Uint32Array
}

const NORMALIZE_SLICE_UNITS = 65_536
/** Folding costs more for each unit than a change of case, so it pauses more often. */
const FOLD_SLICE_UNITS = 8192
const RAISED = `${RAISED_DIGITS}⁻`
const ON_THE_LINE = '0123456789-'
/** Behind a word or a sentence stands the number of a note, or several, and no exponent as in "km²". */
const BEFORE_NOTE = String.raw`(?:\p{L}{4}|[.,;:!?"”])`
const IN_NOTE = new RegExp(
  `(?<=${BEFORE_NOTE})[${RAISED_DIGITS}]|(?<=${BEFORE_NOTE}[${RAISED_DIGITS}][${RAISED}]{0,8})[${RAISED}]`,
  'uy',
)

export function normalizeForMatch(text: string): MatchText {
  return runSteps(normalizeSteps(text))
}

export function normalizeForMatchAsync(text: string): Promise<MatchText> {
  return runInSlices(normalizeSteps(text))
}

/** A run of white space becomes one space, or nothing at either end and beside a CJK character. */
export function* normalizeSteps(input: string, sliceUnits = FOLD_SLICE_UNITS): Steps<MatchText> {
  const output = new MatchTextWriter(input.length)
  for (let at = 0; at < input.length; ) {
    if (at > 0) yield
    at = foldSlice(input, at, Math.min(input.length, at + sliceUnits), output)
  }
  return output.finish()
}

/** Folds the clusters that start before `to`, and answers where the next one does. */
function foldSlice(input: string, from: number, to: number, output: MatchTextWriter): number {
  let at = from
  while (at < to) {
    const end = clusterEnd(input, at)
    output.add(foldBeside(input, at) ?? foldChar(input.slice(at, end)), at)
    at = end
  }
  return at
}

/** The comparable form of a character that is told by those beside it; null for any other. */
function foldBeside(input: string, at: number): string | null {
  const character = input.charAt(at)
  // So stand the bars between the cells of a table. Who quotes a row may leave them out.
  if (character === '|') return /\S/.test(input.charAt(at - 1) + input.charAt(at + 1)) ? null : ' '
  // "m²" may be written "m2" or "m^2", but "10³" only "10^3".
  if (character === '^') return /\p{L}/u.test(input.charAt(at - 1)) ? '' : null
  if (!isRaised(character)) return null
  const onLine = ON_THE_LINE.charAt(RAISED.indexOf(character))
  const before = input.charAt(at - 1)
  IN_NOTE.lastIndex = at
  if (!IN_NOTE.test(input)) return (/\d/.test(before) ? '^' : '') + onLine
  return (isRaised(before) ? '' : '[') + onLine + (isRaised(input.charAt(at + 1)) ? '' : ']')
}

function isRaised(character: string): boolean {
  return character >= '²' && character <= '⁻' && RAISED.includes(character)
}

export class MatchTextWriter {
  readonly #joinsUnits: boolean
  #units: Uint16Array
  #map: Uint32Array
  #length = 0
  #pendingSpace = -1

  /** With `joinsUnits`, "10 mg" becomes "10mg". "3 10" never becomes "310". */
  constructor(inputLength: number, joinsUnits = false) {
    this.#joinsUnits = joinsUnits
    this.#units = new Uint16Array(inputLength + 16)
    this.#map = new Uint32Array(inputLength + 16)
  }

  add(folded: string, origin: number): void {
    if (folded === ' ') this.#pendingSpace = this.#length > 0 ? origin : -1
    if (folded === ' ' || folded === '') return
    if (this.#pendingSpace !== -1) {
      const before = this.#units[this.#length - 1] ?? 0
      const after = folded.charCodeAt(0)
      const isBeforeUnit = this.#joinsUnits && isDigitUnit(before) && !isDigitUnit(after)
      if (!isBeforeUnit && !isCjkUnit(before) && !isCjkUnit(after)) this.#put(0x20, this.#pendingSpace)
      this.#pendingSpace = -1
    }
    for (let at = 0; at < folded.length; at += 1) this.#put(folded.charCodeAt(at), origin)
  }

  finish(): MatchText {
    // Unlike a text decoder, this keeps half a surrogate pair as it is.
    const text = Buffer.from(this.#units.buffer, 0, 2 * this.#length).toString('utf16le')
    return { text, map: this.#map.subarray(0, this.#length) }
  }

  #put(unit: number, origin: number): void {
    if (this.#length === this.#units.length) this.#grow()
    this.#units[this.#length] = unit
    this.#map[this.#length] = origin
    this.#length += 1
  }

  /** Ligatures make a text longer. */
  #grow(): void {
    const units = new Uint16Array(2 * this.#length)
    const map = new Uint32Array(2 * this.#length)
    units.set(this.#units)
    map.set(this.#map)
    this.#units = units
    this.#map = map
  }
}

function isDigitUnit(unit: number): boolean {
  return unit >= 0x30 && unit <= 0x39
}

/** The text in lower case; null when that has another length, so that the text's map would not fit it. */
export function foldCase(text: string): string | null {
  const folded = text.replaceAll('İ', 'i').toLowerCase().replaceAll('ς', 'σ')
  return folded.length === text.length ? folded : null
}

export function foldCaseAsync(text: string, sliceUnits = NORMALIZE_SLICE_UNITS): Promise<string | null> {
  return runInSlices(foldCaseSteps(text, sliceUnits))
}

function* foldCaseSteps(text: string, sliceUnits: number): Steps<string | null> {
  const parts: string[] = []
  for (let from = 0; from < text.length; ) {
    const splitsPair = (text.codePointAt(from + sliceUnits - 1) ?? 0) > 0xffff
    const to = from + sliceUnits + (splitsPair ? 1 : 0)
    const part = foldCase(text.slice(from, to))
    if (part === null) return null
    parts.push(part)
    from = to
    yield
  }
  return parts.join('')
}
