/** Raised digits written as such, since "10³" must not read "103". Raised letters say the same on the line. */

/** From 0 to 9. */
export const RAISED_DIGITS = '⁰¹²³⁴⁵⁶⁷⁸⁹'

const RAISED = new Map([...RAISED_DIGITS].map((sign, digit) => [String(digit), sign]))
for (const minus of '-\u2010\u2011\u2012\u2013\u2212') RAISED.set(minus, '⁻')
RAISED.set('+', '⁺')

/** No exponent or note is as long. To raise the digits of a whole file at once would hold the event loop. */
const MAX_RAISED = 1_000

/** A sign is raised only with the digit after it, as in "10⁻³". A longer text stays as written. */
export function raisedDigits(text: string): string {
  if (text.length > MAX_RAISED) return text
  return text.replace(/[-+\u2010-\u2013\u2212]?\d/g, (digits) =>
    [...digits].map((each) => RAISED.get(each) ?? each).join(''),
  )
}
