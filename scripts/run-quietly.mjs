/**
 * Runs the application and keeps its exit records off the terminal. It writes them, with their stacks, to the
 * standard error stream at every end; they are worth reading only after a run that failed.
 */
import { spawn } from 'node:child_process'
import { constants } from 'node:os'
import { createInterface } from 'node:readline'
import { setTimeout as sleep } from 'node:timers/promises'

/** A line of the log, or a message with the record's fields after it. */
const RECORD = /^\{"level":|^(?:info|warn|error|main process exiting) .*\{"event":/
const KEPT_RECORDS = 200

// The application quits in order on each of these, and this process has to see it out.
const END_SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP']

/** Runs a script in a Node process of its own; resolves with the code that this process should end with. */
export function runQuietly(script, args, env = process.env) {
  const child = spawn(process.execPath, [script, ...args], { env, stdio: ['inherit', 'inherit', 'pipe'] })
  for (const signal of END_SIGNALS) process.on(signal, () => child.kill(signal))
  // A terminal that is gone is no reason to stop waiting.
  process.stderr.on('error', () => {})

  const show = (line) => process.stderr.write(`${line}\n`)
  const records = []
  createInterface({ input: child.stderr }).on('line', (line) => {
    if (!RECORD.test(line)) show(line)
    else if (records.push(line) > KEPT_RECORDS) records.shift()
  })

  return new Promise((resolve, reject) => {
    child.once('error', reject)
    child.once('close', (code, signal) => {
      if (code !== 0) records.forEach(show)
      resolve(code ?? 128 + constants.signals[signal])
    })
  })
}

/**
 * The same, and sees out what the application starts in its own place, as it does when all data is cleared. That is no
 * child of this process, but it keeps the arguments; so they must be like no other run's.
 */
export async function runWithSuccessors(processesWith, script, args, env) {
  let signalled = false
  for (const signal of END_SIGNALS) process.on(signal, () => (signalled = true))
  const code = await runQuietly(script, args, env)

  const words = [script, ...args].join(' ')
  const told = new Set()
  for (let left = processesWith(words); left.length > 0; left = processesWith(words)) {
    for (const { pid } of left) {
      if (!signalled || told.has(pid)) continue
      told.add(pid)
      askToEnd(pid)
    }
    await sleep(500)
  }
  return code
}

function askToEnd(pid) {
  try {
    process.kill(pid)
  } catch {
    // It has just ended by itself.
  }
}
