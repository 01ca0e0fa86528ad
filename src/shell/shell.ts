/**
 * The desktop shell: everything the main process asks of the desktop it runs on.
 *
 * The rest of the program knows this interface only. `chromium/` implements it with a browser in
 * application mode; the tests have a stand-in that records what it was asked and raises every event.
 *
 * Whatever subscribes returns the function that ends the subscription. Listeners run on the main event
 * loop, in the order of subscription.
 */
import type { Blob } from 'node:buffer'

export interface Shell {
  readonly app: ShellApp
  readonly windows: ShellWindows
  readonly ipc: ShellIpc
  readonly menu: ShellMenu
  readonly dialogs: ShellDialogs
  readonly notifications: ShellNotifications
  /** Encrypts short strings for this user on this machine. */
  readonly encryption: ShellEncryption
  readonly network: ShellNetwork
  /** Local notifications between programs of one machine; absent where the platform has none. */
  readonly localNotifications?: ShellLocalNotifications
  /** Opens an address in the user's default browser; rejects when that failed. */
  openExternal(address: string): Promise<void>
}

export type Unsubscribe = () => void

/** Listens to one of the events that the table names, each with what it tells. */
export type Subscribe<Table extends Record<string, readonly unknown[]>> = <Name extends keyof Table>(
  name: Name,
  listener: (...details: Table[Name]) => void,
) => Unsubscribe

// ---------------------------------------------------------------------------------- application

export type ShellFolder = 'userData' | 'logs' | 'crashDumps' | 'home'

/** An event whose default action a listener can prevent. */
export interface Preventable {
  preventDefault(): void
}

export type ProcessGone = { readonly reason?: string; readonly exitCode?: number }

export type ShellAppEvents = {
  ready: []
  /** Another launch was refused the single-instance lock. */
  'second-instance': []
  /** The user asked for the running application again (a dock click, or a launch while no window is open). */
  activate: []
  'window-all-closed': []
  /** Somebody asked the application to quit; preventing it keeps the application running. */
  'before-quit': [event: Preventable]
  /** Every window is closed and the application is about to end. */
  'will-quit': []
  quit: [exitCode: number]
  'renderer-gone': [details: ProcessGone]
  'child-process-gone': [details: ProcessGone & { readonly type?: string }]
  /** The shell has written a line to the standard error stream that belongs in the log; it holds no secret. */
  warning: [line: string]
  /** The machine woke from sleep. */
  resume: []
  /** The user unlocked the screen. */
  unlock: []
}

export interface ShellApp {
  readonly name: string
  readonly isPackaged: boolean
  /** Whether this is the build of the platform's application store. */
  readonly isStoreBuild: boolean
  readonly platform: NodeJS.Platform
  readonly version: string
  /** The folder that holds the application's package.json. */
  readonly appPath: string
  readonly resourcesPath: string
  /** The system's locale, such as "en-GB" or "zh_CN". */
  locale(): string
  /** The value of a command-line switch ("--user-data-dir=/a"); the empty text when it was not given. */
  switchValue(name: string): string
  /** The folder; it may not exist yet. */
  folder(name: ShellFolder): string
  /** Moves a folder; only before the application is ready. */
  setFolder(name: Exclude<ShellFolder, 'home'>, path: string): void
  isReady(): boolean
  whenReady(): Promise<void>
  /** Takes the lock of this user-data folder. When another process holds it, that process is told and this answers false. */
  requestSingleInstanceLock(): boolean
  /**
   * Raises "before-quit" and, unless prevented, closes the windows and ends the process; with code 0, unless no
   * window could be shown or one was lost in a crash. Replaceable.
   */
  quit: () => void
  /** Ends the process at once, without any quit event. Replaceable. */
  exit: (code?: number) => void
  /** Starts the application again once this process has ended; does not end it. */
  relaunch(): void
  /** Shows the dock icon; absent on platforms without a dock. */
  readonly showDock?: () => Promise<void>
  isOnline(): boolean
  readonly on: Subscribe<ShellAppEvents>
}

// -------------------------------------------------------------------------------------- windows

export type ShellWindowOptions = {
  readonly width: number
  readonly height: number
  readonly minWidth: number
  readonly minHeight: number
  /** "hiddenInset": no title bar, the window buttons stand in the content. */
  readonly titleBar: 'default' | 'hiddenInset'
  /** Whether the timers of a covered or minimised page are slowed down. */
  readonly backgroundThrottling: boolean
  /** The bridge script: runs before the page's own scripts, in a world apart (see `ShellBridge`). */
  readonly bridgeScript: string
}

export interface ShellWindows {
  open(options: ShellWindowOptions): ShellWindow
  /** Every window that was opened and is not destroyed, oldest first. */
  all(): readonly ShellWindow[]
  /**
   * Resolves once the program that will show the first window is up, or has failed to start. Until then it makes
   * files of its own, such as the folders for crash dumps.
   */
  whenPrepared(): Promise<void>
  /** The web storage of the pages; also there, and clearable, while no window is open. */
  readonly storage: ShellWebStorage
}

export interface ShellWindow {
  readonly id: number
  readonly page: ShellPage
  isDestroyed(): boolean
  isMinimized(): boolean
  restore(): void
  show(): void
  focus(): void
  /** Pushes a payload to the page's bridge, in order. Dropped when the window is destroyed. */
  send(channel: string, payload: unknown): void
  /**
   * Loads a page file; resolves when the page has loaded, rejects when it could not. The page can load nothing from
   * outside its own folder.
   */
  loadFile(path: string, query?: Readonly<Record<string, string>>): Promise<void>
  loadAddress(address: string): Promise<void>
  onClosed(listener: () => void): Unsubscribe
}

/** A frame of a page. Reading a field of a frame that is gone may throw. */
export interface ShellFrame {
  /** Stays the same while the frame navigates. */
  readonly frameTreeNodeId: number
  readonly processId: number
  readonly routingId: number
  readonly url: string
  readonly detached: boolean
  readonly parent: ShellFrame | null
  readonly top: ShellFrame | null
  /** This frame and every frame below it. */
  readonly framesInSubtree: readonly ShellFrame[]
}

export interface FrameNavigation extends Preventable {
  readonly url: string
  readonly isMainFrame: boolean
  /** Null when the frame is already gone. */
  readonly frame: ShellFrame | null
}

export type FrameCommit = {
  readonly url: string
  readonly isMainFrame: boolean
  readonly processId: number
  readonly routingId: number
}

export type ShellPageEvents = {
  /** A frame is about to leave its document; loads asked for by `loadFile` and `loadAddress` raise none. */
  'will-navigate': [event: FrameNavigation]
  'will-redirect': [event: FrameNavigation]
  'did-navigate': [event: FrameCommit]
}

export interface ShellPage {
  readonly id: number
  readonly mainFrame: ShellFrame
  readonly storage: ShellWebStorage
  /** Refuses every request of the page to open a window. */
  denyNewWindows(): void
  readonly on: Subscribe<ShellPageEvents>
}

export type PageRequest = {
  readonly url: string
  readonly resourceType: 'mainFrame' | 'subFrame' | 'other'
  /** The page that asks, when the request names it. */
  readonly pageId?: number
  readonly frame?: ShellFrame | null
}

/** Web data and requests of the pages. The data is never written to the disk, and ends with its window. */
export interface ShellWebStorage {
  /** Decides each request before it starts; a later filter takes the place of the one before it. */
  filterRequests(decide: (request: PageRequest) => 'allow' | 'cancel'): void
  /** Removes cookies, caches and every other kind of stored web data. */
  clear(): Promise<void>
}

// ------------------------------------------------------------------------- requests and pushes

/** A request of a page. Values travel as data: records, lists, texts, numbers, booleans, null and nothing. */
export type ShellRequest = {
  /** The address of the frame that sent the request, when it still exists. */
  readonly senderUrl?: string
  /** The window that sent the request, or null when it is gone. */
  readonly window: ShellWindow | null
  /** Whether the user clicked or pressed a key there in the last few seconds. No script can make it so. */
  readonly byUser?: boolean
}

export interface ShellIpc {
  /**
   * Answers the requests on a channel. Throws when the channel already has a handler. A failure reaches the
   * bridge as an error whose message is
   * "Error invoking remote method 'CHANNEL': KIND: MESSAGE", KIND being the error's name;
   * for a failed schema check it is "Error invoking remote method 'CHANNEL': " and the JSON list of issues.
   * No time-out is set on a request.
   */
  handle(channel: string, handler: (request: ShellRequest, input: unknown) => unknown): void
  /** Removes the handler of a channel; nothing happens when there is none. */
  removeHandler(channel: string): void
}

/**
 * What the bridge script finds as the global `shellBridge`, in its own world only. The page sees nothing but
 * what the script exposes.
 */
export interface ShellBridge {
  invoke(channel: string, input: unknown): Promise<unknown>
  on(channel: string, listener: (payload: unknown) => void): Unsubscribe
  /** The path of a file that the user dropped or chose; throws when the object is no such file. */
  pathForFile(file: unknown): string
  /** Puts one frozen object of functions on the page's global scope. */
  expose(name: string, api: Readonly<Record<string, (...args: never[]) => unknown>>): void
}

// ------------------------------------------------------------------------------- menu, dialogs

/** The system's standard actions; the shell knows what each does. */
export type MenuRole =
  | 'about'
  | 'services'
  | 'hide'
  | 'hideOthers'
  | 'unhide'
  | 'quit'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'selectAll'
  | 'reload'
  | 'forceReload'
  | 'toggleDevTools'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'togglefullscreen'
  | 'minimize'
  | 'zoom'
  | 'close'
  | 'front'

export type MenuItem =
  | { readonly type: 'separator' }
  | { readonly type: 'role'; readonly role: MenuRole; readonly label: string }
  | {
      readonly type: 'action'
      readonly id: string
      readonly label: string
      /** Such as "CmdOrCtrl+,". */
      readonly accelerator?: string
      readonly click: () => void
    }

export type MenuSection = {
  readonly label: string
  /** Marks the menus that the system itself adds entries to. */
  readonly role?: 'window' | 'help'
  readonly items: readonly MenuItem[]
}

interface ShellMenu {
  /** Installs the application menu in place of the one before it; throws on a template it cannot show. */
  setApplicationMenu(menu: readonly MenuSection[]): void
}

export type MessageBoxOptions = {
  readonly type?: 'none' | 'info' | 'warning' | 'error' | 'question'
  readonly title?: string
  readonly message: string
  readonly detail?: string
  /** When empty, the shell adds one that says "OK" in the page's language. */
  readonly buttons: readonly string[]
  /** The button that Return presses. */
  readonly defaultId?: number
  /** The button that Escape, closing the box or the abort signal stands for; 0 when absent. */
  readonly cancelId?: number
  readonly checkboxLabel?: string
  readonly checkboxChecked?: boolean
  /** Ends the box as if the user cancelled it. */
  readonly signal?: AbortSignal
}

export type MessageBoxAnswer = { readonly response: number; readonly checkboxChecked: boolean }

type FileFilter = { readonly name: string; readonly extensions: readonly string[] }

export type OpenPanelOptions = {
  readonly title?: string
  readonly properties: readonly ('openFile' | 'openDirectory' | 'multiSelections')[]
  readonly filters?: readonly FileFilter[]
}

export type SavePanelOptions = {
  readonly title?: string
  readonly message?: string
  readonly defaultPath?: string
  readonly properties?: readonly ('createDirectory' | 'showOverwriteConfirmation')[]
  /** Ends the panel as if the user cancelled it. */
  readonly signal?: AbortSignal
}

export type SavePanelAnswer = { readonly canceled: boolean; readonly filePath?: string }

export interface ShellDialogs {
  showMessageBox(parent: ShellWindow, options: MessageBoxOptions): Promise<MessageBoxAnswer>
  /** A modal box that blocks the caller; works without a window. Where nobody can close it, it goes to stderr. */
  showErrorBox(title: string, body: string): void
  showOpenPanel(
    parent: ShellWindow,
    options: OpenPanelOptions,
  ): Promise<{ readonly canceled: boolean; readonly filePaths: readonly string[] }>
  showSavePanel(parent: ShellWindow, options: SavePanelOptions): Promise<SavePanelAnswer>
}

export interface ShellNotifications {
  isSupported(): boolean
  show(notification: { readonly title: string; readonly body: string }): void
}

export interface ShellLocalNotifications {
  post(name: string, userInfo: Readonly<Record<string, string>>): void
}

// ------------------------------------------------------------------------- encryption, network

export type KeyPlace = 'keychain' | 'file'

export interface ShellEncryption {
  /**
   * Awaited before the functions below, it keeps them from holding everything up while the system asks the user
   * whether the key may be read. Never rejects: they tell what came of it.
   */
  unlock(): Promise<void>
  isAvailable(): boolean
  /** "file" when nothing but file permissions protects the key of what is encrypted, or of a part of it. */
  keyPlace(): KeyPlace
  encrypt(text: string): Uint8Array
  /** Throws when the bytes were not encrypted for this user on this machine, or were changed. */
  decrypt(bytes: Uint8Array): string
}

export type PartitionRequest = {
  readonly method: string
  readonly headers: Readonly<Record<string, string>>
  /** A blob is sent piece by piece, so that a long body never holds the event loop. */
  readonly body?: string | Blob
  /** Ends the request, or the reading of its reply's body, with an AbortError. */
  readonly signal?: AbortSignal
  /** A redirect is always returned with its own 3xx status, never followed. */
  readonly redirect: 'manual'
  readonly credentials: 'omit'
}

/** A network session of its own: it neither sends nor keeps cookies or other credentials. */
export interface NetworkPartition {
  /**
   * Resolves with the head of the reply; its body is a stream of bytes, and cancelling it closes the
   * connection. Rejects, when no reply came, with an error whose whole message is a network error word
   * ("net::ERR_" and capital letters, digits or underscores), or with an AbortError.
   */
  fetch(address: string, request: PartitionRequest): Promise<Response>
}

export interface ShellNetwork {
  /** The partition of that name; the same object for every call. */
  partition(name: string): NetworkPartition
}
