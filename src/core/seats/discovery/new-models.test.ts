import { expect, test } from 'vitest'
import type { SeatVendor } from '../../../shared/seats/vendors'
import { eligible } from './eligible-models'
import { discoverNewModels, stillNewModels } from './new-models'

const AUTUMN = Date.UTC(2026, 9, 1) / 1_000

const idsOf = (vendor: SeatVendor, data: readonly unknown[], builtIn: readonly string[] = []) =>
  discoverNewModels(vendor, { data }, builtIn)?.map(({ id }) => id)

test.each([
  ['openai', 'gpt-7', true],
  ['openai', 'gpt-7-mini', true],
  ['openai', 'gpt-7-pro', false],
  ['openai', 'gpt-7-2026-10-01', false],
  ['openai', 'gpt-oss', false],
  ['openai', 'gpt-5.4', false],
  ['openai', 'gpt-5.6-sol-fast', false],
  ['openai', 'gpt-6-sol-fast', true],
  ['openai', 'o9', false],
  ['anthropic', 'claude-opus-6', true],
  ['anthropic', 'claude-opus-6-20261001', false],
  ['anthropic', 'claude-built-in', false],
  ['anthropic', 'claude-opus 6', false],
  ['anthropic', `claude-${'6'.repeat(122)}`, false],
  ['deepseek', 'deepseek-v5', true],
  ['deepseek', 'deepseek-v4-pro-max', false],
  ['moonshot', 'kimi-k4', true],
  ['moonshot', 'kimi-latest', false],
] as const)('%s: whether %s can be new is %s', (vendor, id, expected) => {
  expect(eligible(vendor, id, ['claude-built-in'])).toBe(expected)
})

test('the five newest models are kept, those of unknown age last, equal ones by id', () => {
  const listed = [
    { id: 'gpt-7-unknown' },
    { id: 'gpt-7-old', created: Date.UTC(2026, 7, 22) / 1_000 - 1 },
    { id: 'gpt-7-first-day', created: Date.UTC(2026, 7, 22) / 1_000 },
    { id: 'gpt-7-c', created: AUTUMN },
    { id: 'gpt-7-a', created: AUTUMN },
    { id: 'gpt-7-a', created: AUTUMN + 99 },
    null,
    { id: 7 },
    { id: 'gpt-7-newest', created: AUTUMN + 1 },
  ]
  const five = ['gpt-7-newest', 'gpt-7-a', 'gpt-7-c', 'gpt-7-first-day', 'gpt-7-unknown']
  expect(idsOf('openai', listed)).toEqual(five)
  expect(idsOf('openai', [...listed, { id: 'gpt-7-b', created: AUTUMN }])).toEqual([
    'gpt-7-newest',
    'gpt-7-a',
    'gpt-7-b',
    'gpt-7-c',
    'gpt-7-first-day',
  ])
})

test.each([
  ['anthropic', { id: 'claude-6', lifecycle: 'active' }, { id: 'claude-7', lifecycle: 'deprecated' }],
  [
    'anthropic',
    { id: 'claude-6', created_at: '2026-10-01T00:00:00.123456Z' },
    { id: 'claude-7', created_at: '2026-08-21T23:59:59Z' },
  ],
  ['openai', { id: 'gpt-7', shutdown_date: '' }, { id: 'gpt-8', shutdown_date: '2027-01-01' }],
  [
    'deepseek',
    { id: 'deepseek-v5', output_modalities: ['text'] },
    { id: 'deepseek-v6', output_modalities: ['text', 'image'] },
  ],
] as const)('%s: of %j and %j only the first is offered as new', (vendor, offered, other) => {
  expect(idsOf(vendor, [other, offered])).toEqual([offered.id])
})

test('only a fitting name of an Anthropic model is shown', () => {
  const named = (id: string, display_name: string) => ({ id, display_name })
  const data = [named('claude-6', 'Claude 6'), named('claude-7', 'C'.repeat(65)), named('claude-8', 'a\nb')]
  expect(discoverNewModels('anthropic', { data }, [])?.map(({ name }) => name)).toEqual([
    'Claude 6',
    'claude-7',
    'claude-8',
  ])
  expect(discoverNewModels('openai', { data: [named('gpt-7', 'GPT-7')] }, [])).toEqual([
    { id: 'gpt-7', name: 'gpt-7' },
  ])
})

test('stored models are dropped once the build knows them', () => {
  const stored = [{ id: 'gpt-7', name: 'x' }, { id: 'gpt-8', name: 'gpt-8' }, { id: 'gpt-8' }, 'gpt-9']
  expect(stillNewModels('openai', stored, ['gpt-7'])).toEqual([{ id: 'gpt-8', name: 'gpt-8' }])
  expect(stillNewModels('openai', { 0: stored[1] }, [])).toEqual([])
})
