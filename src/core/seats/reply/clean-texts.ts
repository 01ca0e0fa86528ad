/**
 * What a model writes is shown as it stands. A direction mark would make "%21" of "12%", and a control character
 * hides or breaks words. The joiners U+200C and U+200D are neither: Persian, Indic scripts and emoji need them.
 */
import { isRecord } from '../../../shared/basics/is-record'

/** Some readers know these, and others don't. */
const LINE_END = /\r\n?|[\u2028\u2029]/g
/** Tabs and line ends stay. */
const UNWANTED = /\p{Bidi_Control}|(?![\t\n])\p{Cc}/gu

export function cleanText(text: string): string {
  return text.replace(LINE_END, '\n').replace(UNWANTED, '')
}

/** The same value with every text in it clean. It must not be nested deeper than a reply may be. */
export function withCleanTexts(value: unknown): unknown {
  if (typeof value === 'string') return cleanText(value)
  if (Array.isArray(value)) return value.map(withCleanTexts)
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).map(([key, inner]) => [key, withCleanTexts(inner)]))
}
