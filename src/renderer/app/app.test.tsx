/*
 * Draws the whole frame against a bridge whose main process is played by the test, which answers,
 * holds, fails or pushes messages and then looks at what was sent. What the tests read is the
 * page's visible state, the requests on a channel and the shared stores. Those stores outlive a
 * single render, so a test that depends on the open question sets it before it starts the app.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { bridgeUnderTest } from '../../../test/support/window/page-bridge'
import { NO_KEYS } from '../../../test/support/window/window-answers'
import { FIRST_REQUESTS } from '../../bridge/early-answers'
import { loadParts } from '../later/use-parts'
import { useAppMode } from '../state/app-mode'
import { appearanceFrom, applyAppearance } from '../state/appearance'
import { useListSearch } from '../state/list-search'
import { OPEN_SETTINGS_EVENT } from '../state/open-settings'
import { App } from './app'
import { ChatErrorBoundary } from './error-boundary'

const main = bridgeUnderTest()
// The frame draws the settings page only once its parts are there, so they are loaded before the
// first test.
beforeAll(loadParts)
// Appearance and search text live outside the component and would otherwise carry over from one
// test to the next.
beforeEach(() => {
  applyAppearance(appearanceFrom(undefined))
  useListSearch.setState('')
  main.answer('settings.get', () => undefined)
  main.answer('credentials.status', () => NO_KEYS)
})

/**
 * The asynchronous act lets the promises that the mount effects start settle before the test goes
 * on.
 */
const start = () => act(async () => render(<App />))
const button = (name: string) => screen.getByRole('button', { name })
/**
 * Undefined when no button is marked as the current page, which is how the tests see that the
 * settings are closed.
 */
const section = () => screen.queryByRole('button', { current: 'page' })?.textContent
const openSettings = (detail: unknown) =>
  act(async () => window.dispatchEvent(new CustomEvent(OPEN_SETTINGS_EVENT, { detail })))
const look = () => {
  const { lang, dataset, style } = document.documentElement
  return `${lang} ${dataset['theme']} ${style.fontSize}`
}

// The size is written back only when a stored record lacks a usable one: 12.75 becomes 13, 20 is
// held at 16, and the string '12' falls back to 12.5. A valid 13 causes no write, and neither does
// a stored value that is no record, such as the array.
test.each([
  [undefined, 'en dark 12.5px', []],
  [['light'], 'en dark 12.5px', []],
  [{ language: 'zh' }, 'zh dark 12.5px', [12.5]],
  [{ theme: 'light', fontSize: 13 }, 'en light 13px', []],
  [{ theme: 'system', fontSize: 'l' }, 'en dark 14px', [14]],
  [{ fontSize: 12.75 }, 'en dark 13px', [13]],
  [{ fontSize: 20 }, 'en dark 16px', [16]],
  [{ fontSize: '12' }, 'en dark 12.5px', [12.5]],
])('the stored appearance %j gives "%s" and writes back %j', async (stored, shown, written) => {
  main.answer('settings.get', () => stored)
  await start()
  expect(look()).toBe(shown)
  expect(main.sent('settings.patch')).toEqual(
    written.map((fontSize) => ({ key: 'appearance', patch: { fontSize } })),
  )
})

test('both start-up marks are sent once, also when the list cannot be loaded', async () => {
  await start()
  // The second mark waits for an animation frame, so it can come after the start has settled.
  await waitFor(() => expect(main.sent('perf.mark')).toHaveLength(2))
  // Opening the settings renders the frame again, which must not send the marks a second time.
  await openSettings({})
  expect(main.sent('perf.mark')).toMatchObject([
    { name: 'renderer.dom_ready' },
    { name: 'renderer.first_list_painted' },
  ])
})

test.each(FIRST_REQUESTS)(
  'the first frame asks for what the bridge has asked ahead: %s %j',
  async (channel, input) => {
    await start()
    expect(main.sent(channel)).toContainEqual(input)
  },
)

test('the settings open at the section asked for, else stay where they are, and a new question leaves them', async () => {
  await start()
  // A name that is no section counts as none, so from the room the first section opens.
  await openSettings({ section: 'other' })
  expect(section()).toBe('API keys')
  await openSettings({ section: 'chat' })
  expect(section()).toBe('Chat')
  await userEvent.click(button('About'))
  await main.push('appMenu.openSettings', {})
  expect(section()).toBe('About')

  const before = useAppMode.getState().newQuestions
  await userEvent.keyboard('n')
  expect(section()).toBe('About')
  // With Shift held the key arrives as a capital N, which the shortcut has to take as well.
  await userEvent.keyboard('{Meta>}{Shift>}N')
  expect(section()).toBeUndefined()
  expect(useAppMode.getState()).toMatchObject({ chatQuestionId: null, newQuestions: before + 1 })
})

test('whoever searches before the list is there goes on there, also when it turns out to be empty', async () => {
  // The second argument replaces the whole state, so no question chosen by an earlier test is
  // left.
  useAppMode.setState(useAppMode.getInitialState(), true)
  const list = main.hold('chat.listPage')
  await start()
  await userEvent.keyboard('{Control>}k{/Control}')
  // The sidebar and the room each ask for it.
  for (const _ of main.sent('chat.listPage')) await list.answer({ items: [], total: 0, indexing: false })
  expect(useAppMode.getState().chatQuestionId).toBeNull()
  expect(document.activeElement).toBe(screen.getByLabelText('Search questions'))
})

test('Escape empties the search and then leaves it, but not while an input method has the key', async () => {
  await start()
  const search = screen.getByLabelText<HTMLInputElement>('Search questions')
  await userEvent.type(search, 'heat')
  fireEvent.keyDown(search, { key: 'Escape', isComposing: true })
  expect(search.value).toBe('heat')
  await userEvent.keyboard('{Escape}')
  expect([search.value, document.activeElement]).toEqual(['', search])
  await userEvent.keyboard('{Escape}')
  expect(document.activeElement).toBe(document.body)
})

// The answer is held back to show that the search is emptied on sending. Were it emptied on the
// answer, "bath" would be lost.
test('a new question empties the search when it is sent, and leaves what is typed there later', async () => {
  useAppMode.setState({ chatQuestionId: null })
  const asked = main.hold('chat.ask')
  await start()
  const search = screen.getByLabelText<HTMLInputElement>('Search questions')
  await userEvent.type(search, 'heat')
  await userEvent.type(screen.getByLabelText('Question'), 'Is the bath too hot?{Enter}')
  expect(search.value).toBe('')
  await userEvent.type(search, 'bath')
  await asked.answer({ questionId: 'q1' })
  expect(search.value).toBe('bath')
})

test('a double click switches the language once, and a switch that is not stored changes nothing', async () => {
  await start()
  // Held, so that the second click falls while the first change is still under way.
  const patches = main.hold('settings.patch')
  await userEvent.dblClick(button('Switch language'))
  await patches.fail()
  expect(main.sent('settings.patch')).toEqual([{ key: 'appearance', patch: { language: 'zh' } }])
  expect(screen.getByText(/Palimore couldn't switch languages/).closest('[role="alert"]')).not.toBeNull()
  expect(look()).toBe('en dark 12.5px')
})

/**
 * An empty message is falsy but not undefined, and the boundary must still take it for an error.
 */
function Broken(): never {
  throw new Error('')
}

test('an error without a message still ends in the error screen', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  render(
    <ChatErrorBoundary>
      <Broken />
    </ChatErrorBoundary>,
  )
  expect(screen.getByRole('alert').querySelector('pre')?.textContent).toMatch(/unknown/i)
  vi.restoreAllMocks()
})
