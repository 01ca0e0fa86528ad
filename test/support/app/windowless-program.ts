/**
 * The application's own services in a process without a browser. Whoever started it sends the window's requests over a
 * channel that nobody else on the machine can reach; once that is closed, the services end in order.
 */
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { makeAnswerImages } from '../../../src/main/chat/web-access'
import { provideDesktop } from '../../../src/main/desktop'
import { registerIpc } from '../../../src/main/ipc/register'
import { handleQuitRequest } from '../../../src/main/life/shutdown'
import { configureIsolatedLogPaths, openUserData } from '../../../src/main/profile'
import { getServices } from '../../../src/main/services'
import { RENDERER_FILE } from '../../../src/main/window/window'
import { messageOf } from '../../../src/shared/basics/message-of'
import { PRODUCT_NAME } from '../../../src/shared/product'
import { createChromiumShell } from '../../../src/shell/chromium/chromium-shell'
import type { ShellIpc, ShellRequest } from '../../../src/shell/shell'

/** `id` tells which answer belongs to which request. */
export type SentRequest = { readonly id: number; readonly channel: string; readonly input: unknown }
export type SentAnswer = { readonly id: number } & (
  | { readonly answer: unknown }
  | { readonly failure: string }
)

const handlers = new Map<string, Parameters<ShellIpc['handle']>[1]>()
const ipc: ShellIpc = {
  handle: (channel, handler) => void handlers.set(channel, handler),
  removeHandler: (channel) => void handlers.delete(channel),
}
const asPage: ShellRequest = {
  senderUrl: pathToFileURL(RENDERER_FILE).href,
  window: null,
  byUser: true,
}

// It starts its browser only for whoever takes the lock of the profile.
const shell = createChromiumShell({
  name: PRODUCT_NAME,
  version: '',
  appPath: join(import.meta.dirname, '../..'),
  isPackaged: false,
  isStoreBuild: false,
  argv: process.argv,
  env: process.env,
})
provideDesktop({ ...shell, ipc })
configureIsolatedLogPaths(shell.app, process.env)
openUserData(shell.app.folder('userData'))
await shell.app.whenReady()
registerIpc(getServices(), RENDERER_FILE, {
  showOpenDialog: shell.dialogs.showOpenPanel,
  relaunchApp: () => {},
  makeAnswerImages,
})

process.on('message', async ({ id, channel, input }: SentRequest) => {
  const reply = (sent: SentAnswer) => process.send?.(sent)
  try {
    reply({ id, answer: await handlers.get(channel)?.(asPage, input) })
  } catch (error) {
    reply({ id, failure: messageOf(error) })
  }
})
shell.app.on('before-quit', handleQuitRequest)
process.on('disconnect', () => shell.app.quit())
