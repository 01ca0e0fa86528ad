import { expect, test } from 'vitest'
import { answerDepthLines, crossCheckDepthLines } from './depth-lines'
import { synthesisDepthLines } from './synthesis-lines'

test('a seat without the strengthening field is not told of it', () => {
  expect(crossCheckDepthLines('deep', false).join()).toContain('strengthening')
  expect(crossCheckDepthLines('deep', true).join()).not.toMatch(/strengthening|stronger form/)
})

test('every line stays one item of the instructions', () => {
  const lines = [
    ...answerDepthLines('deep'),
    ...crossCheckDepthLines('deep', false),
    ...synthesisDepthLines('deep'),
  ]
  expect(lines.join(' ')).not.toMatch(/[\r\n]/)
})
