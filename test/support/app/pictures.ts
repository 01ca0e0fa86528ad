/** Takes pictures of the demonstration's window: those of the README, or every question in each language and theme. */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { LANGUAGES, type Language } from '../../../src/shared/question/vocabulary'
import { finishedQuestions } from '../scripted/demo/programme'
import { startDemo } from './demo'
import { launchProcess, ownEnvironment, REPOSITORY, withWindow } from './launch'

const MAIN = join(REPOSITORY, 'dist/main/index.js')
/**
 * Viewport in CSS pixels, set on the page before any picture, so all pictures share one size.
 */
const SIZE = { width: 1440, height: 900 }
const LOCALES: Readonly<Record<Language, string>> = { en: 'en_GB.UTF-8', zh: 'zh_CN.UTF-8' }
/** The list cuts long questions. */
const TITLE_START = 12

/** A draft while it is checked, and the answer that it becomes. */
export async function takeReadmePictures(): Promise<void> {
  // `question` is the first of the live questions that `prepareProfile` answers; they are not
  // asked yet, so it can be typed here.
  await inDemo('en', async (page, [question = '']) => {
    await page.locator('.sidebar__action--new').click()
    await page.locator('.composer textarea').fill(question)
    await page.locator('.composer__send:enabled').click()
    // The first picture must fall while the check still runs. The slower pace that
    // `prepareProfile` sets when it ends, 3,500 ms a call, leaves time for it.
    await page.getByText('Cross-checking').waitFor()
    await take(page, 'light', join(REPOSITORY, 'docs/checking.png'))
    await page.locator('.draft-faults').waitFor()
    await page.locator('.answer-page__foot').waitFor()
    await take(page, 'light', join(REPOSITORY, 'docs/answer.png'))
  })
}

export async function takeAllPictures(folder: string): Promise<void> {
  mkdirSync(folder, { recursive: true })
  for (const language of LANGUAGES) {
    await inDemo(language, async (page) => {
      for (const [at, { scene }] of finishedQuestions(language).entries()) {
        // Only the first 12 characters are matched here; the wait for the whole question in a
        // bubble then shows that the right one has opened.
        await page.locator('.item__main', { hasText: scene.question.slice(0, TITLE_START) }).click()
        await page.locator('.bubble', { hasText: scene.question }).waitFor()
        for (const theme of ['light', 'dark'] as const) {
          // Numbers start at 1: the first English question gives `en-1-light.png` and
          // `en-1-dark.png`.
          await take(page, theme, join(folder, `${language}-${at + 1}-${theme}.png`))
        }
      }
    })
  }
}

async function inDemo(language: Language, use: (page: Page, live: string[]) => Promise<void>): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'palimore-pictures-'))
  // `LANG` must follow the spread, which brings an English one of its own.
  const given = { ...ownEnvironment(folder), LANG: LOCALES[language], KESTRANE_E2E_HEADLESS: '1' }
  const demo = await startDemo(folder, given)
  try {
    const live = await demo.prepareProfile()
    const run = await withWindow((driving) => launchProcess([MAIN], { ...demo.env, ...driving }))
    await run.page.setViewportSize(SIZE)
    await run.page.locator('.answer-page').waitFor()
    // Until the list is complete, a line below it says so.
    await run.page.locator('.list-line').waitFor({ state: 'detached' })
    await use(run.page, live).finally(() => run.quit())
  } finally {
    await demo.close()
    rmSync(folder, { recursive: true, force: true, maxRetries: 20 })
  }
}

/**
 * Sets the theme on the page's root element, not in the settings; it stays until the next call
 * changes it.
 */
async function take(page: Page, theme: 'light' | 'dark', path: string): Promise<void> {
  await page.evaluate((chosen) => {
    document.documentElement.dataset['theme'] = chosen
  }, theme)
  const picture = await page.screenshot({ animations: 'disabled' })
  // A palette of at most 256 colours keeps the files small.
  await sharp(picture).png({ palette: true }).toFile(path)
}
