/** Keeping a library in order, by mouse and keyboard in the real window. Each test goes on where the last one ended. */
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { applicationUnderTest, type Run } from '../support/app/application'
import { invokerOf } from '../support/app/launch'
import { countOf, entryIn, hasFocus, textOf } from '../support/app/looks'
import { storeQuestions } from '../support/app/stored-library'
import { eventually } from '../support/eventually'
import { bareView } from '../support/questions/question-view'

/**
 * The tests steer one running application through its window and check the list that the sidebar
 * draws, with a look at the files below the profile where that matters. Questions are stored
 * before the first start, newest first, and every later test builds on the folders, filings and
 * deletions of those before it, so order counts. The helpers return polling expectations, to which
 * a test adds its matcher, because the window follows an action with some delay.
 */
const NEWEST = ['Boiler', 'Battery', 'Mortgage', 'Mortar', 'Trains']
const OLDER = Array.from({ length: 250 }, (_, index) => `Old ${index}`)
const TITLES = [...NEWEST, ...OLDER]
/**
 * The title Trains lacks the word Lisbon, so a search for it has to look into the question itself.
 */
const WHOLE_QUESTION = 'Which trains run through the night, and is there one to Lisbon?'

const application = applicationUnderTest()
const chatFolder = join(application.profile, 'chat')
/**
 * A restart replaces this, which is why the locators below are functions and not constants.
 */
let run: Run
/**
 * Runs parallel to TITLES: the id at an index belongs to the title at the same index.
 */
let ids: string[]
beforeAll(async () => {
  // Each question is one minute older than the one before it, so Mortar at index 3 is three
  // minutes older than Boiler. The list order follows from that.
  const questions = TITLES.map((title, index) => ({
    title,
    updatedAt: Date.UTC(2020, 0, 1) - index * 60_000,
    ...(title === 'Trains' && { snapshot: { ...bareView().snapshot, question: WHOLE_QUESTION } }),
  }))
  ids = storeQuestions(application.profile, questions)
  run = await application.start()
  // While the index is being built the page opens, and scrolls to, whichever question is the newest so far.
  const invoke = invokerOf(run.page)
  await eventually(async () => expect((await invoke('chat.listPage', { limit: 1 })).indexing).toBe(false))
  // Loaded again once the index is complete, so that the page opens the newest of all questions.
  await run.page.reload()
})

const sidebar = () => run.page.locator('.sidebar')
/**
 * Finds folders and questions alike. The match is exact, or Old 2 would also find Old 20.
 */
const row = (name: string) =>
  sidebar().locator('.item__main', { has: run.page.getByText(name, { exact: true }) })
const button = (name: string) => run.page.getByRole('button', { name, exact: true })
const inDialog = (name: string) => run.page.locator('.dialog').getByRole('button', { name, exact: true })
/**
 * The title has to be one of TITLES; for another one the path would be that of the whole chat
 * folder.
 */
const questionFolder = (title: string) => join(chatFolder, ids[TITLES.indexOf(title)] ?? '')

/** The top of the list: a folder with its count, a question in a folder behind a dash. */
const outline = (length: number) =>
  expect.poll(async () => {
    // All rows are read in one call inside the page, so the lines belong to the same moment.
    const lines = await sidebar()
      .locator('.list__row > *')
      .evaluateAll((rows) =>
        rows.map((each) => {
          // Headings have no truncated part and give their whole text.
          const name = (each.querySelector('.truncate') ?? each).textContent
          if (each.matches('.item--folder')) return `${name} (${each.querySelector('.note')?.textContent})`
          return each.matches('.item--indent') ? `- ${name}` : name
        }),
      )
    // With fewer rows than asked for, the result is all of them. A length above the expected
    // number thus also proves that nothing else is listed.
    return lines.slice(0, length).join(', ')
  })
const isOpen = (name: string) => expect.poll(() => row(name).getAttribute('aria-current'))
/**
 * Titles come in the order of the list, not in that of the clicks.
 */
const selected = () => expect.poll(() => sidebar().locator('.is-selected .item__title').allTextContents())
/**
 * The text of a row can hold more than its title, so tests on rows match the beginning.
 */
const focused = () => expect.poll(() => run.page.evaluate(() => document.activeElement?.textContent))

/**
 * Tells that some row has the focus, not which one.
 */
const hasRowFocused = () =>
  expect.poll(() => run.page.evaluate(() => document.activeElement?.matches('.item__main')))

async function press(...keys: readonly string[]): Promise<void> {
  for (const key of keys) await run.page.keyboard.press(key)
}

/**
 * The action may be part of an entry's name, but must fit a single entry of the menu that is open.
 */
async function choose(name: string, action: string): Promise<void> {
  await row(name).click({ button: 'right' })
  await run.page.getByRole('menuitem', { name: action }).click()
}

/**
 * Types into whatever has the focus, so a dialog must be open with its field active. Waiting until
 * the dialog is gone keeps the next keys from landing in it.
 */
async function enterName(name: string): Promise<void> {
  await run.page.keyboard.type(name)
  await press('Enter')
  await run.page.getByRole('alertdialog').waitFor({ state: 'detached' })
}

/**
 * The callback runs while no application is alive: what it writes is not overwritten on quitting
 * and is there at the next start.
 */
async function restart(between = () => {}): Promise<void> {
  await run.quit()
  between()
  run = await application.start()
}

test('stored questions are listed, the newest is open, and a click opens another', async () => {
  await outline(3).toBe('Boiler, Battery, Mortgage')
  await isOpen('Boiler').toBe('true')
  await row('Battery').click()
  await isOpen('Battery').toBe('true')
})

test('folders are made and renamed', async () => {
  await button('New folder').click()
  // A name of a single blank is refused, and the dialog stays open for the next name.
  await press('Space', 'Enter')
  await run.page.getByText('Enter a name of up to 80 characters').waitFor()
  await enterName('House ')
  // The focus is back on the button, so Enter alone opens the dialog for the second folder.
  await focused().toBe('New folder')
  await press('Enter')
  await enterName('Mony')

  await choose('Mony', 'Rename')
  // What is typed takes the place of the old name; otherwise the row would read MonyMoney.
  await enterName('Money')
  await outline(6).toBe('Folders, House (0), Money (0), Unfiled, Earlier, Boiler')
})

test('questions are selected with Command and Shift, and dragged into a folder and out again', async () => {
  await row('Trains').click({ modifiers: ['ControlOrMeta'] })
  await row('Boiler').click({ modifiers: ['ControlOrMeta'] })
  await selected().toEqual(['Boiler', 'Trains'])
  // Clearing the selection has to leave the focus on a row, from where the keyboard can go on.
  await button('Clear').click()
  await hasRowFocused().toBe(true)
  // Boiler is clicked last and so becomes the start of the range. Shift and a click on Mortgage
  // then select the three rows from Boiler on, and Trains drops out.
  for (const title of ['Trains', 'Boiler']) await row(title).click({ modifiers: ['ControlOrMeta'] })
  await row('Mortgage').click({ modifiers: ['Shift'] })
  await selected().toEqual(['Boiler', 'Battery', 'Mortgage'])

  // Battery is one of three selected rows, and dragging it takes the other two along. The
  // selection ends with the move.
  await row('Battery').dragTo(row('House'))
  await outline(6).toBe('Folders, House (3), - Boiler, - Battery, - Mortgage, Money (0)')
  await selected().toEqual([])

  // Nothing is selected now, so Battery moves alone and House goes from 3 to 2.
  await row('Battery').dragTo(sidebar().getByRole('heading', { name: 'Unfiled' }))
  await outline(8).toBe('Folders, House (2), - Boiler, - Mortgage, Money (0), Unfiled, Earlier, Battery')
})

test('the keyboard alone walks past headings, selects, moves by menu and folds', async () => {
  await row('Money').focus()
  // Between Money and Battery stand the headings Unfiled and Earlier, which one key press passes
  // over. Two presses up then lead by way of Money to Mortgage, the last question in House.
  await press('ArrowDown')
  await focused().toMatch(/^Battery/)
  await press('ArrowUp', 'ArrowUp', 'ControlOrMeta+Space')
  await selected().toEqual(['Mortgage'])

  // Tab leaves the list for the controls of the selection, and Enter opens a menu there. From its
  // second entry the keys go back to the one above, whose dialog files Mortgage under Money.
  await press('Tab', 'Enter', 'ArrowDown')
  await focused().toBe('Remove from folder')
  await press('ArrowUp', 'Enter', 'Tab', 'Tab', 'Enter')
  await outline(5).toBe('Folders, House (1), - Boiler, Money (1), - Mortgage')

  // Folding hides Boiler, while the count of House stays at 1.
  await row('House').press('Enter')
  await outline(4).toBe('Folders, House (1), Money (1), - Mortgage')
})

test('the search finds titles and questions in any case, and names their folder', async () => {
  // Nothing is clicked before typing, so the shortcut itself must put the focus into the search.
  await press('ControlOrMeta+k')
  await run.page.keyboard.type('MORT')
  // Nine lines are asked for and two come: neither headings nor other questions are left in the
  // list.
  await outline(9).toBe('Mortgage, Mortar')
  await textOf(row('Mortgage')).toContain('Money')
  const search = run.page.getByLabel('Search questions')
  await search.fill('lisbon')
  await outline(9).toBe('Trains')
  await search.fill('old 249')
  await outline(9).toBe('Old 249')
  await press('Escape')
  await outline(1).toBe('Folders')
})

test('what was typed into the search is undone there, and from nowhere else', async () => {
  const search = run.page.getByLabel('Search questions')
  const composer = run.page.getByRole('textbox', { name: 'Question', exact: true })
  await press('ControlOrMeta+k')
  await run.page.keyboard.type('mort')
  // As when the whole window loses the focus, which leaves the field the active one.
  await search.dispatchEvent('focusout')
  // To Undo in the menu, which has the focus meanwhile.
  await press('F10', 'ArrowRight', 'Enter')
  // How much one undo takes back is left open; the field just has to differ from what was typed.
  await entryIn(search).not.toBe('mort')

  await search.fill('mort')
  await press('ControlOrMeta+n')
  await hasFocus(composer).toBe(true)
  await run.page.keyboard.type('Why?')
  // One undo more than the four characters typed, so that a surplus one would show in the search
  // if it could reach it.
  await press(...Array.from({ length: 5 }, () => 'ControlOrMeta+z'))
  await entryIn(composer).toBe('')
  await entryIn(search).toBe('mort')
  // Empties the search, as the next test needs the full list.
  await search.press('Escape')
})

test('arrow keys reach rows that are not drawn yet, and scrolling reaches the oldest question', async () => {
  await row('Old 0').focus()
  // Just the rows near the visible part are in the page, so this one has to be drawn on the way
  // down.
  await countOf(row('Old 60')).toBe(0)
  await press(...Array.from({ length: 60 }, () => 'ArrowDown'))
  await focused().toMatch(/^Old 60/)

  // The wheel acts on what lies under the mouse, which must be the list.
  await row('Old 60').hover()
  // Each poll scrolls again, because one turn of the wheel may end before the oldest row can be
  // drawn.
  const scrollOn = async () => {
    await run.page.mouse.wheel(0, 20_000)
    return await row('Old 249').count()
  }
  await expect.poll(scrollOn, { interval: 300 }).toBe(1)
  // The row in use stays in the page with its focus, however far the list is scrolled away from
  // it.
  await focused().toMatch(/^Old 60/)
  await choose('Old 249', 'Move to…')
  await inDialog('Money').click()
  const filings = () => JSON.parse(readFileSync(join(chatFolder, 'folders.json'), 'utf8')).assignments
  // The last id belongs to Old 249. The file is polled, since the list is ahead of what is
  // written.
  await expect.poll(() => Object.keys(filings())).toContain(ids.at(-1))
})

test('after a leap the rows stand close together in any type size', async () => {
  // An empty size removes the inline style and brings back the normal one.
  const setRootSize = (size: string) =>
    run.page.evaluate((fontSize) => Object.assign(document.documentElement.style, { fontSize }), size)
  const drawn = sidebar().locator('.list__row')
  // Without the first and the last, one of which may be the row in use, far from the others.
  const gaps = () =>
    drawn.evaluateAll((rows) => {
      const boxes = rows.slice(1, -1).map((each) => each.getBoundingClientRect())
      // The index counts from the second box, so it points at the box before: a top of 64 after a
      // bottom of 64 gives 0. Rounding absorbs fractions of a pixel.
      return boxes.slice(1).map(({ top }, index) => Math.round(top - (boxes[index]?.bottom ?? 0)))
    })
  await setRootSize('16px')
  await sidebar().hover()
  // A changed text in the second drawn row is the sign that the list has drawn its new place.
  const before = await drawn.nth(1).textContent()
  await run.page.mouse.wheel(0, -6_000)
  await expect.poll(() => drawn.nth(1).textContent()).not.toBe(before)
  // A gap or an overlap adds a number other than 0. With fewer than two boxes the set is empty,
  // which does not pass either.
  await expect.poll(async () => new Set(await gaps())).toEqual(new Set([0]))
  await setRootSize('')
})

test('all of it is kept over a restart, and an open folder fetches its old question', async () => {
  // House was folded and Money open, and both must come back that way. Old 249 is the oldest
  // question, yet it has to be there under Money at once.
  await restart()
  await outline(6).toBe('Folders, House (1), Money (2), - Mortgage, - Old 249, Unfiled')
})

test('deleting the open question opens the newest other one, and deleting a folder keeps its questions', async () => {
  await row('Mortgage').click()
  await choose('Mortgage', 'Delete')
  // One Tab leads to the button that keeps the question, two lead to the one that deletes it.
  await press('Tab', 'Enter')
  await run.page.getByRole('alertdialog').waitFor({ state: 'detached' })
  await outline(4).toBe('Folders, House (1), Money (2), - Mortgage')
  await choose('Mortgage', 'Delete')
  await press('Tab', 'Tab', 'Enter')
  await outline(4).toBe('Folders, House (1), Money (1), - Old 249')
  // The focused row is gone with its question, so another row must have taken the focus.
  await hasRowFocused().toBe(true)
  await expect.poll(() => existsSync(questionFolder('Mortgage'))).toBe(false)

  // Boiler, still in the folded House, has to turn up under Unfiled.
  await choose('House', 'Delete folder')
  await inDialog('Delete folder').click()
  await outline(6).toBe('Folders, Money (1), - Old 249, Unfiled, Earlier, Boiler')
  await isOpen('Boiler').toBe('true')

  // The list shows a change before it is written.
  await expect.poll(async () => (await invokerOf(run.page)('chat.folderList', {})).folders).toHaveLength(1)
  await restart()
  await outline(6).toBe('Folders, Money (1), - Old 249, Unfiled, Earlier, Boiler')
})

test('a question that opens out of view is revealed', async () => {
  await row('Old 0').focus()
  // Enter opens Old 50, far enough down that Boiler is no longer drawn. Deleting it opens Boiler,
  // and the list must scroll back to the top.
  await press(...Array.from({ length: 50 }, () => 'ArrowDown'), 'Enter')
  await expect.poll(() => row('Boiler').count()).toBe(0)
  await choose('Old 50', 'Delete')
  await inDialog('Delete').click()
  await outline(6).toBe('Folders, Money (1), - Old 249, Unfiled, Earlier, Boiler')
})

test('a question that is gone already leaves the list when it is deleted', async () => {
  // Taken away behind the back of the running application, whose list still shows the question.
  rmSync(questionFolder('Trains'), { recursive: true })
  await choose('Trains', 'Delete')
  await inDialog('Delete').click()
  await run.page.getByText('Could not complete deletion. Please try again.').waitFor()
  await row('Trains').waitFor({ state: 'detached' })
})

test('a damaged folders file is set aside and said so, until a new folder replaces it', async () => {
  // JSON that ends in the middle of a key, as after a write that was cut short.
  await restart(() => writeFileSync(join(chatFolder, 'folders.json'), '{"version":1,"fol'))
  const notice = sidebar().getByText("The folder data couldn't be read and a copy was set aside.")
  await notice.waitFor()
  // Without readable folders even their heading is gone, and the questions count as unfiled.
  await outline(3).toBe('Unfiled, Earlier, Boiler')
  const aside = readdirSync(chatFolder).filter((name) => name.startsWith('folders.json.corrupt-'))
  // Exactly one copy may exist, with the damaged text unchanged.
  expect(aside.map((name) => readFileSync(join(chatFolder, name), 'utf8'))).toEqual(['{"version":1,"fol'])

  await button('New folder').click()
  await enterName('Fresh')
  await notice.waitFor({ state: 'detached' })
})

test('a name without a blank wraps in a dialog, and does not push its buttons out of sight', async () => {
  // Long and without a place to break, yet within the 80 characters that a name may have.
  const name = 'Wärmepumpenförderung_'.repeat(3)
  await choose('Fresh', 'Rename')
  await enterName(name)
  await choose(name, 'Delete folder')
  const dialog = run.page.locator('.dialog')
  // The content is wider than the box if this is above 0.
  expect(await dialog.evaluate((box) => box.scrollWidth - box.clientWidth)).toBe(0)
})
