/*
 * Drives the log destination with an in-memory transport whose callbacks and events the tests fire
 * by hand, so each step of failing and closing can be observed on its own. `waiting` keeps flush
 * callbacks until a test runs them, `held` shows whether the worker is kept alive, and `stderr`
 * collects the fallback lines.
 */
import { EventEmitter } from 'node:events'
import { expect, test } from 'vitest'
import { createLogDestination, type LogTransport } from './log-destination'

const NOTICE = 'kestrane log transport unavailable; subsequent records use stderr'

class StandInTransport extends EventEmitter implements LogTransport {
  destroyed = false
  closed = false
  writableEnded = false
  held = 0
  readonly lines: string[] = []
  readonly waiting: ((error?: Error) => void)[] = []

  write(line: string): void {
    this.lines.push(line)
  }
  flush(done: (error?: Error) => void): void {
    this.waiting.push(done)
  }
  flushSync(): void {}
  end(): void {
    this.writableEnded = true
  }
  ref(): void {
    this.held += 1
  }
  unref(): void {
    // One `unref` undoes any number of `ref` calls, as with Node's own handles.
    this.held = 0
  }
  die(error: Error): void {
    this.destroyed = true
    // The waiting flushes and the error event get the same error object, which must lead to a
    // single notice.
    for (const done of this.waiting.splice(0)) done(error)
    this.emit('error', error)
    this.closed = true
    this.emit('close')
  }
}

function open() {
  const transport = new StandInTransport()
  const stderr: string[] = []
  return { transport, stderr, log: createLogDestination(transport, (line) => stderr.push(line)) }
}

test('after a failure of the transport, one notice and every later record go to the fallback', () => {
  const { transport, stderr, log } = open()
  log.write('1')
  let flushed = 0
  log.flush(() => flushed++)
  transport.die(new Error('disk'))
  log.write('2')
  log.flush(() => flushed++)
  expect(transport.lines).toEqual(['1'])
  expect(stderr).toEqual([NOTICE, '2'])
  expect(flushed).toBe(2)
})

test('closing ends the transport once its records are flushed, and holds its worker until it has closed', async () => {
  const { transport, stderr, log } = open()
  log.write('1')
  const closing = log.close()
  let resolved = false
  void closing.then(() => {
    resolved = true
  })
  expect(log.close()).toBe(closing)
  // The transport is still open here, but once closing has begun a record goes to the fallback.
  log.write('2')
  // The transport lets its worker go when that is ready.
  transport.held = 0
  transport.emit('ready')
  expect([transport.held, transport.writableEnded]).toEqual([1, false])

  transport.waiting.shift()?.()
  await Promise.resolve()
  // The flush has let `end` run, yet the promise waits for the transport's close event.
  expect([transport.writableEnded, resolved]).toEqual([true, false])
  transport.closed = true
  transport.emit('close')
  await closing
  expect(transport.held).toBe(0)
  // A plain close is no failure.
  expect(stderr).toEqual(['2'])
  await createLogDestination(transport).close()
})

test('a transport that throws loses no record and does not hold up the close', async () => {
  const { transport, stderr, log } = open()
  transport.write = transport.end = () => {
    throw new Error('gone')
  }
  log.write('1')
  expect(stderr).toEqual([NOTICE, '1'])
  // The failed write made the transport unusable, so the flush calls back at once, and the
  // throwing `end` resolves the promise without a close event.
  await log.close()
})
