/**
 * The windows of the application. Each has a browser process of its own; the first one's is started ahead, so
 * that its start runs beside that of this process.
 */
import { rm } from 'node:fs/promises'
import type {
  PageRequest,
  ShellAppEvents,
  ShellWebStorage,
  ShellWindow,
  ShellWindowOptions,
  ShellWindows,
} from '../../shell'
import { type Browser, startBrowser } from '../browser/browser'
import type { BrowserLaunch } from '../browser/browser-command'
import type { ItemPlace, ShownMenu } from '../page/overlay-messages'
import type { Environment } from '../system/outside-program'
import type { RequestHandlers } from './requests'
import { type ChromiumWindow, createWindow } from './window'

type WindowsPorts = {
  readonly env: Environment
  /** What every browser is started with; asked for at each start. */
  launchSettings(): Omit<BrowserLaunch, WindowShape>
  readonly answer: RequestHandlers['answer']
  chooseMenuItem(place: ItemPlace, window: ChromiumWindow): void
  warn(line: string): void
  passOn(address: string): void
  /** A browser ended before its window came. */
  notStarted(reason: string): void
  raise<Name extends 'window-all-closed' | 'renderer-gone' | 'child-process-gone'>(
    name: Name,
    ...details: ShellAppEvents[Name]
  ): void
}

type Windows = {
  readonly shell: ShellWindows
  /** Starts the browser of the first window ahead. */
  prepare(): void
  showMenu(menus: readonly ShownMenu[]): void
  /** Null when the window is gone. */
  find(window: ShellWindow): ChromiumWindow | null
  closeAll(): Promise<void>
}

type WindowShape = 'width' | 'height' | 'backgroundThrottling'

/** The shape of the window that is prepared; one that is opened otherwise costs a second start. */
const FIRST_WINDOW: Pick<BrowserLaunch, WindowShape> = {
  width: 1440,
  height: 900,
  backgroundThrottling: false,
}

export function createWindows(ports: WindowsPorts): Windows {
  const open: ChromiumWindow[] = []
  /**
   * Each settles when its browser has ended. Two browsers cannot share a profile, so a window that is opened
   * beside another one comes when that has closed.
   */
  const ended = new Set<Promise<unknown>>()
  let prepared: Browser | null = null
  /** The browser started last, as long as it runs. */
  let running: Browser | null = null
  let menus: readonly ShownMenu[] = []
  let decide: (request: PageRequest) => 'allow' | 'cancel' = () => 'allow'
  let lastId = 0

  const start = (shape: Pick<BrowserLaunch, WindowShape>): Browser => {
    const previous = ended.size === 0 ? null : Promise.all(ended)
    const browser = startBrowser({ ...ports.launchSettings(), ...shape }, ports.env, previous)
    running = browser
    const gone = browser.ended.then((end) => {
      ended.delete(gone)
      if (running === browser) running = null
      if (end.kind === 'closed') return
      if (end.kind === 'not-started') ports.notStarted(end.message)
      const exitCode = end.kind === 'crashed' ? end.exitCode : null
      const details = { type: 'browser', reason: end.kind }
      ports.raise('child-process-gone', exitCode === null ? details : { ...details, exitCode })
    })
    ended.add(gone)
    return browser
  }

  const takeBrowser = ({ width, height, backgroundThrottling }: ShellWindowOptions): Browser => {
    const ahead = prepared
    prepared = null
    const fits =
      width === FIRST_WINDOW.width &&
      height === FIRST_WINDOW.height &&
      backgroundThrottling === FIRST_WINDOW.backgroundThrottling
    if (ahead !== null && fits) return ahead
    ahead?.close()
    return start({ width, height, backgroundThrottling })
  }

  const present = () => open.filter((window) => !window.isDestroyed())

  const storage: ShellWebStorage = {
    filterRequests(filter) {
      decide = filter
    },
    async clear() {
      if (running === null) {
        await rm(ports.launchSettings().profile, { recursive: true, force: true })
        return
      }
      // Asked on the page's line: that of the browser would clear its ordinary profile, not the private one.
      const { page } = await running.page
      await Promise.all([
        page.send('Storage.clearDataForOrigin', { origin: '*', storageTypes: 'all' }),
        page.send('Network.clearBrowserCache'),
        page.send('Storage.clearCookies'),
      ])
    },
  }

  return {
    shell: {
      storage,
      open(options) {
        const window = createWindow(++lastId, options, takeBrowser(options), {
          title: ports.launchSettings().applicationName,
          answer: ports.answer,
          warn: ports.warn,
          storage,
          decide: (request) => decide(request),
          chooseMenuItem: ports.chooseMenuItem,
          passOn: ports.passOn,
          rendererGone: (details) => ports.raise('renderer-gone', details),
          closed(gone) {
            open.splice(open.indexOf(gone), 1)
            if (open.length === 0) ports.raise('window-all-closed')
          },
        })
        window.overlay.showMenu(menus)
        open.push(window)
        return window
      },
      all: present,
      async whenPrepared() {
        // A browser that does not start is told of when it ends.
        await running?.page.catch(() => {})
      },
    },
    prepare() {
      prepared ??= open.length === 0 ? start(FIRST_WINDOW) : null
    },
    showMenu(shown) {
      menus = shown
      for (const window of open) window.overlay.showMenu(shown)
    },
    find: (window) => present().find((each) => each === window) ?? null,
    async closeAll() {
      prepared?.close()
      for (const window of [...open]) window.close()
      await Promise.all(ended)
    },
  }
}
