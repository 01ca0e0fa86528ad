/**
 * The browser's remote-control protocol: JSON texts over a pair of pipes, each ended by a zero byte. The tables
 * hold the commands and events that this shell uses, with the fields it reads.
 */
import type { Readable, Writable } from 'node:stream'
import type { Subscribe } from '../../shell'
import { createEvents, type Events } from '../events'

export type FrameInfo = { readonly id: string; readonly parentId?: string; readonly url: string }

/**
 * A tree by recursion: a frame without children may lack childFrames altogether.
 */
export type FrameTreeInfo = { readonly frame: FrameInfo; readonly childFrames?: readonly FrameTreeInfo[] }

export type TargetInfo = { readonly targetId: string; readonly type: string; readonly url: string }

type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

/**
 * All fields are optional, so a change can name the window state alone or the size alone.
 */
export type Bounds = { readonly width?: number; readonly height?: number; readonly windowState?: WindowState }

export type Header = { readonly name: string; readonly value: string }

/**
 * A plain value such as a number or a string has no objectId; only objects are held by reference.
 */
type ObjectInfo = { readonly objectId?: string }

type KeyEvent = {
  readonly type: 'rawKeyDown' | 'keyUp'
  readonly key?: string
  readonly code?: string
  readonly modifiers?: number
  readonly windowsVirtualKeyCode?: number
  readonly nativeVirtualKeyCode?: number
  readonly text?: string
  readonly unmodifiedText?: string
  readonly commands?: readonly string[]
}

type DragEvent = {
  readonly type: 'dragEnter' | 'dragOver' | 'drop'
  readonly x: number
  readonly y: number
  readonly data: {
    /**
     * Typed so that only an empty list fits: a drag sent from here carries files and nothing else.
     */
    readonly items: readonly never[]
    readonly files: readonly string[]
    readonly dragOperationsMask: number
  }
}

/**
 * The signatures are never implemented; they serve as a table of types. Session.send takes its
 * arguments from an entry's parameters and its promised value from the entry's return type, so a
 * command without parameters is sent by name alone.
 */
type Commands = {
  'Browser.close'(): object
  'Browser.getWindowForTarget'(params: { targetId: string }): { windowId: number; bounds: Bounds }
  'Browser.setWindowBounds'(params: { windowId: number; bounds: Bounds }): object
  'DOM.getFileInfo'(params: { objectId: string }): { path: string }
  'Fetch.continueRequest'(params: { requestId: string; interceptResponse?: boolean }): object
  'Fetch.continueResponse'(params: {
    requestId: string
    responseCode?: number
    responseHeaders?: readonly Header[]
  }): object
  'Fetch.enable'(params: { patterns: readonly { urlPattern: string }[] }): object
  'Fetch.failRequest'(params: { requestId: string; errorReason: 'Aborted' | 'BlockedByClient' }): object
  'Input.dispatchDragEvent'(params: DragEvent): object
  'Input.dispatchKeyEvent'(params: KeyEvent): object
  'Network.clearBrowserCache'(): object
  'Page.addScriptToEvaluateOnNewDocument'(params: {
    source: string
    worldName?: string
    runImmediately?: boolean
  }): object
  'Page.bringToFront'(): object
  'Page.enable'(): object
  'Page.getFrameTree'(): { frameTree: FrameTreeInfo }
  'Page.navigate'(params: { url: string; frameId?: string }): { loaderId?: string; errorText?: string }
  'Page.reload'(params: { ignoreCache?: boolean }): object
  'Page.resetNavigationHistory'(): object
  'Page.setLifecycleEventsEnabled'(params: { enabled: boolean }): object
  'Runtime.addBinding'(params: { name: string; executionContextName?: string }): object
  'Runtime.enable'(): object
  'Runtime.evaluate'(params: { expression: string; uniqueContextId: string; userGesture?: boolean }): {
    result: ObjectInfo
  }
  'Runtime.getProperties'(params: { objectId: string; ownProperties?: boolean }): {
    result: readonly { name: string; value?: ObjectInfo }[]
  }
  'Runtime.releaseObject'(params: { objectId: string }): object
  'Runtime.setMaxCallStackSizeToCapture'(params: { size: number }): object
  'Storage.clearDataForOrigin'(params: { origin: string; storageTypes: string }): object
  'Storage.clearCookies'(): object
  'Target.attachToTarget'(params: { targetId: string; flatten: true }): { sessionId: string }
  'Target.closeTarget'(params: { targetId: string }): object
  'Target.openDevTools'(params: { targetId: string }): object
  'Target.setDiscoverTargets'(params: { discover: boolean }): object
}

export type PausedRequest = {
  readonly requestId: string
  readonly request: { readonly url: string }
  readonly frameId?: string
  readonly resourceType: string
  /** The request whose reply redirected to this one. */
  readonly redirectedRequestId?: string
  /** Present when the reply is here and waits to be handed on. */
  readonly responseStatusCode?: number
  readonly responseErrorReason?: string
  readonly responseHeaders?: readonly Header[]
}

/**
 * Each entry is the argument list for a listener. It has exactly one element, because an incoming
 * event is raised with its params object as the single argument.
 */
type ProtocolEvents = {
  'Fetch.requestPaused': [paused: PausedRequest]
  'Page.frameAttached': [{ readonly frameId: string; readonly parentFrameId: string }]
  'Page.frameDetached': [{ readonly frameId: string; readonly reason: 'remove' | 'swap' }]
  'Page.frameNavigated': [{ readonly frame: FrameInfo }]
  'Page.frameStoppedLoading': [{ readonly frameId: string }]
  'Page.lifecycleEvent': [{ readonly frameId: string; readonly loaderId: string; readonly name: string }]
  'Page.navigatedWithinDocument': [{ readonly frameId: string; readonly url: string }]
  'Runtime.bindingCalled': [
    { readonly name: string; readonly payload: string; readonly executionContextId: number },
  ]
  'Runtime.exceptionThrown': [
    {
      readonly exceptionDetails: {
        readonly text: string
        readonly executionContextId?: number
        readonly exception?: { readonly description?: string }
      }
    },
  ]
  'Runtime.executionContextCreated': [
    {
      readonly context: {
        readonly id: number
        readonly uniqueId: string
        readonly name: string
        readonly auxData?: { readonly frameId?: string }
      }
    },
  ]
  'Target.targetCrashed': [{ readonly targetId: string; readonly status: string; readonly errorCode: number }]
  'Target.targetCreated': [{ readonly targetInfo: TargetInfo }]
  'Target.targetDestroyed': [{ readonly targetId: string }]
  'Target.targetInfoChanged': [{ readonly targetInfo: TargetInfo }]
}

/** The line to the browser itself, or to one of its pages. Commands arrive in the order they were sent. */
export type Session = {
  /**
   * Resolves with the answer's result, and rejects when the browser refuses the command or the
   * pipe has closed. There is no deadline: an unanswered command waits until the pipe closes.
   */
  send<Name extends keyof Commands>(
    name: Name,
    ...params: Parameters<Commands[Name]>
  ): Promise<ReturnType<Commands[Name]>>
  /** Sends a command whose failure means no more than that the page, or the browser, is gone. */
  tell<Name extends keyof Commands>(name: Name, ...params: Parameters<Commands[Name]>): void
  readonly on: Subscribe<ProtocolEvents>
}

export type Connection = {
  readonly browser: Session
  /**
   * Call it once for each sessionId and keep the result: a second call registers a new session in
   * place of the first, whose listeners then hear no more events.
   */
  page(sessionId: string): Session
}

/**
 * Either an answer, with an id and a result or error, or an event, with a method and params but no
 * id. The fields are optional because one type covers both.
 */
type Message = {
  readonly id?: number
  readonly result?: unknown
  readonly error?: { readonly message: string }
  readonly method?: keyof ProtocolEvents
  readonly params?: unknown
  readonly sessionId?: string
}

/**
 * The parameter type `never` lets the resolve functions of commands with different results share
 * one map.
 */
type Waiting = { readonly resolve: (result: never) => void; readonly reject: (error: Error) => void }

/** When the reading end closes, every command that still waits, and every later one, fails. */
export function connect(writing: Writable, reading: Readable): Connection {
  const waiting = new Map<number, Waiting>()
  // The browser's own session is kept under the key undefined, which is what a message without a
  // sessionId looks up.
  const sessions = new Map<string | undefined, { session: Session; events: Events<ProtocolEvents> }>()
  // Counted across all sessions of the connection, so an answer finds its command by id alone.
  let lastId = 0
  let closed = false

  const open = (sessionId?: string) => {
    const events = createEvents<ProtocolEvents>()
    const session: Session = {
      // Takes the one params object, or undefined for a command without any. JSON.stringify leaves
      // undefined fields out, so the first Browser.close on the browser's session is written as
      // {"id":1,"method":"Browser.close"}.
      send(name, ...[params]) {
        return new Promise((resolve, reject) => {
          // After the close no answer can come, so a command entered in the map now would wait
          // forever.
          if (closed) return reject(new Error(`${name}: the browser is gone`))
          const id = ++lastId
          // Entered before the write, so the answer finds its entry. The name is put in front here
          // because an error answer carries only the id: "not now" becomes "Page.reload: not now".
          waiting.set(id, { resolve, reject: (error) => reject(new Error(`${name}: ${error.message}`)) })
          // JSON.stringify escapes a zero character inside a string, so the zero byte at the end
          // is the only one in the text.
          writing.write(`${JSON.stringify({ id, method: name, params, sessionId })}\0`)
        })
      },
      tell(name, ...params) {
        // Without the empty catch, a command that fails as the page goes away would surface as an
        // unhandled rejection.
        session.send(name, ...params).catch(() => {})
      },
      on: events.on,
    }
    const opened = { session, events }
    sessions.set(sessionId, opened)
    return opened
  }

  // Handles one whole text. Without an id it is an event for the session it names, and is dropped
  // when that session was never opened; with an id it settles the command that waits under it.
  const take = (text: string) => {
    const message = JSON.parse(text) as Message
    if (message.id === undefined) {
      if (message.method === undefined) return
      sessions.get(message.sessionId)?.events.raise(message.method, ...([message.params] as never))
      return
    }
    const asked = waiting.get(message.id)
    // Removed as it is answered, so the map holds only open commands and `end` does not reject
    // this one again.
    waiting.delete(message.id)
    if (message.error === undefined) asked?.resolve(message.result as never)
    else asked?.reject(new Error(message.error.message))
  }

  const end = () => {
    // Stays true for good, so a command sent in reaction to one of these rejections fails at once.
    closed = true
    for (const { reject } of waiting.values()) reject(new Error('the browser is gone'))
    waiting.clear()
  }

  splitAtZeroBytes(reading, take)
  reading.on('close', end)
  // The failure of a broken pipe is told by the closed one.
  reading.on('error', () => {})
  // An 'error' event without a listener would be thrown as an uncaught exception and end this
  // process.
  writing.on('error', () => {})

  const browser = open().session
  return { browser, page: (sessionId) => open(sessionId).session }
}

/** A character may be cut in two by the end of a chunk, so texts are decoded whole. */
function splitAtZeroBytes(reading: Readable, take: (text: string) => void): void {
  // The beginning of a text whose zero byte has not come yet, piece by piece as it arrived.
  let parts: Buffer[] = []
  reading.on('data', (chunk: Buffer) => {
    let from = 0
    // One chunk may end several texts. With "ab", zero, "cd", zero, "e", the first pass takes "ab"
    // and sets from to 3, the second takes "cd" and sets it to 6, and "e" is kept for the next
    // chunk.
    for (let zero = chunk.indexOf(0); zero >= 0; zero = chunk.indexOf(0, from)) {
      const text = Buffer.concat([...parts, chunk.subarray(from, zero)]).toString('utf8')
      parts = []
      from = zero + 1
      take(text)
    }
    // Nothing is left over when the chunk ends exactly with a zero byte.
    if (from < chunk.length) parts.push(chunk.subarray(from))
  })
}
