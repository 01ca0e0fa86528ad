/** The page's one way to the main process. The bridge is looked up at each call, so a test can put its own there. */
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

/** Listens on a push channel until the returned function is called. Without a bridge nothing is ever heard. */
export const onPush: WindowBridge['on'] = (channel, listener) =>
  findBridge()?.on(channel, listener) ?? (() => {})
