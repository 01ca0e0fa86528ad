/*
 * Runs the real logger, worker thread included, in a fresh temporary folder for each test and
 * reads back what landed on disk. A test writes through the logger, then closes or flushes it,
 * because the files can be trusted to be complete only after that. The last test needs no logger
 * and calls the removal of old files directly.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createMainLogger, removeOldLogFiles } from './log'

let folder: string

beforeEach(() => {
  // The `logs` folder does not exist yet: the logger has to create it, and the last test makes it
  // by hand.
  folder = join(mkdtempSync(join(tmpdir(), 'log-')), 'logs')
})

function records(): unknown[] {
  const text = readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'))
  // The trailing newline must go before the split, or `JSON.parse` would get an empty last line
  // and throw.
  return text
    .join('')
    .trimEnd()
    .split('\n')
    .map((line) => JSON.parse(line))
}

test('records reach a file of the day, with keys masked', async () => {
  const { logger, closeLogger } = createMainLogger(join(folder, 'Palimore.log'))
  // The pattern `*.key` reaches exactly one level down, so `nested.key` is masked while the
  // top-level `key` and `nested.deeper.key` stay readable.
  logger.info({ apiKey: 'x', nested: { key: 'y', deeper: { key: 'q' } }, key: 'z' }, 'hello')
  await closeLogger()
  expect(readdirSync(folder)).toEqual([expect.stringMatching(/^Palimore\.\d{4}-\d\d-\d\d\.1\.log$/)])
  expect(readdirSync(folder).map((name) => statSync(join(folder, name)).mode & 0o777)).toEqual([0o600])
  expect(records()).toEqual([
    {
      level: 30,
      time: expect.any(Number),
      name: 'kestrane',
      apiKey: '[REDACTED]',
      nested: { key: '[REDACTED]', deeper: { key: 'q' } },
      key: 'z',
      msg: 'hello',
    },
  ])
})

test('the end of the process leaves every record in the file', async () => {
  // Remembered so that the loop below calls just the listener that the logger added, not those of
  // the test runner.
  const before = process.listeners('exit')
  const { logger, closeLogger } = createMainLogger(join(folder, 'Palimore.log'))
  await new Promise((resolve) => logger.flush(resolve))
  for (let i = 0; i < 1_000; i++) logger.info({ i }, 'last words')
  // What the process calls when it ends; nothing asynchronous happens after it.
  for (const listener of process.listeners('exit')) if (!before.includes(listener)) listener.call(process, 1)
  expect(records()).toHaveLength(1_000)
  await closeLogger()
  expect(process.listeners('exit')).toEqual(before)
})

test('a flush that nobody waits for has written the records when it returns, also right after the start', async () => {
  const { logger, closeLogger } = createMainLogger(join(folder, 'Palimore.log'))
  logger.error('last words')
  logger.flush()
  expect(records()).toMatchObject([{ msg: 'last words' }])
  await closeLogger()
})

test('only the newest files of the log are kept', async () => {
  mkdirSync(folder)
  const days = Array.from(
    { length: 31 },
    (_, day) => `Palimore.2026-01-${String(day + 1).padStart(2, '0')}.1.log`,
  )
  const others = ['last-breath.1.2.jsonl', 'Palimore notes.log']
  for (const name of [...days, ...others]) writeFileSync(join(folder, name), '')
  await removeOldLogFiles(join(folder, 'Palimore.log'))
  // Of 31 days 30 are kept, so the first goes. The other two names lack the prefix `Palimore.`
  // with its dot.
  expect(readdirSync(folder).sort()).toEqual([...days.slice(1), ...others].sort())
})
