/**
 * A shell without a desktop: it records what it was asked and raises every event on demand, so that the
 * frame's rules are tested in milliseconds.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createEvents, preventable } from '../../../src/shell/chromium/events'
import type {
  FrameCommit,
  FrameNavigation,
  MenuItem,
  MenuSection,
  MessageBoxAnswer,
  MessageBoxOptions,
  PageRequest,
  Shell,
  ShellAppEvents,
  ShellFolder,
  ShellFrame,
  ShellPageEvents,
  ShellRequest,
  ShellWindow,
  ShellWindowOptions,
} from '../../../src/shell/shell'

/**
 * Plays a window and the desktop around it in memory. createStandInShell holds the state: the
 * windows it opened, the channel handlers, the request filter and an answers object that is read
 * when a call comes, so a test may change an answer between two calls. Code under test gets only
 * the shell; the test keeps the recorded calls and the helpers that play the user, the page and
 * the system. Windows share one storage and one load failure, while each has its own page events
 * and its own records.
 */
export class StandInWindow implements ShellWindow {
  readonly pushes: { channel: string; payload: unknown }[] = []
  readonly loads: { target: string; query?: Readonly<Record<string, string>> }[] = []
  readonly calls: string[] = []
  minimized = false
  newWindowsDenied = false
  private destroyed = false
  private readonly events = createEvents<{ closed: [] }>()
  private readonly pageEvents = createEvents<ShellPageEvents>()
  mainFrame: ShellFrame = standInFrame({ frameTreeNodeId: 1 })
  readonly page: ShellWindow['page']

  constructor(
    readonly id: number,
    readonly options: ShellWindowOptions,
    storage: ShellWindow['page']['storage'],
    private readonly loadFailure: () => Error | null,
  ) {
    // The getter below has the page as its own `this`, so it needs this name to reach the window.
    // The arrow function after it does not.
    const window = this
    this.page = {
      id,
      // Read afresh each time, so a page handed out earlier shows the new frame once a test
      // replaces mainFrame.
      get mainFrame() {
        return window.mainFrame
      },
      storage,
      denyNewWindows: () => {
        this.newWindowsDenied = true
      },
      on: this.pageEvents.on,
    }
  }

  isDestroyed(): boolean {
    return this.destroyed
  }

  isMinimized(): boolean {
    return this.minimized
  }

  restore(): void {
    this.minimized = false
    this.calls.push('restore')
  }

  show(): void {
    this.calls.push('show')
  }

  focus(): void {
    this.calls.push('focus')
  }

  send(channel: string, payload: unknown): void {
    this.pushes.push({ channel, payload })
  }

  async loadFile(path: string, query?: Readonly<Record<string, string>>): Promise<void> {
    await this.load(path, query)
  }

  async loadAddress(address: string): Promise<void> {
    await this.load(address)
  }

  onClosed(listener: () => void): () => void {
    return this.events.on('closed', listener)
  }

  /** The user closes the window. */
  close(): void {
    // Set before the event is raised, so that a closed listener already finds the window destroyed
    // and missing from the shell's list of windows.
    this.destroyed = true
    this.events.raise('closed')
  }

  /** A frame is about to leave its document; answers whether that was prevented. */
  navigate(
    name: 'will-navigate' | 'will-redirect',
    details: Omit<FrameNavigation, 'preventDefault'>,
  ): boolean {
    const event = preventable(details)
    this.pageEvents.raise(name, event)
    // Read as soon as the listeners have been called: one that prevents the navigation only after
    // an await comes too late to count.
    return event.prevented
  }

  commit(details: FrameCommit): void {
    this.pageEvents.raise('did-navigate', details)
  }

  private async load(target: string, query?: Readonly<Record<string, string>>): Promise<void> {
    // Noted before the failure is looked up, so a load that fails is in the list too. Without a
    // query the entry has no query key at all.
    this.loads.push(query === undefined ? { target } : { target, query })
    const failure = this.loadFailure()
    if (failure !== null) throw failure
  }
}

export function standInFrame(fields: Partial<ShellFrame> = {}): ShellFrame {
  const frame = {
    frameTreeNodeId: 1,
    processId: 1,
    routingId: 1,
    url: 'about:blank',
    detached: false,
    parent: null,
    top: null,
    framesInSubtree: [] as readonly ShellFrame[],
    ...fields,
  }
  // A frame given no subtree is its own subtree, so a search through framesInSubtree finds at
  // least the frame itself. A list that is not empty stays as given.
  if (frame.framesInSubtree.length === 0) frame.framesInSubtree = [frame]
  return frame
}

export type StandInOptions = {
  readonly platform?: NodeJS.Platform
  readonly packaged?: boolean
  readonly locale?: string
  readonly holdsLock?: boolean
  /** Where everything lies; a new temporary folder when absent. */
  readonly folder?: string
  readonly ready?: boolean
  readonly dock?: () => Promise<void>
}

export function createStandInShell(options: StandInOptions = {}) {
  const root = options.folder ?? mkdtempSync(join(tmpdir(), 'stand-in-'))
  // The paths are worked out from the root once. Setting userData later changes that entry alone;
  // logs and crashDumps stay under the first root.
  const folders: Record<ShellFolder, string> = {
    userData: root,
    logs: join(root, 'logs'),
    crashDumps: join(root, 'Crashpad'),
    home: join(root, 'home'),
  }
  const events = createEvents<ShellAppEvents>()
  const windows: StandInWindow[] = []
  const handlers = new Map<string, (request: ShellRequest, input: unknown) => unknown>()
  const calls = {
    quits: 0,
    exits: [] as (number | undefined)[],
    relaunches: 0,
    opened: [] as string[],
    errorBoxes: [] as { title: string; body: string }[],
    messageBoxes: [] as { parent: ShellWindow; options: MessageBoxOptions }[],
    localNotifications: [] as { name: string; userInfo: Readonly<Record<string, string>> }[],
    menus: [] as (readonly MenuSection[])[],
  }
  /** What the desktop answers; a test sets these before the call. */
  const answers = {
    messageBox: (_options: MessageBoxOptions): Promise<MessageBoxAnswer> =>
      Promise.resolve({ response: 0, checkboxChecked: false }),
    openPanel: { canceled: true, filePaths: [] as readonly string[] },
    savePanel: { canceled: true } as { canceled: boolean; filePath?: string },
    loadFailure: null as Error | null,
    menuFailure: null as Error | null,
    openFailure: null as Error | null,
  }
  let ready = options.ready ?? true
  let filter: ((request: PageRequest) => 'allow' | 'cancel') | null = null
  const becomesReady: (() => void)[] = []

  const storage = {
    filterRequests: (decide: (request: PageRequest) => 'allow' | 'cancel') => {
      // There is one filter for all windows, since they share this storage; a later one replaces
      // the earlier.
      filter = decide
    },
    clear: async () => {},
  }

  const open = (windowOptions: ShellWindowOptions): StandInWindow => {
    // Closed windows stay in the array, so an id is not given out again: with two opened and the
    // first closed, the next is 3.
    const id = windows.length + 1
    // Handed over as a function, so that a failure set after the window was opened still meets its
    // next load.
    const window = new StandInWindow(id, windowOptions, storage, () => answers.loadFailure)
    windows.push(window)
    return window
  }

  const shell: Shell = {
    app: {
      name: 'Palimore',
      isPackaged: options.packaged ?? false,
      isStoreBuild: false,
      platform: options.platform ?? 'darwin',
      version: '1.2.3',
      appPath: root,
      resourcesPath: join(root, 'resources'),
      locale: () => options.locale ?? 'en-GB',
      // A profile of its own keeps the run out of the real log folder.
      switchValue: (name) => (name === 'user-data-dir' ? root : ''),
      folder: (name) => folders[name],
      setFolder: (name, path) => {
        folders[name] = path
      },
      isReady: () => ready,
      // While the shell is not ready, each call leaves a resolver behind, which becomeReady
      // settles.
      whenReady: () => (ready ? Promise.resolve() : new Promise((resolve) => becomesReady.push(resolve))),
      requestSingleInstanceLock: () => options.holdsLock ?? true,
      quit: () => {
        calls.quits += 1
      },
      exit: (code) => {
        calls.exits.push(code)
      },
      relaunch: () => {
        calls.relaunches += 1
      },
      ...(options.dock === undefined ? {} : { showDock: options.dock }),
      isOnline: () => true,
      on: events.on,
    },
    windows: {
      open,
      all: () => windows.filter((window) => !window.isDestroyed()),
      whenPrepared: async () => {},
      storage,
    },
    ipc: {
      handle: (channel, handler) => {
        // A second registration fails loudly instead of replacing the first; a channel must be
        // removed before it is handled anew.
        if (handlers.has(channel)) throw new Error(`A handler for '${channel}' is registered already`)
        handlers.set(channel, handler)
      },
      removeHandler: (channel) => {
        handlers.delete(channel)
      },
    },
    menu: {
      setApplicationMenu: (menu) => {
        // Thrown before the menu is noted, so after a failure menuItem still searches the menu set
        // before it.
        if (answers.menuFailure !== null) throw answers.menuFailure
        calls.menus.push(menu)
      },
    },
    dialogs: {
      showMessageBox: (parent, boxOptions) => {
        calls.messageBoxes.push({ parent, options: boxOptions })
        return answers.messageBox(boxOptions)
      },
      showErrorBox: (title, body) => {
        calls.errorBoxes.push({ title, body })
      },
      showOpenPanel: async () => answers.openPanel,
      showSavePanel: async () => answers.savePanel,
    },
    notifications: {
      isSupported: () => true,
      show: () => {},
    },
    encryption: {
      unlock: async () => {},
      isAvailable: () => true,
      keyPlace: () => 'keychain',
      // Reversing the bytes makes what is stored differ from the text, yet easy to undo: 'key' is
      // kept as the bytes of 'yek'.
      encrypt: (text) => Buffer.from(text, 'utf8').reverse(),
      // Buffer's reverse works in place, hence the copy. Without it the caller's bytes would be
      // turned round, and decrypting them a second time would give the wrong text.
      decrypt: (bytes) => Buffer.from(bytes).reverse().toString('utf8'),
    },
    network: {
      // Each fetch rejects, so code under test meets a failed request although isOnline answers
      // true.
      partition: () => ({ fetch: () => Promise.reject(new Error('net::ERR_INTERNET_DISCONNECTED')) }),
    },
    localNotifications: {
      post: (name, userInfo) => {
        calls.localNotifications.push({ name, userInfo })
      },
    },
    openExternal: async (address) => {
      if (answers.openFailure !== null) throw answers.openFailure
      calls.opened.push(address)
    },
  }

  return {
    shell,
    calls,
    answers,
    windows,
    folders,
    handlers,
    raise: events.raise,
    /** A window whose options play no part. */
    openWindow: (): StandInWindow =>
      open({
        width: 1,
        height: 1,
        minWidth: 1,
        minHeight: 1,
        titleBar: 'default',
        backgroundThrottling: true,
        bridgeScript: '',
      }),
    /** Asks the application to quit; answers whether a listener held the request back. */
    requestQuit(): boolean {
      const event = preventable({})
      events.raise('before-quit', event)
      return event.prevented
    },
    becomeReady(): void {
      // Comes first, so that a ready listener which asks isReady or whenReady is told yes. The
      // waiting promises are resolved after the listeners were called, and splice empties the list
      // so that none is kept for a second call.
      ready = true
      events.raise('ready')
      for (const resolve of becomesReady.splice(0)) resolve()
    },
    /** Runs the handler of a channel as a request of a page would. */
    async request(channel: string, input: unknown, sender: Partial<ShellRequest> = {}): Promise<unknown> {
      const handler = handlers.get(channel)
      if (handler === undefined) throw new Error(`No handler registered for '${channel}'`)
      // The sender is the window opened last, closed or not, unless the test names another or
      // null. Since the method is async, a handler that throws at once rejects the promise just as
      // one that fails later.
      return await handler({ window: windows.at(-1) ?? null, ...sender }, input)
    },
    filterRequest(request: PageRequest): 'allow' | 'cancel' {
      // Until a filter is set, requests pass.
      return filter === null ? 'allow' : filter(request)
    },
    /** The menu item with that id in the menu shown last. */
    menuItem(id: string): Extract<MenuItem, { type: 'action' }> {
      // Looks only at items that stand directly in a section. Before any menu was set the list is
      // empty, and the search ends in the error below.
      const items = (calls.menus.at(-1) ?? []).flatMap((section) => section.items)
      const found = items.find((item) => item.type === 'action' && item.id === id)
      // Asks for the type once more because find does not narrow it; the same check covers an item
      // that was not found.
      if (found?.type !== 'action') throw new Error(`The menu has no item '${id}'`)
      return found
    },
  }
}

export type StandInShell = ReturnType<typeof createStandInShell>
