/*
 * Checks markedProse by writing its drawing as strings. Each case hands a list of runs to a helper
 * that renders the element, parses the markup and collects one string per paragraph or row. The
 * first set of cases compares these strings, the second expects null, where the caller has to draw
 * the runs plainly.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, it } from 'vitest'
import { markedProse } from './marked-prose'
import type { ProseRun } from './runs'

const same = (text: string): ProseRun => ({ kind: 'same', text })
/**
 * A deletion and an insertion share label 1 by default, so they count as one change with one tag:
 * "(-2)(+3)#1".
 */
const del = (text: string, label = 1): ProseRun => ({ kind: 'del', text, label })
const ins = (text: string, label = 1): ProseRun => ({ kind: 'ins', text, label })
const HEAD = '| a | b |\n|---|---|\n'

const drawRun = ({ kind, text }: ProseRun) => ({ same: text, del: `(-${text})`, ins: `(+${text})` })[kind]

/** A line for each paragraph and row, with "," between the cells. */
function drawn(runs: ProseRun[]): string[] | null {
  // Passing a tag renderer matters: only then does a label without any drawn, non-blank character
  // lead to null.
  const prose = markedProse(runs, drawRun, (label) => `#${label}`)
  if (prose === null) return null
  const page = document.createElement('div')
  page.innerHTML = renderToStaticMarkup(prose)
  return [...page.querySelectorAll('p, tr')].map((part) =>
    part.tagName === 'P' ? part.textContent : [...part.children].map((cell) => cell.textContent).join(','),
  )
}

// Rows are fitted to the two columns of HEAD: a lone cell gets an empty neighbour ("😀|2,"), and
// surplus cells stay in the last one ("1,2 | 3").
it.each<[string, ProseRun[], string[]]>([
  [
    'prose around a table',
    [same(`x\r\n${HEAD}| 😀\\|2 |\n1|2 | 3\ny`)],
    ['x\n', 'a,b', '😀|2,', '1,2 | 3', 'y'],
  ],
  [
    'a changed cell in one row',
    [same(`${HEAD}| 1 | `), del('2'), ins('3'), same(' |')],
    ['a,b', '1,(-2)(+3)#1'],
  ],
  [
    'whole rows at their places',
    [same(HEAD), del('|1|2|\n'), same('|3|4|\n'), ins('|5|6|', 2)],
    ['a,b', '(-1),(-2)#1', '3,4', '(+5),(+6)#2'],
  ],
  [
    'the tag of a sentence above a table on the sentence, not on a line of its own',
    [del('Old.\n'), ins('New.\n'), same(`${HEAD}|1|2|`)],
    ['(-Old.\n)(+New.)#1(+\n)', 'a,b', '1,2'],
  ],
  ['a text that is new as a whole', [ins(`${HEAD}|1|2|`)], ['(+a),(+b)', '(+1),(+2)#1']],
])('draws %s', (_, runs, lines) => expect(drawn(runs)).toEqual(lines))

// Header and rule are compared by position, so a header deleted and inserted with the same words
// still gives null. In the moved-column case the old cells are "1" and "2|3", the new ones "2" and
// "3"; the kept 2 would be drawn twice.
it.each<[string, ProseRun[]]>([
  ['no table', [same('a | b')]],
  ['a changed header', [del('| a | b |\n'), ins('| a | c |\n'), same('|---|---|\n|1|2|')]],
  ['a header that was written again', [del('| a | b |\n'), ins('| a | b |\n'), same('|---|---|\n|1|2|')]],
  ['a table put into kept text', [same('x\n'), ins(HEAD)]],
  ['a second table', [same(`${HEAD}\n`), ins(HEAD)]],
  ['a row split in two', [same(`${HEAD}|1|`), ins('x\n|y'), same('2|')]],
  ['two rows joined', [same(`${HEAD}|1|`), del('x\n|y'), same('2|')]],
  ['kept text that moved to another column', [same(HEAD), del('1|'), same('2|3')]],
  ['a change with nothing to hang its tag on', [same(`${HEAD}|1|2`), ins(' |')]],
  ['new prose among the old rows', [same(HEAD), del('|1|2|\n'), ins('Unless it rains.\n'), same('|3|4|')]],
])('gives up on %s', (_, runs) => expect(drawn(runs)).toBeNull())
