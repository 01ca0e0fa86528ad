/*
 * Mounts the settings page over a scripted bridge and checks both what the user is shown and which
 * requests go out. `main` gives a channel its answer, lets it fail, or holds it so that a test
 * decides when the answer comes; `sent` reads back what was asked. `open` renders `Page`, which
 * keeps the chosen section in state, because the page itself only reports a choice. A channel has
 * to be scripted before the step that calls it, and a test may script it anew halfway.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { bridgeUnderTest } from '../../../test/support/window/page-bridge'
import { NO_KEYS } from '../../../test/support/window/window-answers'
import { appearanceFrom, applyAppearance } from '../state/appearance'
import type { SettingsSection } from '../state/open-settings'
import { SettingsPage } from './settings-page'

const main = bridgeUnderTest()
beforeEach(() => {
  // The appearance is applied to the document, outside the page, so it would otherwise carry over
  // from one test to the next.
  applyAppearance(appearanceFrom(undefined))
  main.answer('settings.get', () => undefined)
  main.answer('credentials.status', () => NO_KEYS)
})
afterEach(() => vi.useRealTimers())

function Page({ first }: { readonly first: SettingsSection }) {
  const [section, setSection] = useState(first)
  return <SettingsPage section={section} onSection={setSection} />
}
/**
 * The async `act` lets the answers that are already scripted arrive, so the page is past its load
 * when `open` returns, unless a channel is held.
 */
const open = (section: SettingsSection) => act(async () => render(<Page first={section} />))
const click = (name: string) => userEvent.click(screen.getByRole('button', { name }))
const pressed = () => screen.getAllByRole('button', { pressed: true }).map((each) => each.textContent)
const alert = () => screen.queryByRole('alert')?.textContent

test.each(['credentials.status', 'settings.get'] as const)(
  'a failed load of "%s" locks every section until a retry succeeds',
  async (channel) => {
    main.fail(channel)
    await open('apiKeys')
    await click('Appearance')
    expect(alert()).toContain('Editing stays locked')
    expect(screen.queryByRole('slider')).toBeNull()

    main.answer('credentials.status', () => NO_KEYS)
    // Only the stored appearance has a value here. The language and the send mode fall back, which
    // gives "English" and "Keep going" beside the stored "Light".
    main.answer('settings.get', ({ key }) => (key === 'appearance' ? { theme: 'light' } : undefined))
    await click('Try again')
    expect(pressed()).toEqual(['Light', 'English', 'Keep going'])
  },
)

test('an appearance applied during the load holds over the older answer', async () => {
  // The load waits for both reads. Holding this one keeps it open after the settings have
  // answered, which leaves a gap for applying the light theme.
  const status = main.hold('credentials.status')
  await open('appearance')
  act(() => applyAppearance(appearanceFrom({ theme: 'light' })))
  await status.answer(NO_KEYS)
  expect(pressed()).toContain('Light')
})

test('appearance saves take turns; a failed one is told until another section is chosen', async () => {
  const patches = main.hold('settings.patch')
  await open('appearance')
  await click('Light')
  await click('Dark')
  // "Dark" is chosen, but its patch is not sent while the one for "Light" is unanswered. The
  // answer below lets it go out, and `fail` then hits that second patch, so the light theme stays.
  expect(main.sent('settings.patch')).toHaveLength(1)
  await patches.answer({ theme: 'light' })
  await patches.fail()
  expect(document.documentElement.dataset['theme']).toBe('light')
  expect(alert()).toContain("couldn't save this setting")
  await click('About')
  expect(alert()).toBeUndefined()
})

test('the slider previews each movement, saves a pause once, and is not pulled back by its own answer', async () => {
  const patches = main.hold('settings.patch')
  await open('appearance')
  // The clock is replaced only after the page has opened. From here on the test uses `fireEvent`,
  // since `userEvent` waits on timers of its own between actions.
  vi.useFakeTimers()
  const slider = screen.getByRole<HTMLInputElement>('slider')
  fireEvent.input(slider, { target: { value: '13' } })
  fireEvent.input(slider, { target: { value: '14' } })
  expect(document.documentElement.style.fontSize).toBe('14px')
  await act(() => vi.advanceTimersByTimeAsync(250))
  expect(main.sent('settings.patch')).toHaveLength(1)
  // Letting go of the slider raises `change` for the value 14 that the pause has already sent, and
  // that must not send it twice. The move to 15 then comes before the answer for 14, which must
  // not set the slider back.
  fireEvent.change(slider)
  fireEvent.input(slider, { target: { value: '15' } })
  await patches.answer({ fontSize: 14 })
  expect(main.sent('settings.patch')).toEqual([{ key: 'appearance', patch: { fontSize: 14 } }])
  expect(slider.value).toBe('15')
})

test('a send mode that is not stored is not shown as chosen', async () => {
  await open('appearance')
  await click('Keep going')
  await click('Interrupt now')
  // One request for two clicks: "Keep going" was already chosen, so clicking it sends nothing. No
  // answer is scripted for `settings.set`, and the test counts on that save failing.
  expect(main.sent('settings.set')).toEqual([{ key: 'defaultInterjectionMode', value: 'hard' }])
  expect(pressed()).toContain('Keep going')
  expect(alert()).toContain('default send behaviour')
})

test('Enter saves a key, and one whose status cannot be read again is told as saved', async () => {
  await open('apiKeys')
  main.answer('credentials.set', () => ({ saved: true }) as const)
  // Set after the page has opened, so the first status read succeeds and only the one that follows
  // the save fails.
  main.fail('credentials.status')
  // The spaces and quotes around the key are typed on purpose; the request below carries the bare
  // ten digits.
  await userEvent.type(screen.getByLabelText('OpenAI API key'), ' "0123456789"  {Enter}')
  expect(main.sent('credentials.set')).toEqual([{ provider: 'openai', value: '0123456789' }])
  expect(alert()).toContain('The key was saved, but')
})
