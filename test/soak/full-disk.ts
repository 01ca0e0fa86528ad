/** The disk fills up under a running question: the user is told, and what was written stays readable. */
import type { SavedQuestion } from '../../src/shared/question/view'
import { roomOf } from '../support/app/room'
import { seededRandom } from '../support/mangle'
import { ask, finished } from './activities'
import { Device } from './device'
import { Ledger } from './ledger'
import { checkLibrary } from './library-checks'
import { paidTwice } from './paid-twice'
import type { Tally } from './round'
import { type SmallDisk, smallDiskAt } from './small-disk'

/**
 * Fills the disk while a deep question is held at its organize call, then lets it go on. The
 * window must tell the user, and the files written before must stay unchanged and readable. After
 * a kill and with room again, the same profile is started anew, checked against the ledger, and
 * the question is continued without paying twice. Most failures are collected as violations, so
 * that one does not hide the next.
 */
const TOLD_OF_RUNNING = /The disk is full, so this question has stopped/
const TOLD_OF_NEW = /the disk may be full/
const SHOWN_WITHIN_MS = 15_000

/** Answers the violations. */
export async function fillDiskUnderQuestion(folder: string, tally: Tally): Promise<readonly string[]> {
  const disk = smallDiskAt(folder)
  const device = await Device.in(folder, disk.nodeOptions)
  tally(`full disk (${disk.kind})`)
  try {
    return await examine(device, disk)
  } finally {
    // The application has to end before the disk under its profile is removed.
    await device.close()
    disk.remove()
  }
}

async function examine(device: Device, disk: SmallDisk): Promise<readonly string[]> {
  const { script } = device.stage
  const violations: string[] = []
  const ledger = new Ledger()
  const run = await device.running()
  const user = { run, ledger, random: seededRandom(0) }
  const room = roomOf(run.page)
  // A timeout becomes a violation instead of an exception, so the steps after it still run.
  const expectShown = (words: RegExp, violation: string) =>
    run.page
      .getByRole('main')
      .getByText(words)
      .first()
      .waitFor({ timeout: SHOWN_WITHIN_MS })
      .catch(() => violations.push(violation))

  await device.setUp()
  const earlier = await ask(user, { tier: 'quick' })
  await finished(run, earlier)
  // Set after the earlier question has finished, so that its calls are not held, and before the
  // next is asked, so that its organize call cannot slip past.
  const layout = script.hold({ phase: 'organize' })
  const questionId = await ask(user, { tier: 'deep' })
  await layout.reached
  // The question was asked over the bridge, so the page is led to it here; the notice is looked
  // for on the page that is open.
  await run.page.reload()
  await run.page.locator('.sidebar .item__main').first().click()
  await room.stream
    .getByText(ledger.questions.get(questionId)?.text ?? '')
    .first()
    .waitFor()

  disk.fill()
  // Read while the disk is full and the call still held. This is the state that must survive, and
  // later the one from which double payment is judged.
  const written = device.questionFiles()
  layout.open()
  await expectShown(TOLD_OF_RUNNING, 'the user is not told that the running question cannot be saved')
  await finished(run, questionId)
  for (const id of [earlier, questionId]) {
    if (device.questionFiles().get(id) !== written.get(id)) violations.push(`the file of ${id} has changed`)
    const view = await run.invoke('chat.get', { questionId: id })
    if (view?.versions[0]?.initial.A === undefined) violations.push(`${id} cannot be read on the full disk`)
  }
  await room.newQuestion()
  await room.send('Is there room for one more?')
  await expectShown(TOLD_OF_NEW, 'the user is not told that a new question cannot be saved')

  // The kill comes before room is made, so the old process cannot use the new space to save what
  // it had failed to write.
  violations.push(...(await device.kill()).map((command) => `left behind: ${command}`))
  disk.makeRoom()
  // From here on `script.calls` is to hold only what the restarted application asks, as
  // `paidTwice` expects.
  script.reset()
  violations.push(...(await checkLibrary(device, ledger)))
  if (violations.length > 0) return violations

  const again = await device.running()
  await again.invoke('chat.continueCheck', { questionId })
  const { run: end } = await finished(again, questionId)
  // A version held with an offer to wrap up is as good an end as a committed one.
  if (end.status !== 'committed' && !end.offers.includes('wrap_up'))
    violations.push(`with room again the question ends as ${end.status}`)
  const saved: SavedQuestion = JSON.parse(written.get(questionId) ?? '')
  return [...violations, ...paidTwice(saved, script.calls)]
}
