/** Two running applications on one stand-in cloud. Each test goes on where the last one ended. */
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { processExists } from '../../src/core/processes/signals'
import { HELPER_PATH_VARIABLE } from '../../src/sync/helper/helper-child'
import { SYNC_META_FILE } from '../../src/sync/host/sidecar/meta-store'
import { applicationUnderTest, type Run } from '../support/app/application'
import { askingApplication } from '../support/app/asking'
import { invokerOf } from '../support/app/launch'
import { isDisabled, textOf } from '../support/app/looks'
import { roomOf } from '../support/app/room'
import { FolderCloud } from '../support/cloud/folder-cloud'
import { filesHolding } from '../support/files-holding'

/**
 * Lets changes travel between two applications, `mac` and `phone`, over one cloud kept in a
 * folder, and disturbs the helpers, the records, the zone and the account on the way. `deviceOf`
 * joins a run with the page actions and channel calls that the tests need, and `carry` syncs the
 * sender before the receiver. Runs and ids live in shared variables, so no later test can run
 * alone or change places: the question made early is renamed, attacked and finally deleted further
 * down.
 */
const FILE_NAME = 'tax-return-rosalind.txt'
const FILE_TEXT = 'Account 4471 holds the savings for the boat.'
const KEY_REFERENCE = 'household-key'
const QUESTION = `Is a heat pump worthwhile in Oberammergau, going by ${FILE_NAME}?`
/**
 * The copy for other devices reads "going by Attachment 1?" where the original has the file name.
 * Searching for this text finds synced copies, and searching for the name finds leaks.
 */
const SYNCED_QUESTION = QUESTION.replace(FILE_NAME, 'Attachment 1')

const { application: macApplication, start: startAsking, questionFile, onDisk } = await askingApplication()
const phoneApplication = applicationUnderTest()
const cloudFolder = join(phoneApplication.folder, 'cloud')
mkdirSync(cloudFolder)
const cloud = new FolderCloud({ pageSize: 2 }, cloudFolder)
const macHelper = cloud.helper(macApplication.folder)
const phoneHelper = cloud.helper(phoneApplication.folder)

/**
 * The result is bound to the page of one start. After a restart it has to be built anew, which is
 * why `phone` is assigned again each time.
 */
function deviceOf(run: Run) {
  const { page } = run
  const invoke = invokerOf(page)
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const toggle = () => page.getByRole('switch', { name: 'Sync to iCloud' }).click()
  /** Opening the section reads the status at once. */
  async function openPane(): Promise<void> {
    // The settings may still be open from an earlier call, and Sync may be the section on show.
    // Going to About first makes the next click a real opening, which fetches a fresh status.
    if ((await page.locator('.settings').count()) === 0) await button('Settings').click()
    await button('About').click()
    await button('Sync').click()
  }
  async function shows(...texts: string[]): Promise<void> {
    await openPane()
    for (const text of texts)
      await expect.poll(() => page.locator('.settings__page').innerText()).toContain(text)
  }
  // Expects sync to be off, because the switch flips whatever state it finds. Waiting for `Sync
  // now` keeps the caller from asking for a cycle before sync is on.
  async function turnOn(): Promise<void> {
    await openPane()
    await toggle()
    await button('Turn on sync').click()
    await button('Sync now').waitFor()
  }
  /** Asks for cycles until one ends so: one may be running already, or a back-off. */
  const syncUntil = (expected: object = { state: 'ok', pending: 0 }) =>
    expect.poll(() => invoke('sync.syncNow', {}), { interval: 200 }).toMatchObject(expected)
  const folders = () => invoke('chat.folderList', {})
  const titles = async () => (await invoke('chat.list', {})).map(({ title }) => title)
  return { ...run, invoke, button, toggle, shows, turnOn, syncUntil, folders, titles }
}

const startPhone = async () =>
  deviceOf(await phoneApplication.start({ [HELPER_PATH_VARIABLE]: phoneHelper.path }))

let asking: Awaited<ReturnType<typeof startAsking>>
let mac: ReturnType<typeof deviceOf>
let phone: typeof mac
let questionId: string
let folderId: string

/**
 * The order is essential: the sender has to reach zero pending changes before the receiver's cycle
 * can fetch them. Changes waiting on the receiver are uploaded too, but the sender does not see
 * them until its next cycle.
 */
async function carry(from: typeof mac, to: typeof mac): Promise<void> {
  await from.syncUntil()
  await to.syncUntil()
}

/**
 * Matching the text of the error matters, because a rejection for any other reason would otherwise
 * pass as read-only.
 */
async function expectReadOnly({ invoke }: typeof mac): Promise<void> {
  // A missing consent would be told first.
  const { copyVersion, providers } = await invoke('consent.status', {})
  for (const { provider, epoch } of providers)
    await invoke('consent.accept', { provider, copyVersion, epoch })
  await expect(invoke('chat.interject', { questionId, text: 'And in winter?' })).rejects.toThrow(
    'foreign_owned',
  )
}

test('without a helper the pane says so, and the log says it once', async () => {
  // This start names no helper, unlike the later ones, so sync can be switched on but each cycle
  // has nothing to talk to.
  phone = deviceOf(await phoneApplication.start())
  await phone.shows('Sync is not running.')
  await phone.turnOn()
  await phone.shows('is not installed or not running')
  await phone.syncUntil({ state: 'backoff', errorKind: 'helperUnavailable' })
  await phone.quit()
  // Several cycles may have been asked for by now. Comparing with a list of one entry also checks
  // the length, so a line for each failed cycle would fail.
  expect(phoneApplication.logs().filter(({ msg }) => msg === 'sync helper unavailable')).toMatchObject([
    { reason: 'notInstalled' },
  ])
})

test('a question and a folder made on one device appear on the other, the question read-only', async () => {
  asking = await startAsking({ [HELPER_PATH_VARIABLE]: macHelper.path })
  mac = deviceOf(asking)
  const { quick } = await mac.invoke('chat.seats', {})
  // The reference gives the question a key name that can be recognised, which the next test looks
  // for in the local files and in the cloud.
  const seats = { ...quick, A: { ...quick.A, credentialRef: KEY_REFERENCE } }
  await mac.invoke('settings.set', { key: 'chatSeats', value: { quick: seats, deep: quick } })
  const path = join(macApplication.folder, FILE_NAME)
  writeFileSync(path, FILE_TEXT)
  questionId = (await asking.askAndWait({ text: QUESTION, materials: [{ path }] })).questionId
  folderId = (await mac.invoke('chat.folderCreate', { name: 'House' })).folder.id
  // The path of the helper is already set, yet no process may run before sync is turned on.
  expect(macHelper.pid()).toBeNull()

  await mac.turnOn()
  // The phone was switched on in the first test and keeps that choice over the restart, so only
  // the mac needed `turnOn`.
  phone = await startPhone()
  await carry(mac, phone)
  await mac.shows('ended without error', 'Waiting to upload: 0')

  await phone.page.locator('.sidebar').getByTitle('House', { exact: true }).waitFor()
  await phone.page.locator('.sidebar .item__main', { hasText: 'Is a heat pump' }).click()
  const room = roomOf(phone.page)
  await textOf(room.stream).toContain(SYNCED_QUESTION)
  await textOf(room.stream).toContain('Material: Attachment 1')
  await textOf(phone.page.locator('.answer-page')).toContain('Cooler radiators raise efficiency')
  await textOf(room.composer).toContain('A question from another device can only be read here.')
  await expect.poll(() => room.composer.getAttribute('data-state')).toBe('closed')
  await expectReadOnly(phone)
})

test('the cloud holds no file name, no stored material and nothing of a key', () => {
  // This search has to succeed first. If the cloud's files could not be searched for plain text,
  // the empty results below would mean nothing.
  expect(filesHolding(cloud.folder, SYNCED_QUESTION)).not.toEqual([])
  for (const secret of [FILE_NAME, FILE_TEXT, KEY_REFERENCE]) {
    // Each of these is first found in the local chat folder, which shows that there was something
    // to leak.
    expect(filesHolding(join(macApplication.profile, 'chat'), secret), secret).not.toEqual([])
    expect(filesHolding(cloud.folder, secret), secret).toEqual([])
  }
  for (const secret of ['credentialRef', 'sk-test', macApplication.folder]) {
    expect(filesHolding(cloud.folder, secret), secret).toEqual([])
  }
})

test('a rename and a move follow in both directions, and the own file stays as it is', async () => {
  const before = onDisk(questionId)
  await mac.invoke('chat.folderRename', { folderId, name: 'Home' })
  await carry(mac, phone)
  await phone.page.locator('.sidebar').getByTitle('Home', { exact: true }).waitFor()
  // The phone may not continue the question, but it may still put it into a folder.
  await phone.invoke('chat.folderMove', { questionIds: [questionId], folderId })
  await carry(phone, mac)
  expect((await mac.folders()).assignments).toEqual({ [questionId]: folderId })
  // The assignment to a folder has reached the mac, yet the stored question is unchanged, so the
  // two are kept apart.
  expect(onDisk(questionId)).toEqual(before)
})

test('a helper killed in the middle of a push loses nothing', async () => {
  // A push that hangs gives a steady moment for the kill. The count of operations then tells when
  // the push has reached the helper, so the process dies with the request open.
  macHelper.failNext('push', 'hang')
  const pushes = () => macHelper.ops().filter((op) => op === 'push').length
  const before = pushes()
  await mac.invoke('chat.folderCreate', { name: 'Garden' })
  await expect.poll(pushes).toBe(before + 1)
  // Without a process id `expect.unreachable` throws, so the test fails there and `kill` is not
  // called with a made-up number.
  process.kill(macHelper.pid() ?? expect.unreachable(), 'SIGKILL')
  expect(await macApplication.logged('sync helper unavailable')).toMatchObject({ reason: 'exited' })
  await carry(mac, phone)
  expect((await phone.folders()).folders.map(({ name }) => name).sort()).toEqual(['Garden', 'Home'])
})

test('hostile records change nothing, and one of a newer version asks for an update', async () => {
  // Real records lend their fields to the forged ones, which therefore differ only in what is
  // replaced below.
  const [conversation, body] = ['Conversation', 'QuestionBody'].map(
    (type) => cloud.records().find(({ recordType }) => recordType === type) ?? expect.unreachable(),
  )
  // Used as part of a path, this id would climb two folders up. The check for `escaped` further
  // down looks for such a trace.
  const id = '../../escaped'
  // Two records carry the climbing id. The third targets the real question with revision 9 and
  // JSON that cannot be parsed, since its title has no quotes and its brace stays open. The last
  // gives the known folder a newer schema version, which is what calls for an update.
  cloud.put([
    {
      recordType: 'Conversation',
      recordName: id,
      fields: { ...conversation?.fields, id, title: 'Escape', shortTitle: 'Escape' },
    },
    {
      recordType: 'QuestionBody',
      recordName: `${id}#${id}`,
      fields: {
        ...body?.fields,
        conversationId: id,
        questionId: id,
        viewJSON: String(body?.fields.viewJSON).replaceAll('Oberammergau', 'Elsewhere'),
      },
    },
    {
      recordType: 'QuestionBody',
      recordName: `${questionId}#${questionId}`,
      fields: { ...body?.fields, revision: 9, viewJSON: `{"title":${QUESTION}` },
    },
    { recordType: 'Folder', recordName: folderId, fields: { schemaVersion: 2, name: 'From the future' } },
  ])
  for (const device of [mac, phone]) {
    const before = [await device.titles(), await device.folders()]
    await device.syncUntil({ state: 'ok', needsUpdate: true })
    // Both devices are compared with their own state from before the cycle, since one owns the
    // question and the other holds a copy.
    expect([await device.titles(), await device.folders()]).toEqual(before)
  }
  expect(existsSync(join(phoneApplication.folder, 'escaped'))).toBe(false)
  await phone.shows('Update the app')
})

test('a lost zone pauses sync until it is turned off and on', async () => {
  // With the phone closed, nothing but the mac can bring records back into the emptied cloud.
  await phone.quit()
  cloud.loseZone()
  await mac.syncUntil({ state: 'zoneLost' })
  await mac.shows('can no longer be found in iCloud')
  expect(filesHolding(cloud.folder, SYNCED_QUESTION)).toEqual([])
  await mac.toggle()
  await mac.shows('Sync is not running.')
  await mac.turnOn()
  await mac.syncUntil()
  // Other records, such as the second folder, may be present too. The body of a question is named
  // by the question's id twice, joined by `#`.
  expect(cloud.records().map(({ recordName }) => recordName)).toEqual(
    expect.arrayContaining([folderId, questionId, `${questionId}#${questionId}`]),
  )
})

test('a damaged sidecar is set aside and locks sync for that run; after it the copy is still foreign', async () => {
  // The phone is not running at this point, so the broken file is what its next start reads.
  writeFileSync(join(phoneApplication.profile, SYNC_META_FILE), '{"version":')
  phone = await startPhone()
  await phone.shows('could not be read, so sync stays off')
  await isDisabled(phone.page.getByRole('switch')).toBe(true)
  expect(readdirSync(phoneApplication.profile)).toContainEqual(
    expect.stringContaining(`${SYNC_META_FILE}.corrupt-`),
  )
  await phone.quit()
  // The damaged file has been moved away, so this start can sync again without `turnOn`. The
  // question must still count as foreign, although the old sidecar is no longer in use.
  phone = await startPhone()
  await phone.syncUntil()
  await expectReadOnly(phone)
})

test('a deleted question and a deleted folder go on the other device too', async () => {
  // The deletion comes from the device that may only read the question, and still removes the file
  // on the device that made it.
  await phone.invoke('chat.delete', { questionId })
  await phone.invoke('chat.folderDelete', { folderId })
  await carry(phone, mac)
  await expect.poll(() => existsSync(questionFile(questionId))).toBe(false)
  await expect.poll(() => mac.page.locator('.sidebar').innerText()).not.toMatch(/heat pump|Home/)
  expect(await mac.folders()).toMatchObject({ folders: [{ name: 'Garden' }], assignments: {} })
  expect(filesHolding(cloud.folder, 'Oberammergau')).toEqual([])
})

test('a cloud that asks for a wait gets it', async () => {
  // A wait of 200 seconds is long enough for the pane and the disabled button to be checked while
  // it lasts.
  phoneHelper.failNext('pull', { kind: 'quota', retryAfterMs: 200_000 })
  await phone.syncUntil({ state: 'backoff' })
  await phone.shows('does not retry during the wait', 'iCloud storage is full')
  await expect.poll(() => phone.button('Sync now').isDisabled()).toBe(true)
  await phone.quit()
})

test('a changed account waits for the user, and gets no old question', async () => {
  // The earlier question was deleted, so a new one is needed. It names the same place, which is
  // searched for after the change of account.
  await asking.askAndWait({ text: 'What does a heat pump cost in Oberammergau?' })
  await mac.syncUntil()
  cloud.signIn(null)
  await mac.syncUntil({ state: 'noAccount' })
  await mac.shows('Set up iCloud in System Settings')

  cloud.signIn('account-2')
  await mac.syncUntil({ state: 'accountChanged' })
  await mac.shows('Nothing is uploaded to the new account until you decide.')
  await mac.button('Accept the account change…').click()
  // The first button only opens the decision. No zone may exist in the new account until the
  // second one confirms it.
  expect(cloud.zones()).toEqual([])
  await mac.button('Accept').click()
  await mac.syncUntil()
  expect(cloud.zones()).toEqual(['pz-1'])
  expect(JSON.stringify(cloud.records())).not.toContain('Oberammergau')
  // The old question stays on the device, although none of its words are among the records of the
  // new account.
  expect(await mac.titles()).toHaveLength(1)
})

test('a newer zone pauses this device', async () => {
  // The zone accepted before was `pz-1`, so one with the number 2 is newer than what this device
  // knows.
  cloud.makeZone(2, 'purge')
  await mac.syncUntil({ state: 'paused' })
  await mac.shows('Another device has started a new copy')
})

test('the application quits in time with a request hanging, and no log holds words of a question', async () => {
  macHelper.failNext('*', 'hang')
  const before = macHelper.ops().length
  await mac.button('Sync now').click()
  // The quit must meet a request that is already hanging, so the test first waits for the helper
  // to have received it.
  await expect.poll(() => macHelper.ops().length).toBe(before + 1)
  expect(await mac.quit()).toEqual({ code: 0, signal: null })
  // The quit waits for the window's request, which is cut long before the host would be given up.
  expect(filesHolding(join(macApplication.profile, 'logs'), 'sync host did not stop in time')).toEqual([])
  await expect.poll(() => processExists(macHelper.pid() ?? expect.unreachable())).toBe(false)

  // The logs are searched last, after the failures and forged records above, where an error
  // message could most easily have quoted a title or a file name.
  for (const { profile } of [macApplication, phoneApplication]) {
    for (const words of ['Oberammergau', 'heat pump', FILE_NAME]) {
      expect(filesHolding(join(profile, 'logs'), words), words).toEqual([])
    }
  }
})
