/*
 * Drives the first-run dialog and the settings block through the rendered page, with a test bridge
 * answering for the main process. A test sets the answer to 'consent.status' first and then
 * renders or pushes 'consent.required', because the host reacts to a push by pulling that status.
 * Held replies let a test act while an acceptance is still under way. Outcomes are read from
 * dialog titles, notices and the messages that the bridge recorded.
 */
import { act, fireEvent, render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { bridgeUnderTest } from '../../../test/support/window/page-bridge'
import { consentView } from '../../../test/support/window/window-answers'
import { type SeatVendor, selectableSeatVendors } from '../../shared/seats/seat-providers'
import { copyText, fill } from './consent-copy'
import { FirstRunHost } from './first-run-host'
import { SettingsConsent } from './settings-consent'

const main = bridgeUnderTest()

const SAVED = { result: 'saved' } as const
/**
 * One heading for each open dialog; an empty list means that none is open.
 */
const titles = () =>
  screen.queryAllByRole('dialog').map((each) => within(each).getByRole('heading').textContent)
/**
 * Each argument is the full name list of one dialog, so 'Anthropic and OpenAI' stands for one
 * title, not two.
 */
const asking = (...vendors: string[]) => vendors.map((names) => `Allow your content to be sent to ${names}?`)
const click = (name: string) => userEvent.click(screen.getByRole('button', { name }))

/**
 * The status answer is set before the push, since the push makes the host read it. It replaces the
 * former answer, so `pending` then holds only the vendors given here.
 */
async function refuse(...providers: SeatVendor[]): Promise<void> {
  main.answer('consent.status', () => consentView({ pending: providers }))
  await main.push('consent.required', { providers })
}

/**
 * Renders first, so that the host is already listening when the push arrives.
 */
async function hostAsking(...providers: SeatVendor[]): Promise<void> {
  await act(async () => render(<FirstRunHost />))
  await refuse(...providers)
}

test('after a stale answer or a failure only the rest is asked, and only a new press sends it', async () => {
  await hostAsking('anthropic', 'openai', 'deepseek', 'minimax')
  // MiniMax is pending too, but has no wording and is therefore not asked for.
  expect(titles()).toEqual(asking('Anthropic, OpenAI and DeepSeek'))
  const accepts = main.hold('consent.accept')
  // This is what the dialog reads after the stale reply: OpenAI now stands at epoch 4.
  main.answer('consent.status', () =>
    consentView({ providers: [{ provider: 'openai', state: 'needed', epoch: 4 }] }),
  )

  await click('Allow')
  // Has no effect, because declining is ignored during a run.
  await userEvent.keyboard('{Escape}')
  await accepts.answer(SAVED)
  await accepts.answer({ result: 'stale' })
  expect(titles()).toEqual(asking('OpenAI and DeepSeek'))
  // Anthropic was stored and OpenAI came back stale, which ended the run before DeepSeek was sent.
  expect(main.sent('consent.accept')).toHaveLength(2)

  await click('Allow')
  await accepts.answer(SAVED)
  await accepts.fail('CONSENT_NOT_SAVED')
  // OpenAI was stored before the failure and stays stored, so only DeepSeek is left.
  expect(titles()).toEqual(asking('DeepSeek'))
  expect(screen.getByRole('alert').textContent).toBe('Your choice could not be saved. Nothing was sent.')

  await click('Allow')
  await accepts.answer(SAVED)
  expect(titles()).toEqual([])
  // The first two messages were Anthropic and the stale OpenAI. What follows is OpenAI with the
  // new epoch, DeepSeek failing, and DeepSeek again.
  expect(main.sent('consent.accept').slice(2)).toMatchObject([
    { provider: 'openai', epoch: 4, copyVersion: '3' },
    { provider: 'deepseek' },
    { provider: 'deepseek' },
  ])
})

test('a later refusal widens the open dialog; a vendor that joins during a run is still asked', async () => {
  await hostAsking('openai')
  await refuse('anthropic')
  // The second status names Anthropic alone, yet OpenAI stays. The order is that of the fixed
  // vendor list, not of arrival.
  expect(titles()).toEqual(asking('Anthropic and OpenAI'))

  const accepts = main.hold('consent.accept')
  await click('Allow')
  // Joins after the press, so the run still sends two acceptances and leaves Moonshot in the
  // dialog.
  await refuse('moonshot')
  await accepts.answer(SAVED)
  await accepts.answer(SAVED)
  expect(titles()).toEqual(asking('Moonshot AI (Kimi)'))
})

test('unreadable storage gives a note and no dialog, until it can be read again', async () => {
  main.answer('consent.status', () => consentView({ storage: 'unreadable', pending: ['openai'] }))
  await act(async () => render(<FirstRunHost />))
  expect([screen.getAllByRole('status').length, titles()]).toEqual([1, []])
  // Readable storage removes the note, and MiniMax opens no dialog for want of wording.
  await refuse('minimax')
  expect([screen.queryByRole('status'), titles()]).toEqual([null, []])
})

test('two dialogs share the lock on the page, and Escape closes only the newest', async () => {
  const root = Object.assign(document.createElement('div'), { id: 'root' })
  main.answer('consent.status', () => consentView())
  const both = (
    <>
      <FirstRunHost />
      <SettingsConsent />
    </>
  )
  await act(async () => render(both, { container: document.body.appendChild(root) }))
  await userEvent.click(screen.getByRole('switch', { name: 'Allow sending DeepSeek' }))
  await refuse('openai')

  fireEvent.keyDown(document.body, { key: 'Escape' })
  // The OpenAI dialog opened last and closes first; the page stays inert for the DeepSeek dialog
  // beneath it.
  expect([titles(), root.inert]).toEqual([asking('DeepSeek'), true])
  await userEvent.keyboard('{Escape}')
  expect([titles(), root.inert]).toEqual([[], false])
})

test('a policy page that cannot be opened is told', async () => {
  await hostAsking('anthropic')
  await userEvent.click(screen.getByRole('link'))
  expect(main.sent('shell.open')).toEqual([{ url: expect.stringMatching(/^https:.*anthropic/) }])
  expect(screen.getByRole('alert').textContent).toContain('could not be opened')
})

test('a withdrawal that was not stored is told until a retry stores it', async () => {
  // The time 9e15 lies beyond the 8.64e15 milliseconds that a Date can hold, so no time is added
  // and the row reads exactly 'Allowed'.
  const granted = {
    provider: 'openai',
    state: 'granted',
    epoch: 0,
    acceptedAtMs: 9e15,
    acceptedVersion: '3',
  } as const
  main.answer('consent.status', () => consentView({ providers: [granted] }))
  await act(async () => render(<SettingsConsent />))
  screen.getByText('Allowed')

  main.fail('consent.revoke', 'CONSENT_REVOKE_NOT_SAVED')
  // The refreshed view no longer shows the grant, which the notice needs besides the failed
  // withdrawal.
  main.answer('consent.status', () => consentView())
  await userEvent.click(screen.getByRole('switch', { checked: true }))
  expect(screen.getAllByText('Not allowed')).toHaveLength(selectableSeatVendors(false).length)
  expect(screen.getByRole('alert').textContent).toContain('may be undone by a restart')

  main.answer('consent.revoke', () => ({ revoked: true, aborted: 0 }) as const)
  await click('Try again')
  expect(screen.queryByRole('alert')).toBeNull()
})

test('where the system is no Mac, the wording speaks of a computer, without a gap in Chinese', () => {
  const sentence = (language: 'en' | 'zh') => fill(copyText('dialog.row1', language), language)
  expect(sentence('en')).toContain('this computer sends')
  // The entry has a space after the placeholder, as in '这台 Mac 会'; the reworded text must close it
  // up.
  expect(sentence('zh')).toContain('这台电脑会')
})
