/**
 * The numbers that a text writes: which they are, and the text with some of them masked. Numbers inside web
 * addresses are part of the address.
 */
import { splitAddresses } from '../../../../shared/web-addresses'

/** Stands in a text where a number was taken out. */
const MASK = '…'

/** A currency sign, the digits with or without thousands separators, decimals, a percent sign. */
const NUMBER = /[$€£¥]?(?:[0-9]{1,3}(?:,[0-9]{3})+|[0-9]+)(?:\.[0-9]+)?(?:\s?[%％])?/g

/**
 * The values of the numbers in a text, in order: digits and decimal point only, so that "$1,200" and "1200" are
 * the same value, but "3" and "3.0" are not.
 */
export function numbersIn(text: string): string[] {
  return [...splitAddresses(text)].flatMap((part) =>
    'address' in part ? [] : (part.text.match(NUMBER) ?? []).map(figureValue),
  )
}

/** The text with every number masked whose value is not in `keep`. */
export function maskNumbers(text: string, keep: ReadonlySet<string>): string {
  const masked = (figure: string) => (keep.has(figureValue(figure)) ? figure : MASK)
  return [...splitAddresses(text)]
    .map((part) => ('address' in part ? part.address : part.text.replace(NUMBER, masked)))
    .join('')
}

function figureValue(figure: string): string {
  return figure.replace(/[^0-9.]/g, '')
}
