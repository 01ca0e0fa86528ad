/** The scheme as the engine runs it, several devices on one stand-in cloud. */
import { describe, expect, test, vi } from 'vitest'
import { MemoryCloud } from '../../../test/support/cloud/memory-cloud'
import { HybridClock, Stamp } from '../../shared/stamps'
import type { EngineSnapshot } from '../engine/snapshot'
import { SyncEngine } from '../engine/sync-engine'
import type { ZonedCloudPort } from '../protocol/cloud-port'
import type { ClearRequest } from './options'

const HERE = { localClear: 'inProcess' } as const
const META = { recordType: 'EpochMeta', recordName: 'epoch-meta' }

/**
 * Plays one device: an engine plus what outlives it. `saved` acts as the disk, while `clears` and
 * `writes` stay across `restart()`, so a test can compare what was requested before and after it.
 */
class Device {
  readonly clears: ClearRequest[] = []
  writes = 0
  diskFails = false
  saved: EngineSnapshot | undefined
  engine: SyncEngine
  readonly port: ZonedCloudPort
  private readonly clock = new HybridClock(crypto.randomUUID())
  private now = 1_700_000_000_000

  constructor(private readonly cloud: MemoryCloud) {
    this.port = cloud.port()
    this.engine = this.start()
  }

  get driver() {
    if (!this.engine.purge) throw new Error('the engine made no driver')
    return this.engine.purge
  }

  get folders(): string[] {
    return [...this.engine.state.folders.values()].map(({ name }) => name).sort()
  }

  /**
   * The new engine knows what the last checkpoint held and nothing else. Counters kept in the
   * driver's memory, such as `clearGeneration` and whether a cycle has run, start again.
   */
  restart(): void {
    this.engine = this.start()
  }

  /** Long after the last one, so that no back-off holds it. */
  sync() {
    this.now += 3_600_000
    return this.engine.sync()
  }

  async report() {
    return (await this.sync()).purge
  }

  /**
   * Counts as a local write, so `writeMark` moves by one. A purge whose mark was taken before this
   * call no longer matches and is voided instead of resumed.
   */
  addFolder(name: string): void {
    const stamp = this.clock.tick(this.now)
    const stamps = { nameStamp: stamp, sortOrderStamp: stamp, deletedStamp: Stamp.zero }
    const folder = { id: crypto.randomUUID(), name, sortOrder: 0, deleted: false, createdAtMs: this.now }
    this.writes += 1
    this.engine.applyLocal({ folders: [{ ...folder, ...stamps }] })
  }

  private start(): SyncEngine {
    return new SyncEngine({
      port: this.port,
      clock: this.clock,
      nowMs: () => this.now,
      isOwnedLocally: () => false,
      restore: this.saved,
      onApply: async () => {},
      onCheckpoint: async (snapshot) => {
        // Throws before `saved` is replaced, so the last good snapshot stays in place, as it would
        // when a disk write fails.
        if (this.diskFails) throw new Error('disk full')
        // The round trip through JSON cuts the copy off from the engine's live objects and drops
        // members that are undefined, so a restart sees what a file would have kept.
        this.saved = JSON.parse(JSON.stringify(snapshot))
      },
      generations: {
        portFor: (generation) => this.cloud.port(generation),
        // Notes the request and clears nothing. That the folders vanish in these tests is the work
        // of the engine's own `emptyLocal`.
        clearSyncDataset: async (request) => void this.clears.push(request),
        writeMark: () => this.writes,
        boundAccount: () => this.engine.accountId,
      },
    })
  }
}

/** Two devices that have synced the folder "Shared" in generation 1. */
async function syncedPair() {
  const cloud = new MemoryCloud()
  const [mac, other] = [new Device(cloud), new Device(cloud)]
  mac.addFolder('Shared')
  expect(await mac.report()).toEqual({ action: 'created', epoch: 1 })
  expect(await other.report()).toEqual({ action: 'joined', epoch: 1 })
  expect(other.folders).toEqual(['Shared'])
  return { cloud, mac, other }
}

/**
 * Counts over the whole life of the cloud, so a test that wants the requests of one stretch must
 * subtract an earlier count.
 */
const asked = (cloud: MemoryCloud, op: string) =>
  cloud.requests().filter((request) => request.op === op).length
const stored = (cloud: MemoryCloud, zone: string) => cloud.records(zone).map(({ recordType }) => recordType)

/** Has every zone that is made lose its epoch-meta at once. */
function dropNewMetas(cloud: MemoryCloud, zone: string): void {
  // Bound before `cloud.serve` is replaced, since the wrapper would otherwise call itself without
  // end.
  const serve = cloud.serve.bind(cloud)
  cloud.serve = (request) => {
    const served = serve(request)
    // The removal follows the served request, so the zone exists but the read-back right after
    // `createZone` finds no epoch-meta in it.
    if (request.op === 'createZone') cloud.remove([META], zone)
    return served
  }
}

describe('a purge', () => {
  test('wipes the cloud and both devices, and its notice stays owed until a cycle ends well', async () => {
    const { cloud, mac, other } = await syncedPair()
    // Never synced before the purge arrives. The driver discards unsynced work when it follows a
    // remote purge, so this folder must reach neither the device's final state nor `pz-2`.
    other.addFolder('Unsent')
    expect(await mac.driver.initiate({ ...HERE, deleteKeys: true })).toEqual({ status: 'done' })
    expect(mac.clears).toEqual([{ origin: 'settings', deleteKeys: true }])

    // The purge decision is carried out before the cycle's body pulls. The failure therefore
    // leaves the device wiped and on generation 2, but skips the step that would mark the notice
    // as delivered.
    cloud.failNext('pull', { kind: 'network' })
    expect(await other.sync()).toMatchObject({ status: 'error', purge: { action: 'remotePurged', epoch: 2 } })
    expect(other.clears).toEqual([{ origin: 'remotePurge', deleteKeys: false }])
    expect([mac, other].map((device) => [device.folders, device.driver.clearGeneration])).toEqual([
      [[], 1],
      [[], 1],
    ])
    // The owed notice is part of the saved state, so it must come back with a new process. The
    // next good cycle carries it and settles it, and the one after has none.
    other.restart()
    expect(await other.report()).toEqual({ action: 'sync', epoch: 2, notice: 'remotePurged' })
    expect(await other.report()).toEqual({ action: 'sync', epoch: 2 })
    expect([cloud.zones(), stored(cloud, 'pz-2')]).toEqual([['pz-2'], ['EpochMeta']])
  })

  test('that failed half way is finished after a restart, above every generation ever seen', async () => {
    const { cloud, mac } = await syncedPair()
    // Generation 5 has no epoch-meta, so the device stays on 1 but remembers the number. Once the
    // zone is gone, the purge still aims at 5 + 1 = 6, not at 2.
    cloud.makeZone(5, 'fresh')
    cloud.remove([META], 'pz-5')
    expect(await mac.report()).toEqual({ action: 'sync', epoch: 1 })
    expect(await mac.driver.initiate(HERE)).toEqual({ status: 'notReady', reason: 'newerGeneration' })
    cloud.loseZone('pz-5')
    // By now the mark is saved and `pz-6` is made, with `pz-1` still there. The resumed purge
    // repeats the creation, deletes generation 1 and clears the device. The mark does not record
    // `deleteKeys`, so the resumed clear asks for false.
    cloud.failNext('deleteZone', { kind: 'network' })
    expect(await mac.driver.initiate({ ...HERE, deleteKeys: true })).toEqual({
      status: 'offline',
      reason: 'deleteZone',
    })
    mac.restart()
    expect(await mac.sync()).toMatchObject({ status: 'held', purge: { action: 'purged', epoch: 6 } })
    expect([cloud.zones(), mac.clears]).toEqual([['pz-6'], [{ origin: 'settings', deleteKeys: false }]])
  })

  test('is void once something was written after its mark, and that is not lost', async () => {
    const { cloud, mac } = await syncedPair()
    cloud.failNext('createZone', { kind: 'serverError' })
    expect(await mac.driver.initiate(HERE)).toEqual({ status: 'failed', reason: 'createZone' })
    // The mark was taken at one write and the count is now two. The cycle voids the mark and
    // decides again on the same survey, which gives an ordinary sync with the notice attached.
    mac.addFolder('Later')
    expect(await mac.report()).toEqual({ action: 'sync', epoch: 1, notice: 'purgeVoided' })
    expect(await mac.report()).toEqual({ action: 'sync', epoch: 1 })
    expect([mac.folders, mac.clears]).toEqual([['Later', 'Shared'], []])
  })

  test('deletes nothing while its mark is not on disk, or its zone does not say "purge"', async () => {
    const { cloud, mac } = await syncedPair()
    // With the disk failing, the purge stops at storing its mark, before any zone is requested.
    // The mark is reverted in memory too, or the next `initiate` would be refused as
    // `purgePending`.
    mac.diskFails = true
    expect(await mac.driver.initiate(HERE)).toEqual({ status: 'failed', reason: 'marker' })
    mac.diskFails = false
    dropNewMetas(cloud, 'pz-2')
    const before = asked(cloud, 'createZone')
    expect(await mac.driver.initiate(HERE)).toEqual({ status: 'failed', reason: 'metaUnreadable' })
    expect(await mac.report()).toEqual({ action: 'held', epoch: 1, why: 'metaMissing' })
    // The initiator uses up its five attempts in one call. The cycle after it reads the epoch-meta
    // once more but asks for no zone, so the count stays at five.
    expect(asked(cloud, 'createZone') - before).toBe(5)
    // A readable epoch-meta that says "fresh" means the number belongs to someone else. The
    // resumed purge drops its mark and holds for that cycle; the next one joins generation 2 and
    // uploads the folder that was never cleared.
    cloud.makeZone(2, 'fresh')
    expect(await mac.report()).toEqual({ action: 'held', epoch: 1, why: 'contended' })
    expect(await mac.report()).toEqual({ action: 'joined', epoch: 2 })
    expect([asked(cloud, 'deleteZone'), mac.clears, stored(cloud, 'pz-2')]).toEqual([
      0,
      [],
      ['EpochMeta', 'Folder'],
    ])
  })

  test('that ends under a cycle is not taken for a lost zone', async () => {
    const { mac } = await syncedPair()
    let cycle: Promise<unknown> | undefined
    const createZone = mac.port.createZone.bind(mac.port)
    vi.spyOn(mac.port, 'createZone').mockImplementationOnce((...zone) => {
      // Set up here because the purge has already done its own listing. The cycle's listing waits
      // for the purge to end and then returns the outdated `pz-1`; the driver notices that its
      // generation changed from 1 to 2 meanwhile and surveys again.
      vi.spyOn(mac.port, 'listZones').mockImplementationOnce(() => purge.then(() => ['pz-1']))
      cycle = mac.report()
      return createZone(...zone)
    })
    const purge = mac.driver.initiate(HERE)
    expect(await purge).toEqual({ status: 'done' })
    expect(await cycle).toEqual({ action: 'sync', epoch: 2 })
  })

  test('runs only once when asked twice, and can leave the clearing to its caller', async () => {
    const { cloud, mac } = await syncedPair()
    // Both calls pass the first refusal check, as neither is running yet. The second check, after
    // the network answers, lets the first call through and turns the other away.
    const both = [1, 2].map(() => mac.driver.initiate({ localClear: 'caller' }))
    expect(await Promise.all(both)).toEqual([{ status: 'cloudDone' }, { status: 'busy' }])
    expect([cloud.zones(), mac.folders]).toEqual([['pz-2'], ['Shared']])
    expect(mac.saved?.purge?.purgePending).toEqual({ fromEpoch: 1, toEpoch: 2, writeMark: 1 })
  })

  test.each<[object, (cloud: MemoryCloud, mac: Device) => void]>([
    [{ status: 'switchOff' }, (_, mac) => mac.engine.setEnabled(false)],
    [{ status: 'notActive' }, (_, mac) => mac.driver.reset()],
    [{ status: 'notReady', reason: 'noCycleYet' }, (_, mac) => mac.restart()],
    [{ status: 'offline', reason: 'account' }, (cloud) => cloud.signIn(null)],
    [{ status: 'notReady', reason: 'accountChanged' }, (cloud) => cloud.signIn('somebody-else')],
    [{ status: 'notReady', reason: 'zoneMissing' }, (cloud) => cloud.loseZone()],
    [{ status: 'offline', reason: 'probe' }, (cloud) => cloud.failNext('listZones', 'crash')],
  ])('is refused with %j', async (result, arrange) => {
    const { cloud, mac } = await syncedPair()
    arrange(cloud, mac)
    expect(await mac.driver.initiate(HERE)).toEqual(result)
    expect([mac.driver.snapshot.purgePending, asked(cloud, 'deleteZone')]).toEqual([null, 0])
  })
})

describe('a device that was away during a purge', () => {
  async function pausedDevice() {
    const { cloud, mac, other } = await syncedPair()
    other.engine.setEnabled(false)
    await mac.driver.initiate(HERE)
    other.engine.setEnabled(true)
    // Turning the switch on does not pause anything by itself. The pause begins with the next
    // cycle's survey, so there is no question to answer yet.
    expect(await other.driver.resolve()).toBe('notWaiting')
    expect(await other.report()).toMatchObject({ action: 'paused', epoch: 1, notice: 'purgeWhileAway' })
    return { cloud, mac, other }
  }

  test('keeps its data, and asks again only after its switch was off', async () => {
    const { other } = await pausedDevice()
    expect(await other.report()).not.toHaveProperty('notice')
    // An unknown choice is refused and must leave the pause as it was, so that the valid answer
    // below still applies.
    expect(await other.driver.resolve('shrug')).toBe('notWaiting')
    expect(await other.driver.resolve('turnOff')).toBe('applied')
    expect((await other.sync()).status).toBe('disabled')
    other.engine.setEnabled(true)
    expect(await other.report()).toHaveProperty('notice', 'purgeWhileAway')
    expect([other.folders, other.clears]).toEqual([['Shared'], []])
  })

  test('may upload it to a generation of its own, which the other joins without a wipe', async () => {
    const { mac, other } = await pausedDevice()
    mac.addFolder('New')
    await mac.sync()
    // The default answer makes generation 3, above the purged 2, with the reason "fresh". That
    // reason is why the other device joins and keeps its folder "New" instead of wiping itself.
    expect(await other.driver.resolve()).toBe('applied')
    await other.sync()
    expect(await mac.report()).toEqual({ action: 'joined', epoch: 3 })
    await other.sync()
    for (const device of [mac, other]) expect(device.folders).toEqual(['New', 'Shared'])
  })

  test('may clear itself and join', async () => {
    const { other } = await pausedDevice()
    expect(await other.driver.resolve('clearLocal')).toBe('applied')
    expect(await other.report()).toEqual({ action: 'joined', epoch: 2 })
    expect([other.folders, other.clears]).toEqual([[], [{ origin: 'choice', deleteKeys: false }]])
  })

  test('is asked again when a purge overtakes its upload', async () => {
    const { cloud, mac, other } = await pausedDevice()
    // The intent to create generation 3 is stored before the request fails. The second purge then
    // takes 2 + 1 = 3 as well, so the device finds its number used for a purge and must not upload
    // there.
    cloud.failNext('createZone', { kind: 'network' })
    await expect(other.driver.resolve()).rejects.toThrow('network')
    await mac.driver.initiate(HERE)
    expect(await other.report()).toMatchObject({ action: 'paused', notice: 'purgeWhileAway' })
    expect(stored(cloud, 'pz-3')).toEqual(['EpochMeta'])
  })
})

test('a lost zone pauses and is never made again; one that comes back is synced', async () => {
  const { cloud, mac } = await syncedPair()
  // One vanished zone makes the driver decide anew and run the body again, which succeeds. With
  // two in a row the retry fails as well, and the error goes up.
  cloud.failNext('pull', { kind: 'zoneNotFound' })
  expect((await mac.sync()).status).toBe('ok')
  cloud.failNext('pull', { kind: 'zoneNotFound' }, { times: 2 })
  expect(await mac.sync()).toMatchObject({ status: 'error', errorKind: 'zoneNotFound' })
  cloud.loseZone()
  expect(await mac.report()).toMatchObject({ action: 'paused', why: 'zoneLost', notice: 'zoneLost' })
  expect(await mac.report()).not.toHaveProperty('notice')
  expect(cloud.zones()).toEqual([])
  cloud.makeZone(1, 'fresh')
  expect(await mac.report()).toEqual({ action: 'sync', epoch: 1 })
})

test('a new device trusts only a zone with an epoch-meta, and gives up repairing its own', async () => {
  const cloud = new MemoryCloud()
  dropNewMetas(cloud, 'pz-1')
  const [maker, newcomer] = [new Device(cloud), new Device(cloud)]
  const held = { action: 'held', epoch: 0, why: 'metaMissing' }
  // Cycles one to five each ask for the zone and fail to read its epoch-meta. Six and seven hold
  // before asking, which is why the count below is five.
  for (let cycle = 0; cycle < 7; cycle += 1) expect(await maker.report()).toEqual(held)
  expect(await newcomer.report()).toEqual(held)
  expect(asked(cloud, 'createZone')).toBe(5)
  cloud.makeZone(1, 'fresh')
  // The higher number must not win by itself: generation 2 loses its epoch-meta, so the newcomer
  // settles on 1.
  cloud.makeZone(2, 'fresh')
  cloud.remove([META], 'pz-2')
  expect(await newcomer.report()).toEqual({ action: 'joined', epoch: 1 })
})
