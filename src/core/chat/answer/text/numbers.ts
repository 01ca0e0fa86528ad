/**
 * The numbers that a text writes: which they are, and the text with some of them masked. Numbers inside web
 * addresses are part of the address.
 */

/** Stands in a text where a number was taken out. */
const MASK = '…'

const URL_SPAN = /https?:\/\/[^\s()[\]{}<>"'`]+/
/** A currency sign, the digits with or without thousands separators, decimals, a percent sign. */
const NUMBER = /[$€£¥]?(?:[0-9]{1,3}(?:,[0-9]{3})+|[0-9]+)(?:\.[0-9]+)?(?:\s?[%％])?/
const URL_OR_NUMBER = new RegExp(`(${URL_SPAN.source})|${NUMBER.source}`, 'g')

/**
 * The values of the numbers in a text, in order: digits and decimal point only, so that "$1,200" and "1200" are
 * the same value, but "3" and "3.0" are not.
 */
export function numbersIn(text: string): string[] {
  const values: string[] = []
  for (const [figure, address] of text.matchAll(URL_OR_NUMBER)) {
    if (address === undefined) values.push(figureValue(figure))
  }
  return values
}

/** The text with every number masked whose value is not in `keep`. */
export function maskNumbers(text: string, keep: ReadonlySet<string>): string {
  return text.replace(URL_OR_NUMBER, (figure, address: string | undefined) =>
    address !== undefined || keep.has(figureValue(figure)) ? figure : MASK,
  )
}

function figureValue(figure: string): string {
  return figure.replace(/[^0-9.]/g, '')
}
