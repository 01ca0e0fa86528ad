import { expect, test } from 'vitest'
import { answerDepthLines, crossCheckDepthLines, DEPTH_LINES } from './depth-lines'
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

test.each(['quick', 'single'] as const)('a %s seat is not asked for the work of a deep one', (tier) => {
  expect(answerDepthLines(tier)).toEqual([DEPTH_LINES.quickAnswer])
  expect(crossCheckDepthLines(tier, false)).toEqual([])
  expect(answerDepthLines('deep')).not.toContain(DEPTH_LINES.quickAnswer)
})
