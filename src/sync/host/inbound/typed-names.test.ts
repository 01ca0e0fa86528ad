/*
 * Checks how a typed name is cut to one line of at most 200 code points, and when it leaves a
 * question's title alone.
 */
import { expect, test } from 'vitest'
import { bareView } from '../../../../test/support/questions/question-view'
import { oneLineName, retitled } from './typed-names'

test.for([
  ['  a \n\t b ', 'a b'],
  ['\t \u0085', null],
  ['😀'.repeat(200), '😀'.repeat(200)],
  ['😀'.repeat(201), `${'😀'.repeat(200)}…`],
  [`${'a'.repeat(199)} b`, `${'a'.repeat(199)}…`],
] as const)('a typed name is one bounded line (%#)', ([text, name]) => {
  expect(oneLineName(text)).toBe(name)
})

test('our own title, come back with its file names replaced, does not replace the real one', () => {
  const view = Object.assign(bareView({ title: 'About Plan.docx' }), {
    materials: [{ id: 'M1', title: 'Plan.docx' }],
  })
  // `Plan.docx` projects to `Attachment 1`, so this name is only our own title; `toBe` matters
  // because callers skip the write when they get the same object.
  expect(retitled(view, 'About Attachment 1')).toBe(view)
  expect(retitled(view, 'The plan').title).toBe('The plan')
})
