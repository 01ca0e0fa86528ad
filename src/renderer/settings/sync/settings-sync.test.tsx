/*
 * Runs the sync section on a fake clock against scripted `sync.*` channels, and checks the lines
 * shown, the locked controls and the requests sent. `open` scripts the status and renders; `click`
 * and `pass` then let answers and due timers through before the next check. Later statuses reach
 * the section by polling, so a test scripts a new answer and moves the clock by `SYNC_POLL_MS`.
 * The tests about overtaken reads and held accepts depend on the exact order of these steps.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { bridgeUnderTest } from '../../../../test/support/window/page-bridge'
import type { SyncView } from '../../../shared/ipc/answers'
import { invoke } from '../../state/bridge'
import { SettingsSync } from './settings-sync'
import { createSyncClient } from './sync-client'
import { SYNC_ACCEPT_RELEASE_MS } from './use-accept-hold'
import { SYNC_POLL_MS } from './use-sync-status'

const main = bridgeUnderTest()
// The clock is replaced before anything renders, so that the section's poll and release timers
// start on it.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const OFF: SyncView = {
  enabled: false,
  state: 'off',
  errorKind: null,
  degraded: null,
  needsUpdate: false,
  pending: 0,
  lastOkAtMs: null,
  tooLarge: 0,
}
/**
 * `more` is spread last and therefore wins over the base values.
 */
const on = (state: SyncView['state'], more: Partial<SyncView> = {}): SyncView => ({
  ...OFF,
  enabled: true,
  state,
  ...more,
})

/**
 * With 0 the clock stands still, but promises and timers already due are worked off inside `act`.
 */
const pass = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))
const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name })
const theSwitch = () => screen.getByRole<HTMLButtonElement>('switch')
const shown = () => document.body.textContent
/**
 * The ellipsis tells this button from the "Accept" that confirms; a name given as a string has to
 * match in full.
 */
const ACCEPT = 'Accept the account change…'

async function click(element: HTMLElement): Promise<void> {
  // `fireEvent.click` does not move the focus as a real click would. Without this line the
  // confirmation would not find the control to which it returns the focus.
  element.focus()
  fireEvent.click(element)
  await pass()
}

/**
 * Each call gets a client of its own unless one is passed in, which keeps a held accept from
 * reaching another test. The formatter gives `undefined` for a time of 0, which is how the table
 * below covers a line without a printable time.
 */
async function open(view: SyncView, client = createSyncClient(invoke)) {
  main.answer('sync.status', () => view)
  const section = render(
    <SettingsSync client={client} formatTime={(ms) => (ms > 0 ? `at ${ms}` : undefined)} />,
  )
  await pass()
  return section
}

// The last column is the `disabled` of "Sync now", where `undefined` means that there is no such
// button. In the fourth row `lastOkAtMs: 0` cannot be formatted, so no line about the last cycle
// is expected.
test.each<[SyncView, string[], boolean | undefined]>([
  [{ ...OFF, tooLarge: 2 }, [], undefined],
  [{ ...OFF, pending: 3, lastOkAtMs: 7 }, ['upload: 3 item', ': at 7'], undefined],
  [{ ...OFF, degraded: 'newer' }, ['comes from a newer version'], undefined],
  [
    on('ok', { tooLarge: 2, needsUpdate: true, lastOkAtMs: 0 }),
    ['Update the app', 'upload: 0', '2 conv'],
    false,
  ],
  [on('error'), ['No specific kind', 'upload: 0', 'No sync cycle'], false],
  [on('noAccount'), ['Set up iCloud', 'upload: 0', 'No sync cycle'], false],
  [on('backoff'), ['upload: 0', 'No sync cycle'], true],
  [on('backoff', { errorKind: 'network' }), ['a network problem', 'upload: 0', 'No sync cycle'], true],
])('the lines and "Sync now" of %j', async (view, lines, syncNowDisabled) => {
  await open(view)
  const notes = [...document.querySelectorAll('.sync-status .note')].map((each) => each.textContent)
  // Comparing whole arrays also fixes the number and the order of the lines, so an extra one fails
  // the test.
  expect(notes).toEqual(lines.map((line) => expect.stringContaining(line)))
  expect(screen.queryByRole<HTMLButtonElement>('button', { name: 'Sync now' })?.disabled).toBe(
    syncNowDisabled,
  )
  expect(theSwitch().disabled).toBe(view.degraded !== null)
})

test('turning on asks first, turning off does not, and a switch that did not move is told', async () => {
  await open(OFF)
  // The same answer serves both requests. It agrees with turning on, but after turning off it
  // still says `enabled: true`, and that mismatch brings the alert.
  main.answer('sync.setEnabled', () => on('waiting'))
  await click(theSwitch())
  expect(document.activeElement).toBe(button('Cancel'))
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(shown()).not.toContain('Turn on iCloud sync?')
  expect(document.activeElement).toBe(theSwitch())
  expect(main.sent('sync.setEnabled')).toEqual([])

  await click(theSwitch())
  await click(button('Turn on sync'))
  expect(screen.queryByRole('alert')).toBeNull()
  await click(theSwitch())
  expect(main.sent('sync.setEnabled')).toEqual([{ enabled: true }, { enabled: false }])
  expect(screen.getByRole('alert').textContent).toContain('could not be changed')
})

test('a confirmation that a new status has overtaken does not come back', async () => {
  await open(OFF)
  await click(theSwitch())
  // Sync turning on by itself closes the question. With the second status asking would be possible
  // again, and the question must stay closed all the same.
  for (const view of [on('ok'), OFF]) {
    main.answer('sync.status', () => view)
    await pass(SYNC_POLL_MS)
    expect(shown()).not.toContain('Turn on iCloud sync?')
  }
})

test('reads do not pile up, and one that an action has overtaken is dropped', async () => {
  await open(on('noAccount'))
  const reads = main.hold('sync.status')
  await pass(3 * SYNC_POLL_MS)
  // One read from opening and one that is held: the later two polls send nothing while that one is
  // unanswered.
  expect(main.sent('sync.status')).toHaveLength(2)
  main.answer('sync.syncNow', () => on('ok'))
  await click(button('Sync now'))
  // This read began before "Sync now" was clicked, so its `error` is older than the `ok` that the
  // action returned and must not replace it.
  await reads.answer(on('error'))
  expect(shown()).toContain('The last sync cycle ended without error.')
})

test('a failed action reads the status; an unusable status freezes the older one until a read succeeds', async () => {
  await open(on('ok'))
  // The extra field makes the reply fail the schema, so the read counts as failed although the
  // channel answered. `sync.syncNow` has no scripted answer, and its failure is what triggers this
  // read.
  main.answer('sync.status', () => ({ ...on('ok'), extra: 1 }))
  await click(button('Sync now'))
  expect(shown()).toMatch(/Could not refresh.*The request did not finish.*ended without error/)
  expect([theSwitch().disabled, button('Sync now').disabled]).toEqual([true, true])
  main.answer('sync.status', () => on('ok'))
  await click(button('Try again'))
  expect(button('Sync now').disabled).toBe(false)
})

// The hold counts from the accept, not from the reopening: 60,000 ms pass while the section is
// closed, and the first row waits for the rest of `SYNC_ACCEPT_RELEASE_MS`. In the second row the
// next poll reports `busy`, which ends the hold early and without a notice.
test.each([
  { later: on('accountChanged'), ms: SYNC_ACCEPT_RELEASE_MS - 60_000, told: true },
  { later: on('busy'), ms: SYNC_POLL_MS, told: false },
])(
  'an accept is held over a reopening, until $ms ms later the state is $later.state',
  async ({ later, ms, told }) => {
    // The same client goes to both openings, since the hold has to be found again through it.
    const client = createSyncClient(invoke)
    const changed = on('accountChanged', { pending: 4 })
    const first = await open(changed, client)
    main.answer('sync.acceptAccount', () => changed)
    await click(button(ACCEPT))
    expect(shown()).toContain('(4 item(s) read just now)')
    expect(main.sent('sync.acceptAccount')).toEqual([])
    await click(button('Accept'))
    first.unmount()

    await pass(60_000)
    await open(changed, client)
    main.answer('sync.status', () => later)
    // Stopping 1 ms short shows that the button is still held; the last millisecond releases it.
    await pass(ms - 1)
    expect(button(ACCEPT).disabled).toBe(true)
    await pass(1)
    expect(shown()).not.toContain('was sent')
    expect(shown().includes('The state is still "account changed".')).toBe(told)
    expect(main.sent('sync.acceptAccount')).toHaveLength(1)
  },
)
