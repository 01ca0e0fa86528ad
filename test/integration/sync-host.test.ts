/** The sync host with its real engine, question store and folder service, against the stand-in cloud. */
import { cpSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import { connectInMemory } from '../../src/main/data/index/connection'
import { FOLDERS_CHANGED_ID } from '../../src/shared/library'
import { Stamp } from '../../src/shared/stamps'
import type { SyncHostDeps } from '../../src/sync/host/host-types'
import { SyncMetaStore } from '../../src/sync/host/sidecar/meta-store'
import type { CloudRecord } from '../../src/sync/protocol/cloud-record'
import { bodyToRecord } from '../../src/sync/records/body-size'
import { MemoryCloud } from '../support/cloud/memory-cloud'
import { type DeviceSetup, type SyncDevice, savedView, startDevice } from '../support/cloud/sync-device'
import { eventually } from '../support/eventually'
import { HandClock } from '../support/hand-clock'
import { scratchFolder } from '../support/scratch-folder'

/**
 * Stands for the phone in the stamps of typed names. Some tests also use it as an id that no saved
 * question has.
 */
const PHONE_APP = '11111111-1111-4111-8111-111111111111'
const RUNNING = { ...savedView().run, status: 'running' } as const

/**
 * Builds one cloud and one clock for a test, so devices share state within a test and never across
 * tests. `start` leaves the switch as the profile has it, while `on` also turns it on.
 */
function world() {
  const cloud = new MemoryCloud()
  const clock = new HandClock()
  const start = (adjust?: DeviceSetup['adjust'], userData = scratchFolder()) =>
    startDevice({ userData, cloud, clock, adjust })
  const on = (adjust?: DeviceSetup['adjust'], userData?: string) => {
    const device = start(adjust, userData)
    device.host.setEnabled(true)
    return device
  }
  // The old host is disposed before `meanwhile` runs, so the callback can damage or replace files
  // without that host being at work on them. The new device opens the same profile, and what it
  // knows of the past must come from disk or cloud. Because it goes through `on`, sync is switched
  // on again. Tests that need it off use `start`.
  const restarted = async (device: SyncDevice, meanwhile = () => {}, adjust?: DeviceSetup['adjust']) => {
    await device.host.dispose()
    meanwhile()
    return on(adjust, device.userData)
  }
  // Throws when there is no such record. Tests use that error to prove that a text has left the
  // cloud.
  const recordOf = (recordType: string, questionId: string): CloudRecord => {
    const record = cloud
      .records()
      .find((each) => each.recordType === recordType && each.recordName.startsWith(questionId))
    if (record === undefined) throw new Error(`no ${recordType} in the cloud`)
    return record
  }
  // Changes a record in the cloud behind the devices' backs. Fields that are not named keep their
  // values, so a test can alter a text without its revision, or the reverse.
  const rewrite = (recordType: string, questionId: string, fields: object) => {
    const record = recordOf(recordType, questionId)
    cloud.put([{ ...record, fields: { ...record.fields, ...fields } }])
  }
  // Acts as a user who types a name on the phone. The stamp lies one millisecond after the shared
  // clock, so it is later than a stamp made at the current time. The name and its user-set flag
  // get the same stamp because they change together.
  const typeName = (questionId: string, shortTitle: string) => {
    const stamp = new Stamp(clock.now() + 1, 0, PHONE_APP).encode()
    const stamps = { shortTitleStamp: stamp, shortTitleUserSetStamp: stamp }
    rewrite('Conversation', questionId, { shortTitle, shortTitleUserSet: true, ...stamps })
  }
  return { cloud, clock, start, on, restarted, recordOf, rewrite, typeName }
}

/**
 * Runs the cycles one after another in the order given, so a device pulls only what those before
 * it have sent. Naming a device twice lets it see what came in between. Each cycle must end `ok`,
 * which also proves that sync is on and not paused.
 */
async function syncAll(...devices: SyncDevice[]): Promise<void> {
  for (const { host } of devices) expect((await host.syncNow()).status).toBe('ok')
}

const fileOf = ({ store }: SyncDevice, questionId: string) => join(store.root, questionId, 'question.json')

/** Has `before` run ahead of every question that sync writes. */
const beforeWrite =
  (before: () => void) =>
  ({ library }: SyncHostDeps): Partial<SyncHostDeps> => ({
    library: {
      ...library,
      // The callback runs first, so when it throws, the file of that question is not written.
      write: (view) => {
        before()
        library.write(view)
      },
    },
  })

describe('the switch', () => {
  test('sync that was never on leaves no file and asks nothing; switched on, it sends what is there', async () => {
    const { cloud, start, on } = world()
    const mac = start()
    const kept = mac.save(savedView())
    const running = mac.save(savedView({ run: RUNNING }))
    // Saved and removed while sync is off, this question must leave nothing behind to send later.
    mac.remove(mac.save(savedView()))
    const { folder } = mac.folders.create('Work')
    mac.folders.move([kept], folder.id)
    expect((await mac.host.syncNow()).status).toBe('disabled')
    expect([existsSync(mac.meta.file), cloud.requests()]).toEqual([false, []])

    mac.host.setEnabled(true)
    const phone = on()
    await syncAll(mac, phone)
    // Only the finished question arrives. The running one is held back, and the removed one never
    // shows up.
    expect(phone.store.list().map(({ questionId }) => questionId)).toEqual([kept])
    expect(phone.folders.list().assignments).toEqual({ [kept]: folder.id })
    expect(phone.pushed.map(({ questionId }) => questionId)).toEqual([kept, FOLDERS_CHANGED_ID])
    // Foreign means received from another device. The same question is therefore foreign on the
    // phone and not on the computer that saved it.
    expect([phone.host.isForeign(kept), mac.host.isForeign(kept), mac.host.isForeign(running)]).toEqual([
      true,
      false,
      false,
    ])
  })

  test('a question that is being removed while sync takes up the library is not sent', async () => {
    const { cloud, start } = world()
    const mac = start()
    const questionId = mac.save(savedView())
    // The file outlasts this for as long as the chat service waits for the question's work.
    mac.host.onLocalDelete(questionId)
    mac.host.setEnabled(true)
    await syncAll(mac)
    expect(JSON.stringify(cloud.records())).not.toContain(questionId)
  })

  test('edits and deletes of a run with the switch off are sent when it is on again', async () => {
    const { on, start } = world()
    const [first, phone] = [on(), on()]
    const [edited, deleted] = [first.save(savedView()), first.save(savedView())]
    await syncAll(first, phone)
    first.host.setEnabled(false)
    await first.host.dispose()

    // Uses `start`, since `on` would turn the switch on before the changes are made. One edit and
    // one deletion then count as two pending, although sync is off.
    const mac = start(undefined, first.userData)
    mac.edit(edited, { eventSeq: 2 })
    mac.remove(deleted)
    expect(mac.host.status()).toMatchObject({ enabled: false, pending: 2 })
    mac.host.setEnabled(true)
    await syncAll(mac, phone)
    expect([phone.store.read(edited)?.eventSeq, phone.store.read(deleted)]).toEqual([2, null])
    // A removal is announced to the phone's listeners as a push whose view is null.
    expect(phone.pushed.at(-1)).toEqual({ questionId: deleted, view: null })
  })

  test('a switch or a delete that cannot be saved is refused and leaves no trace', async () => {
    const { on } = world()
    const [mac, phone] = [on(), on()]
    const questionId = mac.save(savedView())
    await syncAll(mac)
    // From here the sidecar cannot be written. Both calls must throw, and neither may leave a
    // change in memory that a later save would carry to disk.
    const save = vi.spyOn(mac.meta, 'save').mockImplementation(() => {
      throw new Error('disk full')
    })
    expect(() => mac.host.setEnabled(false)).toThrow('disk full')
    expect(() => mac.remove(questionId)).toThrow('disk full')
    save.mockRestore()
    // The `ok` that `syncAll` demands shows that the switch is still on. The phone receiving the
    // question shows that no deletion was sent.
    await syncAll(mac, phone)
    expect([mac, phone].map(({ store }) => store.read(questionId)?.questionId)).toEqual([
      questionId,
      questionId,
    ])
  })

  test('a lost zone pauses sync, also over a restart, until the user switches it off and on', async () => {
    const { cloud, on, restarted, recordOf } = world()
    const first = on()
    const questionId = first.save(savedView())
    await syncAll(first)
    cloud.loseZone()
    expect((await first.host.syncNow()).status).toBe('zoneLost')
    // The restart switches sync on again, but it was on already, so the pause holds. Only going
    // off and then on lifts it.
    const mac = await restarted(first)
    expect((await mac.host.syncNow()).status).toBe('zoneLost')
    mac.host.setEnabled(false)
    mac.host.setEnabled(true)
    await syncAll(mac)
    // The new zone starts empty, so the question is sent again and its count begins at 1.
    expect(recordOf('QuestionBody', questionId).fields.revision).toBe(1)
  })
})

test('after a change of account, an old folder goes with the first question that is filed in it', async () => {
  const { cloud, on, restarted } = world()
  const first = on()
  const [used, unused] = ['Work', 'Home'].map((name) => first.folders.create(name).folder.id)
  first.save(savedView())
  await syncAll(first)
  cloud.signIn('account-2')
  expect((await first.host.syncNow()).status).toBe('accountChanged')
  // With `uploadLocal: false` the questions and folders that are already here do not go to the new
  // account by themselves.
  await first.host.resolveAccountChange({ uploadLocal: false })
  await syncAll(first)

  const mac = await restarted(first)
  const filed = mac.save(savedView())
  // Filing the new question is what makes the old folder needed in this account. The `?? null`
  // only satisfies the type of a destructured array element.
  mac.folders.move([filed], used ?? null)
  const phone = on()
  await syncAll(mac, phone)
  expect(phone.folders.list().assignments).toEqual({ [filed]: used })
  expect(phone.folders.list().folders.map(({ id }) => id)).not.toContain(unused)
  mac.edit(filed, { eventSeq: 2 })
  // The edit counts two pushes. The folder went along earlier and adds nothing to the count.
  expect((await mac.host.syncNow()).pushed).toBe(2)
})

describe('after a change of account, an old question', () => {
  // Leaves `mac` signed in to a second account with one old question filed in `work`, which the
  // new cloud does not hold. The phone is on but has not synced, so what it gets later comes from
  // the new account alone.
  async function changed() {
    const { cloud, on } = world()
    const mac = on()
    const [work, home] = [mac.folders.create('Work').folder.id, mac.folders.create('Home').folder.id]
    const old = mac.save(savedView())
    mac.folders.move([old], work)
    await syncAll(mac)
    cloud.signIn('account-2')
    expect((await mac.host.syncNow()).status).toBe('accountChanged')
    await mac.host.resolveAccountChange({ uploadLocal: false })
    await syncAll(mac)
    return { cloud, mac, phone: on(), old, work, home }
  }

  test('that the user files anew goes there with its text and its folder', async () => {
    const { mac, phone, old, home } = await changed()
    // The user moves the question himself, and that counts as a change to it. It therefore goes to
    // the new account whole, with its text and not just the filing.
    mac.folders.move([old], home)
    await syncAll(mac, phone)
    expect(phone.store.read(old)?.questionId).toBe(old)
    expect(phone.folders.list().assignments).toEqual({ [old]: home })
  })

  test.for(['here', 'on the phone'])('stays here when its folder is deleted %s', async (where) => {
    const { cloud, mac, phone, old, work } = await changed()
    // A new question in the same folder takes that folder to the cloud. Without it the phone would
    // have no `work` to delete.
    const filed = mac.save(savedView())
    mac.folders.move([filed], work)
    await syncAll(mac, phone)
    const { folders } = where === 'here' ? mac : phone
    folders.remove(work)
    // Two rounds let the deletion travel in either direction and give each device a cycle after
    // the other has answered.
    await syncAll(phone, mac, phone, mac)
    expect(mac.folders.list().assignments).toEqual({})
    // The old question lost its folder as a side effect and not because the user filed it. That
    // must not count as a change that sends it.
    expect(JSON.stringify(cloud.records())).not.toContain(old)

    // A real edit does send it, and by then it belongs to no folder.
    mac.edit(old, { eventSeq: 2 })
    await syncAll(mac, phone)
    expect(phone.store.read(old)?.eventSeq).toBe(2)
    expect(phone.folders.list().assignments).toEqual({})
  })
})

test.for([false, true])(
  'after a change of account, what was here before stays here and is no lost cloud copy (snapshot refused: %s)',
  async (refused) => {
    const { cloud, on, restarted } = world()
    const first = on()
    const [old, continued] = [first.save(savedView()), first.save(savedView())]
    await syncAll(first)
    cloud.signIn('account-2')
    expect((await first.host.syncNow()).status).toBe('accountChanged')
    await first.host.resolveAccountChange({ uploadLocal: false })
    // Editing this question makes it part of the new account, while `old` stays as it was. The
    // rest of the test checks that the two are still told apart.
    first.edit(continued, { eventSeq: 2 })
    await syncAll(first, first)
    // Expired tokens make the device pull from the beginning. It then sees that the cloud lacks
    // `old` and must not take that for a loss.
    cloud.expireTokens()
    const mac = await restarted(first, () => {
      // A pending key of `?` makes the next start refuse the stored snapshot. The knowledge of
      // what stays here has to outlive that too.
      if (refused) first.meta.data.snapshot = { ...first.meta.data.snapshot, pendingKeys: ['?'] }
      first.meta.save()
    })
    await syncAll(mac)

    cloud.loseZone()
    expect((await mac.host.syncNow()).status).toBe('zoneLost')
    // After a lost zone, off and on fills the new zone from this device. Only what belonged to
    // this account may go there, so `continued` is sent and `old` is not.
    mac.host.setEnabled(false)
    mac.host.setEnabled(true)
    await syncAll(mac)
    const held = JSON.stringify(cloud.records())
    expect([held.includes(continued), held.includes(old)]).toEqual([true, false])
  },
)

describe('a cloud copy that another device filled again', () => {
  // The computer has sent `eventSeq` 2 as revision 2, which the phone never pulled. When the zone
  // is lost, the phone fills the new one with its older text. The computer's next cycle finds a
  // zone again, so it ends `ok`, and it has to notice that the copy there is behind its own.
  test('gets the later edit that only this device holds', async () => {
    const { cloud, on, recordOf } = world()
    const [mac, phone] = [on(), on()]
    const questionId = mac.save(savedView())
    await syncAll(mac, phone)
    mac.edit(questionId, { eventSeq: 2 })
    await syncAll(mac)
    cloud.loseZone()
    expect((await phone.host.syncNow()).status).toBe('zoneLost')
    phone.host.setEnabled(false)
    phone.host.setEnabled(true)
    await syncAll(phone)
    await syncAll(mac, phone)
    // Both values are 2: the phone has the later edit, and the cloud counts it as the second
    // revision.
    expect([
      phone.store.read(questionId)?.eventSeq,
      recordOf('QuestionBody', questionId).fields.revision,
    ]).toEqual([2, 2])
  })

  // The computer is at revision 2. The text put in the cloud has a lower or an equal revision, but
  // its `updatedAt` is 1,000,000 ms later than that of the first text. The time of writing has to
  // decide, since the revision alone would let the computer overwrite it.
  test.each([1, 2])(
    'keeps a text that was written later, as on a restored phone, under revision %i',
    async (revision) => {
      const { on, recordOf, rewrite } = world()
      const mac = on()
      const view = savedView()
      const questionId = mac.save(view)
      await syncAll(mac)
      mac.edit(questionId, { eventSeq: 2 })
      await syncAll(mac)
      const viewJSON = JSON.stringify({ ...view, eventSeq: 9, updatedAt: view.updatedAt + 1_000_000 })
      rewrite('QuestionBody', questionId, { revision, viewJSON })
      // The second cycle would reveal a push that the first one had only queued.
      await syncAll(mac, mac)
      expect(recordOf('QuestionBody', questionId).fields).toMatchObject({ revision, viewJSON })
      // The device keeps its own text with `eventSeq` 2 and has nothing left to send, so the two
      // sides do not keep overwriting each other.
      expect([mac.store.read(questionId)?.eventSeq, mac.host.status().pending]).toEqual([2, 0])
    },
  )

  test('keeps such a text also when all that is here waits to be sent, as after a lost sidecar', async () => {
    const { on, restarted, recordOf, rewrite } = world()
    const restored = on()
    const view = savedView()
    const questionId = restored.save(view)
    await syncAll(restored)
    const viewJSON = JSON.stringify({ ...view, eventSeq: 9, updatedAt: view.updatedAt + 1_000_000 })
    rewrite('QuestionBody', questionId, { viewJSON })
    // Without its sidecar the device no longer knows what it has sent, and the question waits to
    // be sent like a new one. The later text in the cloud must still win over it.
    const mac = await restarted(restored, () => rmSync(restored.meta.file))
    await syncAll(mac, mac)
    expect(recordOf('QuestionBody', questionId).fields.viewJSON).toBe(viewJSON)

    mac.edit(questionId, { eventSeq: 2 })
    await syncAll(mac)
    // A fresh edit does replace that text, under revision 2, one above the revision 1 that was
    // there.
    expect(recordOf('QuestionBody', questionId).fields.revision).toBe(2)
  })

  // Two texts share revision 1 here, one on the devices and one put in the cloud. `first` sends
  // its own again as revision 2, which takes the phone back to `eventSeq` 1. The edit after the
  // restart must then become revision 3. Had the sidecar kept 1, the edit would go out as revision
  // 2 and could not be told from the text already there.
  test('gets another text of the same revision again under the next one, which the sidecar keeps', async () => {
    const { on, restarted, recordOf, rewrite } = world()
    const [first, phone] = [on(), on()]
    const view = savedView()
    const questionId = first.save(view)
    await syncAll(first, phone)
    rewrite('QuestionBody', questionId, { viewJSON: JSON.stringify({ ...view, eventSeq: 9 }) })
    await syncAll(phone, first, phone)
    expect(phone.store.read(questionId)?.eventSeq).toBe(1)
    const mac = await restarted(first)
    mac.edit(questionId, { eventSeq: 2 })
    await syncAll(mac, phone)
    expect([
      phone.store.read(questionId)?.eventSeq,
      recordOf('QuestionBody', questionId).fields.revision,
    ]).toEqual([2, 3])
  })
})

test('the text of a deleted question leaves the cloud, also when a later one arrives after the deletion', async () => {
  const { cloud, on, recordOf } = world()
  const mac = on()
  const view = savedView()
  const questionId = mac.save(view)
  await syncAll(mac)
  // Keeps a copy of the body record from before the deletion, to put back later as a text that
  // arrives late.
  const late = recordOf('QuestionBody', questionId)
  mac.remove(questionId)
  await syncAll(mac)
  const viewJSON = JSON.stringify({ ...view, updatedAt: view.updatedAt + 1_000_000 })
  cloud.put([{ ...late, fields: { ...late.fields, viewJSON } }])
  // The late text has a newer `updatedAt`, yet the deletion stands. Two cycles give the device
  // time to see the record and take it away again.
  await syncAll(mac, mac)
  expect(() => recordOf('QuestionBody', questionId)).toThrow('no QuestionBody')
  expect(mac.host.status().pending).toBe(0)
})

test('a question that one device deletes while another files it is no lost cloud copy', async () => {
  const { cloud, on, recordOf } = world()
  const [mac, phone] = [on(), on()]
  const questionId = mac.save(savedView())
  await syncAll(mac, phone)
  // This copy of the record was taken before the deletion and carries no trace of it.
  const filed = recordOf('Conversation', questionId)
  mac.remove(questionId)
  await syncAll(mac)
  // The phone has pulled before the deletion arrived, and pushes after it.
  cloud.put([filed])
  // Makes both devices pull from the start and meet the old record again. Its body is gone by
  // then, and neither device may read that as a lost copy to be filled from its own file.
  cloud.expireTokens()
  await syncAll(phone, mac, phone, mac)
  expect([mac, phone].map(({ store }) => store.read(questionId))).toEqual([null, null])
  expect(() => recordOf('QuestionBody', questionId)).toThrow('no QuestionBody')
})

test('a deletion reaches the other devices, also after a change that was made while the clock was a year ahead', async () => {
  const { clock, on } = world()
  const [mac, phone] = [on(), on()]
  const questionId = mac.save(savedView())
  await syncAll(mac, phone)
  const year = 365 * 24 * 3_600_000
  // The edit is made at the far end of the year, and the clock is then set back. A deletion
  // stamped with the plain clock time would be 31,536,000,000 ms older than the edit and would
  // lose against it.
  clock.advance(year)
  mac.edit(questionId, { eventSeq: 2, updatedAt: clock.now() })
  clock.advance(-year)
  mac.remove(questionId)
  await syncAll(mac, phone)
  expect(phone.store.read(questionId)).toBeNull()
})

test('a deleted question whose file could not be removed goes with the next cycle', async () => {
  const { on } = world()
  const mac = on()
  const questionId = mac.save(savedView())
  await syncAll(mac)
  // Records the deletion without removing the file, as when the removal failed. The next cycle has
  // to finish the work on this device too.
  mac.host.onLocalDelete(questionId)
  await syncAll(mac)
  expect(mac.store.read(questionId)).toBeNull()
})

test('a question that was sent while the disk was full can be deleted before the next start has taken it up', async () => {
  const { on, restarted } = world()
  const first = on()
  const kept = first.save(savedView())
  await syncAll(first, first)
  // The question below still reaches the cloud, because a sidecar that cannot be saved does not
  // stop the cycle. On disk the sidecar knows nothing of it.
  vi.spyOn(first.meta, 'save').mockImplementation(() => {
    throw new Error('disk full')
  })
  const questionId = first.save(savedView())
  await syncAll(first)

  let time = 0
  // Each reading of the timer is one second after the last, so work that measures its own steps
  // seems to have used up its time at once. The removal thus comes while the start still has the
  // library to go through. The real timer returns before the devices sync.
  const slowSteps = vi.spyOn(performance, 'now').mockImplementation(() => (time += 1000))
  const mac = await restarted(first)
  mac.remove(questionId)
  slowSteps.mockRestore()
  const phone = on()
  await syncAll(mac, phone)
  for (const { store } of [mac, phone]) {
    expect(store.list().map((row) => row.questionId)).toEqual([kept])
  }
})

test('a profile copied to another computer becomes a device of its own, with the same questions', async () => {
  const { cloud, clock, on, recordOf } = world()
  const [first, phone] = [on(), on()]
  const [questionId, theirs] = [first.save(savedView()), phone.save(savedView())]
  // The phone goes first, so that `first` pulls its question and holds a foreign one besides its
  // own when the profile is copied.
  await syncAll(phone, first)
  await first.host.dispose()
  const userData = scratchFolder()
  cpSync(first.userData, userData, { recursive: true })

  const mac = startDevice({ userData: first.userData, cloud, clock })
  // The copied sidecar names the same device, and only the machine differs. That difference must
  // give the copy a new id, or two devices would write under one.
  const copy = startDevice({ userData, cloud, clock, machine: 'two' })
  expect(mac.meta.data.deviceId).toBe(first.meta.data.deviceId)
  expect(copy.meta.data.deviceId).not.toBe(first.meta.data.deviceId)
  // The copy still treats the questions of the original as its own, and those of the phone as
  // foreign.
  expect([copy.host.isForeign(questionId), copy.host.isForeign(theirs)]).toEqual([false, true])
  copy.edit(questionId, { eventSeq: 2 })
  await syncAll(copy, mac, copy)
  expect(recordOf('QuestionBody', questionId).fields.revision).toBe(2)
  // The original has taken over the edit of the copy and must not send it back as a change of its
  // own.
  expect((await mac.host.syncNow()).pushed).toBe(0)
})

describe('a lost sidecar', () => {
  test('keeps each question with its owner, and the changes of both sides flowing', async () => {
    const { on, start, restarted } = world()
    const [first, phone] = [on(), on()]
    const [ours, theirs] = [first.save(savedView()), phone.save(savedView())]
    for (const eventSeq of [2, 3, 4]) first.edit(ours, { eventSeq })
    await syncAll(first, phone, first)
    await first.host.dispose()
    // This is cut off in the middle of the JSON and cannot be parsed.
    writeFileSync(first.meta.file, '{"version":1,')

    const damaged = start(undefined, first.userData)
    expect(damaged.host.status()).toMatchObject({ enabled: false, degraded: 'corrupt' })
    // The run that finds the damage refuses to switch sync on. The next start, below, can.
    expect(() => damaged.host.setEnabled(true)).toThrow('sync_meta_unavailable')

    const second = await restarted(damaged)
    await syncAll(second)
    // The sidecar that held the owners is gone, so they have to be worked out anew.
    expect([second.host.isForeign(ours), second.host.isForeign(theirs)]).toEqual([false, true])
    // One more restart proves that the recovered state was also saved. Edits then have to pass in
    // both directions, to 5 for the own question and to 9 for the phone's.
    const mac = await restarted(second)
    mac.edit(ours, { eventSeq: 5 })
    phone.edit(theirs, { eventSeq: 9 })
    await syncAll(mac, phone, mac)
    expect([phone.store.read(ours)?.eventSeq, mac.store.read(theirs)?.eventSeq]).toEqual([5, 9])
  })

  test.for([
    ['before, when that was not sent yet', 'unsent'],
    ['before, when another device has just filed it', 'filed'],
    ['in the run that finds it damaged', 'damaged'],
    ['in the next, with sync off', 'off'],
    ['in the next, with sync on, before anything was pulled', 'on'],
  ] as const)('brings back no question that is deleted %s', async ([, moment]) => {
    const { cloud, on, start, recordOf } = world()
    const [first, phone] = [on(), on()]
    // One question of its own and one from the phone, since either could come back by a different
    // way.
    const deleted = [first.save(savedView()), phone.save(savedView())]
    const kept = first.save(savedView())
    await syncAll(first, phone, first)
    const filed = deleted.map((id) => recordOf('Conversation', id))
    if (moment === 'unsent' || moment === 'filed') for (const id of deleted) first.remove(id)
    if (moment === 'filed') {
      await syncAll(first)
      // The phone has pulled before the deletion arrived, and pushes after it.
      cloud.put(filed)
    }
    await first.host.dispose()
    // Whatever the sidecar knew of the deletions is lost here, while the cloud or the phone may
    // still hold the questions. A plain new start would pull them in again.
    writeFileSync(first.meta.file, '{"version":1,')

    const damaged = start(undefined, first.userData)
    if (moment === 'damaged') for (const id of deleted) damaged.remove(id)
    await damaged.host.dispose()
    // Uses `start` and not `restarted`, because in the `off` case the questions must be deleted
    // before the switch is turned on. Only the `on` case turns it on first, and then deletes
    // before any cycle has run.
    const mac = start(undefined, first.userData)
    if (moment === 'on') mac.host.setEnabled(true)
    if (moment === 'off' || moment === 'on') for (const id of deleted) mac.remove(id)
    if (moment !== 'on') mac.host.setEnabled(true)
    await syncAll(mac, phone, mac)
    for (const { store } of [mac, phone]) {
      expect(store.list().map(({ questionId }) => questionId)).toEqual([kept])
    }
  })

  test.for([
    ['later than the copy in the cloud is sent', 1000, 9],
    ['earlier, as from a backup, leaves that copy alone', -1000, 3],
  ] as const)('an own file that is %s', async ([, byMs, eventSeq]) => {
    const { on, restarted } = world()
    const [first, phone] = [on(), on()]
    const view = savedView({ updatedAt: 5000 })
    const questionId = first.save(view)
    for (const each of [2, 3]) first.edit(questionId, { eventSeq: each })
    await syncAll(first, phone)
    const mac = await restarted(first, () => {
      rmSync(first.meta.file)
      // Writes straight to the store, so the host hears nothing of it. The file says 6000 or 4000
      // for `updatedAt`, and the text already in the cloud began at 5000.
      first.store.write({ ...view, eventSeq: 9, updatedAt: view.updatedAt + byMs })
    })
    await syncAll(mac, phone)
    // The device keeps its `eventSeq` 9 in both cases. The phone gets 9 when the file is later,
    // and stays at 3 when it is earlier.
    expect([mac, phone].map(({ store }) => store.read(questionId)?.eventSeq)).toEqual([9, eventSeq])
  })

  test('does not cost the name that was typed on the phone', async () => {
    const { clock, on, restarted, recordOf, typeName } = world()
    const first = on()
    const questionId = first.save(savedView())
    await syncAll(first)
    typeName(questionId, 'Typed')
    // The new sidecar is made after the name was typed. If the old title got a stamp of that
    // moment, it would be later than the typed one and would wipe it out.
    clock.advance(1000)
    const mac = await restarted(first, () => rmSync(first.meta.file))
    await syncAll(mac, mac)
    expect(mac.store.read(questionId)?.title).toBe('Typed')
    expect(recordOf('Conversation', questionId).fields.shortTitle).toBe('Typed')
  })

  test('does not let the cloud overwrite an own question that is running', async () => {
    const { on, restarted } = world()
    const first = on()
    const questionId = first.save(savedView())
    await syncAll(first)
    first.edit(questionId, { run: RUNNING, eventSeq: 2 })
    const mac = await restarted(first, () => rmSync(first.meta.file))
    await syncAll(mac)
    // The cloud still has `eventSeq` 1. The running question stays at 2 and counts as the device's
    // own, even with no sidecar to say so.
    expect([mac.store.read(questionId)?.eventSeq, mac.host.isForeign(questionId)]).toEqual([2, false])
  })
})

describe('a page from the cloud', () => {
  test('that is cut short leaves its files marked as foreign, and is pulled again', async () => {
    const { on, restarted } = world()
    const phone = on()
    const ids = [1, 2, 3].map(() => phone.save(savedView()))
    await syncAll(phone)
    let writes = 0
    const first = on(
      beforeWrite(() => {
        // Fails on the third write only, so two files of the page are on disk and one is missing.
        if (++writes === 3) throw new Error('disk full')
      }),
    )
    expect(await first.host.syncNow()).toMatchObject({ status: 'error', errorKind: 'applyFailed' })
    const mac = await restarted(first)
    // This is checked before another pull. The ids must have been marked before the files were
    // written, because otherwise a file from the phone would look like an own question after the
    // restart.
    expect(ids.map((id) => mac.host.isForeign(id))).toEqual([true, true, true])
    await syncAll(mac)
    // A new store reads the sidecar from disk. The `landing` entry must be gone from it once the
    // page is complete.
    expect([mac.store.list().length, new SyncMetaStore(mac.userData).data.landing]).toEqual([3, undefined])
  })

  test('that a crash cuts short does not cost a deletion that was waiting to be sent', async () => {
    const { on, restarted } = world()
    let sidecarAtCrash = ''
    const first: SyncDevice = on(
      beforeWrite(() => {
        // Takes the sidecar as it is on disk just before the first file of a page is written. The
        // restart below puts it back, which drops all that was saved after this moment, as a crash
        // would.
        sidecarAtCrash = readFileSync(first.meta.file, 'utf8')
        throw new Error('killed')
      }),
    )
    const phone = on()
    const deleted = first.save(savedView())
    await syncAll(first, phone, first)
    // Gives the next cycle of `first` something to write, since the staged crash happens only on a
    // write.
    phone.save(savedView())
    await syncAll(phone)

    first.remove(deleted)
    await first.host.syncNow()
    const mac = await restarted(first, () => writeFileSync(first.meta.file, sidecarAtCrash))
    await syncAll(mac, phone)
    expect(phone.store.read(deleted)).toBeNull()
  })

  test('loses nothing that the user does while its files are written', async () => {
    const { cloud, on, restarted, typeName } = world()
    let meanwhile = () => {}
    // The inner arrow looks up `meanwhile` at each write, so the assignment further down takes
    // effect. Passing `meanwhile` itself would fix it to the empty function.
    const [first, phone] = [on(beforeWrite(() => meanwhile())), on()]
    const edited = first.save(savedView())
    const theirs = [phone.save(savedView()), phone.save(savedView())]
    await syncAll(first, phone, first)
    typeName(edited, 'Typed')
    for (const id of theirs) phone.edit(id, { eventSeq: 2 })
    await syncAll(phone)

    // Picks the second of the phone's two ids in sorted order, to be deleted while the page with
    // both edits is being written.
    const [, deleted = ''] = theirs.toSorted()
    const { folder } = first.folders.create('Work')
    let asked = ''
    meanwhile = () => {
      // Disarms itself before it acts, so that the next write of the page does not repeat the
      // changes.
      meanwhile = () => {}
      asked = first.save(savedView())
      first.edit(edited, { eventSeq: 7 })
      first.folders.move([edited], folder.id)
      first.remove(deleted)
    }
    // Nothing is sent in this run, so only the sidecar carries the changes over the restart.
    cloud.failNext('commit', { kind: 'network' })
    expect((await first.host.syncNow()).status).toBe('error')
    const mac = await restarted(first)
    await syncAll(mac, phone)
    for (const { store, folders } of [mac, phone]) {
      expect(store.read(edited)).toMatchObject({ eventSeq: 7, title: 'Typed' })
      expect([store.read(asked)?.questionId, store.read(deleted)]).toEqual([asked, null])
      expect(folders.list().assignments).toEqual({ [edited]: folder.id })
    }
    // Asks with a view that carries its old title, and the typed name still has to come back.
    expect(mac.host.keptTitle(savedView({ questionId: edited }))).toBe('Typed')
  })

  test.for([
    ['names another question', { questionId: PHONE_APP }, 'remote body names another question, not written'],
    ['is no question', { versions: null }, 'remote body refused, projection failed: not written'],
  ] as const)('whose body %s leaves the good copy alone', async ([, change, message]) => {
    const { on, rewrite } = world()
    const [mac, phone] = [on(), on()]
    const view = savedView()
    phone.save(view)
    await syncAll(phone, mac)
    const before = readFileSync(fileOf(mac, view.questionId), 'utf8')
    rewrite('QuestionBody', view.questionId, {
      revision: 2,
      viewJSON: JSON.stringify({ ...view, ...change }),
    })
    await syncAll(mac)
    // The file is compared as text, so even a rewrite with the same meaning would fail. The cycle
    // itself ends `ok`, which means one bad body does not hold up the others.
    expect(readFileSync(fileOf(mac, view.questionId), 'utf8')).toBe(before)
    expect(mac.logged.map((line) => line.message)).toContain(message)
  })

  test('with the highest revision there is neither damages the sidecar nor stops later changes', async () => {
    const { on, rewrite } = world()
    const [mac, phone] = [on(), on()]
    const questionId = mac.save(savedView())
    await syncAll(mac)
    // One more than this number can no longer be counted exactly, so a plain step to the next
    // revision would give a bad value. The sidecar must still load without a fault, and the edit
    // must still reach the phone.
    rewrite('QuestionBody', questionId, { revision: Number.MAX_SAFE_INTEGER })
    await syncAll(mac, phone)
    mac.edit(questionId, { eventSeq: 2 })
    await syncAll(mac, phone)
    expect([new SyncMetaStore(mac.userData).degraded, phone.store.read(questionId)?.eventSeq]).toEqual([
      null,
      2,
    ])
  })

  test('does not bring back a question that was deleted between its body and its conversation', async () => {
    const { cloud, on, restarted, recordOf } = world()
    const [first, phone] = [on(), on()]
    await syncAll(first, phone)
    const view = savedView()
    const { questionId } = view
    phone.save(view)
    // Only the body is in the cloud so far. The phone has saved the question but not synced, so
    // its conversation record follows later.
    cloud.put([bodyToRecord({ conversationId: questionId, revision: 1, viewJSON: JSON.stringify(view) })])
    await syncAll(first)
    expect(first.store.read(questionId)).not.toBeNull()
    // The deletion falls between the two records. The restart then checks that it is remembered
    // when the phone sends the conversation along with an edit.
    first.remove(questionId)

    const mac = await restarted(first)
    phone.edit(questionId, { eventSeq: 2 })
    await syncAll(phone, mac, phone)
    expect([mac, phone].map(({ store }) => store.read(questionId))).toEqual([null, null])
    expect(() => recordOf('QuestionBody', questionId)).toThrow('no QuestionBody')
  })

  test('renames a running question only once it has ended', async () => {
    const { on, typeName } = world()
    const mac = on()
    const view = savedView()
    mac.save(view)
    await syncAll(mac)
    mac.save({ ...view, run: RUNNING })
    typeName(view.questionId, ' New\n name ')
    await syncAll(mac)
    // The name has been pulled by now but waits, because the file belongs to the run until it
    // ends.
    expect(mac.store.read(view.questionId)?.title).toBe(view.title)
    mac.save(view)
    await syncAll(mac)
    // The line break and the spaces in ` New\n name ` become single spaces, and those at the ends
    // are dropped.
    expect(mac.store.read(view.questionId)?.title).toBe('New name')
  })

  test('gives questions the names typed for them once the list index is complete', async () => {
    const { cloud, clock, typeName } = world()
    const index = connectInMemory()?.index
    const mac = startDevice({ userData: scratchFolder(), cloud, clock, index })
    mac.host.setEnabled(true)
    const view = savedView()
    mac.save(view)
    // What a killed ask leaves behind, and no row ever stands for.
    mkdirSync(join(mac.store.root, PHONE_APP))
    await syncAll(mac)
    typeName(view.questionId, 'Typed')
    await syncAll(mac)
    // The index is not complete yet, so the name is held back and not lost.
    expect(mac.store.read(view.questionId)?.title).toBe(view.title)
    // The loop has no body: each call does one step until the index reports that it is done. The
    // leftover folder must not keep it from getting there.
    while (!(await mac.store.reconcileStep()).done);
    await syncAll(mac)
    expect(mac.store.read(view.questionId)?.title).toBe('Typed')
  })

  test('retries a removal that failed, and logs no message of its error', async () => {
    const { on } = world()
    const refusal = Object.assign(new Error('/Users/ada is busy'), { code: 'EBUSY' })
    // Only the first call fails. Later ones go through to the real removal, so the next cycle can
    // succeed.
    const mac = on((deps) => ({ removeQuestion: vi.fn(deps.removeQuestion).mockRejectedValueOnce(refusal) }))
    const phone = on()
    const questionId = phone.save(savedView())
    await syncAll(phone, mac)
    phone.remove(questionId)
    await syncAll(phone, mac)
    // The entry has the kind of error and its code but not the message, which holds a path with a
    // user's name.
    expect(mac.logged).toContainEqual({
      message: 'question not removed after a remote delete',
      fields: { questionId, errorKind: 'Error', code: 'EBUSY' },
    })
    await syncAll(mac)
    expect(mac.store.read(questionId)).toBeNull()
  })
})

describe('a start', () => {
  test('finishes the deletions that a crash left half done, without the cloud', async () => {
    const { cloud, on, restarted } = world()
    const first = on()
    const [withFile, withFiling] = [first.save(savedView()), first.save(savedView())]
    first.folders.move([withFile, withFiling], first.folders.create('Work').folder.id)
    await syncAll(first)
    // Leaves two stages of an unfinished deletion. One question still has its file and its filing,
    // while the other loses its file in the next line and keeps only the filing.
    for (const id of [withFile, withFiling]) first.host.onLocalDelete(id)
    first.store.remove(withFiling)
    // With nobody signed in no cycle can do the work, so the start has to finish it alone. It does
    // so in the background, hence the wait at the end.
    cloud.signIn(null)
    const mac = await restarted(first)
    await eventually(() => expect([mac.store.list(), mac.folders.list().assignments]).toEqual([[], {}]))
  })

  test('sends a change that reached its file but not the sidecar, and takes no typed name for one', async () => {
    const { on, restarted, recordOf, typeName } = world()
    const [first, phone] = [on(), on()]
    const view = savedView()
    const [changed, renamed] = [first.save(view), first.save(savedView())]
    await syncAll(first)
    typeName(renamed, 'Typed')
    await syncAll(first)
    const mac = await restarted(first, () =>
      first.store.write({ ...view, eventSeq: 2, updatedAt: view.updatedAt + 1 }),
    )
    await syncAll(mac, phone)
    expect(phone.store.read(changed)?.eventSeq).toBe(2)
    // The typed name also altered a file here, but it came from the cloud. Taking it for an own
    // edit would have sent a second revision.
    expect(recordOf('QuestionBody', renamed).fields.revision).toBe(1)
  })

  test('sends no stored title before it was checked against the names in its file', async () => {
    const { cloud, on, restarted, recordOf } = world()
    const first = on()
    const view = savedView({ title: 'About Plan.docx' })
    const file = fileOf(first, first.save(view))
    // With an unreadable file the names of the materials are unknown. The title could hold one of
    // them, so nothing at all is sent for this question.
    const mac = await restarted(first, () => writeFileSync(file, 'damaged'))
    await syncAll(mac)
    expect(JSON.stringify(cloud.records())).not.toContain(view.questionId)
    writeFileSync(file, JSON.stringify({ ...view, materials: [{ id: 'M1', title: 'Plan.docx' }] }))
    await syncAll(mac)
    // Once the file can be read, `Plan.docx` is found to be the title of a material and is
    // replaced in the conversation and the body alike.
    expect(recordOf('Conversation', view.questionId).fields.title).toBe('About Attachment 1')
    expect(recordOf('QuestionBody', view.questionId).fields.viewJSON).toContain('About Attachment 1')
  })

  test('pulls everything again when the stored snapshot is refused, and sends what was waiting', async () => {
    const { cloud, on, restarted } = world()
    const first = on()
    await syncAll(first)
    const waiting = first.save(savedView())
    const mac = await restarted(first, () => {
      first.meta.data.snapshot = { boundAccountId: 'account-1', changeToken: 't', pendingKeys: ['?'] }
      first.meta.save()
    })
    cloud.signIn('account-2')
    // The bad pending key costs the snapshot but not the account it was bound to. Without that
    // binding the change to another account would go unnoticed and the waiting question could land
    // there.
    expect((await mac.host.syncNow()).status).toBe('accountChanged')
    cloud.signIn('account-1')
    const phone = on()
    await syncAll(mac, phone)
    expect(mac.logged[0]).toEqual({
      message: 'sync snapshot refused, pulling everything again',
      fields: { reason: 'badPendingKey' },
    })
    expect(phone.store.read(waiting)?.questionId).toBe(waiting)
  })
})

test('with generations, a purge on one device clears the other, and both go on in the new zone', async () => {
  const { cloud, on } = world()
  const cleared: string[] = []
  // Gives the host a cloud port for each generation and a way to clear the device. The clearing
  // drops the sidecar's entry before it removes the question, and notes who asked for it.
  const withGenerations: DeviceSetup['adjust'] = ({ meta, library, removeQuestion }) => ({
    generations: {
      portFor: (generation) => cloud.port(generation),
      clearSyncDataset: async ({ origin }) => {
        cleared.push(origin)
        for (const questionId of library.list()) {
          delete meta.data.conversations[questionId]
          await removeQuestion(questionId)
        }
      },
    },
  })
  const [mac, phone] = [on(withGenerations), on(withGenerations)]
  mac.save(savedView())
  await syncAll(mac, phone)
  expect(phone.store.list()).toHaveLength(1)

  expect(await mac.host.startCloudPurge({ localClear: 'inProcess' })).toEqual({ status: 'done' })
  const afterwards = mac.save(savedView())
  await syncAll(mac)
  expect((await phone.host.syncNow()).purge).toMatchObject({ action: 'remotePurged', epoch: 2 })
  // The computer cleared itself from the settings, and the phone did so when it learned of the
  // purge. Only the new zone is left.
  expect([cleared, await cloud.port().listZones()]).toEqual([['settings', 'remotePurge'], ['pz-2']])
  // The question from before the purge is gone, and the one saved after it arrives.
  expect(phone.store.list().map(({ questionId }) => questionId)).toEqual([afterwards])
})

describe('the cycles', () => {
  test('come at once, soon after a change, when the cloud asks, and otherwise every minute', async () => {
    const { cloud, clock, on } = world()
    // The host takes its timers from the hand clock, so a cycle comes only when the test moves the
    // time. `armed` waits until a timer of the given length is set, which shows that the cycle
    // before it has ended.
    const mac = on(() => ({ after: clock.after }))
    clock.advance(0)
    await clock.armed(60_000)
    mac.save(savedView())
    // The cycle that follows the change within 3 seconds fails, and the cloud asks for a wait of 4
    // seconds. That wait takes the place of the usual minute.
    cloud.failNext('push', { kind: 'network', retryAfterMs: 4000 })
    clock.advance(3000)
    await clock.armed(4000)
    expect(mac.host.status()).toMatchObject({ last: 'error', errorKind: 'network', pending: 2 })
    clock.advance(4000)
    await clock.armed(60_000)
    expect(mac.host.status()).toMatchObject({
      last: 'ok',
      errorKind: null,
      pending: 0,
      lastOkAtMs: clock.now(),
    })
  })

  test('go on after a failure outside the engine, which a user who asked for one is told', async () => {
    const { clock, on } = world()
    // Listing the library fails before the engine can turn the error into a status. A cycle on the
    // timer has to survive that and set the next one, while a call to `syncNow` passes the error
    // to its caller.
    const list = vi.fn<() => string[]>(() => {
      throw new Error('no disk')
    })
    const mac = on(({ library }) => ({ after: clock.after, library: { ...library, list } }))
    clock.advance(0)
    await clock.armed(60_000)
    await expect(mac.host.syncNow()).rejects.toThrow('no disk')
    list.mockReturnValue([])
    clock.advance(60_000)
    await eventually(() => expect(mac.host.status().last).toBe('ok'))
  })

  test('end for a clear although a request hangs, and nothing is written afterwards', async () => {
    const { cloud, on } = world()
    const mac = on()
    const questionId = mac.save(savedView())
    cloud.failNext('push', 'hang')
    // The cycle is not awaited here, since its push never gets an answer. The test waits until
    // that request is out, so that the pause meets a cycle that is truly stuck.
    const cycle = mac.host.syncNow()
    await eventually(() => expect(cloud.requests().at(-1)?.op).toBe('push'))
    await mac.host.pauseForClear()
    // Returns only because the pause ends the cycle. Otherwise the test would hang here.
    await cycle
    rmSync(mac.meta.file)

    expect(() => mac.host.onLocalDelete(questionId)).toThrow('sync_stopped')
    expect(() => mac.host.setEnabled(false)).toThrow('sync_stopped')
    // Saving questions and folders still works on a stopped host, unlike the two calls above,
    // which throw. None of this may create the sidecar again once it has been removed.
    mac.save(savedView())
    mac.folders.create('Work')
    expect((await mac.host.syncNow()).status).toBe('disabled')
    expect(existsSync(mac.meta.file)).toBe(false)
  })
})
