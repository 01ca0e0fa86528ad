import { expect, it } from 'vitest'
import type { EditKind } from './edits'
import { isGone, isToldInText } from './told-in-text'

it.each<[string, string, EditKind, boolean]>([
  ['The tower is 330 m tall.', '330 m', 'corrected', true],
  ['The tower is 330 m tall.', 'about 330 metres', 'open', true],
  ['The tower is 330 m tall.', '1,330 steps', 'corrected', false],
  ['It opens in May.', 'opens in May', 'unplaced', false],
  ['Children may not take aspirin.', 'aspirin is fine for children', 'corrected', true],
  ['Children may not take aspirin.', 'may not take aspirin', 'added', false],
  ['Children may not take aspirin.', 'drink enough water', 'corrected', false],
  ['布洛芬只适合六个月以上的孩子。', '六个月以上的孩子可以吃布洛芬', 'corrected', true],
  ['布洛芬只适合六个月以上的孩子。', '多喝水，注意休息', 'corrected', false],
])('the claim %j beside a change of %j (%s) is told: %s', (claim, passage, kind, told) => {
  expect(isToldInText(claim, [{ kind, passage, text: '', reason: '' }])).toBe(told)
})

it.each<[claim: string, correction: string, reply: string, gone: boolean]>([
  [
    'It uses 0.42 kWh in 8 hours.',
    'It uses 0.48 kWh in 8 hours.',
    'About 53 a year, for 8 hours a day.',
    true,
  ],
  ['It uses 0.42 kWh in 8 hours.', 'It uses 0.48 kWh in 8 hours.', '0.42 kWh a day cost 53 a year.', false],
  ['It is never safe.', 'It is safe.', 'Yes, you can.', false],
])('of the claim %j, corrected to %j, nothing wrong is in %j: %s', (claim, correction, reply, gone) => {
  expect(isGone(claim, correction, { lead: reply, points: [] })).toBe(gone)
})
