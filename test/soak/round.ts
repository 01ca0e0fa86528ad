/** One kill: an activity is cut, the application is started again and examined, and what was cut is taken up. */
import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { PENDING_MARKER_FILE } from '../../src/main/data/clear/marker'
import type { SavedQuestion } from '../../src/shared/question/view'
import { ACTIVITIES, finished } from './activities'
import type { Device } from './device'
import type { Ledger } from './ledger'
import { checkCloud, checkLibrary } from './library-checks'
import { finishedCalls, paidTwice, unsavedPlans } from './paid-twice'
import type { Round } from './plan'

/** Counts what was met, so that the report shows how much the checks had to look at. */
export type Tally = (what: string, count?: number) => void

/** Answers the violations. */
export async function playRound(device: Device, ledger: Ledger, round: Round, tally: Tally) {
  const survivors = await cutActivity(device, ledger, round)
  tally(`kills while ${round.activity}`)
  if (survivors.length > 0) return survivors.map((command) => `left behind: ${command.slice(0, 200)}`)
  if (ledger.clearConfirmed) settleClear(device, ledger, tally)

  const atKill = device.questionFiles()
  // For whoever looks into a violation: the next start changes these files.
  writeFileSync(join(device.folder, 'at-last-kill.json'), `[${[...atKill.values()].join(',\n')}]`)
  device.stage.script.reset()
  const broken = await checkLibrary(device, ledger)
  tally('promised questions examined', ledger.questions.size)
  if (broken.length > 0) return broken

  const saved = [...atKill]
    .filter(([id]) => !ledger.gone.has(id))
    .map(([, text]): SavedQuestion => JSON.parse(text))
  const cut = saved.filter(({ run }) => run.status === 'running')
  const unfinished = await Promise.all(cut.map((question) => takeUp(device, ledger, question, tally)))
  const paid = saved.flatMap((question) => {
    const since = device.stage.script.calls.filter((call) => call.question === question.snapshot.question)
    return question.tier === 'single' ? [] : paidTwice(question, since)
  })
  return [
    ...unfinished.flat(),
    ...paid,
    ...(round.activity === 'syncing' ? await checkCloud(device, ledger) : []),
  ]
}

/** Answers the processes that outlived the kill. */
async function cutActivity(device: Device, ledger: Ledger, { activity, afterMs, random }: Round) {
  const run = await device.running()
  if (!hasConsent(device)) await device.setUp()
  const act = await ACTIVITIES[activity]({ run, ledger, random })
  const acting = act()
  // A request that fails before the kill is a fault; after it, every one does.
  await Promise.race([sleep(afterMs), acting.then(() => sleep(afterMs))])
  const survivors = await device.kill()
  // An answer that left the application before the kill is a promise too.
  await acting.catch(() => {})
  return survivors
}

function hasConsent({ profile }: Device): boolean {
  return existsSync(join(profile, 'consent.json'))
}

/** A clear is all or nothing: once its marker stood everything must go, and until then everything must stay. */
function settleClear(device: Device, ledger: Ledger, tally: Tally): void {
  ledger.clearConfirmed = false
  const isUnderWay = existsSync(join(device.profile, PENDING_MARKER_FILE))
  const isOver = !isUnderWay && !hasConsent(device)
  tally(`clears cut ${isUnderWay ? 'half way' : isOver ? 'at their relaunch' : 'before their marker'}`)
  if (!isUnderWay && !isOver) return
  for (const questionId of device.questionFiles().keys()) ledger.gone.add(questionId)
  ledger.noteCleared()
  device.changeCloud()
}

/** Presses Continue, and Wrap up where the version is held because a cut call cannot be priced. */
async function takeUp(device: Device, ledger: Ledger, atKill: SavedQuestion, tally: Tally) {
  const { questionId } = atKill
  const run = await device.running()
  const shown = await run.invoke('chat.get', { questionId })
  // An ask or a delete that never resolved has promised nothing.
  if (!ledger.questions.has(questionId) && !shown?.run.resumable) return []

  await run.invoke('chat.continueCheck', { questionId })
  const isHeld = (await finished(run, questionId)).run.offers.includes('wrap_up')
  if (isHeld) await run.invoke('chat.wrapUp', { questionId })
  tally(`cut questions ${isHeld ? 'wrapped up at a hold' : 'continued to their answer'}`)
  if (atKill.tier !== 'single') tally('finished seat calls in cut questions', finishedCalls(atKill).length)
  tally('quick plans that were only in memory at the kill', unsavedPlans(atKill).length)
  const { status } = (await finished(run, questionId)).run
  return status === 'committed' ? [] : [`${questionId} was taken up, and ended as ${status}`]
}
