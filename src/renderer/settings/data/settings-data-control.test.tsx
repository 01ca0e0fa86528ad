/*
 * Drives the block for export and clear through its buttons, with a test bridge giving the answers
 * of the main process. Two tables pair an answer with the text of the status line and with the
 * buttons that can still be pressed afterwards. The last two tests mount the block several times
 * over one client, because the state of a run belongs to the client and must outlive the block.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { bridgeUnderTest } from '../../../../test/support/window/page-bridge'
import type { ClearResult, ExportResult } from '../../../shared/ipc/answers'
import { invoke } from '../../state/bridge'
import { createDataClient } from './data-client'
import { SettingsDataControl } from './settings-data-control'

const main = bridgeUnderTest()

const EXPORT = 'Export my data'
const CLEAR = 'Clear all data and keys'
const ENTRY = { idHash: '0123456789abcdef', reason: 'io' }
/**
 * The reason is what makes this failure a stuck one; the phase plays no part in that.
 */
const STUCK: ClearResult = {
  status: 'failed',
  phase: 'precondition',
  items: [{ id: 'chat', outcome: 'failed', reason: 'stop_timed_out' }],
}
const refused = (phase: 'export' | 'busy' | 'cleared_state'): ExportResult => ({
  status: 'failed',
  phase,
  reason: 'any',
  skipped: [],
  unreadable: [],
})

/**
 * The default is evaluated at each call, so a test that passes no client starts without an earlier
 * run. Tests of a remount must pass their own.
 */
const show = (client = createDataClient(invoke)) => render(<SettingsDataControl client={client} />)
const press = (name: string) => userEvent.click(screen.getByRole('button', { name }))
/**
 * Lines are joined with a bar, so a second line beside the expected one shows up in an exact
 * comparison. Without a line the result is an empty string.
 */
const said = () =>
  screen
    .queryAllByRole('status')
    .map((line) => line.textContent)
    .join('|')
/**
 * Names only the buttons that are not disabled, in the order of the page.
 */
const enabled = () =>
  screen
    .getAllByRole<HTMLButtonElement>('button')
    .flatMap((button) => (button.disabled ? [] : button.textContent))

// One skipped and two unreadable entries must read as 3. The count of -1 ends in the general
// error, the text a run shows when the client's call throws.
test.each<[ExportResult, RegExp]>([
  [{ status: 'done', conversations: 0 }, /^Exported 0 conversation\(s\)\.$/],
  [
    { status: 'partial', conversations: 12, skipped: [ENTRY], unreadable: [ENTRY, ENTRY] },
    /^Exported 12 .*; 3 could/,
  ],
  [{ status: 'canceled' }, /^$/],
  [refused('export'), /^The export did not finish/],
  [refused('busy'), /^Another export or clear/],
  [refused('cleared_state'), /^A clear has not finished/],
  [{ status: 'done', conversations: -1 }, /^Something went wrong/],
])('an export answered %j says %s', async (result, line) => {
  main.answer('data.exportAll', () => result)
  show()
  await press(EXPORT)
  expect(said()).toMatch(line)
  expect(enabled()).toEqual([EXPORT, CLEAR])
})

// A finished clear leaves no button, as a restart follows. A stuck one takes away only the clear.
test.each<[ClearResult, RegExp, string[]]>([
  [{ status: 'done', keysDeleted: true, items: [] }, /^Cleared\./, []],
  [{ status: 'partial', keysDeleted: true, items: [] }, /^The clear did not finish/, [EXPORT, CLEAR]],
  [{ status: 'canceled' }, /^$/, [EXPORT, CLEAR]],
  [{ status: 'failed', phase: 'busy', items: [] }, /^Another export or clear/, [EXPORT, CLEAR]],
  [{ status: 'failed', phase: 'dialog', items: [] }, /^The clear could not start/, [EXPORT, CLEAR]],
  [STUCK, /^Could not confirm/, [EXPORT]],
])('a clear answered %j says %s and leaves %j', async (result, line, buttons) => {
  main.answer('data.clearAll', () => result)
  show()
  await press(CLEAR)
  expect(said()).toMatch(line)
  expect(enabled()).toEqual(buttons)
})

test('a run outlives its block, and its message is shown once', async () => {
  const client = createDataClient(invoke)
  const exports = main.hold('data.exportAll')
  const first = show(client)
  await press(EXPORT)
  first.unmount()
  const second = show(client)
  // The second block finds the run by its client, so it shows the work that the first one started.
  expect([said(), enabled()]).toEqual(['Working…', []])
  second.unmount()
  // The run fails while no block is mounted, so the message has to wait in the store for the third
  // block. Unmounting that one removes it, and the fourth shows nothing.
  await exports.fail()
  const third = show(client)
  expect(said()).toMatch(/^Something went wrong/)
  third.unmount()
  show(client)
  expect(said()).toBe('')
})

test('a stuck clear stays so in the next block, whatever an export answers', async () => {
  const client = createDataClient(invoke)
  main.answer('data.clearAll', () => STUCK)
  const first = show(client)
  await press(CLEAR)
  first.unmount()
  show(client)
  // The two answers reach the same text by different ways: the cancelled export has no message, so
  // the kept end supplies one, while the blocked export is given the stuck message directly.
  for (const result of [{ status: 'canceled' } as const, refused('cleared_state')]) {
    main.answer('data.exportAll', () => result)
    await press(EXPORT)
    expect(said()).toMatch(/^Could not confirm/)
    expect(enabled()).toEqual([EXPORT])
  }
})
