/** The requests that only pass something on to the desktop. */
import { desktop } from '../desktop'
import type { HandleRequest } from './answer-channel'
import { appBuild, appVersion, getSystemIdentity } from './identity'

export function registerDesktopIpc(handle: HandleRequest, relaunchApp: () => void): void {
  handle('system.identity', async () => ({
    ...(await getSystemIdentity(appVersion(), appBuild())),
    keyPlace: desktop().encryption.keyPlace(),
  }))
  // The window's start-up marks are checked and go no further.
  handle('perf.mark', () => undefined)
  handle('shell.open', async ({ url }) => {
    await desktop().openExternal(url)
    return undefined
  })
  handle('app.relaunch', () => {
    relaunchApp()
    return undefined
  })
}
