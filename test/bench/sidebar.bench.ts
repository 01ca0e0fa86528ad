/**
 * The sidebar of a large library in the real window: the longest task of the page while the list is scrolled and
 * while a search is typed, read from the browser's own trace; and what a change of the folders costs the main process.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { createFolderService } from '../../src/main/data/folders/folder-service'
import { launchProcess, REPOSITORY, withWindow } from '../support/app/launch'
import { storeQuestions } from '../support/app/stored-library'
import { bareView } from '../support/questions/question-view'
import { measured } from './measured'
import type { Row } from './rows'

const QUESTIONS = 10_000
const FOLDERS = 200
const TASK_LIMIT_MS = 16
const LOAD_MS = 60_000
const FRAME_MS = 16
const KEY_PAUSE_MS = 120
const ROW_PX = { question: 46, folder: 38 }
/** With them a question is longer than what the search reads of it. */
const DETAILS = 'The house is from 1930, has two floors, and we want to stay for twenty years. '.repeat(3)
const SUBJECTS = ['a heat pump', 'the mortgage', 'night trains', '老房子换热泵', 'lime mortar']

export async function run(): Promise<Row[]> {
  const profile = mkdtempSync(join(tmpdir(), 'sidebar-'))
  try {
    return [...(await fill(profile)), ...(await windowRows(profile))]
  } finally {
    rmSync(profile, { recursive: true, force: true, maxRetries: 20 })
  }
}

/** Every question is filed and every folder open, so the window loads the whole library. */
async function fill(profile: string): Promise<Row[]> {
  const questions = Array.from({ length: QUESTIONS }, (_, index) => {
    const title = `What should I know about ${SUBJECTS[index % SUBJECTS.length]} in case ${index}?`
    const question = `${title} ${DETAILS}`
    const updatedAt = Date.now() - index * 3_600_000
    return { title, updatedAt, snapshot: { ...bareView().snapshot, question } }
  })
  const ids = storeQuestions(profile, questions)
  const root = join(profile, 'chat')
  const folders = createFolderService(root)
  for (let place = 0; place < FOLDERS; place += 1) {
    const filed = ids.filter((_, index) => index % FOLDERS === place)
    folders.move(filed, folders.create(`Folder ${place}`).folder.id)
  }
  const read = await measured(() => createFolderService(root).list())
  const change = await measured(() => folders.rename(folders.list().folders[0]?.id ?? '', 'First'))
  return [
    { name: 'reading the folders file', value: read.took, unit: 'ms', limit: 50 },
    { name: 'listing and changing the folders', value: change.took, unit: 'ms', limit: 50 },
  ]
}

async function windowRows(profile: string): Promise<Row[]> {
  const env = { ...process.env, KESTRANE_E2E_USER_DATA: profile, KESTRANE_E2E_HEADLESS: '1' }
  const { page, quit } = await withWindow((driving) =>
    launchProcess([join(REPOSITORY, 'dist/main/index.js')], { ...env, ...driving }),
  )
  try {
    await wholeLibraryLoaded(page)
    // Before the trace, since the driver's first search for an element is a long task of its own.
    await page.getByLabel('Search questions').focus()
    return [
      ...(await taskRows(page, 'scrolling', () => scroll(page))),
      ...(await taskRows(page, 'searching', () => search(page))),
    ]
  } finally {
    await quit()
  }
}

async function wholeLibraryLoaded(page: Page): Promise<void> {
  const isAsTall = (height: number) => (document.querySelector('.list')?.clientHeight ?? 0) >= height
  await page.waitForFunction(isAsTall, QUESTIONS * ROW_PX.question + FOLDERS * ROW_PX.folder, {
    timeout: LOAD_MS,
    polling: 200,
  })
  await pause(1000)
}

/** A brisk turn of the wheel, then leaps such as the scroll bar makes, each of which replaces every row. */
async function scroll(page: Page): Promise<void> {
  await page.mouse.move(120, 400)
  const steps = [...Array<number>(150).fill(120), ...Array<number>(40).fill(10_000), -1_000_000]
  for (const step of steps) {
    await page.mouse.wheel(0, step)
    await pause(FRAME_MS)
  }
}

/** The first text keeps every question in the result; each deletion to nothing brings the folders back. */
async function search(page: Page): Promise<void> {
  for (const text of ['what sh', 'heat pump', 'case 99']) {
    await page.keyboard.type(text, { delay: KEY_PAUSE_MS })
    await page.waitForFunction(() => document.querySelector('.list__count') !== null)
    for (const _ of text) await page.keyboard.press('Backspace', { delay: KEY_PAUSE_MS })
  }
}

type TraceEvent = {
  readonly name: string
  readonly pid: number
  readonly tid: number
  /** Microseconds by the clock, and of the thread's own work. */
  readonly dur?: number
  readonly tdur?: number
  readonly args?: { readonly name?: string }
}

/** The clock is what the user feels; the thread's own time tells how much of a miss is the machine's other work. */
async function taskRows(page: Page, name: string, work: () => Promise<void>): Promise<Row[]> {
  const events = await traced(page, work)
  const pageThreads = events.filter(({ args }) => args?.name === 'CrRendererMain')
  const tasks = events.filter(
    (event) =>
      event.name === 'RunTask' && pageThreads.some(({ pid, tid }) => pid === event.pid && tid === event.tid),
  )
  if (tasks.length === 0) throw new Error('the trace holds no task of the page')
  const longest = (time: 'dur' | 'tdur') =>
    tasks.reduce((most, task) => Math.max(most, task[time] ?? 0), 0) / 1000
  return [
    { name: `${name}, longest task`, value: longest('dur'), unit: 'ms', limit: TASK_LIMIT_MS },
    { name: "  in the thread's own time", value: longest('tdur'), unit: 'ms' },
  ]
}

async function traced(page: Page, work: () => Promise<void>): Promise<readonly TraceEvent[]> {
  const browser = page.context().browser()
  if (browser === null) throw new Error('the browser cannot be traced')
  await browser.startTracing(page, { categories: ['disabled-by-default-devtools.timeline'] })
  await work()
  return JSON.parse((await browser.stopTracing()).toString()).traceEvents
}
