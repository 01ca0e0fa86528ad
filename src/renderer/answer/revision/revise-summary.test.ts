import { expect, it } from 'vitest'
import { splitSentences } from '../../../shared/basics/sentences'
import { lcs } from './alignment'
import { diffSentences, reviseSummary } from './revise-summary'

it.each([
  [['It is 3.5 m.  ', 'See a.b; ', 'why?']],
  [['他说：“好。”\u3000', '**行！** ', '对']],
  [['A.', '\n', '\n', 'no stop\n', 'B']],
  [[]],
])('splits into %j', (sentences) => expect(splitSentences(sentences.join(''))).toEqual(sentences))

it('matches across white space, never on it, and drops the old item first in a tie', () => {
  expect(lcs(['\n', 'a  b '], ['\n', 'a b'])).toEqual([[1, 1]])
  expect(lcs(['p', 'q'], ['q', 'p'])).toEqual([[1, 0]])
})

it.each([
  ['A. B. C.', 'A. X. Y. C.', ['same A. ', 'del B. ', 'ins X. Y. ', 'same C.']],
  ['A. B.', 'B. C.', ['del A. ', 'same B. ', 'ins C.']],
  ['A.\n\nB.', 'A.\n\nB.', ['same A.\n\nB.']],
  ['A.\n\nB.', 'A.  B.\n', ['same A.  B.\n']],
  ['好。”', '好。」', ['del 好。”', 'ins 好。」']],
])('tells %j from %j', (before, after, runs) => {
  expect(diffSentences(before, after).map(({ kind, text }) => `${kind} ${text}`)).toEqual(runs)
})

it('still finds the one change among 20,000 sentences, without comparing each with each', () => {
  const half = Array.from({ length: 10_000 }, (_, n) => `S${n}.\n`).join('')
  const changed = (before: string, after: string) =>
    diffSentences(before, after).flatMap(({ kind, text }) => (kind === 'same' ? [] : text.trim()))
  expect(changed(`${half}Old. ${half}`, `${half}New. ${half}`)).toEqual(['Old.', 'New.'])
  expect(changed(half + half, half + half)).toEqual([])
})

it.each([
  ['PQ', 'QP', ['removed 2', 'same null', 'added 3']],
  ['PQ', 'XYZ', ['changed 2', 'changed 3', 'added 4']],
  ['PQR', 'XR', ['changed 2', 'removed 3', 'same null']],
])('numbers the points %s against %s after the lead', (draft, final, points) => {
  const summary = (lead: string, names: string) => ({
    lead,
    points: [...names].map((heading) => ({ heading, text: 'Text.' })),
  })
  const revision = reviseSummary(summary('Old.', draft), summary('New.', final))
  expect(revision.points.map(({ status, label }) => `${status} ${label}`)).toEqual(points)
  expect(revision.changes).toBe(1 + points.filter((point) => !point.startsWith('same')).length)
})
