/** The one-line titles of questions and of web pages. */
import { defuseFenceLike } from '../../../materials/fence/fence-defusing'

const TITLE_MAX_CHARS = 40
const PAGE_TITLE_MAX_CHARS = 300
const SPACES: ReadonlySet<string> = new Set(' \t\n\r\f\v\u00a0\u2028\u2029\u3000')

/** The first `max` code points of the text, with every run of whitespace between words as one space. */
export function oneLine(text: string, max: number): string {
  const line: string[] = []
  let gap = false
  for (const character of text) {
    if (line.length >= max) break
    if (SPACES.has(character)) {
      gap = line.length > 0
      continue
    }
    if (gap) line.push(' ')
    line.push(character)
    gap = false
  }
  return line.slice(0, max).join('')
}

export function questionTitle(question: string): string {
  // A code point is at most two units long, so this much of the text tells whether it is longer.
  const isLonger = [...question.slice(0, 2 * TITLE_MAX_CHARS + 1)].length > TITLE_MAX_CHARS
  return oneLine(question, TITLE_MAX_CHARS) + (isLonger ? '…' : '')
}

export function cleanPageTitle(title: string | null): string | null {
  if (title === null) return null
  return oneLine(defuseFenceLike(title), PAGE_TITLE_MAX_CHARS) || null
}
