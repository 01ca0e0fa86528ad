/** The demonstration's profile and stand-ins around the real application. */
import { mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { applicationUnderTest, REPOSITORY } from '../support/app/application'
import { startDemo } from '../support/app/demo'
import { invokerOf, launchProcess, ownEnvironment, withWindow } from '../support/app/launch'
import { countOf, textOf } from '../support/app/looks'
import { PATIENCE_MS } from '../support/patience'

/**
 * This is the built program, so dist has to be up to date before these tests run.
 */
const MAIN = join(REPOSITORY, 'dist/main/index.js')
const { folder } = applicationUnderTest()

const LONG = { timeout: 2 * PATIENCE_MS }

// In corrected and live the first text must be shown and the second must not. The soup question is
// one that the demonstration has no answer for.
test.each([
  {
    locale: 'en_GB.UTF-8',
    corrected: ['use it within 4 days', 'about a month'],
    open: '6 hours (GPT: 8 hours)',
    live: ['2 km away', '6 km'],
    soup: 'How do I make tomato soup?',
  },
  {
    locale: 'zh_CN.UTF-8',
    corrected: ['4 天内用完', '一个月'],
    open: '6 小时（GPT：8 小时）',
    live: ['2 公里', '6 公里'],
    soup: '番茄汤怎么做？',
  },
])('opens with finished answers, and says which questions it can answer ($locale)', async (told) => {
  // Each language gets a home of its own, so the second run does not meet the profile of the
  // first.
  const home = join(folder, told.locale)
  mkdirSync(home)
  const given = { ...ownEnvironment(home), LANG: told.locale, KESTRANE_E2E_HEADLESS: '1' }
  const demo = await startDemo(home, given)
  onTestFinished(() => demo.close())
  // The profile has to be filled before the application starts, since the window is to open with
  // finished answers. What comes back are the questions that can be asked live.
  const questions = await demo.prepareProfile()
  // Through the port by which tests drive a browser, every user of the machine could read this one's files.
  expect(readdirSync(join(home, 'profile'))).not.toContain('browser')
  const run = await withWindow((driving) => launchProcess([MAIN], { ...demo.env, ...driving }))
  onTestFinished(async () => void (await run.quit()))

  const reply = run.page.locator('.answer-page').last()
  const showsCorrected = async ([right = '', wrong = '']: readonly string[]) => {
    // The right text is waited for first. The wrong one is looked for only then, as its absence
    // from a page that is still empty would prove nothing.
    await textOf(reply).toContain(right)
    expect(await reply.innerText()).not.toContain(wrong)
  }
  await showsCorrected(told.corrected)
  // Nobody has read its draft.
  await countOf(run.page.locator('.draft-faults')).toBe(0)
  await countOf(run.page.locator('.item__main')).toBe(4)
  await run.page.locator('.item__main').nth(1).click()
  await textOf(reply).toContain(told.open)

  const invoke = invokerOf(run.page)
  const { items } = await invoke('chat.listPage', { limit: 10 })
  const views = await Promise.all(items.map(({ questionId }) => invoke('chat.get', { questionId })))
  // Sorting makes the comparison independent of the order in which the list gives the questions.
  expect(views.map((view) => view?.tier).sort()).toEqual(['deep', 'quick', 'quick', 'single'])
  // Whatever the program had to drop, mend or do without is in these.
  expect(
    views.flatMap((view) => view?.versions.flatMap((each) => [...each.diagnostics, ...each.notices])),
  ).toEqual([])
  expect(views[0]?.sources.map(({ record }) => record.status)).toEqual(['fetched'])
  expect(views.find((view) => view?.tier === 'deep')?.versions[0]?.answer).toMatchObject({
    review: 'approved',
  })

  // This question goes in past the window, and its answer is looked at only after the live one
  // below has been through the composer.
  const soup = await invoke('chat.ask', { text: told.soup, tier: 'single' })
  await run.page.locator('.sidebar__action--new').click()
  await run.page.locator('.composer textarea').fill(questions[0] ?? '')
  await run.page.locator('.composer__send:enabled').click()
  await run.page.locator('.composer[data-state="done"]').waitFor(LONG)
  await showsCorrected(told.live)
  // If the question was not accepted there is no id, refused becomes null, and the expectations
  // below fail instead of being skipped.
  const refused = 'questionId' in soup ? await invoke('chat.get', soup) : null
  // The reply to an unknown question has to name each of those that can be answered.
  for (const question of questions)
    expect(refused?.versions[0]?.answer).toMatchObject({ analysis: expect.stringContaining(question) })
})
