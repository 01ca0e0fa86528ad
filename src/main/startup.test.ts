import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { scratchFolder } from '../../test/support/scratch-folder'
import { loadFrame, settle } from '../../test/support/shell/frame'
import type { StandInOptions } from '../../test/support/shell/stand-in-shell'
import type { ClearResult } from '../shared/ipc/answers'
import type { ResumeResult } from './data/clear/resume'
import { PAGE_SERVER_VARIABLE } from './profile'

type Run = StandInOptions & {
  /**
   * Written as raw text, not as an object, so that a test can also hand over damaged JSON.
   */
  readonly settingsFile?: string
  readonly recoverPendingClear?: () => Promise<ResumeResult>
}

const CLEARED = { status: 'done', keysDeleted: true, items: [] } satisfies ClearResult

/** In place of the real recovery, which reads the disk and so takes no fixed number of turns. */
const nothingPending = async (): Promise<ResumeResult> => ({ status: 'none' })

async function start({ settingsFile, recoverPendingClear = nothingPending, ...options }: Run = {}) {
  const frame = await loadFrame(async () => {
    const { startMain } = await import('./startup')
    vi.spyOn(await import('./data/wiring'), 'recoverPendingClear').mockImplementation(recoverPendingClear)
    const { currentServices } = await import('./state')
    // Loaded ahead, so that the import inside `startMain` finds the module already evaluated.
    await import('./opening')
    return { startMain, currentServices }
  }, options)
  const settingsPath = join(frame.stand.folders.userData, 'settings.json')
  // Has to be on disk before `startMain`, because building the services looks for this file and
  // reads it.
  if (settingsFile !== undefined) writeFileSync(settingsPath, settingsFile)
  onTestFinished(async () => {
    // Optional, since several starts here end before any service is built.
    await frame.currentServices()?.closeLogger()
  })
  frame.startMain({ observed: false })
  await vi.dynamicImportSettled()
  await settle()
  return { ...frame, settingsPath }
}

test('a start ends with one window, whose page can ask, and without the copies of a run that was killed', async () => {
  const copyOfAFile = mkdtempSync(join(tmpdir(), `kestrane-extract-${process.pid}-`))
  const { stand } = await start()
  // Polled, because the start does not promise that the folder is gone by the time `start`
  // returns.
  await expect.poll(() => existsSync(copyOfAFile)).toBe(false)
  expect(stand.windows).toHaveLength(1)
  const [window] = stand.windows
  expect(window?.options).toMatchObject({ width: 1440, height: 900, minWidth: 1180, minHeight: 760 })
  expect(window?.newWindowsDenied).toBe(true)
  expect(
    window?.navigate('will-navigate', { url: 'https://example.com', isMainFrame: true, frame: null }),
  ).toBe(true)
  expect(stand.filterRequest({ url: 'https://example.com', resourceType: 'subFrame' })).toBe('cancel')

  const page = `file://${window?.loads[0]?.target}`
  // The query belongs to the page's own address and must not make the sender a foreign one. No
  // settings file was written, so 2 is the value that holds without one.
  await expect(
    stand.request('settings.get', { key: 'apiSpendCapUsd' }, { senderUrl: `${page}?kestrane-theme=dark` }),
  ).resolves.toBe(2)
  await expect(
    stand.request('settings.get', { key: 'apiSpendCapUsd' }, { senderUrl: 'https://example.com' }),
  ).rejects.toThrow('IPC rejected: untrusted sender')
  expect(stand.calls.localNotifications.map(({ name }) => name)).toEqual(['KestraneQuitGuardStartupComplete'])
})

test('a clear of all data stops sync, and is refused once a run has outlived the stop', async () => {
  const { stand, currentServices } = await start({
    // Used as a hook: it runs after the modules are loaded and before `openApplication`, so both
    // spies are in place when the application is opened.
    async recoverPendingClear() {
      vi.spyOn(await import('./services'), 'chatStopStalled').mockReturnValue(true)
      vi.spyOn(await import('./data/wiring'), 'createDataWiring')
      return nothingPending()
    },
  })
  const sender = { senderUrl: `file://${stand.windows[0]?.loads[0]?.target}` }
  await expect(stand.request('data.clearAll', {}, sender)).resolves.toMatchObject({
    items: [{ id: 'chat', reason: 'stop_timed_out' }],
  })

  const { createDataWiring } = await import('./data/wiring')
  // The spy lets the real function run and keeps its argument, so the stop can be called by
  // itself, apart from the request that was refused.
  await vi.mocked(createDataWiring).mock.lastCall?.[0].stopSync()
  expect(() => currentServices()?.sync.setEnabled(true)).toThrow('sync_stopped')
})

test('the log tells how the start went, once the page has painted', async () => {
  const { currentServices } = await start()
  const logger = currentServices()?.logger
  if (logger === undefined) throw new Error('no log')
  const info = vi.spyOn(logger, 'info')
  const { markStartup } = await import('./observe/perf/perf-probe')
  markStartup('renderer_dom_ready')
  markStartup('first_list_painted')
  // Matching an array also compares its length, so the two marks together must give exactly one
  // record.
  expect(info.mock.calls.map(([record]) => record)).toMatchObject([{ event: 'main.startup_timeline' }])
})

test('a relaunch ends the process at once, without the steps of a shutdown', async () => {
  const { stand } = await start()
  await stand.request('app.relaunch', {}, { senderUrl: `file://${stand.windows[0]?.loads[0]?.target}` })
  // `quits` has to stay 0: a quit would reach the `before-quit` handler and, with it, the steps of
  // a shutdown.
  expect(stand.calls).toMatchObject({ relaunches: 1, exits: [0], quits: 0 })
})

// Only the first row holds a usable theme: the second names an unknown one, and in the third
// `appearance` is a string instead of an object. Both load the page without a query.
test.each([
  [{ theme: 'dark', language: 'en' }, { 'kestrane-theme': 'dark' }],
  [{ theme: 'sepia' }, {}],
  ['dark', {}],
])('the page is loaded with the saved theme: %j', async (appearance, query) => {
  const { stand } = await start({ settingsFile: JSON.stringify({ appearance }) })
  expect(stand.windows[0]?.loads[0]?.query).toEqual(query)
})

// The theme in the server's address never survives: `light` gives way to the saved `dark`, or
// disappears when nothing is saved, while `a=1` is kept in both cases.
test.each([
  ['{"appearance":{"theme":"dark"}}', 'http://localhost:5173/?a=1&kestrane-theme=dark'],
  ['{}', 'http://localhost:5173/?a=1'],
])('with the settings %s a development build loads %s', async (settingsFile, address) => {
  vi.stubEnv(PAGE_SERVER_VARIABLE, 'http://localhost:5173/?kestrane-theme=light&a=1')
  onTestFinished(() => void vi.unstubAllEnvs())
  const { stand } = await start({ settingsFile })
  expect(stand.windows[0]?.loads).toEqual([{ target: address }])
})

test('a page that does not load is told in the log, and its window stays', async () => {
  const { stand, currentServices } = await start()
  const logger = currentServices()?.logger
  if (logger === undefined) throw new Error('no log')
  const error = vi.spyOn(logger, 'error')
  // `activate` makes a window only while none is open, so the first one is closed to get a second
  // load, which then fails.
  stand.windows[0]?.close()
  stand.answers.loadFailure = new Error('no such file')
  stand.raise('activate')
  await settle()
  expect(error.mock.calls).toEqual([['window load failed']])
  expect(stand.shell.windows.all()).toHaveLength(1)
})

test('a launch that is refused the lock quits and registers nothing', async () => {
  // Without the lock, `load` returns before it listens for window events or imports the opening,
  // hence no handlers and no window.
  const { stand } = await start({ holdsLock: false })
  expect(stand.calls.quits).toBe(1)
  expect(stand.handlers.size).toBe(0)
  expect(stand.windows).toHaveLength(0)
  // The quit goes through at once.
  expect(stand.requestQuit()).toBe(false)
})

test('another launch brings the window to the front', async () => {
  const { stand } = await start()
  const [window] = stand.windows
  if (window === undefined) throw new Error('no window')
  window.minimized = true
  stand.raise('second-instance')
  expect(window.calls).toEqual(['restore', 'show', 'focus'])
})

test('with a Dock icon, a closed window comes back when the application is asked for again', async () => {
  // Giving `dock` makes `showDock` exist, and then `window-all-closed` returns before it can quit.
  const { stand } = await start({ dock: () => Promise.resolve() })
  stand.windows[0]?.close()
  stand.raise('window-all-closed')
  expect(stand.calls.quits).toBe(0)

  // Three events, but one new window: the first `activate` finds none open and the second finds
  // that one. The list keeps closed windows, so the count is 1 + 1 = 2.
  stand.raise('second-instance')
  stand.raise('activate')
  stand.raise('activate')
  expect(stand.windows).toHaveLength(2)

  // From this request on `shutdownStarted` is set, so `activate` opens nothing although no window
  // is left.
  stand.requestQuit()
  stand.windows[1]?.close()
  stand.raise('activate')
  expect(stand.windows).toHaveLength(2)
})

// Two ways to the same quit: Linux is not macOS, and on macOS `showDock` is undefined because no
// `dock` is given.
test.each(['linux', 'darwin'] as const)(
  'without a Dock icon the application ends with its last window (%s)',
  async (platform) => {
    const { stand } = await start({ platform })
    stand.windows[0]?.close()
    stand.raise('window-all-closed')
    expect(stand.calls.quits).toBe(1)
  },
)

test.each([
  [
    'en-GB',
    'Palimore could not start',
    'The settings file could not be read (it may be damaged). Move or delete ',
  ],
  ['zh-Hans-CN', 'Palimore 无法启动', '设置文件无法读取（可能已损坏）。请把 '],
])('a damaged settings file stops the start and stays as it is (%s)', async (locale, title, text) => {
  const { stand, settingsPath } = await start({ locale, settingsFile: '{"appearance": ' })
  expect(stand.calls.exits).toEqual([1])
  const [box] = stand.calls.errorBoxes
  expect(box?.title).toBe(title)
  expect(box?.body).toContain(`${text}${settingsPath}`)
  // The part after the first blank line is the one that has to name the folder of the logs.
  expect(box?.body.split('\n\n')[1]).toContain(stand.folders.logs)
  // Unlike a damaged key file, this one is neither moved aside nor replaced.
  expect(readFileSync(settingsPath, 'utf8')).toBe('{"appearance": ')
  expect(stand.windows).toHaveLength(0)
})

// The two waits in `whenReady` that a test can hold open; `shutdownStarted` has to be looked at
// again after each.
test.each([
  ['the dock icon is being shown', (wait: Promise<void>) => ({ dock: () => wait })],
  [
    'a clearing is resumed',
    (wait: Promise<void>) => ({ recoverPendingClear: () => wait.then(() => CLEARED) }),
  ],
])('a quit while %s builds nothing', async (_what, runThatWaits) => {
  let goOn = () => {}
  const wait = new Promise<void>((resolve) => {
    goOn = resolve
  })
  const { stand, currentServices } = await start(runThatWaits(wait))
  // True means that the quit is held back while the shutdown runs its steps.
  expect(stand.requestQuit()).toBe(true)
  goOn()
  await settle()
  expect(currentServices()).toBeNull()
  expect(stand.windows).toHaveLength(0)
  // The steps had nothing to do, so the application asked to quit, and that goes through.
  expect(stand.calls.quits).toBe(1)
  expect(stand.requestQuit()).toBe(false)
})

test('a data folder that cannot be written ends the start with a box that names it', async () => {
  // A folder below a plain file cannot be made by any user, whatever the permissions, so the
  // failure does not depend on who runs the test.
  const inTheWay = join(scratchFolder(), 'file')
  writeFileSync(inTheWay, '')
  vi.stubEnv('KESTRANE_E2E_USER_DATA', join(inTheWay, 'profile'))
  onTestFinished(() => void vi.unstubAllEnvs())
  const { stand, startMain } = await loadFrame(() => import('./startup'))
  // Called directly and checked without waiting, because this failure is handled before
  // `startMain` returns.
  startMain({ observed: true })
  expect(stand.calls).toMatchObject({
    exits: [1],
    errorBoxes: [{ body: expect.stringContaining(`data folder ${inTheWay}/profile.`) }],
  })
})

test('a quit while the libraries load does not begin an interrupted clearing', async () => {
  const recoverPendingClear = vi.fn(async () => CLEARED)
  let load = () => {}
  const loading = new Promise<void>((resolve) => {
    load = resolve
  })
  // Keeps the import of the opening pending until `load` is called, so that the quit falls between
  // `whenReady` and the loaded module.
  vi.doMock('./opening', async (importOriginal) => {
    await loading
    return importOriginal()
  })
  onTestFinished(() => vi.doUnmock('./opening'))
  const { stand, startMain } = await loadFrame(() => import('./startup'))
  vi.spyOn(await import('./data/wiring'), 'recoverPendingClear').mockImplementation(recoverPendingClear)
  startMain({ observed: false })
  await settle()
  stand.requestQuit()
  load()
  // Waits for the held module to finish loading. Without it the check below could pass merely
  // because the start had not come that far.
  await import('./opening')
  await settle()
  expect(recoverPendingClear).not.toHaveBeenCalled()
  expect(stand.windows).toHaveLength(0)
})

test('a dock icon that cannot be shown ends the start without a box', async () => {
  // The rejection is caught in `whenReady`, which writes to the log and exits with 1 instead of
  // reporting a startup failure.
  const { stand } = await start({ dock: () => Promise.reject(new Error('no dock')) })
  expect(stand.calls.exits).toEqual([1])
  expect(stand.calls.errorBoxes).toEqual([])
  expect(stand.windows).toHaveLength(0)
})

// A finished clearing says nothing; a partial one and a failed one each leave one line on stderr.
// The window opens in all three cases.
test.each([
  [async () => CLEARED, []],
  [
    async (): Promise<ClearResult> => ({ ...CLEARED, status: 'partial' }),
    ['clear recovery did not finish: partial'],
  ],
  [() => Promise.reject(new Error('disk')), ['clear recovery failed']],
])(
  'whatever becomes of an interrupted clearing, the start goes on (%#)',
  async (recoverPendingClear, said) => {
    const { stand, stderr } = await start({ recoverPendingClear })
    expect(stderr).toEqual(said)
    expect(stand.windows).toHaveLength(1)
  },
)
