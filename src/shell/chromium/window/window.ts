/** One window: a browser in application mode, its page, and the lines to the scripts beside the page. */
import { readFileSync } from 'node:fs'
import { pathToFileURL } from 'node:url'
import type {
  PageRequest,
  ProcessGone,
  ShellPage,
  ShellPageEvents,
  ShellWebStorage,
  ShellWindow,
  ShellWindowOptions,
} from '../../shell'
import type { Browser, BrowserPage } from '../browser/browser'
import type { Bounds, Session, TargetInfo } from '../browser/protocol'
import { createEvents, preventable } from '../events'
import { createOverlayEnd, type OverlayEnd } from '../overlay/overlay-end'
import type { ItemPlace } from '../page/overlay-messages'
import { createBridgeEnd } from './bridge-end'
import { createFrameTree } from './frame-tree'
import { loadPage } from './page-load'
import { watchRequests } from './page-requests'
import { facadeScript } from './page-scripts'
import type { RequestHandlers } from './requests'

type WindowPorts = {
  /** For the title bar. */
  readonly title: string
  readonly answer: RequestHandlers['answer']
  readonly storage: ShellWebStorage
  decide(request: PageRequest): 'allow' | 'cancel'
  chooseMenuItem(place: ItemPlace, window: ChromiumWindow): void
  rendererGone(details: ProcessGone): void
  /** Another program's web address came to this browser in place of the user's own. */
  passOn(address: string): void
  warn(line: string): void
  /** Called after the window's own listeners. */
  closed(window: ChromiumWindow): void
}

export type ChromiumWindow = ShellWindow & {
  readonly overlay: OverlayEnd
  /** Runs once the page can be reached, in the order of the calls; not at all when the window is gone by then. */
  withPage(action: (page: BrowserPage) => void): void
  reload(ignoreCache: boolean): void
  toggleDevTools(): void
  setBounds(change: (now: Bounds) => Bounds): void
  close(): void
}

const CRASH_PAUSE_MS = 10_000

/** A tab that comes this soon after a click for one is the page's own. */
const TAB_AFTER_CLICK_MS = 1_000

/** Frames can show these without a request that could be held back. */
const UNREQUESTED = /^(about:srcdoc|blob:|data:)/

/**
 * Application mode always has the system's title bar, so "hiddenInset" has no effect: the place that it would
 * give the window buttons, at the left end of the page's own title bar, holds the menu button.
 */
export function createWindow(
  id: number,
  options: ShellWindowOptions,
  browser: Browser,
  ports: WindowPorts,
): ChromiumWindow {
  const pageEvents = createEvents<ShellPageEvents>()
  const windowEvents = createEvents<{ closed: [] }>()
  const frames = createFrameTree()
  const isMainFrame = (frameId: string | undefined) => frames.frame(frameId) === frames.main
  let destroyed = false
  let minimized = false
  let devTools: string | null = null
  /** Loads that this process asked for and that have not replaced the document yet. */
  let askedLoads = 0
  let pageAddress: string | null = null
  let lastCrash = Number.NEGATIVE_INFINITY
  let lastTabClick = Number.NEGATIVE_INFINITY

  const bridge = createBridgeEnd({
    script: readFileSync(options.bridgeScript, 'utf8'),
    answer: ({ channel, input, byUser }) =>
      ports.answer(channel, { senderUrl: frames.main.url, window: destroyed ? null : window, byUser }, input),
    warn: ports.warn,
  })
  const overlay = createOverlayEnd(
    ports.title,
    (event) => {
      switch (event.kind) {
        case 'menu':
          return ports.chooseMenuItem(event.place, window)
        case 'visibility':
          return noteState()
        case 'tab-click':
          lastTabClick = performance.now()
          return
        case 'resized': {
          const { minWidth, minHeight } = options
          if (event.width >= minWidth && event.height >= minHeight) return
          // Application mode has no smallest size: a window made too small grows back.
          return window.setBounds(({ windowState }) =>
            windowState === 'normal'
              ? { width: Math.max(event.width, minWidth), height: Math.max(event.height, minHeight) }
              : {},
          )
        }
      }
    },
    ports.warn,
  )

  const reached = browser.page.then((target) => {
    const { page, browser: whole, targetId } = target
    whole.on('Target.targetCrashed', ({ targetId: crashed, status, errorCode }) => {
      if (crashed !== targetId) return
      ports.rendererGone({ reason: status, exitCode: errorCode })
      // The window would stay blank. A page that crashes again and again is left alone.
      if (performance.now() - lastCrash > CRASH_PAUSE_MS) window.reload(false)
      lastCrash = performance.now()
    })
    watchOtherPages(whole, targetId)

    page.on('Page.frameAttached', ({ frameId, parentFrameId }) => frames.attached(frameId, parentFrameId))
    page.on('Page.frameDetached', ({ frameId, reason }) => {
      // A swapped frame lives on in another process.
      if (reason === 'remove') frames.detached(frameId)
    })
    page.on('Page.navigatedWithinDocument', ({ frameId, url }) => frames.movedWithin(frameId, url))
    page.on('Page.frameNavigated', ({ frame: info }) => {
      const frame = frames.navigated(info)
      const isMain = frame === frames.main
      if (isMain) bridge.documentGone()
      if (!isMain && UNREQUESTED.test(info.url)) {
        const event = preventable({ url: info.url, isMainFrame: false, frame })
        pageEvents.raise('will-navigate', event)
        if (event.prevented) {
          page.tell('Page.navigate', { url: 'about:blank', frameId: info.id })
          return
        }
      }
      const { processId, routingId } = frame
      pageEvents.raise('did-navigate', { url: info.url, isMainFrame: isMain, processId, routingId })
    })
    // A page's target and its main frame share one id.
    frames.learn({ frame: { id: targetId, url: '' } })

    const scriptsInstalled = Promise.all([
      page.send('Page.enable'),
      page.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      // The bridge's script finds the facade at work in the page's world.
      page.send('Page.addScriptToEvaluateOnNewDocument', { source: facadeScript() }),
      bridge.connect(page, isMainFrame),
      overlay.connect(page, isMainFrame),
      page.send('Runtime.enable'),
      // Otherwise every error that the page makes gets a stack for us, and the first one, which React makes as it
      // loads, has the whole script parsed again to find its lines. An error's own `stack` stays as it is.
      page.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }),
    ]).then(
      () => true,
      () => false,
    )
    watchRequests(whole, {
      pageId: id,
      mainFrame: frames.main,
      scriptsInstalled,
      isAskedLoad: () => askedLoads > 0,
      pageAddress: () => pageAddress,
      async findFrame(frameId) {
        const known = frames.frame(frameId)
        if (known !== null || frameId === undefined) return known
        // The request of a new frame can come before the news of the frame, and the page can be gone by then.
        const tree = await page.send('Page.getFrameTree').catch(() => null)
        if (tree !== null) frames.learn(tree.frameTree)
        return frames.frame(frameId)
      },
      raise: pageEvents.raise,
      decide: ports.decide,
    })
    return target
  })
  reached.catch(() => {})

  /**
   * The browser has ways of its own to open a window or a tab; the developer tools are the one that may stay. A Mac
   * may also bring the address of a link that the user has clicked in another program.
   */
  const watchOtherPages = (whole: Session, own: string) => {
    const passedOn = new Set<string>()
    const look = ({ targetInfo: { targetId, type, url } }: { readonly targetInfo: TargetInfo }) => {
      if (type !== 'page' || targetId === own || url === '') return
      if (url.startsWith('devtools:')) devTools = targetId
      else {
        const isOurs = performance.now() - lastTabClick < TAB_AFTER_CLICK_MS
        if (/^https?:/.test(url) && !isOurs && !passedOn.has(targetId)) {
          passedOn.add(targetId)
          ports.passOn(url)
        }
        whole.tell('Target.closeTarget', { targetId })
      }
    }
    whole.on('Target.targetCreated', look)
    whole.on('Target.targetInfoChanged', look)
    whole.on('Target.targetDestroyed', ({ targetId }) => {
      if (targetId === own) finish()
      if (targetId === devTools) devTools = null
      passedOn.delete(targetId)
    })
  }

  const noteState = () =>
    window.withPage(async ({ browser: whole, targetId }) => {
      const { bounds } = await whole.send('Browser.getWindowForTarget', { targetId })
      minimized = bounds.windowState === 'minimized'
    })

  const finish = () => {
    if (destroyed) return
    destroyed = true
    browser.close()
    overlay.close()
    windowEvents.raise('closed')
    ports.closed(window)
  }
  void browser.ended.then(finish)

  const load = async (url: string): Promise<void> => {
    const { page } = await reached
    pageAddress = url
    await loadPage(page, url, {
      began: () => askedLoads++,
      committed: () => askedLoads--,
      onClosed: window.onClosed,
    })
  }

  const page: ShellPage = {
    id,
    mainFrame: frames.main,
    storage: ports.storage,
    // The engine refuses them from the first document on: see the policy of `watchRequests`.
    denyNewWindows() {},
    on: pageEvents.on,
  }

  const bringToFront = () => window.withPage((target) => target.page.tell('Page.bringToFront'))

  const window: ChromiumWindow = {
    id,
    page,
    overlay,
    isDestroyed: () => destroyed,
    isMinimized: () => minimized,
    restore() {
      minimized = false
      window.setBounds(({ windowState }) => (windowState === 'minimized' ? { windowState: 'normal' } : {}))
    },
    show: bringToFront,
    focus: bringToFront,
    send(channel, payload) {
      if (!destroyed) bridge.push(channel, payload)
    },
    loadFile(path, query = {}) {
      const url = pathToFileURL(path)
      url.search = new URLSearchParams(query).toString()
      return load(url.href)
    },
    loadAddress: load,
    onClosed: (listener) => windowEvents.on('closed', listener),

    withPage(action) {
      reached.then(action).catch(() => {})
    },
    reload(ignoreCache) {
      window.withPage(({ page }) => {
        askedLoads++
        const stopListening = page.on('Page.frameStoppedLoading', ({ frameId }) => {
          if (!isMainFrame(frameId)) return
          askedLoads--
          stopListening()
        })
        page.tell('Page.reload', { ignoreCache })
      })
    },
    toggleDevTools() {
      window.withPage(({ browser: whole, targetId }) => {
        if (devTools === null) whole.tell('Target.openDevTools', { targetId })
        else whole.tell('Target.closeTarget', { targetId: devTools })
      })
    },
    setBounds(change) {
      window.withPage(async ({ browser: whole, targetId }) => {
        const { windowId, bounds } = await whole.send('Browser.getWindowForTarget', { targetId })
        const next = change(bounds)
        if (Object.keys(next).length > 0) whole.tell('Browser.setWindowBounds', { windowId, bounds: next })
      })
    },
    close: () => browser.close(),
  }
  return window
}
