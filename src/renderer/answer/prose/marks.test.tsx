/*
 * Checks that one text reads the same wherever it is shown or copied. A helper collects four
 * readings of it, and both sets of cases compare all four with one expected string, so a
 * difference between screen and copy fails too.
 */
import { render } from '@testing-library/react'
import type { ReactElement } from 'react'
import { expect, it } from 'vitest'
import '../../texts/i18n'
import { copiedText } from '../copy/copied-text'
import { ChatProse } from './chat-prose'
import { inline } from './inline'
import { readMarkdown } from './markdown'

/** In a line, as a paragraph, as one of several, and copied. */
function readingsOf(written: string): (string | null)[] {
  // The added "." makes a second paragraph; slice then takes that last character off again, so
  // this reading can equal the others.
  const textOf = (node: ReactElement) => render(node).container.textContent
  return [
    textOf(<p>{inline(written)}</p>),
    textOf(<ChatProse text={written} />),
    textOf(<ChatProse text={`${written}\n\n.`} />).slice(0, -1),
    copiedText(readMarkdown(written), () => null).plain,
  ]
}

// String.raw lets the backslashes reach the reader as typed.
it.each([
  'Rename __init__ and _private_ in snake_case_names',
  String.raw`Open \\nas\photos, \\nas\_old or C:\new\_data`,
  String.raw`Delete C:\*.tmp, D:\a\(old)\[x] and D:\b\*`,
  String.raw`The pattern \d+\.\d{2} or ^\w+\s*$`,
  'Call f(*args, **kwargs) or g(**options)',
  'Match src/**/*.ts, **/*.js and *.jpg,*.png',
  '2 * 3 * 4 = 24 in ~/sums, not ~/old',
  'P*(1+r)**n, a**b**c and base**rate**2',
])('keeps %s whole', (written) => expect(readingsOf(written)).toEqual(Array(4).fill(written)))

// Here the marks must go: "M**ei**ose" loses its stars, while "a**b**c" above keeps them as a sum.
// After the full-width comma the path is over, so the backslash of "\*" vanishes and that of
// "C:\new" stays.
it.each([
  [String.raw`\*args, \$5, snake\_case and 2 \* 3`, '*args, $5, snake_case and 2 * 3'],
  [String.raw`把C:\new，和\*一起`, String.raw`把C:\new，和*一起`],
  [String.raw`**C:\Users\** and **__init__**, *not* ~~old~~`, String.raw`C:\Users\ and __init__, not old`],
  ['M**ei**ose, station**e**ry, un**happy** and **S**tart', 'Meiose, stationery, unhappy and Start'],
  ['R&amp;D in `a_b` (**now**)', 'R&D in a_b (now)'],
])('reads the marks of %s', (written, read) => expect(readingsOf(written)).toEqual(Array(4).fill(read)))
