/**
 * `npm run bench [subject …]`: measures speed, memory and how much of what is read is right, and prints every figure beside
 * its aim. Each subject runs in a process of its own, so that none is timed with the garbage and the compiled code of another.
 */
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync } from 'node:fs'
import { availableParallelism, loadavg } from 'node:os'
import { ensureBrowser, ensureBuild, ensurePackages, root, say } from './steps.mjs'

const AS_CHILD = '--child'
const SUBJECT_LIMIT_MS = 300_000

const [first, ...rest] = process.argv.slice(2)
if (first === AS_CHILD) await sendRows(rest[0])
else await report(process.argv.slice(2))

async function sendRows(subject) {
  const { runnerImport } = await import('vite')
  const { module } = await runnerImport(`${root}/test/bench/${subject}.bench.ts`, { configFile: false, root })
  process.send(await module.run(), () => process.exit(0))
}

async function report(named) {
  const all = readdirSync(`${root}/test/bench`).flatMap((name) => /^(.+)\.bench\.ts$/.exec(name)?.[1] ?? [])
  const unknown = named.filter((subject) => !all.includes(subject))
  if (unknown.length > 0) {
    say(`No such subject: ${unknown.join(', ')}. There are: ${all.join(', ')}.`)
    process.exit(1)
  }
  ensurePackages()
  ensureBrowser()
  ensureBuild()

  // A busy machine misses aims that a quiet one meets.
  const load = `load ${loadavg()[0].toFixed(1)} on ${availableParallelism()} cores at the start`
  const results = []
  for (const subject of named.length > 0 ? named : all) {
    const start = performance.now()
    results.push({ subject, rows: await rowsOf(subject) })
    say(`Measured ${subject} in ${Math.round((performance.now() - start) / 1000)} s`)
  }

  printTable(results)
  const aims = results.flatMap(({ rows }) => rows ?? []).filter(({ limit }) => limit !== undefined)
  say(`\n${aims.filter(isMissed).length} of ${aims.length} aims missed (${load}).`)
  const failed = results.filter(({ rows }) => rows === null).map(({ subject }) => subject)
  if (failed.length === 0) return
  say(`Failed, so their aims are not counted: ${failed.join(', ')}.`)
  process.exitCode = 1
}

/** Null when the subject failed; it has then told why. */
async function rowsOf(subject) {
  const options = { cwd: root, serialization: 'advanced', timeout: SUBJECT_LIMIT_MS }
  const child = fork(import.meta.filename, [AS_CHILD, subject], options)
  let rows = null
  child.on('message', (sent) => {
    rows = sent
  })
  await once(child, 'close')
  return rows
}

function printTable(results) {
  const width = Math.max(0, ...results.flatMap(({ rows }) => rows ?? []).map(({ name }) => name.length))
  const line = (name, figure, unit, aim, verdict) =>
    `  ${name.padEnd(width)} ${figure.padStart(8)} ${unit.padEnd(7)} ${aim.padStart(5)}  ${verdict}`.trimEnd()
  say(`\n${line('', 'measured', '', 'aim', '')}`)
  for (const { subject, rows } of results) {
    say(rows === null ? `${subject}  FAILED` : subject)
    for (const row of rows ?? []) {
      const { name, value, unit, limit = '' } = row
      say(line(name, figureOf(value), unit, String(limit), isMissed(row) ? 'MISSED' : ''))
    }
  }
}

function figureOf(value) {
  if (Number.isInteger(value)) return String(value)
  return value.toFixed(value < 10 ? 2 : value < 100 ? 1 : 0)
}

/** A figure that could not be taken meets no aim. */
function isMissed({ value, limit }) {
  return limit !== undefined && !(value <= limit)
}
