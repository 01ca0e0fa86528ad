/**
 * Runs the application and keeps its exit records off the terminal. It writes them, with their stacks, to the
 * standard error stream at every end; they are worth reading only after a run that failed.
 */
import { spawn } from 'node:child_process'
import { constants } from 'node:os'
import { createInterface } from 'node:readline'

/** A line of the log, or a message with the record's fields after it. */
const RECORD = /^\{"level":|^(?:info|warn|error|main process exiting) .*\{"event":/
const KEPT_RECORDS = 200

/** Runs a script in a Node process of its own; resolves with the code that this process should end with. */
export function runQuietly(script, args, env = process.env) {
  const child = spawn(process.execPath, [script, ...args], { env, stdio: ['inherit', 'inherit', 'pipe'] })
  // The application quits in order on each of these, and this process has to see it out.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => child.kill(signal))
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
