/** The window's page: greets the user, tells who answers, and lets them choose a light or a dark look. */
import type { IpcAnswers } from '../shared/ipc/answer-types'
import type { WindowBridge } from '../shared/ipc/window-bridge'
import { isRecord } from '../shared/is-record'
import type { Language } from '../shared/question/vocabulary'
import type { SeatProvider, SeatVendor } from '../shared/seat-providers'
import { notificationLanguage } from '../shared/settings'
import { persistedRendererTheme, RENDERER_THEME_QUERY_KEY, type Theme } from '../shared/theme'
import { inLanguage } from './texts'

/**
 * Only the type is declared here; the object itself must be on the global scope before this script
 * runs, because the module calls it while loading.
 */
declare const kestrane: WindowBridge

const VENDOR_NAMES: Readonly<Record<SeatVendor, string>> = {
  anthropic: 'Anthropic',
  openai: 'OpenAI',
  moonshot: 'Moonshot',
  deepseek: 'DeepSeek',
  minimax: 'MiniMax',
}

const root = document.documentElement
/**
 * Taken once, as an array, since a NodeList has no `find`. The radio buttons must already be in
 * the document at this point.
 */
const themeChoices = [...document.querySelectorAll<HTMLInputElement>('input[name="theme"]')]

// Before anything is asked of the main process, so that the first paint has the right colours.
const theme = new URLSearchParams(location.search).get(RENDERER_THEME_QUERY_KEY)
showTheme(persistedRendererTheme({ theme }))

for (const choice of themeChoices) {
  // A `change` event comes from the user only. Setting `checked` in showTheme fires none, so
  // showing a theme does not store it again.
  choice.addEventListener('change', () => void storeTheme(choice.value === 'dark' ? 'dark' : 'light'))
}
kestrane.on('appMenu.openSettings', () => themeChoices.find((choice) => choice.checked)?.focus())
void showAll()

/**
 * Reveals the body as soon as the language is settled, without waiting for the identity or the
 * seats. A failed settings request does not keep it hidden, because answerOf resolves to undefined
 * instead of rejecting.
 */
async function showAll(): Promise<void> {
  const language = notificationLanguage(
    await answerOf(kestrane.invoke('settings.get', { key: 'appearance' })),
  )
  root.lang = language
  // The text in the markup is itself the key for inLanguage, trimmed of the whitespace around it.
  // A second pass would look up words that were already replaced.
  for (const element of document.querySelectorAll('#greeting, [data-text]')) {
    element.textContent = inLanguage(language, element.textContent.trim())
  }
  document.body.hidden = false

  // The two requests run side by side, and each turns its own failure into undefined, so one that
  // fails leaves the other's part of the page shown.
  const [identity, seats] = await Promise.all([
    answerOf(kestrane.invoke('system.identity', {})),
    answerOf(kestrane.invoke('chat.seats', {})),
  ])
  if (identity !== undefined) showIdentity(identity, language)
  if (seats !== undefined) showSeats(seats, language)
}

function showIdentity({ osFullName, appVersion }: IpcAnswers['system.identity'], language: Language): void {
  // The replacement is a function because a plain string would have sequences such as `$&` in a
  // name read as patterns.
  setText(
    'greeting',
    inLanguage(language, 'Hello, {{name}}').replace('{{name}}', () => osFullName),
  )
  setText(
    'version',
    inLanguage(language, 'Version {{version}}').replace('{{version}}', () => appVersion),
  )
}

function showSeats({ quick, deep, single }: IpcAnswers['chat.seats'], language: Language): void {
  const tiers: readonly [string, readonly SeatProvider[]][] = [
    ['Quick', [quick.A, quick.B]],
    ['Deep', [deep.A, deep.B]],
    ['Single', [single]],
  ]
  // Each tier gives one `dt` followed by a `dd` per seat, so the three tiers make 3 + 3 + 2 = 8
  // elements.
  const rows = tiers.flatMap(([tier, seats]) => [
    textElement('dt', inLanguage(language, tier)),
    ...seats.map((seat) => textElement('dd', seatName(seat))),
  ])
  document.getElementById('seats')?.replaceChildren(...rows)
}

function seatName({ vendor, model }: SeatProvider): string {
  return model === '' ? VENDOR_NAMES[vendor] : `${VENDOR_NAMES[vendor]} · ${model}`
}

/** Shows a theme, or with null the one that the system prefers. */
function showTheme(theme: Theme | null): void {
  const shown = theme ?? (matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light')
  root.dataset['theme'] = shown
  for (const choice of themeChoices) choice.checked = choice.value === shown
}

async function storeTheme(theme: Theme): Promise<void> {
  // Read before showTheme overwrites it. If storing fails, the page goes back to this look, so the
  // radio buttons do not claim a choice that was not saved.
  const before = root.dataset['theme'] === 'dark' ? 'dark' : 'light'
  showTheme(theme)
  setText('notice', '')
  const stored = await answerOf(kestrane.invoke('settings.patch', { key: 'appearance', patch: { theme } }))
  if (stored === undefined) showTheme(before)
}

/** The answer of a request; undefined once a failure is shown to the user. */
async function answerOf<Answer>(request: Promise<Answer>): Promise<Answer | undefined> {
  try {
    // The `await` has to stay inside the `try`: returning the bare promise would let its rejection
    // pass the `catch` by.
    return await request
  } catch (failure) {
    setText('notice', isRecord(failure) ? String(failure['message']) : String(failure))
    return undefined
  }
}

function setText(id: string, text: string): void {
  const element = document.getElementById(id)
  if (element !== null) element.textContent = text
}

function textElement(name: 'dt' | 'dd', text: string): HTMLElement {
  const element = document.createElement(name)
  element.textContent = text
  return element
}
