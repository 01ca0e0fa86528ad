/*
 * Runs `thesisProblems` over a table of openings, lengths and links, each row naming the problems
 * expected, with near misses beside the hits.
 */
import { expect, test } from 'vitest'
import { thesisProblems } from './thesis-problems'

// The first row is 202 characters long but passes, as trimming leaves exactly 200. Problems are
// compared as arrays, so they must stand in the order of the checks.
test.each([
  [` ${'x'.repeat(200)} `, []],
  ['x'.repeat(201), ['too_long']],
  [`I looked up HTTPS://a.example ${'x'.repeat(200)}`, ['too_long', 'has_link', 'opens_with_work']],
  ['租吧，见www.a.example', ['has_link']],
  ['Rent, as [they](S1) say.', ['has_link']],
  ['The awww. effect (http) decides.', []],
  ["> **“I've already  looked\ninto it", ['opens_with_work']],
  ['we have also gone for it', []],
  ['Having searched the web, rent.', ['opens_with_work']],
  ['After reading all, rent.', ['opens_with_work']],
  ['After readings, rent.', []],
  ['According to our findings, rent.', ['opens_with_work']],
  ['Based on your research budget, rent.', []],
  ['I checkedout the oven', []],
  ['「我们已经核查过', ['opens_with_work']],
  ['我查了三家', ['opens_with_work']],
  ['我查资料很慢', []],
  ['经查阅，租更好', ['opens_with_work']],
  ['根据我们的检索', ['opens_with_work']],
  ['根据检索成本，租更好', []],
  ['本次调研', ['opens_with_work']],
  ['先租一年，搜索引擎帮不上忙', []],
])('%s', (thesis, problems) => {
  expect(thesisProblems(thesis)).toEqual(problems)
})
