import { expect, test } from 'vitest'
import {
  SEAT_VENDORS,
  sameSeatVendor,
  selectableSeatVendors,
  vendorOfProviderIdentity,
} from './seat-providers'
import { seatProviderSchema, seatSettingProviderSchema } from './seat-schemas'

const seat = { vendor: 'openai', access: 'api', engine: 'direct', model: 'gpt-6-sol' }
const issues = (value: unknown) =>
  seatSettingProviderSchema
    .safeParse(value)
    .error?.issues.map(({ path, message }) => [path.join('.'), message])

test.each([
  ['anthropic', 'anthropic'],
  ['claude', 'anthropic'],
  ['codex:deepseek', 'deepseek'],
  ['kimi:cli', 'moonshot'],
  [':openai', ':openai'],
  ['constructor', 'constructor'],
  [null, null],
])('the identity %j stands for %j', (identity, vendor) => {
  expect(vendorOfProviderIdentity(identity)).toBe(vendor)
})

test('an older kind and its vendor are the same vendor, two test seats are not', () => {
  expect(sameSeatVendor('claude', 'anthropic')).toBe(true)
  expect(sameSeatVendor('openai', 'anthropic')).toBe(false)
  expect(sameSeatVendor('mock', 'mock')).toBe(false)
})

test('a stored seat may leave its model open, a running one may not', () => {
  expect(seatSettingProviderSchema.parse({ ...seat, model: '' }).model).toBe('')
  expect(seatSettingProviderSchema.parse({ ...seat, model: ' gpt-6-sol ' }).model).toBe('gpt-6-sol')
  expect(issues({ ...seat, model: '  ' })).toEqual([
    ['model', 'SEAT_PROVIDER_UNSUPPORTED: a model must be a name, not blank padding'],
  ])
  expect(seatProviderSchema.safeParse({ ...seat, model: '' }).success).toBe(false)
  expect(seatProviderSchema.safeParse({ ...seat, key: 'x' }).success).toBe(false)
})

test.each([
  ['anthropic', null],
  [`a${'-'.repeat(62)}`, null],
  [`a${'-'.repeat(63)}`, 'must be a keychain entry name'],
  ['Anthropic', 'must be a keychain entry name'],
  ['sk-ant-0123456789', 'must name a keychain entry, never hold a key'],
])('the credential name %s is refused with %j', (credentialRef, text) => {
  const expected =
    text === null ? undefined : [['credentialRef', `SEAT_PROVIDER_UNSUPPORTED: credentialRef ${text}`]]
  expect(issues({ ...seat, credentialRef })).toEqual(expected)
})

test('the experimental vendor is offered only on demand', () => {
  expect(selectableSeatVendors(false)).toContain('deepseek')
  expect(selectableSeatVendors(false)).not.toContain('minimax')
  expect(selectableSeatVendors(true)).toEqual(SEAT_VENDORS)
})
