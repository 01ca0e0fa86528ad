import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { createStandInShell, type StandInShell } from '../../../test/support/shell/stand-in-shell'
import { ChatMaterialsRefusedError } from '../../core/materials/attachment-errors'
import { tableOf } from '../../shared/basics/tables'
import { IPC_INVOKE_CHANNELS } from '../../shared/ipc/channels'
import { KEY_NAMES } from '../../shared/ipc/limits'
import type { SyncHostStatus } from '../../sync/host/host-types'
import { createConsentHost } from '../data/consent/consent-host'
import { provideDesktop } from '../desktop'
import { CredentialStore } from '../stores/credentials'
import { SettingsService } from '../stores/settings'
import { type IpcDependencies, type IpcServices, registerIpc } from './register'

const PAGE_FILE = '/app/renderer/index.html'
/**
 * The address carries a query that PAGE_FILE lacks, so every request sent with it also shows that
 * parameters do not make the page a stranger.
 */
const PAGE = { senderUrl: 'file:///app/renderer/index.html?kestrane-theme=dark', byUser: true }
const QUESTION = { questionId: 'q1' }

let folder: string
let desktop: StandInShell
let settings: SettingsService
let credentials: CredentialStore
let logged: [object, string][]

// The desktop is provided here because registerIpc reads desktop() while registering. A new folder
// per test keeps a setting or key written by one test out of the next.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'ipc-'))
  desktop = createStandInShell({ folder })
  provideDesktop(desktop.shell)
  settings = new SettingsService(join(folder, 'settings.json'))
  credentials = new CredentialStore(join(folder, 'credentials.enc.json'), desktop.shell.encryption)
  logged = []
})

/**
 * Enabled with no finished cycle, which the window sees as 'waiting'. Tests spread this object
 * into a new one to change it, so it stays the same for the others.
 */
const syncStatus: SyncHostStatus = {
  enabled: true,
  degraded: null,
  pending: 2,
  last: null,
  needsUpdate: false,
  accountId: null,
  errorKind: null,
  lastOkAtMs: null,
  tooLarge: 0,
}

/** Every service answers nothing unless a test says what; a call of anything else fails the test. */
function register(
  services: { readonly [Name in keyof IpcServices]?: object } = {},
  dependencies: Partial<IpcDependencies> = {},
) {
  // Both log levels land in the same list, fields first, so a test can count entries without
  // caring about their level.
  const log = (fields: object, message: string) => void logged.push([fields, message])
  const parts = {
    logger: { info: log, error: log },
    settings,
    credentials,
    chat: {},
    folders: {},
    models: {},
    consent: {},
    sync: {},
    ...services,
  }
  // The cast lets a test pass half-filled services. A method that was not supplied is undefined,
  // so calling it throws.
  return registerIpc(parts as unknown as IpcServices, PAGE_FILE, {
    makeAnswerImages: () => {
      throw new Error('no pictures were expected')
    },
    showOpenDialog: desktop.shell.dialogs.showOpenPanel,
    // The arrow reads the desktop variable at the time of the call, so it follows a test that puts
    // another desktop in its place.
    relaunchApp: () => desktop.shell.app.relaunch(),
    ...dependencies,
  })
}

const ask = (channel: string, input: unknown = {}) => desktop.request(channel, input, PAGE)

test('every channel is answered, only for the page itself, and a second registration takes over', async () => {
  register()
  // The first registration is deliberately left standing, so this one has to replace handlers that
  // already exist instead of failing on them.
  const remove = register()
  const channels = Object.values(IPC_INVOKE_CHANNELS)
  expect([...desktop.handlers.keys()].sort()).toEqual([...channels].sort())
  for (const channel of channels) {
    await expect(desktop.request(channel, {}, { senderUrl: 'file:///tmp/x.html' }), channel).rejects.toThrow(
      'IPC rejected: untrusted sender',
    )
  }
  // One entry per channel: a rejected sender is logged, and by one handler, so the replaced
  // registration no longer takes part.
  expect(logged).toHaveLength(channels.length)
  remove()
  expect(desktop.handlers.size).toBe(0)
})

test('a packaged run answers no development page', async () => {
  const sender = { senderUrl: 'http://localhost:5173/' }
  register()
  await expect(desktop.request('perf.mark', { name: 'renderer.dom_ready' }, sender)).resolves.toBeUndefined()
  // The same sender is answered above by the unpackaged desktop. Registration has to be repeated
  // because the packaged flag is read while registering, not per request.
  desktop = createStandInShell({ folder, packaged: true })
  provideDesktop(desktop.shell)
  register()
  await expect(desktop.request('perf.mark', { name: 'renderer.dom_ready' }, sender)).rejects.toThrow(
    'untrusted',
  )
})

test('an input that does not fit never reaches the operation', async () => {
  const remove = vi.fn()
  register({ chat: { remove } })
  // The extra field 'force' is what does not fit; the question id alone would be accepted, as the
  // next deletion test shows.
  await expect(ask('chat.delete', { ...QUESTION, force: true })).rejects.toThrow()
  expect(remove).not.toHaveBeenCalled()
})

test('a refused batch of files is an answer; any other failure of a send stays one', async () => {
  const refused = new ChatMaterialsRefusedError([])
  // The two rejections are used up in order: the first request meets the refusal, the second the
  // ordinary error.
  const interject = vi.fn().mockRejectedValueOnce(refused).mockRejectedValueOnce(new Error('foreign_owned'))
  register({ chat: { interject } })
  const message = { ...QUESTION, text: ' more ' }
  const materials = [{ path: '/a.txt' }]
  await expect(ask('chat.interject', { ...message, mode: 'hard', materials, begunOn: 'A' })).resolves.toEqual(
    {
      status: 'materials_rejected',
      materials: [],
    },
  )
  await expect(ask('chat.interject', message)).rejects.toThrow('foreign_owned')
  // The text arrives trimmed, ' more ' as 'more'. A request without mode or materials reaches the
  // chat as 'soft' with an empty list, so the service need not know these defaults.
  expect(interject.mock.calls).toEqual([
    ['q1', 'more', 'hard', materials, 'A'],
    ['q1', 'more', 'soft', [], undefined],
  ])
})

test('a filing is dropped only once its question is gone, and a failure to drop it harms nobody', async () => {
  // The first deletion fails and the later ones succeed. The answer { deleted: false } still leads
  // to the filing being dropped, since the question is gone either way.
  const remove = vi.fn().mockRejectedValueOnce(new Error('EBUSY')).mockResolvedValue({ deleted: false })
  const forget = vi.fn(() => {
    throw new TypeError('disk')
  })
  register({ chat: { remove }, folders: { forget } })
  await expect(ask('chat.delete', QUESTION)).rejects.toThrow()
  expect(forget).not.toHaveBeenCalled()
  await expect(ask('chat.delete', QUESTION)).resolves.toEqual({ deleted: false })
  // The log names the kind of error and not its message: 'TypeError' appears, 'disk' does not.
  expect(logged).toContainEqual([
    { questionId: 'q1', errorKind: 'TypeError' },
    'folder filing not dropped after a delete',
  ])
})

test('answer pictures come from one reader, which may use the web only as the setting says', async () => {
  const input = { ...QUESTION, questionVersion: 2 }
  const allowed: boolean[] = []
  // The outer function makes the reader and the inner one answers a request. The reader gets
  // webAllowed as a function and asks it each time, so a changed setting counts from the next
  // request on.
  const makeAnswerImages = vi.fn<IpcDependencies['makeAnswerImages']>(
    ({ webAllowed }) =>
      async (questionId, questionVersion) => {
        allowed.push(webAllowed())
        return { questionId, questionVersion, images: [] }
      },
  )
  register({}, { makeAnswerImages })
  await expect(ask('chat.answerImages', input)).resolves.toEqual({ ...input, images: [] })
  settings.set('chatWebSources', false)
  await ask('chat.answerImages', input)
  expect(allowed).toEqual([true, false])
  // Two requests shared one reader, although the setting changed between them.
  expect(makeAnswerImages).toHaveBeenCalledTimes(1)
})

test('settings: a write answers that it is saved, a patch the merged record', async () => {
  register()
  await expect(ask('settings.set', { key: 'apiSpendCapUsd', value: 5 })).resolves.toEqual({ saved: true })
  await expect(ask('settings.get', { key: 'apiSpendCapUsd' })).resolves.toBe(5)
  await ask('settings.patch', { key: 'appearance', patch: { language: 'zh' } })
  // This patch names the theme alone; the language in the answer comes from the patch before it,
  // which shows that the two were merged.
  await expect(ask('settings.patch', { key: 'appearance', patch: { theme: 'dark' } })).resolves.toEqual({
    language: 'zh',
    theme: 'dark',
  })
})

test('storing a key answers at once, whatever the vendor says to it, and the key never comes back', async () => {
  // A rejected promise stands for a vendor that cannot be reached. It must neither turn the answer
  // into a failure nor hold it back.
  const keyChanged = vi.fn(() => Promise.reject(new Error('offline')))
  const unlock = vi.spyOn(desktop.shell.encryption, 'unlock')
  register({ models: { keyChanged } })
  await expect(ask('credentials.set', { provider: 'anthropic', value: ' sk-12345 ' })).resolves.toEqual({
    saved: true,
  })
  // The surrounding spaces of the input are gone, so the stored key is the bare value.
  expect(credentials.get('anthropic')).toBe('sk-12345')
  expect(unlock).toHaveBeenCalledOnce()

  const blocked = { source: 'byok', effectiveSource: 'blocked', keyPresent: false, blocked: true }
  // The first two names are skipped because the expected record spells out anthropic and openai
  // itself; the remaining keys are all absent.
  const [, , ...otherKeys] = KEY_NAMES
  const status = await ask('credentials.status')
  // Comparing the JSON text, unlike toEqual, also fixes the order of the fields and leaves no room
  // for an additional one, such as the key itself.
  expect(JSON.stringify(status)).toBe(
    JSON.stringify({
      anthropic: true,
      openai: false,
      source: 'byok',
      ...tableOf(otherKeys, () => false),
      effectiveSource: 'blocked',
      missingProviders: ['openai'],
      claude: { source: 'byok', effectiveSource: 'byok', keyPresent: true, blocked: false },
      codex: blocked,
    }),
  )
  await expect(ask('credentials.clear', { provider: 'anthropic' })).resolves.toEqual({ cleared: true })
  await expect(ask('credentials.status')).resolves.toMatchObject({ claude: blocked })
  // The models are told once for storing and once for clearing, and get the name of the provider
  // without the key.
  expect(keyChanged.mock.calls).toEqual([['anthropic'], ['anthropic']])
})

test('picked files are named in order, without following a link', async () => {
  register()
  const input = { kind: 'image', previewSizes: true }
  // No window is open yet, and the picker refuses to work without one.
  await expect(ask('attachments.pick', input)).rejects.toThrow('AttachmentPickerUnavailable: ')

  desktop.openWindow()
  const paths = ['b.png', 'link.png', 'gone.png', 'sub'].map((name) => join(folder, name))
  writeFileSync(join(folder, 'b.png'), '12345')
  symlinkSync(join(folder, 'b.png'), join(folder, 'link.png'))
  mkdirSync(join(folder, 'sub'))
  desktop.answers.openPanel = { canceled: false, filePaths: paths }
  // The link points to a file of 5 bytes but is still reported as a directory, so its target was
  // not consulted. A path that does not exist gets size 0 and the same mark, and it keeps its
  // place so that details and paths stay in step.
  await expect(ask('attachments.pick', input)).resolves.toEqual({
    canceled: false,
    paths,
    fileDetails: [
      { name: 'b.png', path: paths[0], size: 5, directory: false },
      expect.objectContaining({ name: 'link.png', directory: true }),
      { name: 'gone.png', path: paths[2], size: 0, directory: true },
      expect.objectContaining({ name: 'sub', directory: true }),
    ],
  })
  await expect(ask('attachments.pick', { kind: 'folder' })).resolves.toEqual({ canceled: false, paths })
})

test.each([
  ['shell.open', { url: 'https://example.com/?leak' }],
  ['consent.accept', { provider: 'openai', copyVersion: '3', epoch: 0 }],
])('"%s" needs the user, and no script can do it alone', async (channel, input) => {
  // Accepting consent has new models looked for, so the models service must offer this method even
  // though the test does not check it.
  const models = { refreshDue: async () => {} }
  register({ consent: createConsentHost({ userData: folder, log: () => {} }), models })
  // Address and input are those of the accepted request below; byUser alone makes the difference.
  await expect(desktop.request(channel, input, { ...PAGE, byUser: false })).rejects.toThrow('by the user')
  await expect(desktop.request(channel, input, PAGE)).resolves.not.toThrow()
})

test('the window reads, gives and withdraws consent, and what is given has new models looked for', async () => {
  const refreshDue = vi.fn(async () => {})
  register({ consent: createConsentHost({ userData: folder, log: () => {} }), models: { refreshDue } })
  const input = { provider: 'openai', copyVersion: '3', epoch: 0 }
  // 'constructor' is a property every ordinary object inherits, so a plain lookup by provider name
  // would find something. It has to be refused as an unknown provider.
  await expect(ask('consent.accept', { ...input, provider: 'constructor' })).rejects.toThrow()
  await expect(ask('consent.accept', input)).resolves.toEqual({ result: 'saved' })
  await expect(ask('consent.revoke', { provider: 'openai' })).resolves.toEqual({ revoked: true, aborted: 0 })
  // The same input was saved two steps earlier. The withdrawal in between made epoch 0 outdated,
  // so a late acceptance cannot undo it.
  await expect(ask('consent.accept', input)).resolves.toEqual({ result: 'stale' })
  // Two well-formed acceptances were sent, but the stale one started no search for models.
  expect(refreshDue).toHaveBeenCalledOnce()
  await expect(ask('consent.status')).resolves.toMatchObject({ copyVersion: '3', storage: 'ok', pending: [] })
})

test('sync answers how it stands after the operation, which runs only where it applies', async () => {
  let status = syncStatus
  // The operation changes the status that the host reports, so the answer below reveals whether it
  // was read before or after the operation.
  const syncNow = vi.fn(async () => {
    status = { ...status, last: 'error', errorKind: 'quota' }
  })
  const resolveAccountChange = vi.fn(async () => undefined)
  register({ sync: { status: () => status, syncNow, resolveAccountChange } })
  await expect(ask('sync.status')).resolves.toEqual({
    enabled: true,
    state: 'waiting',
    errorKind: null,
    degraded: null,
    needsUpdate: false,
    pending: 2,
    lastOkAtMs: null,
    tooLarge: 0,
  })
  await expect(ask('sync.syncNow')).resolves.toMatchObject({ state: 'error', errorKind: 'quota' })
  await ask('sync.acceptAccount')
  // The last cycle was not 'accountChanged', so there is no change to accept; the request is still
  // answered.
  expect(resolveAccountChange).not.toHaveBeenCalled()

  status = { ...status, last: 'accountChanged' }
  // The status still holds the errorKind 'quota' from before. It is hidden because
  // 'accountChanged' is not a failing state.
  await expect(ask('sync.acceptAccount')).resolves.toMatchObject({ state: 'accountChanged', errorKind: null })
  expect(resolveAccountChange).toHaveBeenCalledWith({ uploadLocal: false })

  await ask('sync.setEnabled', { enabled: true })
  status = { ...status, enabled: false, degraded: 'corrupt' }
  await expect(ask('sync.setEnabled', { enabled: false })).resolves.toMatchObject({ state: 'off' })
  // The setting stays true from the first call, as a degraded store must not be switched. The
  // 'off' in the answer comes from the host's status, not from the request.
  expect(settings.get('syncEnabled')).toBe(true)
  await ask('sync.syncNow')
  // The second request came while sync was off, so the count remains at one.
  expect(syncNow).toHaveBeenCalledTimes(1)
})

test('an answer about the data that does not fit its schema fails the request', async () => {
  register()
  await expect(ask('data.exportAll')).rejects.toThrow('DataControlUnavailable')

  const items = [{ id: 'chat', outcome: 'removed' as const }]
  // A precondition failure means nothing was touched, which contradicts an item reported as
  // removed. Both parts are well-formed alone; the schema refuses the combination.
  const failed = { status: 'failed', phase: 'precondition', items } as const
  register({}, { data: { exportAll: async () => ({ status: 'canceled' }), clearAll: async () => failed } })
  await expect(ask('data.exportAll')).resolves.toEqual({ status: 'canceled' })
  await expect(ask('data.clearAll')).rejects.toThrow('a precondition failure cannot report a removed item')
})
