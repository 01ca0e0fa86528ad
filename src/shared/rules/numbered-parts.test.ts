import { expect, test } from 'vitest'
import { numberedParts } from './numbered-parts'

test.each([
  ['1) cost 3) risk 2) time', ['1)', '2)']],
  ['1. Only this', []],
  ['1. Cost?\n2. Time?', ['1.', '2.']],
  ['from 1.5 to 2.5', []],
  ['Tell me (1) cost and (2) time', ['1)', '2)']],
  ['请问：1、价格；2、时间', ['1、', '2、']],
  ['（1）价格（2）时间', ['1）', '2）']],
  ['plan A1) or plan B2)', []],
  ['1、2、3', []],
])('the markers of %j', (text, markers) => {
  expect(numberedParts(text)).toEqual(markers)
})
