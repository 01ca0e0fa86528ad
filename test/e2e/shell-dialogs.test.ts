/** What the shell draws over the page: message boxes, panels and the menu, by mouse and keyboard. */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { MessageBoxOptions } from '../../src/shell/shell'
import { type DrivenShell, startDrivenShell } from '../support/shell/driven-shell'

/**
 * The positions of the buttons are what the tests assert: 'Clear' is 0, 'Export first' is 1 and
 * 'Cancel' is 2. The default is not the first button and differs from the cancelling one, so
 * Enter, Escape and a click on 'Clear' each give a number of their own.
 */
const BOX: MessageBoxOptions = {
  type: 'warning',
  message: 'Clear everything?',
  detail: 'This cannot be undone.',
  buttons: ['Clear', 'Export first', 'Cancel'],
  defaultId: 1,
  cancelId: 2,
  checkboxLabel: 'Also the copy',
}

/**
 * One shell and one page serve all tests here, in order. A box, a menu or a held key that a test
 * leaves behind would meet the next one, and the text area has to keep its 'one' until the last
 * test selects it.
 */
let driven: DrivenShell
/**
 * Grows over the whole run and is not emptied between tests, so the last test counts up: one entry
 * after the shortcut, two after the mouse.
 */
const clicked: string[] = []

beforeAll(async () => {
  driven = await startDrivenShell({ body: '<textarea id="text">one</textarea><p>two</p>' }, (shell) => {
    shell.menu.setApplicationMenu([
      {
        label: 'Driven',
        items: [
          { type: 'role', role: 'about', label: 'About Driven' },
          { type: 'separator' },
          {
            type: 'action',
            id: 'settings',
            label: 'Settings…',
            accelerator: 'CmdOrCtrl+,',
            // The only item with a handler of its own. The others are roles, which the tests
            // recognise by their effect: a selection, or the box about the application.
            click: () => clicked.push('settings'),
          },
        ],
      },
      {
        label: 'Edit',
        items: [
          { type: 'role', role: 'selectAll', label: 'Select All' },
          { type: 'role', role: 'paste', label: 'Paste' },
        ],
      },
    ])
  })
})
afterAll(() => driven.stop())

/**
 * Returns the pending answer, not a sign that the box is drawn. A test that presses keys has to
 * await messageBox() first, or the key could come too early. Given options replace single fields
 * of BOX, so a box with another message keeps the same buttons, default and cancel positions.
 */
const showBox = (options: Partial<MessageBoxOptions> = {}) =>
  driven.shell.dialogs.showMessageBox(driven.window, { ...BOX, ...options })

/** A panel answers before it has left the page, where it would catch the next click or key. */
async function whenClosed<Answer>(panel: Promise<Answer>): Promise<Answer> {
  const answer = await panel
  // The label 'Where:' serves as the sign that a panel is still drawn. The poll has to follow the
  // answer, because until then the panel is meant to be open.
  await expect.poll(() => driven.driver.shows('Where:')).toBe(false)
  return answer
}

test('a message box shows its texts and answers with the clicked button', async () => {
  // Kept as a promise: it settles through the clicks further down, so awaiting it here would wait
  // forever.
  const answer = showBox()
  expect(await driven.driver.messageBox()).toEqual({
    message: 'Clear everything?',
    detail: 'This cannot be undone.',
    buttons: ['Clear', 'Export first', 'Cancel'],
  })
  // A click on the checkbox must leave the box open. Its state travels with the answer, so the
  // click on 'Clear' gives response 0 together with checkboxChecked true.
  await driven.driver.click('Also the copy')
  await driven.driver.click('Clear')
  expect(await answer).toEqual({ response: 0, checkboxChecked: true })
  // Read once and not polled: a box has to be gone by the time its promise resolves.
  expect(await driven.driver.shows('Clear everything?')).toBe(false)
})

test('a double click answers one box, and not the next one that opens under the pointer', async () => {
  const first = showBox()
  await driven.driver.click('Clear')
  await first
  // Only the message differs from the first box, so the new 'Clear' comes to lie where the pointer
  // was left by the click.
  const second = showBox({ message: 'Really everything?' })
  await driven.driver.messageBox()
  // The mouse has not moved since the first click, and a count of 2 marks this press as the second
  // half of a double click. If the new box took it, the answer would be 0 from 'Clear'.
  await driven.page.mouse.down({ clickCount: 2 })
  await driven.page.mouse.up({ clickCount: 2 })
  // Nor does it move the focus away from the default button.
  await driven.page.keyboard.press('Enter')
  // 1 is the default button. A 0 would mean that the press answered the box, or that it moved the
  // focus to 'Clear' before Enter came.
  expect((await second).response).toBe(1)
})

test.each([
  ['Enter', 1],
  ['Escape', 2],
])('%s answers with its own button, and the page hears no key', async (key, response) => {
  // Listening on the window in the capture phase is the earliest place where a page can hear a
  // key, so a key that was stopped only further down would still be recorded. Each row puts a
  // fresh array on the window; the listener of the row before goes on writing to its own old
  // array.
  await driven.page.evaluate(() => {
    const keys: string[] = []
    addEventListener('keydown', (event) => keys.push(event.key), true)
    Object.assign(window, { keys })
  })
  const answer = showBox()
  await driven.driver.messageBox()
  await driven.page.keyboard.press(key)
  expect((await answer).response).toBe(response)
  expect(await driven.page.evaluate('window.keys')).toEqual([])
})

test('boxes stay through a reload of the page, and end as cancelled by their signal', async () => {
  // Each box has its own controller, so that the one on top can be ended before the one below it.
  const [first, second] = [new AbortController(), new AbortController()]
  const answers = [
    showBox({ message: 'First', signal: first.signal }),
    showBox({ message: 'Second', signal: second.signal }),
  ]
  const newest = async () => (await driven.driver.messageBox()).message
  await expect.poll(newest).toBe('Second')
  // Loading replaces the document and whatever was drawn in it. Both answers have to stay pending,
  // and the boxes have to come back in the same order, with 'Second' still on top.
  await driven.window.loadFile(join(driven.folder, 'page.html'))
  await expect.poll(newest).toBe('Second')
  second.abort()
  first.abort()
  // An abort resolves the promise with the cancel position, 2, and does not reject it; a rejection
  // would make Promise.all throw here.
  expect((await Promise.all(answers)).map(({ response }) => response)).toEqual([2, 2])
  await expect.poll(() => driven.driver.shows('First')).toBe(false)
})

test('the save panel goes to a folder, makes one, and asks before it replaces a file', async () => {
  const folder = join(driven.folder, 'exports')
  mkdirSync(folder)
  // The file has to exist before the panel opens: the suggested path points to it, so that 'Save'
  // alone leads to the question about replacing.
  writeFileSync(join(folder, 'taken.json'), '{}')
  // Each call opens a new panel with the same suggestion. The three panels below run one after the
  // other, each answered before the next is opened.
  const save = () =>
    driven.shell.dialogs.showSavePanel(driven.window, {
      title: 'Export',
      defaultPath: join(folder, 'taken.json'),
      properties: ['createDirectory', 'showOverwriteConfirmation'],
    })

  const replaced = save()
  await driven.driver.click('Save')
  expect((await driven.driver.messageBox()).message).toBe(
    '“taken.json” already exists. Do you want to replace it?',
  )
  await driven.driver.click('Replace')
  expect(await whenClosed(replaced)).toEqual({ canceled: false, filePath: join(folder, 'taken.json') })

  const moved = save()
  // Gives the later wait its meaning: only after 'taken.json' has been seen does its disappearance
  // tell that the panel now lists the new, empty folder.
  await expect.poll(() => driven.driver.shows('taken.json')).toBe(true)
  await driven.driver.click('New Folder')
  await driven.driver.fill('Name of the new folder', 'inner')
  await driven.driver.click('Create')
  // The folder is made on the disk by 'Create' itself, before anything is saved into it.
  await expect.poll(() => existsSync(join(folder, 'inner'))).toBe(true)
  // The panel goes into the new folder when its listing has come.
  await expect.poll(() => driven.driver.shows('taken.json')).toBe(false)
  // Only the name is typed. The answer joins it to the folder that the panel has entered, giving
  // exports/inner/new.json, and as no such file exists there, no question comes up.
  await driven.driver.fill('Save as:', 'new.json')
  await driven.driver.click('Save')
  expect(await whenClosed(moved)).toEqual({ canceled: false, filePath: join(folder, 'inner', 'new.json') })

  const canceled = save()
  await driven.driver.click('Cancel')
  expect(await canceled).toEqual({ canceled: true })
})

test('folders are chosen in a list, one by one or several at once', async () => {
  const home = join(driven.folder, 'folders')
  for (const name of ['one', 'two', 'three']) mkdirSync(join(home, name), { recursive: true })
  const chosen = driven.shell.dialogs.showOpenPanel(driven.window, {
    properties: ['openDirectory', 'multiSelections'],
  })
  // The panel got no default path, so it is led to the folder by typing, and Enter makes it go
  // there.
  await driven.driver.fill('Where:', home)
  await driven.page.keyboard.press('Enter')
  await driven.driver.click('one')
  // With the key held, the click adds 'two' to the choice instead of replacing 'one'. The key has
  // to be released before 'Choose', or that click would carry it too. The folder 'three' stays
  // unchosen and must not appear in the answer.
  await driven.page.keyboard.down('ControlOrMeta')
  await driven.driver.click('two')
  await driven.page.keyboard.up('ControlOrMeta')
  await driven.driver.click('Choose')
  expect(await whenClosed(chosen)).toEqual({
    canceled: false,
    filePaths: [join(home, 'one'), join(home, 'two')],
  })
})

test('the open panel is the file chooser of the browser, which a driver can answer', async () => {
  const [a, b] = [join(driven.folder, 'a.txt'), join(driven.folder, 'b.txt')]
  for (const path of [a, b]) writeFileSync(path, 'x')
  const chosen = driven.shell.dialogs.showOpenPanel(driven.window, {
    properties: ['openFile', 'multiSelections'],
  })
  await driven.driver.chooseFiles([a, b])
  // Answered without whenClosed, since the browser's own chooser draws no panel into the page that
  // could linger.
  expect(await chosen).toEqual({ canceled: false, filePaths: [a, b] })
})

test('a right click on selected text offers nothing that would change it, as one in a field does', async () => {
  // 'Select All' is offered in both cases, so its appearance tells that the menu is drawn, and
  // only then does a missing 'Paste' mean something. Escape closes the menu, so that the next call
  // starts without one.
  const offered = async (element: string) => {
    await driven.page.click(element, { button: 'right' })
    await expect.poll(() => driven.driver.shows('Select All')).toBe(true)
    const canPaste = await driven.driver.shows('Paste')
    await driven.page.keyboard.press('Escape')
    return canPaste
  }
  await driven.page.dblclick('p')
  // The two awaits run from left to right, the second menu opening only after the first was
  // closed. Text of the page gives false for 'Paste', the field gives true.
  expect([await offered('p'), await offered('#text')]).toEqual([false, true])
})

test('Escape leads from the menu back to its button, if that has opened it', async () => {
  await driven.page.focus('#text')
  // Tab leads from the text area to the menu button, and Enter opens the menu from there, so it is
  // the button that has opened it.
  for (const key of ['Tab', 'Enter']) await driven.page.keyboard.press(key)
  await expect.poll(() => driven.driver.shows('About Driven')).toBe(true)
  // ArrowDown first moves into the items, so that Escape really has to bring the focus back.
  for (const key of ['ArrowDown', 'Escape']) await driven.page.keyboard.press(key)
  await expect.poll(() => driven.driver.shows('About Driven')).toBe(false)
  // This opens the menu again only if the focus is on the button; with the focus anywhere else the
  // poll below would time out.
  await driven.page.keyboard.press('Enter')
  await expect.poll(() => driven.driver.shows('About Driven')).toBe(true)
  await driven.page.keyboard.press('Escape')
})

test('menu items answer to clicks, to the keyboard and to their shortcuts, and follow the page’s language', async () => {
  await driven.page.keyboard.press('ControlOrMeta+,')
  await expect.poll(() => clicked).toEqual(['settings'])

  await driven.driver.click('Menu')
  await driven.driver.click('Settings…')
  await expect.poll(() => clicked).toEqual(['settings', 'settings'])

  await driven.page.focus('#text')
  // The keys reach 'Select All' without the mouse. The item has to work on the text area that had
  // the focus before the menu opened, which then reports 'one' as selected.
  for (const key of ['F10', 'ArrowRight', 'Enter']) await driven.page.keyboard.press(key)
  const selected = () => driven.page.evaluate(() => String(getSelection()))
  await expect.poll(selected).toBe('one')
  // By mouse, too, the items work on the field that has the focus.
  await driven.page.keyboard.press('End')
  // Pressing End drops the selection. Without this step the 'one' expected after the clicks could
  // be left over from the keyboard route.
  await expect.poll(selected).toBe('')
  for (const name of ['Menu', 'Edit', 'Select All']) await driven.driver.click(name)
  await expect.poll(selected).toBe('one')

  // Changes the language of the live document, with no reload. The shell's own words have to
  // follow, as in '菜单' and '好', while 'About Driven' stays, being a label that the application has
  // set.
  await driven.page.evaluate(() => {
    document.documentElement.lang = 'zh-CN'
  })
  await driven.driver.click('菜单')
  await driven.driver.click('About Driven')
  expect(await driven.driver.messageBox()).toMatchObject({
    message: 'Driven',
    detail: '1.0.0',
    buttons: ['好'],
  })
  // Closes the box, so that none is open when the shell is stopped.
  await driven.driver.click('好')
})
