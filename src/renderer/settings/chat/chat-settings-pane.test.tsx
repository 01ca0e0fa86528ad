/*
 * Renders the chat settings pane over a bridge under test and checks what the pickers and switches
 * show and which writes they send. Stored settings come from a plain record by key, and the model
 * catalog is put in its store before the render. Writes are either answered at once or held, so
 * that a test can look at the pane while they wait and then fail them one by one.
 */
import { act, render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { bridgeUnderTest } from '../../../../test/support/window/page-bridge'
import { catalogView } from '../../../../test/support/window/window-answers'
import { DEFAULT_CHAT_SEATS } from '../../../shared/seats/chat-seats'
import { selectableSeatVendors } from '../../../shared/seats/seat-providers'
import { setModelCatalogSnapshot } from '../../state/catalog/catalog-store'
import { ChatSettingsPane } from './chat-settings-pane'

const main = bridgeUnderTest()

/**
 * The catalog and the answer are set before the render, because the pane asks for its settings as
 * it mounts. A key missing from `stored` is answered with undefined, and the asynchronous `act`
 * lets the load settle.
 */
async function show(stored: Readonly<Record<string, unknown>> = {}, catalog = catalogView([])) {
  setModelCatalogSnapshot(catalog)
  main.answer('settings.get', ({ key }) => stored[key])
  await act(async () => render(<ChatSettingsPane />))
}

/**
 * Each tier and each seat row is a group of its own. The tier is found by its title, the row by a
 * name that begins with the slot, as "A " does.
 */
function picker(tier: string, slot: string, name: string) {
  const row = within(screen.getByRole('group', { name: tier })).getByRole('group', {
    name: new RegExp(`^${slot} `),
  })
  return within(row).getByLabelText<HTMLSelectElement>(name)
}
/**
 * A disabled entry is put in brackets, so one comparison covers both its text and its state.
 */
const entries = (select: HTMLSelectElement) =>
  [...select.options].map(({ text, disabled }) => (disabled ? `(${text})` : text))
const toggle = (name: RegExp) => screen.getByRole<HTMLButtonElement>('switch', { name })

test('nothing can be changed while the stored values are unknown', async () => {
  await act(async () => render(<ChatSettingsPane />))
  const controls = [...screen.getAllByRole('combobox'), ...screen.getAllByRole('switch')]
  // Five seats with two pickers each make ten, and the two web switches make twelve.
  expect(controls.filter((each) => each.hasAttribute('disabled'))).toHaveLength(12)
  screen.getByRole('button', { name: 'Try again' })
})

test('a seat shows at once, locks the pickers, and is undone exactly when it cannot be stored', async () => {
  const saves = main.hold('settings.set')
  await show()
  await userEvent.selectOptions(picker('Quick', 'A', 'Vendor'), 'moonshot')
  const { quick, deep } = DEFAULT_CHAT_SEATS
  // Both tiers are stored under one key, so the whole value is sent though only one seat differs.
  expect(main.sent('settings.set')).toEqual([
    {
      key: 'chatSeats',
      value: { quick: { A: { ...quick.A, vendor: 'moonshot', model: 'kimi-k3' }, B: quick.B }, deep },
    },
  ])
  // No single seat is stored, so it follows the quick seat A to its new model, and is locked with
  // the other pickers.
  expect(picker('Single', 'A', 'Default model')).toMatchObject({ value: 'kimi-k3', disabled: true })
  expect(screen.queryByText(/Not saved yet/)).toBeNull()

  // The switches stay usable during a seat's write, so now two writes are waiting.
  await userEvent.click(toggle(/Fetch sources/))
  await saves.fail()
  expect(picker('Single', 'A', 'Default model')).toMatchObject({
    value: 'claude-sonnet-5-5',
    disabled: false,
  })
  screen.getByText(/Not saved yet/)
  // The web switch is still shown as off, since its own write is waiting: the seat's failure took
  // back the seat alone.
  expect(toggle(/search the web/).disabled).toBe(true)

  await saves.fail()
  expect(toggle(/Fetch sources/).getAttribute('aria-checked')).toBe('true')
  expect(screen.getByRole('alert').textContent).toContain('The previous value is still active')
})

test('the single seat stops following once it is chosen, and takes an effort that its model has', async () => {
  main.answer('settings.set', () => ({ saved: true }) as const)
  const { quick, deep } = DEFAULT_CHAT_SEATS
  // The empty model of the quick seat A reaches the single seat too, which therefore starts on
  // "Agent default".
  await show({ chatSeats: { quick: { ...quick, A: { ...quick.A, model: '', effort: 'ultra' } }, deep } })
  expect(entries(picker('Single', 'A', 'Default model'))[0]).toBe('Agent default')
  await userEvent.selectOptions(picker('Single', 'A', 'Default model'), 'claude-opus-5-5')
  await userEvent.selectOptions(picker('Quick', 'A', 'Vendor'), 'deepseek')
  // The effort sent is the one from the default seat, not the stored 'ultra' that the single seat
  // was following.
  expect(main.sent('settings.set')[0]).toEqual({
    key: 'chatSingleSeat',
    value: { ...quick.A, model: 'claude-opus-5-5' },
  })
  expect(picker('Single', 'A', 'Default model').value).toBe('claude-opus-5-5')
})

test('the pickers mark a taken vendor, a new model and one that is no longer listed', async () => {
  const { quick, deep } = DEFAULT_CHAT_SEATS
  await show(
    { chatSeats: { quick, deep: { ...deep, B: { ...deep.B, vendor: 'minimax', model: 'MiniMax-M3' } } } },
    catalogView(['claude-sonnet-5-5', 'claude-next-6'], ['claude-next-6']),
  )
  expect(entries(picker('Deep', 'A', 'Vendor')).at(-1)).toBe(
    '(MiniMax · MiniMax — Seat B already uses MiniMax)',
  )
  // Neither quick seat uses MiniMax, so that tier offers only the usual vendors.
  expect(entries(picker('Quick', 'A', 'Vendor'))).toHaveLength(selectableSeatVendors(false).length)
  // Opus is not in the catalog, yet keeps an entry because the seat is set to it.
  expect(entries(picker('Deep', 'A', 'Default model'))).toEqual([
    'Claude Opus 5.5',
    'Claude Sonnet 5.5',
    'Claude Next 6 · New',
  ])
  expect(screen.getByRole('alert').textContent).toContain(
    'Claude Opus 5.5 is no longer in the list Claude offers.',
  )
})
