/**
 * The proof that nothing is lost. The seed fixes what is done and how long after its beginning the kill comes; what
 * the application has reached by then is up to the machine.
 */
import { mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { messageOf } from '../../src/shared/basics/message-of'
import { Device } from './device'
import { fillDiskUnderQuestion } from './full-disk'
import { Ledger } from './ledger'
import { planRounds, type Round } from './plan'
import { playRound, type Tally } from './round'

type SoakOptions = { readonly seed: number; readonly kills: number; say(line: string): void }

const SIDE_BY_SIDE = 3
/** For one round, or the full disk; either takes a few seconds. So the whole is bounded too. */
const STEP_LIMIT_MS = 90_000
const PROGRESS_EVERY = 20

/** Answers whether every kill was made and nothing was violated. */
export async function soak({ seed, kills, say }: SoakOptions): Promise<boolean> {
  const began = Date.now()
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'palimore-soak-')))
  const counts = new Map<string, number>()
  const tally: Tally = (what, count = 1) => void counts.set(what, (counts.get(what) ?? 0) + count)
  let violations = 0
  let played = 0

  /** Answers whether the step came to its end without a violation. */
  async function step(name: string, work: () => Promise<readonly string[]>): Promise<boolean> {
    const found = await withinLimit(work()).catch((error) => [`could not go on: ${messageOf(error)}`])
    for (const each of found) say(`VIOLATION, ${name}: ${each}`)
    violations += found.length
    return found.length === 0
  }

  /** After a violation the profile is kept as it is, and the remaining rounds get a new one. */
  async function playLane(rounds: readonly Round[]): Promise<void> {
    let lane: { readonly device: Device; readonly ledger: Ledger } | undefined
    for (const round of rounds) {
      lane ??= { device: await Device.in(join(folder, `from-kill-${round.number}`)), ledger: new Ledger() }
      const { device, ledger } = lane
      const name = `kill ${round.number} (${round.activity}, ${round.afterMs} ms, ${device.folder})`
      if (!(await step(name, () => playRound(device, ledger, round, tally)))) {
        await device.close()
        lane = undefined
      }
      played += 1
      if (played % PROGRESS_EVERY === 0) say(`${played} of ${kills}`)
    }
    await lane?.device.close()
  }

  // The browser's crash reporter may still be writing for a moment.
  process.on('exit', () => {
    if (violations === 0) rmSync(folder, { recursive: true, force: true, maxRetries: 20 })
  })

  say(`Seed ${seed}, ${kills} kills and a full disk.`)
  await step('full disk', () => fillDiskUnderQuestion(join(folder, 'full-disk'), tally))
  const rounds = planRounds(seed, kills)
  const lanes = Array.from({ length: SIDE_BY_SIDE }, (_, lane) =>
    rounds.filter(({ number }) => number % SIDE_BY_SIDE === lane),
  )
  await Promise.all(lanes.map(playLane))

  for (const what of [...counts.keys()].sort()) say(`${String(counts.get(what)).padStart(7)}  ${what}`)
  say(`${violations} violations in ${Math.round((Date.now() - began) / 1_000)} s (seed ${seed}).`)
  if (violations > 0) say(`The profiles are kept in ${folder}.`)
  return violations === 0
}

function withinLimit<Result>(work: Promise<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(reject, STEP_LIMIT_MS, new Error(`not over after ${STEP_LIMIT_MS / 1_000} s`))
    work.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}
