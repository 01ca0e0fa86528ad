/*
 * Checks the reading of numbers and dates from its tokens up: `lex` splits the text, `scan` sorts
 * the tokens into numbers, dates and unreadable forms, and `numberCoverage` compares a statement
 * with its passages. The tables pair forms that look alike but must be treated differently.
 */
import { expect, test } from 'vitest'
import { lex, numberCoverage, scan } from './statement-lexing'

test.each([
  ['5 apples and 6 pears', ['5', '', '6', '']],
  ['Rent: 1,234.56, or 3.5% at 12:30.', [':', '1,234.56', ',', '', '3.5%', '', '12:30', '.']],
  ['In May 12 %', ['May', '12', '%']],
  ['价5é', ['价', '5', 'é']],
])('%j in tokens', (text, tokens) => {
  // An empty string marks a run of words, but none at the start: "Rent" leaves no token. "12 %"
  // stays two tokens because the sign must touch the digits.
  expect(lex(text)).toEqual(tokens)
})

test.each([
  '2024-03-05',
  'on 2024/03/05.',
  'March 5, 2024',
  'Mar. 5 2024',
  'mar 05, 2024',
  '5 March 2024',
  '截至2024年3月5日',
])('%j writes one date and no number', (text) => {
  expect(scan(text)).toEqual({ numbers: new Set(), dates: new Set(['2024-3-5']), unparsed: false })
})

test.each([
  ['3月5日', ['3', '5']],
  ['March 5th, 2024', ['5', '2024']],
  ['sept 5, 2024', ['5', '2024']],
  ['1,000 or 1000 or 12% or 12 or 03 or 3', ['1,000', '1000', '12%', '12', '03', '3']],
  ['三个城市, 5 people, 6 dogs', ['5', '6']],
])('%j writes numbers and no date', (text, numbers) => {
  // Without a readable year the parts count as plain numbers. "sept" is neither a full month name
  // nor three letters long, and 三 before 个 has no date unit after it.
  expect(scan(text)).toEqual({ numbers: new Set(numbers), dates: new Set(), unparsed: false })
})

test.each([
  '2024-02-30',
  '2023-02-29',
  '1900-02-29',
  '2024-13-01',
  'March 2024 10',
  'from 5-10',
  '+3',
  '\u22123',
  '1e6',
  '1.5e-3',
  '二〇二四年',
  '三年',
  '十二月',
  '２０24',
])('%j cannot be compared', (text) => {
  // 1900 fails as a century not divisible by 400, and "March 2024 10" because 10 is no four-digit
  // year.
  expect(scan(text).unparsed).toBe(true)
})

const ENGLISH = 'On 5 March 2024 the council said that 12.5% of its 1,200 bakeries had closed since 2019'
const CHINESE = '据统计局2024年3月5日公布，全市共有1,200家面包店，其中12.5%使用电炉'

test.each([
  ['The council counted 1,200 bakeries.', ENGLISH, 'ok'],
  ['12.5% had closed by March 5, 2024.', ENGLISH, 'ok'],
  ['截至2024-03-05，12.5%的面包店已经关闭。', ENGLISH, 'ok'],
  ['到2024年3月5日，全市有1,200家面包店。', CHINESE, 'ok'],
  ['On 2024/3/5 the city had 1,200 bakeries.', CHINESE, 'ok'],
  ['全市有1200家面包店。', CHINESE, 'mismatch'],
  ['12.5 of the bakeries had closed.', ENGLISH, 'mismatch'],
  ['They closed in 2024.', ENGLISH, 'mismatch'],
  ['They closed on March 6, 2024.', ENGLISH, 'mismatch'],
  ['全市有一千二百家面包店，三年未变。', CHINESE, 'unparsed'],
  ['Between 10-12% had closed.', ENGLISH, 'unparsed'],
  ['Many bakeries have closed.', ENGLISH, 'none'],
])('%j against its passage: %3$s', (statement, passage, coverage) => {
  // "They closed in 2024." is a mismatch since the passage's 2024 is used up by its date.
  expect(numberCoverage(statement, ['another passage', passage])).toBe(coverage)
})

test('a number is covered by any passage, whatever else that passage writes', () => {
  // An unreadable form matters only in the statement; 1e6 in a passage does not stop its 5 from
  // counting.
  expect(numberCoverage('5 and 2024-03-05', ['1e6 and 5', 'March 5, 2024'])).toBe('ok')
  expect(numberCoverage('5', [])).toBe('mismatch')
})
