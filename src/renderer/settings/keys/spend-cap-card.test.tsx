/*
 * Checks the card of spend caps from typed text to the settings that are sent. Text is entered as
 * a user would, and leaving the field starts the save. The cases cover how amounts are read, how
 * saves of the shared overrides build on one another, and what happens when the stored overrides
 * could not be read.
 */
import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { bridgeUnderTest } from '../../../../test/support/window/page-bridge'
import { selectableSeatVendors } from '../../../shared/seats/seat-providers'
import { SpendCapCard } from './spend-cap-card'

const main = bridgeUnderTest()

const SAVED = { saved: true } as const
/**
 * Answers both reads of the card: 2 for the default cap, and the given value for the overrides.
 */
const holding = (overrides: unknown) =>
  main.answer('settings.get', ({ key }) => (key === 'apiSpendCapUsd' ? 2 : overrides))
/**
 * The async `act` lets the load that starts on mounting settle before a test types.
 */
const show = () => act(async () => render(<SpendCapCard />))
const field = (name: string) => screen.getByRole<HTMLInputElement>('textbox', { name })
const overridesOf = (...values: unknown[]) =>
  values.map((value) => ({ key: 'apiSpendCapUsdByVendor', value }))

async function enter(name: string, text: string): Promise<void> {
  await userEvent.clear(field(name))
  // The Tab moves the focus away, and that blur is what saves.
  await userEvent.keyboard(`${text}{Tab}`)
}

test('a cap of 0 is refused with a reason, since 0 seems to lie in the range', async () => {
  holding({})
  await show()
  await enter('Default cap', '0')
  expect(screen.getByRole('alert').textContent).toContain('pause every question')
  await enter('Default cap', '1001')
  expect(screen.getByRole('alert').textContent).toBe('Enter an amount between 0 and 1000 dollars.')
})

// A comma before one or two last digits marks cents, and one before three digits marks thousands.
// So '1,000' saves 1000, while '1,500' is 1500 and lies above the maximum.
test.each([
  ['-1', []],
  ['1000.01', []],
  ['', []],
  ['0.01', [0.01]],
  ['1000', [1000]],
  ['1,50', [1.5]],
  ['1.50', [1.5]],
  ['1,5', [1.5]],
  ['0,05', [0.05]],
  ['1,000', [1000]],
  ['1,500', []],
  ['1,2,3', []],
  ['0,005', []],
  ['1e3', []],
  ['0x10', []],
])('"%s" as the default saves %j', async (text, saved) => {
  holding({})
  main.answer('settings.set', () => SAVED)
  await show()
  await enter('Default cap', text)
  expect(main.sent('settings.set')).toEqual(saved.map((value) => ({ key: 'apiSpendCapUsd', value })))
  screen.getByRole(saved.length === 0 ? 'alert' : 'status')
})

test('two quick saves keep each other, keep a hidden override, and drop what would be refused', async () => {
  holding({ minimax: 7, openai: 4, moonshot: 5000, other: 1 })
  const saves = main.hold('settings.set')
  await show()
  await enter('Anthropic', '5')
  // Sent while the first save is still held. It must build on the overrides that the first one
  // leaves, or Anthropic's 5 would be lost.
  await enter('OpenAI', '')
  await saves.answer(SAVED)
  await saves.answer(SAVED)
  // The 5000 for moonshot is above the maximum and 'other' is no vendor, so both are gone from the
  // first write on.
  expect(main.sent('settings.set')).toEqual(
    overridesOf({ minimax: 7, openai: 4, anthropic: 5 }, { minimax: 7, anthropic: 5 }),
  )
  const [, ...otherVendors] = selectableSeatVendors(false)
  expect(screen.getAllByText(/^\$.* per question$/).map((each) => each.textContent.slice(0, 5))).toEqual([
    '$5.00',
    ...otherVendors.map(() => '$2.00'),
  ])
})

test('overrides that were never read are never replaced', async () => {
  main.answer('settings.set', () => SAVED)
  // No answer is set for the reads, so the load fails, and so does the second try that the save
  // makes.
  await show()
  await enter('Anthropic', '5')
  expect(main.sent('settings.set')).toEqual([])
  screen.getByText(/couldn't save this setting/)

  holding({ openai: 4 })
  // The refused 5 is still in the field, so Enter alone saves it. This time the overrides are read
  // first, and openai's 4 is kept.
  await userEvent.type(field('Anthropic'), '{Enter}')
  expect(main.sent('settings.set')).toEqual(overridesOf({ openai: 4, anthropic: 5 }))
  expect(screen.queryByRole('alert')).toBeNull()
})
