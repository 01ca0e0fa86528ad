/** The page's one way to the main process. The bridge is looked up at each call, so a test can put its own there. */
import type { IpcPushChannel } from '../../shared/ipc/channels'
import type { WindowBridge } from '../../shared/ipc/window-bridge'
import { BRIDGE_NAME } from '../../shared/product'

/** The code of a request made on a page that has no bridge, as when it is opened in a plain browser. */
const NO_BRIDGE = 'NO_BRIDGE'

function findBridge(): WindowBridge | undefined {
  return Reflect.get(globalThis, BRIDGE_NAME)
}

/** Sends a request. Never throws; rejects with an `IpcUserFailure`, or with `NO_BRIDGE`. */
export const invoke: WindowBridge['invoke'] = async (channel, input) => {
  const bridge = findBridge()
  if (bridge === undefined) throw new Error(NO_BRIDGE)
  return bridge.invoke(channel, input)
}

/** The path of a dropped file; the empty text for anything else, and without a bridge. */
export function pathForFile(file: File): string {
  return findBridge()?.pathForFile(file) ?? ''
}

/** The bridge copies a payload for each of its subscriptions, and a long question has four listeners. */
type Subscription = { readonly pushes: EventTarget; readonly end: () => void; listeners: number }

const subscriptions = new WeakMap<WindowBridge, Map<IpcPushChannel, Subscription>>()

/**
 * Listens on a push channel until the returned function is called. All listeners get the same payload. Without a
 * bridge nothing is ever heard.
 */
export const onPush: WindowBridge['on'] = (channel, listener) => {
  const bridge = findBridge()
  if (bridge === undefined) return () => {}
  const open = subscriptions.get(bridge) ?? new Map<IpcPushChannel, Subscription>()
  const shared = open.get(channel) ?? subscribe(bridge, channel)
  subscriptions.set(bridge, open.set(channel, shared))

  const listening = new AbortController()
  const { signal } = listening
  shared.pushes.addEventListener('push', (event) => listener((event as CustomEvent).detail), { signal })
  shared.listeners += 1
  signal.addEventListener('abort', () => {
    shared.listeners -= 1
    if (shared.listeners > 0) return
    open.delete(channel)
    shared.end()
  })
  return () => listening.abort()
}

/** As events, so that a listener that throws keeps the push from no other. */
function subscribe(bridge: WindowBridge, channel: IpcPushChannel): Subscription {
  const pushes = new EventTarget()
  const end = bridge.on(channel, (detail) => pushes.dispatchEvent(new CustomEvent('push', { detail })))
  return { pushes, end, listeners: 0 }
}
