/**
 * The answer on screen, in the real window: how soon a stored deep question is painted, and what the page does
 * while a draft streams under four finished deep versions, all of them drawn.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import type { WindowBridge } from '../../src/shared/ipc/window-bridge'
import { invokerOf, launchProcess, REPOSITORY, withWindow } from '../support/app/launch'
import { roomOf } from '../support/app/room'
import type { Script } from '../support/scripted/seats'
import { giveKeysAndConsent, startStage } from '../support/scripted/stage'
import { storyIn } from '../support/scripted/story'
import { installProbe, type Probe, type Probed } from './page-probe'
import { median, type Row } from './rows'

declare const kestrane: WindowBridge
declare const probe: Probe

/** A new page opens the newest one by itself. */
const QUESTIONS = { plain: 'Boiler or heat pump?', long: 'Replace the boiler?', newest: 'Mend the boiler?' }

const FINISHED_VERSIONS = 4
const OPENINGS = 5
const STREAM_MS = 16_000
const SETTLE_MS = 500
const QUIET_MS = 2_000
const FRAME_MS = 16.7
const PAINT_MS = 100
const LONG_WORDS = 3_000

export async function run(): Promise<Row[]> {
  const profile = mkdtempSync(join(tmpdir(), 'bench-'))
  const stage = await startStage({ pages: true, disagreement: true, revision: true })
  const env = { ...process.env, ...stage.env, KESTRANE_E2E_USER_DATA: profile, KESTRANE_E2E_HEADLESS: '1' }
  const start = () =>
    withWindow((driving) => launchProcess([join(REPOSITORY, 'dist/main/index.js')], { ...env, ...driving }))

  let application = await start()
  try {
    await giveKeysAndConsent(invokerOf(application.page), ['anthropic', 'openai'])
    await storeQuestions(application.page)
    // So that the question comes from the disk.
    await application.quit()
    application = await start()
    const { page } = application
    await page.addInitScript(installProbe)
    return [...(await openingRows(page)), ...(await streamingRows(page, stage.script))]
  } finally {
    await application.quit()
    await stage.close()
    rmSync(profile, { recursive: true, force: true, maxRetries: 20 })
  }
}

async function storeQuestions(page: Page): Promise<void> {
  const room = roomOf(page)
  await room.ask(QUESTIONS.plain, 'Deep')
  await room.answered()
  await room.ask(QUESTIONS.long, 'Deep')
  await room.answered()
  for (let version = 2; version <= FINISHED_VERSIONS; version += 1) {
    await room.send(`The house has ${version} floors.`)
    await room.card.getByRole('heading', { name: `version ${version}` }).waitFor()
    await room.answered()
  }
  await room.ask(QUESTIONS.newest, 'Single')
  await room.answered()
}

/** Leaves the long question open. */
async function openingRows(page: Page): Promise<Row[]> {
  const plain = await openingTimes(page, QUESTIONS.plain)
  const long = await openingTimes(page, QUESTIONS.long)
  return [
    { name: 'a stored deep question to its paint', value: median(plain), unit: 'ms', limit: PAINT_MS },
    { name: '  the first time after a start', value: plain[0] ?? Number.NaN, unit: 'ms', limit: PAINT_MS },
    { name: '  one of four deep versions', value: median(long), unit: 'ms', limit: PAINT_MS },
  ]
}

/** From the click in the list. Each round has a new page, which has never drawn a deep answer. */
async function openingTimes(page: Page, question: string): Promise<number[]> {
  const times: number[] = []
  for (let round = 0; round < OPENINGS; round += 1) {
    await page.reload()
    await roomOf(page).answered()
    // The driver's own script comes into the page with the first question to it, and must not come after the click.
    await page.evaluate(() => probe.reset())
    await pause(SETTLE_MS)
    await page.locator('.item__main', { hasText: question }).click()
    times.push(await page.evaluate(() => probe.clickToAnswer()))
  }
  return times
}

async function streamingRows(page: Page, script: Script): Promise<Row[]> {
  const room = roomOf(page)
  const during = async (work: () => Promise<unknown>): Promise<Probed> => {
    await page.evaluate(() => probe.reset())
    await work()
    return await page.evaluate(() => probe.read())
  }

  script.reset({ ...script.staging, callMs: STREAM_MS })
  script.rewrite({ phase: 'respond' }, withLongDraft)
  const halfWritten = [script.hold({ slot: 'A' }), script.hold({ slot: 'B' })] as const
  await room.send('The loft was insulated last year.')
  await page.locator('.chat-steps').waitFor()
  await page.evaluate(async () => {
    for (let far = nextUndrawn(); far !== undefined; far = nextUndrawn()) {
      far.scrollIntoView()
      await new Promise(requestAnimationFrame)
    }
    document.querySelector('.chat-steps')?.scrollIntoView()

    function nextUndrawn(): Element | undefined {
      return [...document.querySelectorAll('.chat-undrawn')].at(-1)
    }
  })
  // The cards drawn just now still hear which pictures they have.
  await pause(SETTLE_MS)

  const frames = await page.evaluateHandle(() => {
    const heard = { count: 0 }
    kestrane.on('chat.stream', () => {
      heard.count += 1
    })
    return heard
  })
  // Looking a control up by its role would itself hold the page, so none is looked up while it is measured.
  await room.field.focus()
  const streaming = await during(async () => {
    let writing = true
    const written = Promise.all(halfWritten.map((gate) => gate.reached)).then(() => {
      writing = false
    })
    while (writing) await page.keyboard.type('And the walls are of solid brick. ', { delay: 40 })
    await written
    await pause(SETTLE_MS)
  })
  if ((await frames.evaluate(({ count }) => count)) === 0) throw new Error('No draft was streamed')

  // Nothing is pushed now, and all that came is on screen; the clocks run.
  const ticking = await during(() => pause(QUIET_MS))
  if (ticking.renders.ticking === 0) throw new Error('No clock ran')

  const landing = await during(async () => {
    halfWritten[0].open()
    await page.waitForFunction(
      () => document.querySelector('.is-running h2')?.textContent === 'Preliminary answer',
    )
  })
  if (landing.renders.other === 0) throw new Error('No view was pushed')

  const all = [streaming, ticking, landing]
  const sum = (of: (probed: Probed) => number) => all.reduce((total, probed) => total + of(probed), 0)
  return [
    { name: 'tasks over 50 ms', value: sum(({ longTasks }) => longTasks), unit: 'tasks', limit: 0 },
    {
      name: 'longest hold of the page',
      value: Math.max(...all.map((each) => each.longestHoldMs)),
      unit: 'ms',
    },
    { name: 'renders beside ticks and clocks', value: ticking.renders.other, unit: 'renders', limit: 0 },
    {
      name: 'renders in finished versions',
      value: sum(({ renders }) => renders.earlier),
      unit: 'renders',
      limit: 0,
    },
    { name: 'a key in the composer', value: median(streaming.keyMs), unit: 'ms', limit: FRAME_MS },
    { name: '  the slowest key', value: Math.max(...streaming.keyMs), unit: 'ms', limit: FRAME_MS },
  ]
}

/** A reply of some 3,000 words, with all that models set in Markdown. */
function withLongDraft(reply: Record<string, unknown>): unknown {
  const { summaries, pages, table } = storyIn('en')
  const passages = summaries.A.points.map(({ heading, text }) => `**${heading}** ${text}`)
  const list = passages.map((passage) => `- ${passage}`).join('\n')
  const part = [`## ${pages[0].title}`, pages[0].text, table, list, ...passages].join('\n\n')
  const lead = Array(Math.ceil(LONG_WORDS / part.split(/\s+/).length))
    .fill(part)
    .join('\n\n')
  return { ...reply, answer: { ...Object(reply['answer']), summary: { lead, points: [] } } }
}
