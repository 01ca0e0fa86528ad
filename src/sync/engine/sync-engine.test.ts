/*
 * Runs whole cycles of one or more engines against an in-memory cloud, then checks the outcome,
 * the cloud's records and the engine's snapshot. `device` gives each engine its own port and a
 * clock that moves only when a test moves it, so a wait passes without real time. Many tests start
 * from `synced` and then change the cloud behind the engine's back. The `onApply` spy stands for
 * the host, and also lets a test act in the middle of a cycle. The table at the end needs no
 * cycle, because a bad snapshot already makes the constructor throw.
 */
import { describe, expect, test, vi } from 'vitest'
import { MemoryCloud } from '../../../test/support/cloud/memory-cloud'
import { at, body, conversation, folder, MAC, stateOf } from '../../../test/support/cloud/sync-records'
import { HybridClock } from '../../shared/stamps'
import { CloudError } from '../protocol/cloud-error'
import { bodyToRecord } from '../records/body-size'
import { tombstoneConversation } from '../records/state'
import { conversationToRecord, folderToRecord } from '../records/wire'
import type { SyncEngineOptions } from './options'
import { SyncEngine } from './sync-engine'
import { ZoneWatch } from './zone-watch'

const question = (id: string) => ({ conversations: [conversation(id)], bodies: [body(id)] })

function device(cloud: MemoryCloud, options: Partial<SyncEngineOptions> = {}) {
  const port = cloud.port()
  // An object, not a number, so that the engine's `nowMs` sees what a test assigns later.
  const time = { now: 1000 }
  const onApply = vi.fn<SyncEngineOptions['onApply']>(async () => {})
  const engine = new SyncEngine({
    port,
    onApply,
    clock: new HybridClock(MAC),
    nowMs: () => time.now,
    isOwnedLocally: () => true,
    watch: new ZoneWatch(port, { portFor: (generation) => port.zonePort(generation), pauseOnLoss: true }),
    ...options,
  })
  return { engine, port, time, onApply }
}

/** A device whose question "q" is in the cloud. */
async function synced(options: Partial<SyncEngineOptions> = {}) {
  // Pages of two records make a longer pull take several pages.
  const cloud = new MemoryCloud({ pageSize: 2 })
  const mac = device(cloud, options)
  mac.engine.applyLocal(question('q'))
  await mac.engine.sync()
  // The first cycle sends the question. The second reads it back, so that a test starts with the
  // device's own records already behind its token.
  await mac.engine.sync()
  return { cloud, ...mac }
}

/**
 * Leaves out the zone's own epoch record, and sorts, so that expectations do not depend on the
 * order of storage.
 */
const namesIn = (cloud: MemoryCloud) =>
  cloud
    .records()
    .map(({ recordName }) => recordName)
    .filter((name) => name !== 'epoch-meta')
    .sort()
const fieldsOf = (cloud: MemoryCloud, name: string) =>
  cloud.records().find(({ recordName }) => recordName === name)?.fields
const codesOf = ({ diagnostics }: { diagnostics: readonly { code: string }[] }) =>
  diagnostics.map(({ code }) => code)

test('records travel to a second device, and a deletion removes the body from the cloud', async () => {
  const { cloud, engine, onApply } = await synced()
  // The device's own records came back unchanged, which is no reason to call the host.
  expect(onApply).not.toHaveBeenCalled()
  const other = device(cloud).engine
  await other.sync()
  expect(other.state).toEqual(stateOf(question('q')))

  // This edit puts the body in the queue before the deletion, so the cycle has a waiting body to
  // drop: two keys are queued, but only the conversation counts as pushed.
  other.applyLocal({ bodies: [body('q', 2)] })
  other.applyLocal({ conversations: [tombstoneConversation(conversation('q'), at(20))] })
  expect(await other.sync()).toMatchObject({ pushed: 1, diagnostics: [{ code: 'bodyDroppedForTombstone' }] })
  // The deleted conversation keeps its record, from which the first device learns of the deletion.
  expect(namesIn(cloud)).toEqual(['q'])
  await engine.sync()
  expect([engine.conversationOf('q')?.deleted, engine.bodyOf('q')]).toEqual([true, undefined])
})

test('a state that was handed out stays as it was, and a lower revision is not taken', async () => {
  const { engine } = await synced()
  engine.applyLocal({ bodies: [body('q', 3)] })
  const before = engine.state
  // The folder must not show up in `before`, and revision 2 must not replace 3. The refusal is
  // reported by the next cycle, not by `applyLocal`.
  engine.applyLocal({ folders: [folder('f')], bodies: [body('q', 2)] })
  expect([before.folders.size, engine.revisionOf('q')]).toEqual([0, 3])
  expect(codesOf(await engine.sync())).toEqual(['revisionRegressed'])
})

describe('the hand-over of a page', () => {
  const typed = { shortTitle: 'Typed', shortTitleStamp: at(20) }

  test('a local change made meanwhile is joined to the page, and that is what is sent', async () => {
    const { cloud, engine, onApply } = await synced()
    cloud.put([conversationToRecord(conversation('q', typed)), bodyToRecord(body('q', 7))])
    onApply.mockImplementationOnce(async () => {
      engine.applyLocal(question('new'))
      // The page brought revision 7, and `revisionOf` must count it already during the hand-over.
      // The edit then gets 8; from the old revision 1 it would get 2 and lose to the page.
      engine.applyLocal({
        conversations: [conversation('q', { title: 'Edited', titleStamp: at(30, MAC) })],
        bodies: [body('q', engine.revisionOf('q') + 1, { title: 'Edited' })],
      })
    })
    // Four keys: conversation and body of "new", and the same two of "q", whose fields are joined
    // by their own stamps.
    expect(await engine.sync()).toMatchObject({ status: 'ok', pushed: 4 })
    expect(fieldsOf(cloud, 'q')).toMatchObject({ title: 'Edited', shortTitle: 'Typed' })
    expect(fieldsOf(cloud, 'q#q')).toMatchObject({ revision: 8, viewJSON: expect.stringContaining('Edited') })
  })

  test('a local edit made meanwhile does not undo the deletion that the page brings', async () => {
    const { cloud, engine, onApply } = await synced()
    cloud.put([conversationToRecord(tombstoneConversation(conversation('q'), at(20)))])
    // The edit is stamped 30 and the deletion 20, yet the deletion stands: a later stamp on a
    // title does not bring a question back, and its new body goes as well.
    onApply.mockImplementationOnce(async () =>
      engine.applyLocal({
        conversations: [conversation('q', { titleStamp: at(30) })],
        bodies: [body('q', 2)],
      }),
    )
    await engine.sync()
    expect([fieldsOf(cloud, 'q')?.deleted, namesIn(cloud), engine.bodyOf('q')]).toEqual([
      true,
      ['q'],
      undefined,
    ])
  })

  test('a change made during the merge is in the state that the host gets', async () => {
    const isOwnedLocally = vi.fn(() => true)
    const { cloud, engine, onApply } = await synced({ isOwnedLocally })
    cloud.put([bodyToRecord(body('theirs'))])
    // The ownership question is asked while the page is merged, which makes it a way to change the
    // records at that very moment. The answer false holds for this one call.
    isOwnedLocally.mockImplementationOnce(() => {
      engine.applyLocal(question('new'))
      return false
    })
    await engine.sync()
    const [page] = onApply.mock.lastCall ?? []
    expect(page?.state.conversations.has('new')).toBe(true)
    // Without these keys in the snapshot that the host stores, a restart right after it would
    // forget to send the new question.
    expect(page?.snapshot.pendingKeys).toEqual(['B/new', 'C/new'])
  })

  test('when it fails nothing is taken, and the page comes again', async () => {
    const { cloud, engine, onApply, time } = await synced()
    const before = engine.snapshot()
    cloud.put([conversationToRecord(conversation('q', typed))])
    onApply.mockRejectedValueOnce(new Error('disk full'))
    expect(await engine.sync()).toMatchObject({ status: 'error', errorKind: 'applyFailed' })
    // The snapshot holds the change token, so an equal one shows that the token has not moved past
    // the failed page.
    expect([engine.snapshot(), engine.conversationOf('q')]).toEqual([before, conversation('q')])
    // The first failure starts a wait of 1000 ms; a cycle before its end would return 'backoff'
    // without pulling.
    time.now += 1000
    await engine.sync()
    expect(engine.conversationOf('q')?.shortTitle).toBe('Typed')
  })

  test("an account accepted meanwhile does not inherit the old one's token", async () => {
    const { cloud, engine, onApply } = await synced()
    cloud.put([folderToRecord(folder('f'))])
    // The running exchange still holds the old session object. Accepting puts a new one in its
    // place, so the token of the page under way ends up in a session that is no longer used.
    onApply.mockImplementationOnce(async () =>
      engine.acceptAccountChange({ accountId: 'two', uploadLocal: false }),
    )
    await engine.sync()
    expect(engine.snapshot()).toMatchObject({ boundAccountId: 'two', changeToken: null, pendingKeys: [] })
  })

  test('a pulled record that lost is answered with the winner', async () => {
    const { cloud, engine } = await synced()
    cloud.put([conversationToRecord(conversation('q', { title: 'Old', titleStamp: at(1) }))])
    // One cycle is enough: the pull finds that the local title has the later stamp, and the push
    // that follows writes it back.
    await engine.sync()
    expect(fieldsOf(cloud, 'q')?.title).toBe('Why?')
  })
})

describe('the push', () => {
  test('a record refused for its size stays queued and holds up no other', async () => {
    const cloud = new MemoryCloud()
    const { engine, port } = device(cloud, { pushBatchSize: 3 })
    // Taken before the spy replaces the method; otherwise the mock would call itself.
    const push = port.push.bind(port)
    vi.spyOn(port, 'push').mockImplementation(async (records) => {
      if (records.some(({ recordName }) => recordName === 'a'))
        throw new CloudError('serverError', 'limitExceeded')
      await push(records)
    })
    // With three to a batch, "a" shares one with other folders. Those can arrive only if they are
    // sent again without it.
    engine.applyLocal({ folders: [...'abcde'].map((id) => folder(id)) })
    expect(await engine.sync()).toMatchObject({ status: 'error', errorKind: 'serverError', pushed: 0 })
    expect([namesIn(cloud), engine.snapshot().pendingKeys]).toEqual([[...'bcde'], ['F/a']])
  })

  test('a key marked again while it is sent stays queued', async () => {
    const { engine, port } = await synced()
    engine.applyLocal({ folders: [folder('f'), folder('g')] })
    // Say "F/f" is sent as version 3 and "F/g" as 4. The change made during the push marks "F/f"
    // as 5, so settling version 3 leaves it queued, while "F/g" goes.
    vi.spyOn(port, 'push').mockImplementationOnce(async () => engine.applyLocal({ folders: [folder('f')] }))
    await engine.sync()
    expect(engine.snapshot().pendingKeys).toEqual(['F/f'])
  })

  test('what can never be sent leaves the queue; what is held or cannot be written stays', async () => {
    const { cloud, engine } = await synced({
      mapping: { assetThresholdBytes: 200 },
      isHeld: (key) => key === 'F/held',
    })
    engine.applyLocal({
      folders: [folder('half', { sortOrder: 0.5 }), folder('held'), folder('nul', { name: '\0' })],
      conversations: [conversation('big')],
      bodies: [body('big', 1, { title: 'x'.repeat(200) }), body('odd', 1, { eventSeq: null })],
    })
    const codes = codesOf(await engine.sync())
    // The codes follow the queue's order, bodies before folders. The held folder gives no code,
    // since it is not tried.
    expect(codes).toEqual(['bodyTooLarge', 'missingEventSeq', 'unserializableRecord', 'nulCharacter'])
    expect(engine.snapshot().pendingKeys).toEqual(['F/half', 'F/held'])
    expect([namesIn(cloud), engine.countTooLarge()]).toEqual([['big', 'q', 'q#q'], 1])
  })
})

test('failures back off from 1 s to 300 s, unless the cloud names the wait', async () => {
  const { cloud, engine, time } = await synced()
  cloud.failNext('pull', { kind: 'network' }, { times: 11 })
  // The wait is 1 s times 2 to the number of earlier failures: the ninth gives 256 s, and the
  // tenth would give 512 s but is cut to 300 s.
  for (const seconds of [1, 2, 4, 8, 16, 32, 64, 128, 256, 300, 300]) {
    expect(await engine.sync()).toMatchObject({ errorKind: 'network', retryAfterMs: seconds * 1000 })
    time.now += seconds * 1000 - 1
    // A cycle refused for the wait does not reach the cloud, so it uses up none of the eleven
    // failures and does not lengthen the wait.
    expect(await engine.sync()).toMatchObject({ status: 'backoff', retryAfterMs: 1 })
    time.now += 1
  }
  cloud.failNext('pull', { kind: 'quota', retryAfterMs: 5 })
  expect(await engine.sync()).toMatchObject({ errorKind: 'quota', retryAfterMs: 5 })
  time.now += 5
  // The first call sets its running flag before it first awaits, so the second, made in the same
  // turn, finds it busy.
  const cycles = await Promise.all([engine.sync(), engine.sync()])
  expect([...cycles.map(({ status }) => status), engine.failures]).toEqual(['ok', 'busy', 0])
})

test('a clock that is set right after a failure makes no wait longer than it was', async () => {
  const { cloud, engine, time } = await synced()
  time.now += 10 * 3_600_000
  cloud.failNext('pull', { kind: 'network' })
  expect((await engine.sync()).retryAfterMs).toBe(1000)
  // Measured by the clock alone, the wait would now last ten hours and one second. What is left
  // may not exceed the 1000 ms that it began with.
  time.now -= 10 * 3_600_000
  expect(await engine.sync()).toMatchObject({ status: 'backoff', retryAfterMs: 1000 })
  time.now += 1000
  expect((await engine.sync()).status).toBe('ok')
})

test('two devices that wrote different names under one stamp agree, and then send nothing more', async () => {
  const cloud = new MemoryCloud()
  const engines = ['Mine', 'Yours'].map((name) => {
    const { engine } = device(cloud)
    const typed = { shortTitle: name, shortTitleUserSet: true }
    engine.applyLocal({ folders: [folder('f', { name })], conversations: [conversation('q', typed)] })
    return engine
  })
  // With equal stamps, the winner must not depend on which device compares. If each preferred its
  // own name, the two would overwrite each other in every round.
  for (let round = 0; round < 3; round++) for (const engine of engines) await engine.sync()
  const [one, other] = engines.map(({ state }) => state)
  expect(one).toEqual(other)
  for (const engine of engines) expect((await engine.sync()).pushed).toBe(0)
})

test('a changed account gets nothing until it is accepted', async () => {
  const { cloud, engine } = await synced()
  cloud.signIn(null)
  expect((await engine.sync()).status).toBe('noAccount')
  cloud.signIn('two')
  expect((await engine.sync()).status).toBe('accountChanged')
  // Not even a zone was made in the new account before the user accepted it.
  expect(cloud.zones()).toEqual([])
  engine.acceptAccountChange({ accountId: 'two', uploadLocal: true })
  await engine.sync()
  expect(namesIn(cloud)).toEqual(['q', 'q#q'])
})

test('a refused record waits in quarantine, across a restart, until it passes or is gone', async () => {
  const { cloud, engine } = await synced({ quarantineLimit: 2 })
  const ahead = 3 * 24 * 3_600_000
  const newer = { recordType: 'Folder', recordName: 'newer', fields: { schemaVersion: 2 } }
  const early = folderToRecord(folder('early', { nameStamp: at(ahead) }))
  // Four records are refused, but only two fit the quarantine and one counts as dropped. The one
  // with a tab in its name is in neither number, as a snapshot with such a name would be refused.
  cloud.put([early, newer, { ...newer, recordName: 'third' }, { ...newer, recordName: 'a\tb' }])
  const first = await engine.sync()
  expect(first.needsUpdate).toBe(true)
  expect(codesOf(first)).toEqual([
    'stampFuture',
    'unsupportedSchemaVersion',
    'unsupportedSchemaVersion',
    'invalidRecordName',
    'quarantineOverflow',
  ])
  // Refusals that were already reported are not reported again; the overflow is.
  expect(codesOf(await engine.sync())).toEqual(['quarantineOverflow'])

  // The token is restored but the records are not. "early" can therefore come only from another
  // look at the quarantined names, now that the clock has reached its stamp, and not from the
  // pull.
  const restarted = device(cloud, {
    restore: JSON.parse(JSON.stringify(engine.snapshot())),
    nowMs: () => ahead,
    quarantineLimit: 2,
  })
  cloud.remove([newer])
  expect(await restarted.engine.sync()).toMatchObject({ needsUpdate: false, pulled: 0 })
  expect(restarted.engine.diagnostics).toEqual({ quarantineCount: 0, quarantineDropped: 1 })
  expect([...restarted.engine.state.folders.keys()]).toEqual(['early'])
})

test('more refused records than the quarantine holds all arrive in the end, and cost few requests until then', async () => {
  const { cloud, engine, time } = await synced({ quarantineLimit: 100 })
  const ahead = 3 * 24 * 3_600_000
  const ids = Array.from({ length: 130 }, (_, index) => `folder-${index}`)
  cloud.put(ids.map((id) => folderToRecord(folder(id, { nameStamp: at(ahead) }))))
  await engine.sync()
  expect(engine.diagnostics).toEqual({ quarantineCount: 100, quarantineDropped: 30 })

  const before = cloud.requests().length
  await engine.sync()
  // Reading everything again would take at least 65 pages of two records, so the dropped ones must
  // not start a full pull in every cycle.
  expect(cloud.requests().length - before).toBeLessThan(10)
  time.now = ahead
  await engine.sync()
  expect((await engine.sync()).status).toBe('ok')
  expect([engine.state.folders.size, engine.diagnostics]).toEqual([
    130,
    { quarantineCount: 0, quarantineDropped: 0 },
  ])
})

describe('the zone', () => {
  test.each(['running', 'restarted'])('a lost one is refilled only with consent (%s)', async (how) => {
    const mac = await synced()
    const { cloud } = mac
    const restart = (old: SyncEngine) => device(cloud, { restore: old.snapshot(), initial: old.state }).engine
    cloud.loseZone()
    let engine = how === 'running' ? mac.engine : restart(mac.engine)
    // No cycle has noticed the loss yet, so there is no pause to let go.
    expect(engine.acknowledgeLoss()).toBe(false)
    expect((await engine.sync()).status).toBe('zoneLost')
    // The pause must survive in the snapshot. If it did not, a restart would count as consent and
    // the zone would be made again.
    engine = restart(engine)
    expect([(await engine.sync()).status, cloud.zones()]).toEqual(['zoneLost', []])

    expect(engine.acknowledgeLoss()).toBe(true)
    expect(await engine.sync()).toMatchObject({ status: 'ok', pushed: 2 })
    // Once the refill is done, the marks for the loss and the owed refill are gone from the
    // snapshot.
    expect(Object.keys(engine.snapshot())).toEqual(['boundAccountId', 'changeToken', 'pendingKeys'])
  })

  test('an expired token starts the pull over once, and pauses only when records are missing', async () => {
    const { cloud, engine, time } = await synced()
    cloud.expireTokens()
    expect(await engine.sync()).toMatchObject({ status: 'ok', zoneReset: true, pushed: 0 })
    // The pull that starts over fails as well, and the cycle ends with an error instead of trying
    // a third time.
    cloud.failNext('pull', { kind: 'tokenExpired' }, { times: 2 })
    expect((await engine.sync()).errorKind).toBe('tokenExpired')
    time.now += 1000
    cloud.remove([{ recordType: 'Conversation', recordName: 'q' }])
    expect((await engine.sync()).status).toBe('zoneLost')
  })

  test('a newer one pauses; one without a valid epoch record holds only while ours is missing', async () => {
    const { cloud, engine } = await synced()
    cloud.makeZone(2, 'fresh')
    cloud.remove([{ recordType: 'EpochMeta', recordName: 'epoch-meta' }], 'pz-2')
    expect((await engine.sync()).status).toBe('ok')
    cloud.loseZone()
    // A halt is not a failure and starts no wait, so the next cycle can run without moving the
    // clock.
    expect((await engine.sync()).purge).toEqual({ action: 'held', epoch: 2, why: 'metaMissing' })
    cloud.makeZone(3, 'purge')
    expect(await engine.sync()).toMatchObject({
      status: 'paused',
      purge: { epoch: 3, why: 'newerGeneration' },
    })
  })
})

const row = { recordType: 'Folder', recordName: 'f', reason: 'timeNegative' }
/**
 * Lacks `syncState` on purpose; each row that uses it adds one. 'active' fits these values,
 * 'paused' does not, because `pausedFor` is null.
 */
const purge = { knownEpoch: 1, syncEpoch: 1, purgePending: null, pausedFor: null, awayFromSync: false }

test.each([
  [{ version: 2 }, 'unknownVersion'],
  [{ boundAccountId: undefined }, 'badBoundAccount'],
  [{ changeToken: '' }, 'badChangeToken'],
  [{ boundAccountId: null }, 'tokenWithoutAccount'],
  [{ pendingKeys: null }, 'pendingKeysMissing'],
  [{ pendingKeys: ['X/q'] }, 'badPendingKey'],
  [{ quarantined: [{ ...row, reason: 'bodyTooLarge' }] }, 'badQuarantined'],
  [{ quarantined: [{ ...row, recordName: '\n' }] }, 'badQuarantined'],
  [{ quarantineDropped: -1 }, 'badQuarantined'],
  [{ purge: { ...purge, syncState: 'paused' } }, 'badPurgeState'],
  [{ purge: { ...purge, syncState: 'active' }, zoneLost: 'gone' }, 'badZoneLost'],
])('a snapshot with %j is refused', (fields, reason) => {
  // The fields of a row replace valid ones, so each row fails for its own reason. A null account,
  // for example, is allowed in itself and refused only because the token "t" is still there.
  const restore = { boundAccountId: 'one', changeToken: 't', pendingKeys: [], ...fields }
  expect(() => device(new MemoryCloud(), { restore })).toThrow(`snapshot refused: ${reason}`)
})
