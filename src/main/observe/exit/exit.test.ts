/*
 * Emits process and application events on plain emitters and checks what the exit observers do
 * with them. The last-breath writer, the log, the notice, quit and exit all write into the one
 * list `told`, so their order can be compared. The standard error fallback is mocked and read
 * separately.
 */
import { EventEmitter } from 'node:events'
import { readFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { writeLogFallback } from '../../../core/processes/log-fallback'
import type { ShellAppEvents } from '../../../shell/shell'
import type { MainLog } from '../log'
import { installExitObservability } from './exit'
import { logExitInitiator } from './exit-path'

vi.mock('../../../core/processes/log-fallback', () => ({ writeLogFallback: vi.fn() }))

/** What happened, in order. */
let told: string[]
let shuttingDown: boolean
let logger: MainLog | null
let self: EventEmitter & { exit(code: number): void }
let appEvents: EventEmitter

const stderr = vi.mocked(writeLogFallback)

beforeEach(async () => {
  told = []
  shuttingDown = false
  logger = logTo('log')
  // A new emitter for each test, so listeners from an earlier installation do not answer. Its
  // `exit` is only noted, and the test process lives on.
  self = Object.assign(new EventEmitter(), { exit: (code: number) => void told.push(`exit ${code}`) })
  appEvents = new EventEmitter()
  install()
  // `whenReady` gives a promise that is already resolved; this lets what waits for it run before
  // the test begins.
  await Promise.resolve()
})

afterEach(() => {
  stderr.mockReset()
})

function logTo(name: string): MainLog {
  const tell = (record: object, message: string): void => {
    // The level is not noted, so `told` shows where a record went but not how severe it was.
    told.push(`${name} ${message}: ${'event' in record ? record.event : ''}`)
  }
  return { info: tell, warn: tell, error: tell, flush: () => void told.push('flush') }
}

function install(): void {
  const app = {
    on: <Name extends keyof ShellAppEvents>(
      name: Name,
      listener: (...details: ShellAppEvents[Name]) => void,
    ) => {
      appEvents.on(name, listener)
      return () => {}
    },
    quit: () => void told.push('quit'),
    whenReady: () => Promise.resolve(),
  }
  const options = {
    // Read through a function at the time of the event, so a test can change the variable after
    // the installation; the same holds for `currentLogger`.
    isShuttingDown: () => shuttingDown,
    lastBreath: { file: '', record: (event: string) => void told.push(`breath ${event}`), stop: () => {} },
    currentLogger: () => logger,
    beforeFatalExit: (kind: string) => {
      told.push(`notice ${kind}`)
      // A notice that fails must not keep the process alive: `exit 1` is still expected after it.
      throw new Error('no box')
    },
  }
  installExitObservability(app, options, self)
}

test.each([
  ['uncaughtException', 'uncaught_exception', 'uncaught main-process exception'],
  ['unhandledRejection', 'unhandled_rejection', 'unhandled rejection in main process'],
])(
  'an %s is written, told to the user and ends the process; during the shutdown it is only written',
  (event, kind, message) => {
    // The last-breath file comes before the log, which may be closed, and the flush comes before
    // anything that ends the process.
    const written = [`breath main.${kind}`, `log ${message}: main.${kind}`, 'flush']
    self.emit(event, new Error('x'))
    expect(told.splice(0)).toEqual([...written, `notice ${kind}`, 'exit 1'])
    shuttingDown = true
    // An object without a prototype cannot be turned into a string, yet it must be recorded like
    // an ordinary error. `told` was emptied above, so only this event is compared, without notice
    // or exit.
    self.emit(event, Object.create(null))
    expect(told).toEqual(written)
  },
)

test.each([
  ['a parser', () => JSON.parse('{"a": my salary}'), 'is not valid JSON'],
  ['the file system', () => readFileSync('/nowhere/my salary.pdf'), 'ENOENT'],
])('what %s quotes is not written', (_who, fail, kept) => {
  // Without a log the whole record goes to the standard error stream as JSON, where the test can
  // search all of its text.
  logger = null
  try {
    fail()
  } catch (error) {
    self.emit('uncaughtException', error)
    self.emit('unhandledRejection', error)
  }
  const written = stderr.mock.calls.join()
  // Both messages quote the user's data, a piece of the parsed text or a path. That must be gone,
  // while the kind of failure and the place in the stack remain.
  expect(written).not.toContain('salary')
  expect(written).toContain(kept)
  expect(written).toContain('exit.test.ts')
})

test('a signal asks the application to quit, and a second installation adds nothing', async () => {
  install()
  await Promise.resolve()
  self.emit('SIGTERM')
  // Each entry stands here once although `install` ran twice on the same emitters. A signal leads
  // to a quit request, not to an exit, so the ordinary shutdown can run.
  expect(told).toEqual([
    'breath main.signal_received',
    'log main process received a signal: main.signal_received',
    'quit',
  ])
})

test('the exit is told on the standard error stream, whatever else is gone', () => {
  logger = {
    ...logTo('log'),
    // Stands for a log that is already closed; the exit must still reach the other two places.
    info: () => {
      throw new Error('closed')
    },
  }
  self.emit('exit', 3)
  expect(told).toEqual(['breath main.process_exit'])
  expect(stderr.mock.calls).toEqual([
    [expect.stringMatching(/^main process exiting \(code=3\) \{"event":"main.process_exit","exitCode":3,/)],
  ])
})

test('without a usable log, a record of the exit path becomes a line on the standard error stream', () => {
  logger = null
  // Sent without details, so the record falls back to `unknown` and a null exit code.
  appEvents.emit('child-process-gone', {})
  // Called directly, it writes to the targets that the installation set. Its detail is spread
  // between the reason and the stack, which is the order the pattern below expects.
  logExitInitiator('dock show failed', { error: 'no dock' })
  expect(told).toEqual(['breath app.child_process_gone', 'breath app.exit_initiated'])
  expect(stderr.mock.calls.flat()).toEqual([
    expect.stringMatching(
      /^error child process gone \{"event":"app.child_process_gone","childType":"unknown","reason":"unknown","exitCode":null,"stack":/,
    ),
    expect.stringMatching(
      /^info app exit initiated \{"event":"app.exit_initiated","reason":"dock show failed","error":"no dock","stack":/,
    ),
  ])
})
