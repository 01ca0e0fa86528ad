/**
 * What a workbook's number formats say about its numbers: a date is stored as a count of days, and only the
 * format tells it from a price. The format decides the kind alone, never how many digits are shown.
 */
import type { Steps } from '../../../../tasks/steps'
import { ElementScan, firstInner } from '../../../containers/xml-elements'
import type { Look } from '../../look'
import { fontLook } from './font-look'
import { type FormatWords, formatWords } from './format-words'

export type NumberKind =
  | { readonly kind: 'plain' | 'moment' | 'weekday' | 'duration' | 'percentage' }
  /** `sign` as the format writes it: "€", "US$", "CHF". */
  | { readonly kind: 'currency'; readonly sign: string }
  | { readonly kind: 'worded'; readonly words: FormatWords }
  /** A postcode, a phone's or an article's number, which is shown with zeros in front: "00-000". */
  | { readonly kind: 'padded'; readonly places: string }

export type CellFormat = {
  readonly number: NumberKind
  /** Undefined for a font that changes nothing. */
  readonly look: Look | undefined
}

export const PLAIN: NumberKind = Object.freeze({ kind: 'plain' })
const MOMENT: NumberKind = Object.freeze({ kind: 'moment' })
const WEEKDAY: NumberKind = Object.freeze({ kind: 'weekday' })
const DURATION: NumberKind = Object.freeze({ kind: 'duration' })
const PERCENTAGE: NumberKind = Object.freeze({ kind: 'percentage' })

/** The formats that a file need not define, by the first and last of their numbers; the rest are plain. */
const BUILT_IN: readonly (readonly [first: number, last: number, kind: NumberKind])[] = [
  [9, 10, PERCENTAGE],
  [14, 22, MOMENT],
  // Dates as they are written in East Asia.
  [27, 36, MOMENT],
  [45, 45, MOMENT],
  [46, 46, DURATION],
  [47, 47, MOMENT],
  [50, 58, MOMENT],
]

/** "[$€-407]", "[$USD]"; "[$-407]" names only a language. */
const DECLARED_CURRENCY = /\[\$([^\]-]+)(?:-[^\]]*)?\]/
/** Text in quotes, one character after "\", and what only takes up room. */
const LITERAL = /"([^"]*)"|\\(.)|[_*]./gu
/** It changes neither the digits nor for which numbers the format is. */
const LANGUAGE = /^\[\$-[^\]]*\]/
const BRACKETS = /\[[^\]]*\]/g
const ELAPSED = /\[(?:h+|m+|s+)\]/i
const DIGITS = /[#0?][#0?,.]*/g
/** Digits that are left out: the number is shown in thousands or millions. */
const SCALED = /[#0?.],+(?![#0?.,])/
/** Signs and words that are nothing but money. "M€" and "万元" are not: they say by how much the number was scaled. */
const CURRENCY =
  /^(?:(?:US|HK|NT|NZ|AU|CA|MX|CN|JP|[ACRS])?\p{Sc}|kr\.?|zł|Kč|Ft|lei|S?Fr\.|руб\.?|元|円|원)$/u
const CURRENCY_CODES: ReadonlySet<string> = new Set(Intl.supportedValuesOf('currency'))
/** Excel takes no longer one. The patterns above need time that grows with the square of a format's length. */
const FORMAT_MAX_CHARS = 255

/** By the number of a cell's style. */
export function* cellFormats(styles: string): Steps<CellFormat[]> {
  const defined = new Map<number, NumberKind>()
  const definitions = new ElementScan((yield* firstInner(styles, 'numFmts')) ?? '', 'numFmt')
  for (let tag = yield* definitions.next(); tag; tag = yield* definitions.next()) {
    defined.set(Number(tag.attributes.get('numFmtId')), kindOfFormat(tag.attributes.get('formatCode') ?? ''))
  }
  const looks: (Look | undefined)[] = []
  const fonts = new ElementScan((yield* firstInner(styles, 'fonts')) ?? '', 'font', { withInner: true })
  for (let tag = yield* fonts.next(); tag; tag = yield* fonts.next())
    looks.push(yield* fontLook(tag.inner ?? ''))
  const found: CellFormat[] = []
  const formats = new ElementScan((yield* firstInner(styles, 'cellXfs')) ?? '', 'xf')
  for (let tag = yield* formats.next(); tag; tag = yield* formats.next()) {
    const id = Number(tag.attributes.get('numFmtId') ?? 0)
    const look = looks[Number(tag.attributes.get('fontId') ?? 0)]
    found.push({ number: defined.get(id) ?? builtInKind(id), look })
  }
  return found
}

function builtInKind(id: number): NumberKind {
  return BUILT_IN.find(([first, last]) => first <= id && id <= last)?.[2] ?? PLAIN
}

/** By the first of its sections, which is the one for positive numbers. Only words may stand in another one alone. */
export function kindOfFormat(code: string): NumberKind {
  if (code.length > FORMAT_MAX_CHARS) return PLAIN
  const [section = ''] = code.match(/^(?:"[^"]*"|\\.|[^;])*/su) ?? []
  const signs = section.replace(LITERAL, ' ')
  if (ELAPSED.test(signs)) return DURATION
  const pattern = signs.replace(BRACKETS, ' ')
  // East Asian programs write "aaa" for it.
  if (/^[^a-z]*(?:a{3,4}|d{3,4})[^a-z]*$/i.test(pattern)) return WEEKDAY
  if (/[dmyhs]/i.test(pattern)) return MOMENT
  if (pattern.includes('%')) return PERCENTAGE
  const places = shownSigns(section.replace(LANGUAGE, '')).trim()
  if (/^0[0#]*(?:[ -][0#]+)*$/.test(places) && places.length > 1) return { kind: 'padded', places }
  const sign = currencyOf(section)
  if (sign !== undefined) return { kind: 'currency', sign }
  const words = formatWords(code)
  return words ? { kind: 'worded', words } : PLAIN
}

/** The sign, when it is all that the format shows beside the number. */
function currencyOf(section: string): string | undefined {
  const declared = DECLARED_CURRENCY.exec(section)?.[1]?.trim()
  const shown = shownSigns(section.replace(DECLARED_CURRENCY, '"$1"').replace(BRACKETS, ''))
  const sign = shown.replace(DIGITS, '').replace(/[\s()+-]/g, '')
  const isCurrency =
    CURRENCY.test(sign) || CURRENCY_CODES.has(sign) || (sign === declared && !SCALED.test(section))
  return sign !== '' && isCurrency ? sign : undefined
}

function shownSigns(section: string): string {
  return section.replace(LITERAL, (_, quoted = '', escaped = '') => quoted + escaped)
}
