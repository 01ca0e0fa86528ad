/*
 * Runs the writer of the exit file against a real temporary folder and reads the result back
 * through the parser, so both sides of the file format are checked together. Time is driven by
 * hand: `now` is a variable that the tests advance, and `beat` holds the heartbeat callback that
 * the writer registered. A test must therefore open a writer before it calls `beat`.
 */
import { appendFileSync, mkdtempSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { type LastBreathWriter, openLastBreath, parseLastBreath } from './last-breath'

const START = 1_800_000_000_000

let folder: string
let now: number
let beat: () => void

beforeEach(() => {
  // `logs` does not exist yet, so opening the writer has to create it too.
  folder = join(mkdtempSync(join(tmpdir(), 'last-breath-')), 'logs')
  now = START
})

function open(): LastBreathWriter {
  const clock = {
    now: () => now,
    every: (_intervalMs: number, tick: () => void) => {
      beat = tick
      return () => {}
    },
  }
  const writer = openLastBreath(folder, clock)
  if (writer === null) throw new Error('The file was not made')
  return writer
}

function read(file: string) {
  return parseLastBreath(file, basename(file), readFileSync(file, 'utf8'))
}

test('a run that is killed leaves its last beat', () => {
  const { file } = open()
  now += 12_000
  beat()
  // The late beat at 12 s moved the expected time to 12 + 5 = 17 s, so this one is on time: the
  // last lag is 0 while the maximum stays at 7 s.
  now += 5_000
  beat()
  expect(basename(file)).toBe(`last-breath.${START}.${process.pid}.jsonl`)
  expect([statSync(file).size, statSync(file).mode & 0o777]).toEqual([256, 0o600])
  expect(read(file)).toEqual({
    file,
    pid: process.pid,
    startedAt: START,
    verdict: 'unnarrated',
    records: [],
    torn: [],
    lastHeartbeatAt: START + 17_000,
    lastHeartbeatLagMs: 0,
    // The first beat came with the start, the next one was expected 5 s later.
    maxHeartbeatLagMs: 7_000,
    lastRssMb: expect.any(Number),
  })
})

test('records follow the slot, and what the quit guard appended is kept', () => {
  const writer = open()
  writer.record('app.before_quit', { stack: 'é', ts: 5, event: 'renamed' })
  // This append moves the end of the file without the writer knowing, so the next record has to be
  // placed by the file's real size.
  appendFileSync(writer.file, '{"event":"native.quit_guard_exit","phase":"running"}\n')
  writer.record('late')
  beat()
  const lines = readFileSync(writer.file, 'utf8').split('\n')
  expect(lines[1]).toBe(`{"event":"renamed","pid":${process.pid},"ts":5,"stack":"é"}`)
  expect(read(writer.file)).toMatchObject({
    verdict: 'narrated',
    records: [{ event: 'renamed' }, { event: 'native.quit_guard_exit' }, { event: 'late', ts: START }],
  })
})

test('the verdict counts every record, the summary lists the last 20', () => {
  const writer = open()
  writer.record('app.quit')
  // With `app.quit` there are 26 whole records, so the last 20 are those with `i` from 5 to 24,
  // and `app.quit` counts for the verdict only.
  for (let i = 0; i < 25; i++) writer.record('later', { i })
  writer.record('cut', { text: 'x'.repeat(9_000) })
  const run = read(writer.file)
  expect(run?.verdict).toBe('narrated')
  expect(run?.records.map(({ i }) => i)).toEqual(Array.from({ length: 20 }, (_, i) => i + 5))
  // The cut line is no longer valid JSON. Its kept beginning has 300 characters: 14 up to the
  // event's value and 286 after it.
  expect(run?.torn).toEqual([expect.stringMatching(/^\{"event":"cut".{286}$/)])
})

test('a record that cannot be written and a folder that cannot be made disturb nothing', () => {
  const circular: Record<string, unknown> = {}
  circular['self'] = circular
  open().record('app.quit', circular)
  const file = join(folder, 'file')
  writeFileSync(file, '')
  // A plain file stands where a parent folder is needed, so making the directory fails.
  expect(openLastBreath(join(file, 'below'))).toBeNull()
})

test.each(['last-breath.abc.12.jsonl', 'last-breath.1.2.merged.jsonl'])('%s is no file of a run', (name) => {
  expect(parseLastBreath(`/${name}`, name, '')).toBeNull()
})
