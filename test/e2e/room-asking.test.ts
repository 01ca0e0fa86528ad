/** Asking in the real window, by mouse and keyboard: from the composer to the answer, and every way of being refused. */
import { renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { type AskingRun, askingApplication } from '../support/app/asking'
import { countOf, entryIn, hasFocus, isDisabled, textOf } from '../support/app/looks'
import { roomOf } from '../support/app/room'
import { storyIn } from '../support/scripted/story'

const story = storyIn('en')
/** Seats cite only pages that they were shown, and these they are shown from the start. */
const QUESTION = `${story.question} See ${story.pages.map(({ url }) => url).join(' and ')}`

/**
 * The tests share one window and build on one another in this order. The cite tests read the
 * answer that is open by then, a later one looks for `QUESTION` in the list, and the consent test
 * sends the text that the test before it left in the composer.
 */
const { application, script, start } = await askingApplication({ pages: true })
let run: AskingRun
let room: ReturnType<typeof roomOf>
beforeAll(async () => {
  run = await start()
  room = roomOf(run.page)
})

/**
 * Line breaks and runs of spaces differ between the drawn answer and the copied text, so both are
 * brought to single spaces before they are compared.
 */
const words = (text: string) => text.replace(/\s+/g, ' ').trim()

/** Presses "Copy", and pastes into the composer what it gave. */
async function copied(): Promise<string> {
  const copy = room.button('Copy')
  // The button says so for a moment only, which a look from outside the page can miss.
  const change = await copy.evaluateHandle((button) => ({
    text: new Promise((resolve) => {
      // The promise travels inside an object because `evaluateHandle` would wait for a bare one,
      // and the click that settles it comes later. All three kinds of change are watched, since
      // the label may be replaced as a node or edited in place.
      const watched = { subtree: true, childList: true, characterData: true }
      new MutationObserver(() => resolve(button.textContent)).observe(button, watched)
    }),
  }))
  await copy.click()
  expect(await change.evaluate(({ text }) => text)).toBe('Copied')
  await room.field.press('ControlOrMeta+v')
  // The paste reaches the field some time after the key press, so the value is read once there is
  // something in it.
  await entryIn(room.field).not.toBe('')
  const text = await room.field.inputValue()
  await room.field.clear()
  return text
}

function fileOf(name: string, content: string): string {
  const path = join(application.folder, name)
  writeFileSync(path, content)
  return path
}

test.each(['Quick', 'Single', 'Deep'] as const)(
  'a %s question goes from the composer to an answer whose folds open and whose copy says the same',
  async (tier) => {
    // Seat A is held so that the question is still running while its bubble and the emptied field
    // are looked at. With `times: 1` the hold takes a single call, and the later phases pass.
    const firstAnswer = script.hold({ slot: 'A', phase: 'initial', times: 1 })
    await room.newQuestion()
    await hasFocus(room.field).toBe(true)
    await room.button(tier).click()
    // Nothing clicks into the field after the tier was chosen. The keys arrive there only if
    // choosing a tier gives the focus back.
    await run.page.keyboard.type(QUESTION)
    await run.page.keyboard.press('Enter')
    await run.page.getByText(`This question runs as ${tier}`).waitFor()
    await textOf(room.stream.locator('.bubble')).toBe(QUESTION)
    await entryIn(room.field).toBe('')
    firstAnswer.open()
    await room.answered()
    // While this element exists the answer is still being typed out, and a selection made now
    // would catch half of it.
    await room.card.locator('.chat-stream-text').waitFor({ state: 'detached' })
    await room.openDetail()
    const selected = await room.card.evaluate((card) => {
      getSelection()?.selectAllChildren(card)
      const given = { text: '', html: '' }
      // The listener sits on the window, where a bubbling copy event arrives last, after handlers
      // further down have filled `clipboardData`. `execCommand` fires the event before it returns,
      // so `given` is complete by then.
      const hear = ({ clipboardData }: ClipboardEvent) => {
        given.text = clipboardData?.getData('text/plain') ?? ''
        given.html = clipboardData?.getData('text/html') ?? ''
      }
      addEventListener('copy', hear, { once: true })
      document.execCommand('copy')
      return given
    })
    // A table has to arrive as tab-separated rows in the plain text and as a real table in the
    // HTML. Labels, buttons and styling belong to the window and must not be copied along.
    expect(selected.text).toContain('\nHeating\tEfficiency\tkWh bought\n')
    expect(selected.text).not.toMatch(/Answer|Conclusion|›/)
    expect(selected.html).toMatch(/<table>.*<td>2\.8<\/td>/)
    expect(selected.html).not.toMatch(/style=|class=|<button|›/)

    const fold = room.card.locator('details').last()
    // `innerText` leaves out what is not drawn, so a closed fold gives little more than its
    // summary. The growth by more than 50 characters below shows that content has appeared.
    const closed = await fold.innerText()
    await fold.locator('summary').first().press('Enter')
    await expect.poll(async () => (await fold.innerText()).length).toBeGreaterThan(closed.length + 50)

    const lead = words(await room.card.locator('.answer-page p').first().innerText())
    expect(lead).toContain('45 °C')
    expect(words(await copied())).toContain(lead)
  },
)

test('a new question has nothing to scroll', async () => {
  await room.newQuestion()
  const hidden = ({ scrollHeight, clientHeight }: Element) => scrollHeight - clientHeight
  expect(await room.stream.evaluate(hidden)).toBe(0)
})

test('what is typed right after Enter is the next message, also where a letter is being composed', async () => {
  const { keyboard } = run.page
  const hold = script.hold({ phase: 'initial' })
  await room.newQuestion()
  await room.field.click()
  await keyboard.type('There is moss on the trunk')
  await keyboard.press('Enter')
  await keyboard.type('one branch is ded')
  // The caret now stands before the last letter of "ded". The "a" typed after the bubble is drawn
  // makes "dead" only if drawing it moved neither the caret nor the text.
  await keyboard.press('ArrowLeft')
  await room.stream.locator('.bubble').waitFor()
  await entryIn(room.field).toBe('one branch is ded')
  await keyboard.type('a')
  await entryIn(room.field).toBe('one branch is dead')

  // Playwright's keyboard types finished characters, so the steps of an input method are sent over
  // the DevTools protocol. `compose` replaces the text being composed, and `Input.insertText`
  // commits it.
  const session = await run.page.context().newCDPSession(run.page)
  const compose = (text: string) =>
    session.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  // The caret is still inside the word, so End comes first. Enter then sends the message, and the
  // composition starts at once, before the sent text has been drawn.
  await keyboard.press('End')
  await keyboard.press('Enter')
  await compose('n')
  await compose('ni')
  await room.stream.getByText('one branch is dead').waitFor()
  await isDisabled(room.button('Send')).toBe(false)
  // The composition goes on across the moment at which the sent message appeared. If sending
  // emptied or redrew the field late, the letters begun before it would be lost here.
  await compose('nih')
  await compose('你好')
  await session.send('Input.insertText', { text: '你好' })
  await entryIn(room.field).toBe('你好')
  await keyboard.type('!')
  await entryIn(room.field).toBe('你好!')
  await room.field.clear()
  hold.open()
  await room.answered()
})

test('undo takes back more than a letter, and brings back nothing that was sent or typed for another question', async () => {
  const { keyboard } = run.page
  /** The browser may take what was typed together in two or three steps. */
  const press = async (keys: string) => {
    for (let times = 0; times < 3; times += 1) await keyboard.press(keys)
    return await room.field.inputValue()
  }
  const undo = () => press('ControlOrMeta+z')
  const redo = () => press('ControlOrMeta+Shift+z')
  const hold = script.hold({ slot: 'A', phase: 'initial', times: 1 })

  await room.newQuestion()
  await room.field.click()
  await keyboard.type('Is green tea healthy?')
  // The elements of an array are evaluated from left to right, so all undo presses are over before
  // the first redo. The pairs further down rely on the same order.
  expect([await undo(), await redo()]).toEqual(['', 'Is green tea healthy?'])
  const session = await run.page.context().newCDPSession(run.page)
  for (const text of ['n', 'ni', '你好']) {
    await session.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    })
  }
  await session.send('Input.insertText', { text: '你好' })
  await entryIn(room.field).toBe('Is green tea healthy?你好')
  // A single press here, not three: the composed word has to go as one step and leave the sentence
  // typed before it.
  await keyboard.press('ControlOrMeta+z')
  await entryIn(room.field).toBe('Is green tea healthy?')

  await room.submit()
  await room.stream.locator('.bubble').waitFor()
  await entryIn(room.field).toBe('')
  await hasFocus(room.field).toBe(true)
  expect([await undo(), await redo()]).toEqual(['', ''])

  // This draft belongs to the question that has been sent. It must not come back by undo in the
  // new question, but must stand in the field again when the old one is opened.
  await keyboard.type('And black tea?')
  await room.newQuestion()
  await hasFocus(room.field).toBe(true)
  expect([await undo(), await redo()]).toEqual(['', ''])
  const inList = run.page
    .getByRole('complementary')
    .getByRole('button', { name: 'Is green tea healthy?' })
    .first()
  await inList.click()
  await entryIn(room.field).toBe('And black tea?')
  await hasFocus(room.field).toBe(true)
  // A draft that was put back counts as the beginning of the history, so undo cannot take it away.
  expect([await undo(), await redo()]).toEqual(['And black tea?', 'And black tea?'])
  await room.field.clear()
  // A click on the list leads to the composer, whereas Enter leaves the focus in the list, so that
  // the keyboard can go on from there.
  await inList.press('Enter')
  await hasFocus(inList).toBe(true)
  hold.open()
  await room.answered()
})

test('a cite of the reply shows its source beside it, in a narrow window in the drawer, and the text stays', async () => {
  const reply = room.card.locator('.answer-page')
  const cite = (n: number) => reply.getByRole('button', { name: `Open source ${n}` }).first()
  const shown = room.panel.locator('.source.is-focused')
  const height = async () => (await reply.boundingBox())?.y
  // Hardly wide enough for the panel: its button must not move to a second row.
  await run.page.setViewportSize({ width: 1300, height: 900 })
  const before = await height()
  await cite(1).click()
  await textOf(shown).toMatch(/^\[1\]/)
  expect(await height()).toBe(before)
  // The user's pages are fetched side by side, and numbered as they arrive.
  const inOrder = (await shown.innerText()).includes(story.pages[0].title)
  // If source 1 shows the title of the story's first page, the numbers follow the story. Otherwise
  // the two pages arrived the other way round, and source 2 is the first page.
  const [first, second] = inOrder ? [story.pages[0], story.pages[1]] : [story.pages[1], story.pages[0]]
  await textOf(shown).toContain(first.title)

  // At this width there is no room for the panel beside the answer, so it goes away, and the next
  // cite opens its source in the drawer.
  await run.page.setViewportSize({ width: 1180, height: 760 })
  await room.panel.waitFor({ state: 'detached' })
  await cite(2).press('Enter')
  await textOf(shown).toContain(second.title)
  await run.page.keyboard.press('Escape')
  await room.panel.waitFor({ state: 'detached' })
  // Escape has to give the focus back to the cite that opened the drawer, or a keyboard user would
  // lose the place in the text.
  await hasFocus(cite(2)).toBe(true)

  // What is being read stays when there is room for both.
  await cite(2).press('Enter')
  await textOf(shown).toContain(second.title)
  await run.page.setViewportSize({ width: 1440, height: 900 })
  await run.page.locator('.chat-room__drawer').waitFor({ state: 'detached' })
  await textOf(shown).toContain(second.title)
  await room.button('Basis ›').click()
})

test('a cite of the detail leads to its source there, and from there to the panel', async () => {
  await room.openDetail()
  const detail = room.card.locator('.answer-page__detail')
  const row = detail.locator('.source.is-focused')
  // The search stays inside the detail, because the text of the answer has buttons with the same
  // name that lead to the panel directly.
  await detail.getByRole('button', { name: 'Open source 1' }).first().press('Enter')
  await textOf(row).toMatch(/^\[1\]/)
  await hasFocus(row).toBe(true)
  await row.getByRole('button', { name: 'View in the panel ›' }).press('Enter')
  await textOf(room.panel.locator('.source.is-focused')).toMatch(/^\[1\]/)
})

test('a file that is not taken says why, holds the send back, and outlasts a visit to the settings', async () => {
  const rows = room.composer.getByRole('listitem')
  await room.newQuestion()
  await room.field.fill('What does it say?')
  // Both files come in one drop and are refused differently: the empty one is named in the status
  // line, and the unreadable one gets a row. It is the row that blocks Send until it is removed.
  await room.drop(fileOf('broken.pdf', 'no document'), fileOf('empty.txt', ''))
  await textOf(room.composer.getByRole('status')).toBe('empty.txt (not taken: the file is empty)')
  await textOf(rows).toMatch(/^broken\.pdf\s+Not taken: \w/)
  await isDisabled(room.button('Send')).toBe(true)

  await room.button('Claude Opus 5.5 + GPT-6.1 Sol ›').click()
  await room.button('Change in Settings ›').click()
  await room.newQuestion()
  await textOf(rows).toMatch(/^broken\.pdf\s+Not taken: \w/)
  await room.button('Remove broken.pdf').click()
  await isDisabled(room.button('Send')).toBe(false)
  await entryIn(room.field).toBe('What does it say?')
})

test('a file waits with its question while another is read, and goes out with it', async () => {
  const clause = 'The tenant pays for the boiler.'
  await room.newQuestion()
  await room.field.fill('Is this lease sound?')
  await room.drop(fileOf('lease.txt', clause))
  // Leaves the unsent question for an earlier one, whose title in the list begins like `QUESTION`.
  // The waiting file must not show up in the composer there.
  await run.page
    .getByRole('complementary')
    .getByRole('button', { name: QUESTION.slice(0, 20) })
    .first()
    .click()
  await room.stream.locator('.bubble').first().waitFor()
  await countOf(room.composer.getByRole('listitem')).toBe(0)

  await room.newQuestion()
  await room.submit()
  await room.answered()
  // The script is not reset in this file, so earlier calls are still in the list. The last two
  // first calls are those of this question, one for each seat, and both must have been given the
  // file's text.
  const asked = script.calls.filter(({ phase }) => phase === 'initial').slice(-2)
  expect(asked.map(({ prompt }) => prompt.includes(clause))).toEqual([true, true])
})

test('a text that is too long, or cannot be saved, is refused with the remedy and stays', async () => {
  // Five characters times 4001 make 20,005. The refusal speaks of 20,004, since the space at the
  // end is not counted, while the field keeps the text exactly as it was typed.
  const long = 'word '.repeat(4001)
  await room.newQuestion()
  await room.send(long)
  await textOf(room.refusal).toMatch(
    /^The question did not start: .*20,004 characters .* shorten it, or attach it as a file/,
  )
  await entryIn(room.field).toBe(long)

  const folder = join(application.profile, 'chat')
  // A plain file takes the place of the chat folder, so nothing can be saved inside it. The
  // `finally` removes that file before it moves the folder back, also when an expectation fails,
  // because the tests after this one need the earlier questions.
  renameSync(folder, `${folder}.aside`)
  writeFileSync(folder, '')
  try {
    await room.send(story.question)
    await textOf(room.refusal).toMatch(/could not be saved on this computer .* then send again/)
  } finally {
    rmSync(folder)
    renameSync(`${folder}.aside`, folder)
  }
  await entryIn(room.field).toBe(story.question)
})

test('without consent nothing is sent and the text stays; once it is given, the same text goes out', async () => {
  await run.invoke('consent.revoke', { provider: 'openai' })
  const calls = script.calls.length
  await room.button('Send').click()
  const dialog = run.page.getByRole('dialog', { name: 'Allow your content to be sent to OpenAI?' })
  await dialog.getByRole('button', { name: 'Not now' }).click()
  await textOf(room.refusal).toContain('Your consent has not been given yet, so nothing was sent.')
  await entryIn(room.field).toBe(story.question)
  expect(script.calls).toHaveLength(calls)

  // Giving consent sends nothing by itself. The first submit opens the dialog, "Allow" saves the
  // consent and asks the user to send again, and the question goes out with the second submit.
  await room.submit()
  await dialog.getByRole('button', { name: /^Allow/ }).click()
  await dialog.waitFor({ state: 'detached' })
  await textOf(room.composer.getByRole('status')).toMatch(/consent is saved\. .* send it again/)
  await countOf(room.refusal).toBe(0)
  await room.submit()
  await room.answered()
  await countOf(room.composer.getByRole('status')).toBe(0)
})

test('without a key the composer and the answer say where to add one, and Retry then answers', async () => {
  for (const provider of ['anthropic', 'openai', 'deepseek'] as const) {
    await run.invoke('credentials.clear', { provider })
  }
  await run.page.reload()
  // A title of its own: the list takes a moment to show a new question above the earlier ones.
  const question = 'Which key is missing?'
  await room.ask(question, 'Single')
  await textOf(room.card).toMatch(/no API key is saved for it .* Open Settings › API keys/)
  await textOf(room.stream.locator('.bubble')).toBe(question)

  await room.button('Settings › API keys').click()
  // The key is saved by keyboard alone: Tab leaves the field for the next control, and Enter
  // activates it. The poll below waits until the application knows the key, since Retry would fail
  // again before that.
  await run.page.getByLabel('Anthropic API key').fill('sk-test-anthropic-0123456789')
  await run.page.keyboard.press('Tab')
  await run.page.keyboard.press('Enter')
  await expect.poll(async () => (await run.invoke('credentials.status', {})).anthropic).toBe(true)
  await run.page
    .getByRole('complementary')
    .getByRole('button', { name: /^Which key is missing/ })
    .click()
  await room.button('Retry').click()
  await hasFocus(room.field).toBe(true)
  await room.line.waitFor()
})
