import { desktop } from '../desktop'

/** Sends a payload to every open window. */
export function pushToWindows(channel: string, payload: unknown): void {
  for (const window of desktop().windows.all()) {
    if (!window.isDestroyed()) window.send(channel, payload)
  }
}
