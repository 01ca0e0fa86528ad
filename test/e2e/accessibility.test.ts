/** axe-core, with nearly all rules, over the main screens in both themes. Each test goes on where the last one ended. */
import type Axe from 'axe-core'
import axeCore from 'axe-core'
import { expect, test } from 'vitest'
import { askingApplication } from '../support/app/asking'
import { roomOf } from '../support/app/room'
import { sampleFile } from '../support/materials/sample-files'
import { storyIn } from '../support/scripted/story'

/**
 * Exists only inside the page, once axeCore.source has run there; this line gives the page
 * functions below its type.
 */
declare const axe: typeof Axe

const { question } = storyIn('en')
const { script, start } = await askingApplication({
  pages: true,
  disagreement: true,
  statement: true,
  revision: true,
})
const { page } = await start()
const room = roomOf(page)
const button = (name: string) => page.getByRole('button', { name, exact: true })

// A colour that is still fading would be measured half way.
await page.emulateMedia({ reducedMotion: 'reduce' })
// Defines axe in the page's global scope, where it lasts until the page is loaded anew.
await page.evaluate(axeCore.source)

/** One line for each element with a finding. */
function findings(): Promise<string[]> {
  return page.evaluate(async () => {
    // The rule label-content-name-mismatch is experimental in axe-core and stays off unless it is
    // enabled by name.
    const { violations } = await axe.run({
      resultTypes: ['violations'],
      rules: {
        'label-content-name-mismatch': { enabled: true },
        // A menu hangs from its control, outside the regions of the page.
        region: { enabled: false },
      },
    })
    return violations.flatMap(({ id, nodes }) =>
      nodes.map((node) => `${id} at ${node.target}: ${node.failureSummary}`),
    )
  })
}

/** The styles know the theme by one attribute. Setting it here spares leaving the screen for the settings. */
async function expectAccessible(screen: string): Promise<void> {
  for (const theme of ['light', 'dark'] as const) {
    await page.evaluate((name) => document.documentElement.setAttribute('data-theme', name), theme)
    // Soft, so that a finding in the light theme does not keep the dark one from being checked;
    // the test fails all the same.
    expect.soft(await findings(), `${screen}, ${theme}`).toEqual([])
  }
}

/** Opens every fold of the answer and of the panel, also those that lie in another. */
async function unfoldAll(): Promise<void> {
  // The locator is looked up afresh each time, so a fold that opens drops out and the loop ends
  // when none is left. In document order an outer fold comes before those inside it, which could
  // not take the key while they are hidden.
  const closed = page.locator('details:not([open]) > summary')
  while ((await closed.count()) > 0) await closed.first().press('Enter')
}

test('the check finds a fault that is put in', async () => {
  await room.field.waitFor()
  // A button without a name shows that axe runs and reports; otherwise the empty lists of the
  // later tests would prove little.
  const nameless = await page.evaluateHandle(() =>
    document.body.appendChild(document.createElement('button')),
  )
  expect(await findings()).toContainEqual(expect.stringContaining('button-name'))
  // Taken out again, as the tests after this one share the page and would find it too.
  await nameless.evaluate((element) => element.remove())
})

test('the empty room, and its composer with a file that is read and one that is refused', async () => {
  await expectAccessible('empty room')
  await room.drop(sampleFile('lease.txt'), sampleFile('locked.pdf'))
  await room.composer.getByText('Not taken:').waitFor()
  await expectAccessible('attached files')
  await room.composer.getByRole('button', { name: 'locked.pdf' }).click()
})

test('a deep question while it is checked, and its answer', async () => {
  // Set before the question is sent, so the run cannot get past the check unseen. It waits there
  // through both themes until open lets it go on.
  const check = script.hold({ phase: 'cross_check' })
  await room.button('Deep').click()
  await room.send(question)
  await check.reached
  await expectAccessible('running')
  check.open()
  await room.answered()
  await expectAccessible('deep answer')
  await room.openDetail()
  await room.openPanel()
  await unfoldAll()
  await expectAccessible('deep answer, unfolded')
})

test('a second answer, as unfolded as the first', async () => {
  await room.send('We move in two years.')
  // The first answer is still on screen, so the second one, at index 1, is awaited by itself
  // before the common wait.
  await room.stream.locator('.chat-answer').nth(1).waitFor()
  await room.answered()
  await room.openDetail()
  await unfoldAll()
  await expectAccessible('two answers')
})

test.each(['Quick', 'Single'] as const)('an answer of the tier %s', async (tier) => {
  await room.ask(question, tier)
  await room.answered()
  await unfoldAll()
  await expectAccessible(tier)
})

test('a question that a failure has stopped', async () => {
  // Has to be in place before the question is asked, since the failure is meant for a call of that
  // run.
  script.fail({ slot: 'B' }, 'bad_key')
  await room.ask(question)
  await room.answered()
  await expectAccessible('stopped')
})

test("the sidebar's folders, menu and dialogs", async () => {
  await button('New folder').click()
  await expectAccessible('new folder')
  await page.keyboard.type('House')
  await page.keyboard.press('Enter')
  // The dialog must be gone before the right click, which it could otherwise catch.
  await page.getByRole('alertdialog').waitFor({ state: 'detached' })
  await page.locator('.sidebar .item__main').last().click({ button: 'right' })
  await expectAccessible('row menu')
  await page.getByRole('menuitem', { name: 'Move to' }).click()
  await expectAccessible('move picker')
  // Closes the picker, so that the next test finds the window's buttons free.
  await button('Cancel').click()
})

test('the window in Chinese', async () => {
  await button('Switch language').click()
  await button('新问题').waitFor()
  await expectAccessible('Chinese')
  // Back to English, since the next test looks up its controls by their English names.
  await button('切换语言：EN').click()
  await button('New question').waitFor()
})

test('every section of the settings, and the consent dialog', async () => {
  await button('Settings').click()
  const sections = page.locator('.settings').getByRole('navigation').getByRole('button')
  // The call to all does not wait, so the count is polled first; otherwise sections not yet drawn
  // would be passed over.
  await expect.poll(() => sections.count()).toBe(5)
  // Backwards, so that the loop ends on the first section, where the switch below is looked for.
  for (const section of (await sections.all()).reverse()) {
    await section.click()
    await page.locator('.settings__page .setting').first().waitFor()
    await expectAccessible(await section.innerText())
  }
  await page
    .getByRole('switch', { name: /^Allow sending/, checked: false })
    .first()
    .click()
  await page.getByRole('dialog').waitFor()
  await expectAccessible('consent')
})
