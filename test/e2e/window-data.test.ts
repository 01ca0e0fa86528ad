/** Taking all data away and wiping it, by the settings of the real window. Each test goes on with the last one's profile. */
import { randomUUID } from 'node:crypto'
import {
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { PENDING_MARKER_FILE } from '../../src/main/data/clear/marker'
import { type AskingRun, askingApplication } from '../support/app/asking'
import { FolderCloud } from '../support/cloud/folder-cloud'
import { filesHolding } from '../support/files-holding'

/**
 * The clears are judged by a search for this word in files, so it must be one that nothing but
 * these tests would write.
 */
const WORD = 'Quillwortshire'
const QUESTION = { text: `Is ${WORD} a good place to live?` }

const { application, script, start, onDisk, questionFile } = await askingApplication()
const at = (...names: string[]) => join(application.profile, ...names)
const tracesOfQuestions = () => filesHolding(application.folder, WORD)

async function started(env?: Record<string, string>): Promise<AskingRun> {
  // The last test's browser may still hold the profile, so its end is awaited first. The hook
  // below quits the run even when the test fails. Some tests quit or kill the run themselves, so
  // quit has to bear a run that has already ended.
  await application.browserGone()
  const run = await start(env)
  onTestFinished(async () => void (await run.quit()))
  return run
}

async function press({ page }: AskingRun, name: string): Promise<void> {
  await page.keyboard.press('ControlOrMeta+,')
  await page.getByRole('button', { name, exact: true }).click()
}

/**
 * Returns after the click on Save, when the file may not have been begun: the caller waits for the
 * message or for the partial file.
 */
async function exportAll(run: AskingRun): Promise<void> {
  await press(run, 'Export my data')
  await run.driver.fill('Where:', application.folder)
  await run.driver.fill('Save as:', 'mine.json')
  await run.driver.click('Save')
}

async function clearUpToLastClick(run: AskingRun): Promise<void> {
  await press(run, 'Clear all data and keys')
  expect(await run.driver.messageBox()).toMatchObject({
    message: 'Clear all data?',
    buttons: ['Cancel', 'Continue'],
  })
  await run.driver.click('Continue')
  // The second box is left open, so that the caller decides what comes next: a key press, a choice
  // about the API keys, or the last click.
  await expect.poll(async () => (await run.driver.messageBox()).message).toBe('Final confirmation')
}

/** The consent goes with every clear, and the keys with most. */
async function askAsNewUser(run: AskingRun): Promise<string> {
  // Version and epoch are read anew for each call, so nothing from before a clear is used for the
  // consent.
  const { copyVersion, providers } = await run.invoke('consent.status', {})
  for (const { provider, epoch } of providers) {
    await run.invoke('consent.accept', { provider, copyVersion, epoch })
    await run.invoke('credentials.set', { provider, value: `sk-test-${provider}-0123456789` })
  }
  return (await run.askAndWait(QUESTION)).questionId
}

/** Ends the process that a clear started in its own place, once that has opened its window. */
async function quitRelaunched(run: AskingRun): Promise<void> {
  await application.quitSuccessor(run, () => application.logged('main process started'))
  expect(application.logs().at(-1)).toMatchObject({ msg: 'app shutdown steps' })
  const breaths = readdirSync(at('logs')).filter((name) => name.startsWith('last-breath.'))
  expect(breaths.join()).not.toContain(`.${run.pid}.`)
}

/**
 * Variables under which the application kills itself when a clear changes that name in the profile. A watcher in
 * another process can come too late on a busy machine; one in the clear's own is a few steps behind at most.
 */
function dyingAt(changed: string): Record<string, string> {
  const script = join(application.folder, 'dying.cjs')
  // The watcher runs inside the application's own process, loaded by the --require below. It looks
  // for the marker first, because chat and consent.json also change in ordinary use. With
  // persistent off it does not keep the process alive, and SIGKILL gives the process no chance to
  // tidy up.
  writeFileSync(
    script,
    `const { existsSync, watch } = require('node:fs')
    watch(${JSON.stringify(application.profile)}, { persistent: false }, (_event, name) => {
      const clearing = existsSync(${JSON.stringify(at(PENDING_MARKER_FILE))})
      if (clearing && name === ${JSON.stringify(changed)}) process.kill(process.pid, 'SIGKILL')
    })`,
  )
  return { NODE_OPTIONS: `--require ${script}` }
}

test('an export through the save panel holds every question with its materials, and no key', async () => {
  const run = await started()
  const views = [await run.askAndWait(QUESTION), await run.askAndWait({ ...QUESTION, tier: 'deep' })]
  // The export is expected to list the questions in the order of their ids, so either of the two
  // may be the one that gets the material.
  const [plain = '', attached = ''] = views.map(({ questionId }) => questionId).sort()
  const material = { id: 'M1', title: 'lease.txt', status: 'accepted' }
  writeFileSync(questionFile(attached), JSON.stringify({ ...onDisk(attached), materials: [material] }))
  mkdirSync(at('chat', attached, 'materials'), { recursive: true })
  writeFileSync(at('chat', attached, 'materials', 'M1.txt'), `租约\n${WORD}`)

  await exportAll(run)
  await run.page.getByText('Exported 2 conversation(s).').waitFor()

  const file = join(application.folder, 'mine.json')
  const text = readFileSync(file, 'utf8')
  expect(JSON.parse(text).conversations).toMatchObject([
    { questionId: plain, snapshot: { question: QUESTION.text }, versions: onDisk(plain).versions },
    { questionId: attached, materials: [{ ...material, text: `租约\n${WORD}` }] },
  ])
  expect(text).not.toContain('sk-test')
  // The mask drops the bits for the file type; what is left must be read and write for the owner
  // alone.
  expect(statSync(file).mode & 0o777).toBe(0o600)
  // The export holds the word, and the later searches cover this folder, so it must not stay.
  rmSync(file)
})

test('an export ends with the application; what a killed one has written goes at the next start', async () => {
  const run = await started()
  const [question] = await run.invoke('chat.list', {})
  const saved = onDisk(question?.questionId ?? '')
  const long = join(application.folder, 'long.txt')
  // The text has 13 × 300,000 = 3.9 million characters, and the 200 questions link to this one
  // file. The export thus has some 780 MB to read while the disk holds the text once, which leaves
  // time to stop it halfway.
  writeFileSync(long, 'A long text. '.repeat(300_000))
  const copies = Array.from({ length: 200 }, () => randomUUID())
  for (const id of copies) {
    mkdirSync(at('chat', id, 'materials'), { recursive: true })
    writeFileSync(questionFile(id), JSON.stringify({ ...saved, questionId: id, materials: [{ id: 'M1' }] }))
    linkSync(long, at('chat', id, 'materials', 'M1.txt'))
  }
  const exports = () => readdirSync(application.folder).filter((name) => name.startsWith('mine.json'))
  const begun = () => expect.poll(exports).toEqual([expect.stringMatching(/\.partial$/)])

  await exportAll(run)
  await begun()
  await run.kill()
  expect(exports()).toHaveLength(1)
  const next = await started()
  await expect.poll(exports).toEqual([])

  await exportAll(next)
  await begun()
  expect(await next.quit()).toEqual({ code: 0, signal: null })
  // Nothing is polled here: once an orderly quit has ended, the partial file has to be gone
  // already.
  expect(exports()).toEqual([])
  for (const id of copies) rmSync(at('chat', id), { recursive: true })
})

test('Return cancels a clear; a confirmed one stops what runs, leaves no word anywhere, and restarts', async () => {
  const run = await started()
  await run.page.getByLabel('Search questions').fill(WORD)
  await clearUpToLastClick(run)
  await run.page.keyboard.press('Enter')
  await run.page.getByText('Working…').waitFor({ state: 'hidden' })
  const check = script.hold({ phase: 'cross_check' })
  await run.ask(QUESTION)
  await check.reached
  // The search has to find something before the clear; otherwise the empty result afterwards would
  // prove nothing.
  expect(tracesOfQuestions()).not.toEqual([])

  await clearUpToLastClick(run)
  // The window may be gone before the driver hears that its click arrived.
  await run.driver.click('Clear everything').catch(() => {})
  await quitRelaunched(run)
  // The held call is let go after the restart, so the clear had to get past a run that was still
  // waiting.
  check.open()
  expect(await run.ended).toEqual({ code: 0, signal: null })
  expect(tracesOfQuestions()).toEqual([])
  for (const name of ['credentials.enc.json', 'consent.json', 'chat-seats', PENDING_MARKER_FILE]) {
    expect(existsSync(at(name)), name).toBe(false)
  }
})

test('with sync on and a request hanging, a clear goes through, and leaves the cloud copy alone', async () => {
  script.reset()
  const cloud = new FolderCloud()
  const helper = cloud.helper()
  const run = await started({ KESTRANE_CLOUDHELPER_PATH: helper.path })
  await askAsNewUser(run)
  await run.invoke('sync.setEnabled', { enabled: true })
  // With nothing pending, the copy taken next is complete and can be compared as a whole at the
  // end.
  await expect.poll(() => run.invoke('sync.status', {})).toMatchObject({ state: 'ok', pending: 0 })
  const uploaded = cloud.records()
  expect(JSON.stringify(uploaded)).toContain(WORD)

  helper.failNext('push', 'hang')
  const pushes = () => helper.ops().filter((op) => op === 'push').length
  const before = pushes()
  await run.invoke('chat.folderCreate', { name: WORD })
  // The count has to grow before the clear begins, so that the hanging push is really under way.
  await expect.poll(pushes).toBeGreaterThan(before)

  await clearUpToLastClick(run)
  await run.driver.click('Clear everything').catch(() => {})
  await quitRelaunched(run)
  expect(await run.ended).toEqual({ code: 0, signal: null })
  expect(tracesOfQuestions()).toEqual([])
  expect(readdirSync(application.profile).filter((name) => name.startsWith('chat-sync-meta'))).toEqual([])
  // Equality works both ways: the clear deletes nothing from the cloud, and the folder of the
  // hanging push has not arrived either.
  expect(cloud.records()).toEqual(uploaded)
})

test.each([
  ['the marker stands', PENDING_MARKER_FILE],
  ['the questions are set aside', 'chat'],
  ['the small files go', 'consent.json'],
])('killed when %s, the next start finishes the clear', async (_when, changed) => {
  script.reset()
  const first = await started(dyingAt(changed))
  const questionId = await askAsNewUser(first)
  // So much that the clear cannot end between the sign and the kill.
  for (let page = 0; page < 3_000; page += 1) writeFileSync(at('chat', questionId, `page-${page}`), WORD)
  await clearUpToLastClick(first)
  // This click takes the tick away, as the key that is still set after the recovery shows. The
  // next process can learn of that choice just from what the killed one left on disk.
  await first.driver.click('Also delete my saved API keys')
  await first.driver.click('Clear everything').catch(() => {})
  expect((await first.ended).signal).toBe('SIGKILL')
  await application.browserGone()
  // Something must be left over here, or the first process had already done the work that the next
  // start is tested for.
  expect(tracesOfQuestions()).not.toEqual([])

  const run = await started()
  expect(await run.invoke('chat.list', {})).toEqual([])
  expect(await run.invoke('credentials.status', {})).toMatchObject({ openai: true })
  await run.quit()
  await application.browserGone()
  expect(tracesOfQuestions()).toEqual([])
  // The recovery writes to stderr when it cannot finish, as the next test shows; here it must end
  // without such a line.
  expect(run.stderr()).not.toContain('clear recovery')
})

test('a clear that cannot finish says so, and a question asked after it survives', async () => {
  const first = await started()
  await askAsNewUser(first)
  // A link is not a regular file, and the clear does not remove the logs because of it. Nothing
  // here takes the link away, so both later starts meet an unfinished clear.
  symlinkSync('elsewhere', at('logs', 'Palimore.link'))
  await clearUpToLastClick(first)
  await first.driver.click('Clear everything')
  await first.page.getByText('The clear did not finish completely').waitFor()
  await first.page.keyboard.press('ControlOrMeta+n')
  await first.page.getByRole('heading', { name: 'New question' }).waitFor()
  await press(first, 'Export my data')
  await first.page.getByText('A clear has not finished').waitFor()
  await first.quit()

  const second = await started()
  expect(second.stderr()).toContain('clear recovery did not finish: partial')
  expect(await second.invoke('chat.list', {})).toEqual([])
  const questionId = await askAsNewUser(second)
  await second.quit()

  const third = await started()
  expect(third.stderr()).toContain('clear recovery could not remove logs: not_regular_file')
  // The recovery runs again at this start, yet it must not touch the question asked since the
  // clear. The consent and the keys given in the second run have to survive as well, since the
  // last question is asked without giving them again.
  expect(await third.invoke('chat.list', {})).toMatchObject([{ questionId }])
  expect((await third.askAndWait(QUESTION)).run.status).toBe('committed')
})
