/** Raised digits written as such, since "10³" must not read "103". Raised letters say the same on the line. */

/** From 0 to 9. */
export const RAISED_DIGITS = '⁰¹²³⁴⁵⁶⁷⁸⁹'

const RAISED = new Map([...RAISED_DIGITS].map((sign, digit) => [String(digit), sign]))
for (const minus of '-\u2010\u2011\u2012\u2013\u2212') RAISED.set(minus, '⁻')
RAISED.set('+', '⁺')

/** A sign is raised only with the digit after it, as in "10⁻³". */
export function raisedDigits(text: string): string {
  return text.replace(/[-+\u2010-\u2013\u2212]?\d/g, (digits) =>
    [...digits].map((each) => RAISED.get(each) ?? each).join(''),
  )
}
