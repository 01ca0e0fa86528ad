/** A new user's first steps, by mouse and keyboard in the real window. Each test goes on where the last one ended. */
import { mkdirSync, readFileSync, renameSync, rmdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import type { WindowBridge } from '../../src/shared/ipc/window-bridge'
import { applicationUnderTest, type Run } from '../support/app/application'
import { entryIn, hasFocus, textOf } from '../support/app/looks'
import { filesHolding } from '../support/files-holding'

declare const kestrane: WindowBridge

const KEY = 'sk-test-0123456789-abcdefghij'

const application = applicationUnderTest()
let run: Run
beforeAll(async () => {
  run = await application.start()
})

/**
 * These are functions because run is replaced at each restart, and a locator made earlier would
 * still belong to the closed page.
 */
const button = (name: string) => run.page.getByRole('button', { name, exact: true })
const toggle = (name: string) => run.page.getByRole('switch', { name })
const amount = (name: string) => run.page.getByRole('textbox', { name, exact: true })
const keyField = () => run.page.getByLabel('Anthropic API key')
/**
 * The rows of different vendors can hold the same buttons and messages, so these are looked for
 * within the row of one control.
 */
const rowOf = (control: Locator) => run.page.locator('.setting', { has: control })
const picker = (tier: string, name: string) =>
  run.page.getByRole('group', { name: tier, exact: true }).getByLabel(name).first()

const isOn = (name: string) => expect.poll(() => toggle(name).isChecked())
const stored = (file = 'settings.json') => JSON.parse(readFileSync(join(application.profile, file), 'utf8'))

async function press(...keys: readonly string[]): Promise<void> {
  for (const key of keys) await run.page.keyboard.press(key)
}

async function restart(): Promise<void> {
  await run.quit()
  run = await application.start()
}

/** While `work` runs a folder stands in the file's place, so that nothing can be written there. */
async function whileUnwritable(file: string, work: () => Promise<void>): Promise<void> {
  const path = join(application.profile, file)
  renameSync(path, `${path}.aside`)
  mkdirSync(path)
  try {
    await work()
  } finally {
    // The folder goes first, because a file cannot be renamed onto a folder. rmdirSync also fails
    // on a folder that is not empty, so anything written inside would show. The first rename needs
    // the file to exist, so a test has to have it stored beforehand.
    rmdirSync(path)
    renameSync(`${path}.aside`, path)
  }
}

test('the window opens on the empty sheet, and the keyboard reaches search, settings and a new question', async () => {
  await run.page.getByText('Ask a question: both AIs answer on their own').waitFor()
  await expect.poll(() => run.page.title()).toBe('Palimore')
  const hints = process.platform === 'darwin' ? ['⌘N', '⌘K'] : ['Ctrl+N', 'Ctrl+K']
  await expect.poll(() => run.page.locator('.sidebar kbd').allInnerTexts()).toEqual(hints)
  await press('ControlOrMeta+k')
  await hasFocus(run.page.getByLabel('Search questions')).toBe(true)
  await press('ControlOrMeta+,')
  await keyField().waitFor()
  await press('ControlOrMeta+n')
  await run.page.getByRole('heading', { name: 'New question' }).waitFor()
  // The shortcut for a new question is also the browser's own for a new window; the count shows
  // that the browser did not act on it.
  expect(run.page.context().pages()).toHaveLength(1)
})

test('a key that is too short is told beside its field; a good one is stored, and in no file in the clear', async () => {
  await button('Settings').click()
  const hasKeychain = process.platform === 'darwin' || process.env['DBUS_SESSION_BUS_ADDRESS'] !== undefined
  const protection = hasKeychain ? /keychain/i : 'only file permissions protect'
  await run.page.getByText(protection).waitFor()
  await keyField().click()
  // Nine characters are typed, but seven without the spaces at the end, so the limit of 8 is held
  // against the trimmed key. The field keeps what was typed, spaces included.
  await run.page.keyboard.type('sk-1234  ')
  await press('Tab', 'Enter')
  await textOf(rowOf(keyField()).getByRole('alert')).toBe('Enter an API key from 8 to 1,000 characters.')
  await hasFocus(keyField()).toBe(true)
  await entryIn(keyField()).toBe('sk-1234  ')

  await keyField().fill(KEY)
  expect(await run.page.content()).not.toContain(KEY)
  await press('Tab', 'Enter')
  await rowOf(keyField()).getByText('Set', { exact: true }).waitFor()
  await entryIn(keyField()).toBe('')
  await hasFocus(rowOf(keyField()).getByRole('button', { name: 'Save' })).toBe(true)

  await run.quit()
  // The search waits until application and browser have ended, so that it covers what they write
  // on closing. It has to come between quit and start, so restart() does not fit here.
  await application.browserGone()
  expect(filesHolding(application.folder, KEY)).toEqual([])
  run = await application.start()
})

test('a key that cannot be saved stays in its field; the stored one can be cleared', async () => {
  await button('Settings').click()
  await keyField().fill('sk-another-key')
  await whileUnwritable('credentials.enc.json', async () => {
    await rowOf(keyField()).getByRole('button', { name: 'Save' }).click()
    await textOf(rowOf(keyField()).getByRole('alert')).toContain("Couldn't save this API key.")
  })
  await entryIn(keyField()).toBe('sk-another-key')

  // While the field holds an entry, Clear empties the field. The second click of a double click
  // must not go on to the stored key, which is why the file is checked before the single click
  // that does remove it.
  await button('Clear').dblclick()
  await entryIn(keyField()).toBe('')
  expect(stored('credentials.enc.json')).toHaveProperty('anthropic')

  await button('Clear').click()
  await rowOf(keyField()).getByText('Not set').waitFor()
  expect(stored('credentials.enc.json')).not.toHaveProperty('anthropic')
  // The button has gone.
  await hasFocus(keyField()).toBe(true)
})

test('a vendor is allowed in the dialog, which holds the keyboard, and withdrawn with its switch', async () => {
  const name = 'Allow sending OpenAI'
  await toggle(name).click()
  await run.page.getByRole('dialog', { name: 'Allow your content to be sent to OpenAI?' }).waitFor()
  // Neither shortcut may act behind the dialog, and Shift+Tab must end on one of its own buttons
  // instead of on the page.
  await press('ControlOrMeta+n', 'ControlOrMeta+k', 'Shift+Tab')
  await hasFocus(button('Allow')).toBe(true)
  await press('Escape')
  await hasFocus(toggle(name)).toBe(true)
  await isOn(name).toBe(false)

  // Space works because Escape has put the focus back on the switch. The three Tabs lead through
  // the dialog to Allow, so another control in between would change this line.
  await press('Space', 'Tab', 'Tab', 'Tab', 'Enter')
  await textOf(rowOf(toggle(name))).toContain('Allowed on: ')
  await restart()
  await button('Settings').click()
  await isOn(name).toBe(true)

  await toggle(name).click()
  await textOf(rowOf(toggle(name))).toContain('Not allowed')
  expect(JSON.stringify(stored('consent.json'))).not.toContain('openai')
})

test('a question that is refused for lack of consent opens the dialog for its vendors', async () => {
  // The call goes straight over the bridge, and its refusal is swallowed because the dialog is
  // what counts. Neither vendor is allowed at this point, as the test above has withdrawn its
  // consent, so the dialog names both.
  await run.page.evaluate(() => kestrane.invoke('chat.ask', { text: 'Why?', tier: 'quick' }).catch(() => {}))
  await run.page
    .getByRole('dialog', { name: 'Allow your content to be sent to Anthropic and OpenAI?' })
    .waitFor()
  await button('Not now').click()
  await run.page.getByRole('dialog').waitFor({ state: 'detached' })
})

test('the wheel scrolls the page and leaves the cap under the pointer as it is', async () => {
  const top = () => amount('Default cap').evaluate((each) => each.getBoundingClientRect().top)
  await amount('Default cap').evaluate((each) => each.scrollIntoView({ block: 'center' }))
  await amount('Default cap').click()
  // The field is centred to leave room for scrolling, and the click has focused it, since a
  // browser may change a focused number field by the wheel. Scrolling up moves the content down,
  // hence the greater top.
  const before = await top()
  await run.page.mouse.wheel(0, -120)
  await expect.poll(top).toBeGreaterThan(before)
  await entryIn(amount('Default cap')).toBe('2')
})

test('a cap that cannot be read or saved is told beside its field, and stays there', async () => {
  const alert = rowOf(amount('OpenAI')).getByRole('alert')
  await amount('OpenAI').pressSequentially('5e')
  await press('Enter')
  await textOf(alert).toBe('Enter an amount between 0 and 1000 dollars.')

  await whileUnwritable('settings.json', async () => {
    // Backspace turns 5e into 5, which can be read, so this time it is the saving that fails.
    await press('Backspace', 'Enter')
    await textOf(alert).toContain("Palimore couldn't save this setting.")
  })
  await entryIn(amount('OpenAI')).toBe('5')
})

test('cap, seats, theme, size and language are changed, and are there after a restart', async () => {
  // The focus is still in the field of the last test, with its unsaved 5. Leaving the field saves
  // it, now that the file can be written again.
  await press('Tab')
  await textOf(rowOf(amount('OpenAI'))).toContain('$5.00 per question')
  await amount('Default cap').fill('3.5')
  await button('Chat').click()

  await picker('Deep', 'Vendor').selectOption('deepseek')
  await expect.poll(() => stored().chatSeats?.deep.A.model).toBe('deepseek-v4-pro')
  await expect.poll(() => picker('Quick', 'Default model').isEnabled()).toBe(true)
  await picker('Quick', 'Default model').focus()
  await run.page.keyboard.type('Claude O')
  await expect.poll(() => stored().chatSeats.quick.A.model).not.toBe('claude-sonnet-5-5')
  await hasFocus(picker('Quick', 'Default model')).toBe(true)
  await toggle('Fetch sources from the web').click()

  await button('Appearance').click()
  await button('Light').click()
  await run.page.getByRole('slider').focus()
  // Three steps of 0.5 lead from 12.5, the size that a reset gives in the next test, to the 14
  // expected below.
  await press('ArrowRight', 'ArrowRight', 'ArrowRight')
  await button('Switch language').click()
  await button('设置').waitFor()
  await expect.poll(() => stored().appearance).toEqual({ theme: 'light', language: 'zh', fontSize: 14 })
  const quickModel = stored().chatSeats.quick.A.model

  await restart()
  await button('设置').click()
  const look = () => {
    const { lang, dataset, style } = document.documentElement
    return [lang, dataset['theme'], style.fontSize]
  }
  await expect.poll(() => run.page.evaluate(look)).toEqual(['zh', 'light', '14px'])
  await entryIn(amount('默认上限')).toBe('3.5')
  await entryIn(amount('OpenAI')).toBe('5')
  await button('Chat 问答').click()
  await entryIn(picker('深答', '厂家')).toBe('deepseek')
  await entryIn(picker('快答', '默认模型')).toBe(quickModel)
  await isOn('联网取来源').toBe(false)
})

test('the size follows a drag steadily although the page moves under it, and a double click resets it', async () => {
  await button('外观').click()
  const slider = run.page.getByRole('slider')
  // The place is measured once, before the drag: the pointer goes by these fixed numbers while the
  // changing size may move the slider. toJSON makes a plain object that can be handed out of the
  // page.
  const { x, y, width, height } = await slider.evaluate((each) => each.getBoundingClientRect().toJSON())
  const sizes: number[] = []
  await run.page.mouse.move(x + width * 0.6, y + height / 2)
  await run.page.mouse.down()
  for (let share = 0.6; share < 1.05; share += 0.05) {
    await run.page.mouse.move(x + width * share, y + height / 2)
    // The size is read after the running animations have ended. allSettled is needed because a
    // cancelled animation rejects its promise.
    await run.page.evaluate(() =>
      Promise.allSettled(document.getAnimations().map(({ finished }) => finished)),
    )
    sizes.push(Number(await slider.inputValue()))
  }
  await run.page.mouse.up()
  expect(sizes).toEqual(sizes.toSorted((a, b) => a - b))
  await expect.poll(() => stored().appearance.fontSize).toBe(16)

  // The clicks land at the right end, where the drag has just given 16, so the 12.5 comes from the
  // reset and not from the place clicked.
  await slider.dblclick({ position: { x: width, y: height / 2 } })
  await expect.poll(() => stored().appearance.fontSize).toBe(12.5)
})

test('a throw while rendering ends in the error screen, with no secret on it, and a reload leads back', async () => {
  await button('English').click()
  // An amount formatted with toFixed while rendering now throws, with an address, a key and a path
  // in the message. The key is passed as an argument because the function runs in the page. The
  // change lasts as long as the document, so the reload at the end also undoes it.
  await run.page.evaluate((key) => {
    Number.prototype.toFixed = () => {
      throw new Error(`https://h.example/x failed, api_key=${key} in /home/ann/notes ?`)
    }
  }, KEY)
  await button('API keys').click()
  await run.page.getByRole('alert').locator('summary').click()
  await textOf(run.page.locator('pre')).toBe('https://h.example/x failed, api_key=[redacted] in [path] ?')
  expect(await run.page.content()).not.toContain(KEY)

  await press('Tab', 'Enter')
  await button('New question').waitFor()
})

test('the first paint has the stored theme', async () => {
  // An init script runs before the scripts of the page, and its frame callback before the first
  // paint, so a theme set later would be missed. It applies to new documents, hence the reload.
  // The light theme was stored by an earlier test.
  await run.page.addInitScript(() =>
    requestAnimationFrame(() => {
      Reflect.set(window, 'firstTheme', document.documentElement.dataset['theme'] ?? 'none')
    }),
  )
  await run.page.reload()
  await expect.poll(() => run.page.evaluate(() => Reflect.get(window, 'firstTheme'))).toBe('light')
})
