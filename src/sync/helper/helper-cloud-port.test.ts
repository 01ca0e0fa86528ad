/*
 * Exercises HelperCloudPort at three depths: over helper processes that share a folder, over an
 * in-memory cloud, and over a stub link that answers with whatever a test gives it. The process
 * tests show what reaches a helper and how a port recovers from its death. The stubs show what a
 * port refuses by itself. Ports made by portOver are disposed when their test finishes, so a
 * failed expectation leaves no helper running.
 */
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { FolderCloud } from '../../../test/support/cloud/folder-cloud'
import { MemoryCloud } from '../../../test/support/cloud/memory-cloud'
import { scratchFolder } from '../../../test/support/scratch-folder'
import { processExists } from '../../core/processes/signals'
import { refOf } from '../protocol/cloud-record'
import type { JsonObject } from '../protocol/messages'
import { HelperCloudPort } from './helper-cloud-port'

/**
 * The line break in the name must survive a protocol that sends one message per line.
 */
const record = (index: number) => ({
  recordType: 'Folder',
  recordName: `f${index}`,
  fields: { name: `名\n${index}` },
})
const records = (count: number) => Array.from({ length: count }, (_, index) => record(index))

function portOver(helperPath: string | null): HelperCloudPort {
  const port = HelperCloudPort.create({ helperPath, getClearGeneration: () => 0 })
  onTestFinished(() => port.dispose())
  return port
}

test('two real helpers on one folder exchange records, and exit at the end of their input', async () => {
  const cloud = new FolderCloud()
  const helper = cloud.helper()
  const [mac, phone] = [portOver(helper.path), portOver(cloud.helper().path)]
  await expect(mac.pull(null)).rejects.toMatchObject({ kind: 'zoneNotFound' })
  await phone.createZone(1, 'purge')
  await mac.ensureZone()
  await mac.push(records(250))

  const first = await phone.pull(null)
  const second = await phone.pull(first.token)
  expect([first.moreComing, second.moreComing]).toEqual([true, false])
  // The first page opens with a record that the push did not send, so it is cut off before the
  // comparison.
  expect([...first.records.slice(1), ...second.records]).toEqual(records(250))
  await phone.commit({ save: [record(300)], remove: [record(9)] })
  expect(await mac.pull(second.token)).toMatchObject({
    records: [record(300)],
    deletedNames: [refOf(record(9))],
  })
  // Of the 17 names f0 to f16, f9 was removed by the commit above: 16 records come back and one
  // reference is missing.
  expect(await mac.fetchRecords(records(17))).toEqual({
    records: records(17).toSpliced(9, 1),
    missing: [refOf(record(9))],
  })
  // Counts only the requests of mac's helper: the frames of the 250-record push and the chunks of
  // the 17-name fetch. The commit went through the phone's.
  expect(helper.ops().filter((op) => op === 'push' || op === 'fetchRecords')).toHaveLength(6)
  expect(helper.env()).toMatchObject({ PATH: '/usr/bin:/bin', LANG: 'en_US.UTF-8' })
  expect(helper.env()).not.toHaveProperty('VITEST')

  await mac.dispose()
  expect(processExists(helper.pid() ?? expect.unreachable())).toBe(false)
})

test.each([
  ['crash', 'exited'],
  ['badFrame', 'tooManyBadFrames'],
] as const)('after a real %s the next request gets a new helper', async (fault, message) => {
  const helper = new FolderCloud().helper()
  const port = portOver(helper.path)
  helper.failNext('listZones', fault)
  await expect(port.listZones()).rejects.toMatchObject({ kind: 'helperUnavailable', message })
  expect(await port.listZones()).toEqual([])
  // The second spawn needs no waiting, because a first death brings no back-off.
  expect(port.counters.spawns).toBe(2)
})

test('no path, a missing file and a folder all mean that no helper is installed', async () => {
  // Starting these gives no path at all, ENOENT, EACCES for a folder and ENOTDIR for a path below
  // a file; startFailure gives the three codes one name.
  for (const path of [
    null,
    join(scratchFolder(), 'none'),
    scratchFolder(),
    join(import.meta.filename, 'x'),
  ]) {
    await expect(portOver(path).accountStatus()).rejects.toMatchObject({ message: 'notInstalled' })
  }
})

test.each<[JsonObject, (port: HelperCloudPort) => Promise<unknown>]>([
  [{ state: 'available' }, (port) => port.accountStatus()],
  [{ zones: [1] }, (port) => port.listZones()],
  [{ zone: 'pz-2', created: true }, (port) => port.ensureZone()],
  [{ zone: 'pz-2' }, (port) => port.deleteZone(2)],
  [{ records: [], token: 't', moreComing: false }, (port) => port.pull(null)],
  [{ records: [{ ...record(1), fields: [] }], missing: [] }, (port) => port.fetchRecords([])],
])('the result %j is refused', async (result, call) => {
  const link = {
    counters: new MemoryCloud().port().counters,
    request: async () => result,
    dispose: async () => {},
  }
  await expect(call(new HelperCloudPort(link, 1, () => 0))).rejects.toMatchObject({
    kind: 'serverError',
    message: 'badResult',
  })
})

test('a failed frame ends a push, and a bad generation is refused before anything is sent', async () => {
  const cloud = new MemoryCloud()
  await expect(cloud.port().createZone(0, 'fresh')).rejects.toThrow(RangeError)
  cloud.failNext('push', { kind: 'quota', retryAfterMs: 7 })
  await expect(cloud.port().push(records(250))).rejects.toMatchObject({ kind: 'quota', retryAfterMs: 7 })
  // The zone was refused unsent, and the first frame's failure kept the later ones back, which
  // leaves one request.
  expect(cloud.requests()).toHaveLength(1)
})

test('all frames of a push carry the clear generation of its start', async () => {
  let generation = 0
  // Each request raises the generation, as if the user cleared between frames. Reading it anew for
  // each of the two frames would give 0 and 1.
  const request = vi.fn(async (_op: string, _args: JsonObject, _generation: number) => ({ n: generation++ }))
  const link = { counters: new MemoryCloud().port().counters, request, dispose: async () => {} }
  await new HelperCloudPort(link, 1, () => generation).push(records(150))
  expect(request.mock.calls.map((call) => call[2])).toEqual([0, 0])
})
