/*
 * Runs the in-process helper against JavaScript objects that stand for the native library. Most
 * tests go through a `HelperCloudPort`, so a start, a failure and a restart pass through the same
 * supervisor as with a child process. One library answers over named pipes, which gives the port
 * real descriptors to wrap. The last test calls the starter alone, to watch which descriptors it
 * closes.
 */
import { execFileSync } from 'node:child_process'
import { constants, openSync } from 'node:fs'
import { Socket } from 'node:net'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { PassThrough } from 'node:stream'
import { expect, test, vi } from 'vitest'
import { scratchFolder } from '../../../test/support/scratch-folder'
import { HelperCloudPort } from './helper-cloud-port'
import { inProcessSpawn, type NativeAccess, nativeStarter } from './in-process'

/**
 * What `access` leaves out is the real system access, except `exists`. Without a `load`,
 * `process.dlopen` is tried on "/library" and throws.
 */
function portOver(access: Partial<NativeAccess>): HelperCloudPort {
  const spawn = inProcessSpawn(nativeStarter({ exists: () => true, ...access }))
  return HelperCloudPort.create({ helperPath: '/library', getClearGeneration: () => 0, spawn })
}

function pipe() {
  const path = join(scratchFolder(), 'pipe')
  execFileSync('mkfifo', [path])
  // The order matters: a non-blocking open for reading returns without a writer, and the open for
  // writing then finds its reader. The other way round, the open for writing would block.
  return { read: openSync(path, constants.O_RDONLY | constants.O_NONBLOCK), write: openSync(path, 'w') }
}

/** Answers "listZones" over real descriptors, and closes its outputs at any other request or at the end of its input. */
function start() {
  const [stdin, stdout, stderr] = [pipe(), pipe(), pipe()]
  const input = new Socket({ fd: stdin.read, writable: false })
  const outputs = [stdout, stderr].map(({ write }) => new Socket({ fd: write, readable: false }))
  const say = (message: object) => outputs[0]?.write(`${JSON.stringify({ v: 1, ...message })}\n`)
  const stop = () => outputs.map((output) => output.destroy())
  const names = { helper: 'h', helperVersion: '1', bundleId: null, container: null, environment: null }
  // Written before the port has wrapped its ends; the pipe holds it until then.
  say({ type: 'hello', ...names, pid: 1, maxLineBytes: 1, entitlementsReadable: true })
  createInterface({ input })
    .on('close', stop)
    .on('line', (line) => {
      const { id, op } = JSON.parse(line)
      if (op === 'listZones') say({ id, clearGeneration: 0, ok: true, result: { zones: ['pz-1'] } })
      else stop()
    })
  return { stdin: stdin.write, stdout: stdout.read, stderr: stderr.read }
}

// `accountStatus` makes the library close its outputs, which ends the first run. A first failure
// has a back-off of 0 ms, so `listZones` may start the second run at once: two spawns, one load.
test('a library is loaded once, serves over its descriptors, and is started again after it ended', async () => {
  const load = vi.fn(() => ({ start }))
  const port = portOver({ load })
  await expect(port.accountStatus()).rejects.toThrow('exited')
  expect(await port.listZones()).toEqual(['pz-1'])
  await port.dispose()
  expect([load.mock.calls.length, port.counters.spawns]).toEqual([1, 2])
})

// The path is set in each row, so "notInstalled" comes from the failed start, not from an absent
// path. In the last row -1 fails the schema before a stream is made, so 90 and 91 are not touched.
test.each<[string, Partial<NativeAccess>]>([
  ['notInstalled', { exists: () => false }],
  ['spawnFailed', {}],
  ['spawnFailed', { load: () => ({}) }],
  ['spawnFailed', { load: () => ({ start: () => ({ stdin: -1, stdout: 90, stderr: 91 }) }) }],
])('a library that cannot start is "%s"', async (message, access) => {
  await expect(portOver(access).listZones()).rejects.toMatchObject({ kind: 'helperUnavailable', message })
})

// Wrapping stops at stdout. The stream made for 90 is destroyed and owns its descriptor, while 91
// and 92 have no stream and are closed by number.
test('no descriptor is left open when one cannot become a stream', () => {
  const made = new PassThrough()
  const close = vi.fn()
  const startLibrary = nativeStarter({
    exists: () => true,
    load: () => ({ start: () => ({ stdin: 90, stdout: 91, stderr: 92 }) }),
    streamOf: (_, role) => (role === 'stdin' ? made : expect.unreachable('no pipe')),
    close,
  })
  expect(() => startLibrary('/library')).toThrow('no pipe')
  expect([made.destroyed, close.mock.calls]).toEqual([true, [[91], [92]]])
})
