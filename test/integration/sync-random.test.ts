/** Two computers do random things amid failures and rare accidents. In the end both must hold the same. */
import { cpSync, existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { FOLDERS_FILE_NAME } from '../../src/main/data/folders/folders-file'
import type { SyncHostDeps } from '../../src/sync/host/host-types'
import { projectForSync } from '../../src/sync/projection/project'
import { MemoryCloud } from '../support/cloud/memory-cloud'
import { type SyncDevice, savedView, startDevice } from '../support/cloud/sync-device'
import { HandClock } from '../support/hand-clock'
import { scratchFolder } from '../support/scratch-folder'

const STEPS = 160
/**
 * The clock moves only when told to, so recover steps it by this much to get past a wait between
 * attempts.
 */
const LONGEST_BACKOFF_MS = 300_000

/**
 * Holds what the actions share: one cloud, one clock, two devices, and the record of what must
 * survive. The draws come from the seed, yet real file work and turns of the event loop also
 * decide where a cycle is met.
 */
class World {
  readonly cloud = new MemoryCloud({ pageSize: 3, maxBatch: 5 })
  readonly clock = new HandClock()
  /**
   * Must stay below cloud and clock, since start hands both over while the fields are being set.
   * Crash and restart replace an entry, so a device kept from before is stale afterwards and has
   * to be looked up here again.
   */
  readonly devices: [SyncDevice, SyncDevice] = [this.start(scratchFolder()), this.start(scratchFolder())]
  /** The questions that nobody deleted: who made each, and its last edit. */
  readonly living = new Map<string, { readonly side: number; readonly eventSeq: number }>()
  /** Then sync can write neither a question nor its sidecar. */
  diskIsFull = false
  private readonly cycles: Promise<unknown>[] = []

  constructor(private seed: number) {}

  below(limit: number): number {
    // Math.imul keeps the low 32 bits and the shift makes them unsigned, so the quotient lies from
    // 0 up to but not including 1, and the result from 0 to limit - 1. Seed 1 becomes
    // 1,015,568,748, about 0.2365 of the range, so below(3000) gives 709.
    this.seed = (Math.imul(this.seed, 1_664_525) + 1_013_904_223) >>> 0
    return Math.floor((this.seed / 2 ** 32) * limit)
  }

  withOneOf<Item>(items: readonly Item[], use: (item: Item) => unknown): void {
    // For an empty list below(0) gives 0, nothing is found there, and use is not called. Only
    // undefined counts as nothing: null is a proper item, which the filing of questions relies on.
    const item = items[this.below(items.length)]
    if (item !== undefined) use(item)
  }

  /** Not waited for, so that the following steps fall into the middle of it. */
  beginCycle(device: SyncDevice): void {
    this.cycles.push(device.host.syncNow())
  }

  async quiet(): Promise<void> {
    // Emptying the list in the same step means that no cycle is awaited twice, and one begun
    // during the wait belongs to the next call. A cycle that rejects fails the run here.
    await Promise.all(this.cycles.splice(0))
  }

  /** The next start finds the files as they are at this moment, whatever was under way. */
  async crash(side: 0 | 1): Promise<void> {
    const { userData, host } = this.devices[side]
    const survived = scratchFolder()
    // Copied before the old host is paused, so whatever pausing still writes lands in the folder
    // left behind. The copy is synchronous, so no other step of this process comes between two of
    // its files.
    cpSync(userData, survived, { recursive: true })
    await host.pauseForClear()
    this.devices[side] = this.start(survived)
  }

  async restart(
    side: 0 | 1,
    meanwhile: (sidecar: string) => void = () => {},
    machine?: string,
  ): Promise<void> {
    const { userData, host, meta } = this.devices[side]
    // The order matters: meanwhile alters files that the old host must have finished with, and the
    // new start must find them altered.
    await host.dispose()
    meanwhile(meta.file)
    this.devices[side] = this.start(userData, machine)
  }

  private start(userData: string, machine?: string): SyncDevice {
    const adjust = (deps: SyncHostDeps) => this.onThisDisk(deps)
    return startDevice({ userData, cloud: this.cloud, clock: this.clock, machine, adjust })
  }

  private onThisDisk({ meta, library }: SyncHostDeps): Partial<SyncHostDeps> {
    const unlessFull = <Input extends unknown[]>(write: (...input: Input) => void) => {
      // The flag is read at each write, not at the start, so turning it on also hits devices and
      // cycles already under way, on both sides.
      return (...input: Input) => {
        if (this.diskIsFull) throw new Error('disk full')
        write(...input)
      }
    }
    // Bound, because the wrapper calls the function without its object. The sidecar's save is
    // exchanged in place, whereas the library is handed back as an altered copy.
    meta.save = unlessFull(meta.save.bind(meta))
    return { library: { ...library, write: unlessFull(library.write) } }
  }
}

/**
 * The main loop awaits the result, so an action that returns a promise holds up the next step. One
 * that begins a cycle returns nothing and therefore does not.
 */
type Action = (world: World, device: SyncDevice, side: 0 | 1) => unknown

/** By creation, since the ids differ from run to run. */
const questionsOf = ({ store }: SyncDevice) =>
  store
    .list()
    .sort((a, b) => a.createdAt - b.createdAt)
    .map(({ questionId }) => questionId)
const foldersOf = ({ folders }: SyncDevice) => folders.list().folders.map(({ id }) => id)

const ask: Action = (world, device, side) => {
  const now = world.clock.now()
  const questionId = device.save(savedView({ title: `Question ${now}`, createdAt: now, updatedAt: now }))
  // Counts from 1, and edit raises it by one each time. The end compares this number with the one
  // in the files, so an edit lost on the way shows up.
  world.living.set(questionId, { side, eventSeq: 1 })
}

/**
 * Only the side that made a question edits it. If the file says 5000 and the clock was set back to
 * 3000, the edit is stamped 5001.
 */
const edit: Action = (world, device, side) =>
  world.withOneOf(
    [...world.living].filter(([, made]) => made.side === side),
    ([questionId, { eventSeq }]) => {
      // After a lost sidecar, the later file is told by this time, also when the clock was set back.
      const updatedAt = Math.max(world.clock.now(), (device.store.read(questionId)?.updatedAt ?? 0) + 1)
      device.edit(questionId, { eventSeq: eventSeq + 1, updatedAt })
      world.living.set(questionId, { side, eventSeq: eventSeq + 1 })
    },
  )

/**
 * Picks from what the device holds, so either side may delete the other's questions. The entry
 * leaves living at once, and the maker no longer edits it, even if its own copy is still there.
 */
const remove: Action = (world, device) =>
  world.withOneOf(questionsOf(device), (questionId) => {
    device.remove(questionId)
    world.living.delete(questionId)
  })

const file: Action = (world, device) =>
  world.withOneOf(questionsOf(device), (questionId) =>
    world.withOneOf([...foldersOf(device), null], (folderId) => device.folders.move([questionId], folderId)),
  )

const fail: Action = (world) =>
  world.withOneOf(['*', 'pull', 'push', 'commit', 'fetchRecords'] as const, (op) =>
    world.cloud.failNext(op, world.below(2) === 0 ? 'crash' : { kind: 'network' }, {
      applied: world.below(2) === 0,
    }),
  )

/**
 * The weights add up to 44 tickets, of which 12 begin a cycle and 3 wait for those begun, so
 * cycles often overlap with other steps.
 */
const ACTIONS: readonly (readonly [weight: number, Action])[] = [
  [5, ask],
  [6, edit],
  [2, remove],
  [5, file],
  [2, (world, { folders }) => folders.create(`Folder ${world.clock.now()}`)],
  [
    2,
    (world, device) =>
      world.withOneOf(foldersOf(device), (id) => device.folders.rename(id, `${world.clock.now()}`)),
  ],
  [1, (world, device) => world.withOneOf(foldersOf(device), (id) => device.folders.remove(id))],
  [3, fail],
  [12, (world, device) => world.beginCycle(device)],
  [3, (world) => world.quiet()],
  [1, (world, { host, meta }) => meta.degraded === null && host.setEnabled(world.below(3) > 0)],
  [1, (world, _device, side) => world.restart(side)],
  [1, (world, _device, side) => world.crash(side)],
]

const damageSidecar: Action = (world, { meta }, side) =>
  meta.exists && world.restart(side, (file) => writeFileSync(file, '{'))

const refuseSnapshot: Action = (world, { meta }, side) =>
  world.restart(side, (file) => {
    // Asked only after the old host is disposed of, as the file may have changed until then. The
    // sidecar must exist and be readable, or the parse below would throw. Everything in it but the
    // snapshot is kept.
    if (!meta.exists || meta.degraded !== null) return
    const snapshot = { boundAccountId: 'account-1', changeToken: null, pendingKeys: ['?'] }
    writeFileSync(file, JSON.stringify({ ...JSON.parse(readFileSync(file, 'utf8')), snapshot }))
  })

/** The tombstone is recorded, but the disk refuses to remove the file. Without a tombstone nobody tries again. */
const removeInVain: Action = (world, device) =>
  world.withOneOf(questionsOf(device), (questionId) => {
    device.host.onLocalDelete(questionId)
    // No entry after the call means that no tombstone was left, so the file is removed the
    // ordinary way. Otherwise it stays on the disk for sync to remove.
    if (device.meta.data.conversations[questionId] === undefined) device.remove(questionId)
    world.living.delete(questionId)
  })

const fillDisk: Action = async (world, device, side) => {
  world.diskIsFull = true
  // Gives the cycle something new to record while the disk is full. The cycle is awaited before
  // there is room again, so all of it meets the full disk.
  ask(world, device, side)
  await device.host.syncNow()
  world.diskIsFull = false
}

const damageFolders: Action = (world, { store }, side) =>
  existsSync(store.root) && world.restart(side, () => writeFileSync(join(store.root, FOLDERS_FILE_NAME), '{'))

/**
 * Each is as likely as the others. The clock jumps by whole hours from -4 to +4: a draw of 0 sets
 * it back by 14,400,000 ms, a draw of 4 leaves it alone.
 */
const ACCIDENTS: readonly Action[] = [
  refuseSnapshot,
  removeInVain,
  fillDisk,
  ({ cloud }) => cloud.zones().length > 0 && cloud.expireTokens(),
  (world) => world.clock.advance((world.below(9) - 4) * 3_600_000),
  (world, _device, side) => world.restart(side, undefined, `${world.below(1000)}`),
]

/** No life has those of both lists: what only a sidecar and the cloud or the folder file knew would be gone. */
const LOSSES: readonly [readonly Action[], readonly Action[]] = [
  [damageSidecar],
  [damageFolders, ({ cloud }) => cloud.loseZone()],
]

/** Whatever has stopped sync goes on as soon as the user asks for it. */
async function recover(world: World, side: 0 | 1): Promise<void> {
  const { meta, folders } = world.devices[side]
  if (meta.degraded !== null || folders.degraded() !== null) await world.restart(side)
  // Taken anew, since the restart above may have put another device in this place.
  const { host } = world.devices[side]
  host.setEnabled(true)
  for (let attempt = 0; attempt < 4; attempt += 1) {
    const { status } = await host.syncNow()
    if (status === 'ok') return
    // Only a lost zone needs sync turned off first; the line below then turns it on again. If four
    // attempts do not suffice, the loop simply ends and the rounds in the test fail on the status.
    if (status === 'zoneLost') host.setEnabled(false)
    host.setEnabled(true)
    // A wait begins anew when the clock is found to have been set back.
    world.clock.advance(LONGEST_BACKOFF_MS)
  }
}

function holdings(device: SyncDevice) {
  const { folders, assignments } = device.folders.list()
  // Compares the projection for sync, not the whole file. A file that cannot be read becomes the
  // projection of an empty object, which then differs from the other side's instead of throwing
  // here.
  const views = questionsOf(device).map((id) => projectForSync(device.store.read(id) ?? {}))
  return { folders, assignments, views }
}

test.for([1, 2, 3, 4, 5, 6, 7, 8])('both sides end equal and nothing is lost (seed %i)', async (seed) => {
  const world = new World(seed)
  const { cloud, clock, devices } = world
  const lottery = ACTIONS.flatMap(([weight, action]) => Array<Action>(weight).fill(action))
  const accidents = [...ACCIDENTS, ...LOSSES[seed % 2 === 0 ? 0 : 1]]
  for (const { host } of devices) host.setEnabled(true)

  for (let step = 0; step < STEPS; step += 1) {
    // At least 1 ms passes per step, so two questions share a creation time only if the clock was
    // set back in between.
    clock.advance(1 + world.below(3000))
    const side = world.below(2) === 0 ? 0 : 1
    const draw = world.below(20) === 0 ? accidents : lottery
    await draw[world.below(draw.length)]?.(world, devices[side], side)
    // Lets the cycles under way advance by none to three turns, so the next step meets them at
    // varying points.
    for (let turns = world.below(4); turns > 0; turns -= 1) await nextTurn()
  }

  // Cycles still running must end before the faults are cleared and the devices possibly
  // restarted.
  await world.quiet()
  cloud.clearFaults()
  await recover(world, 0)
  await recover(world, 1)
  // One round is not enough: what the second device sends in it reaches the first only in the
  // next.
  for (let round = 0; round < 4; round += 1) {
    for (const { host } of devices) expect((await host.syncNow()).status).toBe('ok')
  }

  const [mac, phone] = devices.map(holdings)
  expect(phone).toEqual(mac)
  const kept = mac?.views.map(({ questionId, eventSeq }) => [questionId, eventSeq])
  // The clock may have gone back between two questions.
  expect(kept?.toSorted()).toEqual(
    [...world.living].map(([questionId, { eventSeq }]) => [questionId, eventSeq]).toSorted(),
  )
  for (const [questionId, { side }] of world.living) {
    // A question made by side 0 must give false, true: foreign only where it was not made, even
    // after crashes and restarts.
    expect(devices.map(({ host }) => host.isForeign(questionId))).toEqual([side !== 0, side !== 1])
  }
  expect(devices.map(({ host }) => host.status().pending)).toEqual([0, 0])
})
