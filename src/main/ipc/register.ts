/** Registers the handler of every request that the window can send. */
import type { Unsubscribe } from '../../shell/shell'
import { registerConsentHandlers } from '../data/consent/consent-handlers'
import type { DataControlHost } from '../data/data-control'
import { desktop } from '../desktop'
import { PAGE_SERVER_VARIABLE } from '../profile'
import type { MainServices } from '../services-types'
import { answerChannel, type HandleRequest, type RequestFrame } from './answer-channel'
import { registerAttachmentsIpc, type ShowOpenDialog } from './attachments'
import { registerModelCatalogIpc } from './catalog'
import { type ChatIpcServices, registerChatIpc } from './chat'
import { registerCredentialsIpc } from './credentials'
import { registerDataHandlers } from './data'
import { registerDesktopIpc } from './desktop'
import { registerChatFolderLiveIpc } from './folders'
import { assertTrustedSenderFrame, runIpcHandler } from './frame'
import { registerSettingsIpc } from './settings'
import { registerSyncHandlers } from './sync'

/**
 * Tests and callers need to supply no more of MainServices than these entries. The answer pictures
 * come from the chat's own type instead.
 */
export type IpcServices = Pick<
  MainServices,
  'logger' | 'chat' | 'folders' | 'settings' | 'credentials' | 'models' | 'consent' | 'sync'
> &
  Pick<ChatIpcServices, 'chatAnswerImages'>

export type IpcDependencies = Pick<ChatIpcServices, 'makeAnswerImages'> & {
  readonly showOpenDialog: ShowOpenDialog
  readonly relaunchApp: () => void
  /**
   * May be left out: the channels are registered all the same, and a request about the data then
   * fails with 'DataControlUnavailable'.
   */
  readonly data?: DataControlHost | undefined
}

/** `rendererFile` is the page file whose requests are answered. Returns the function that removes every handler. */
export function registerIpc(
  services: IpcServices,
  rendererFile: string,
  dependencies: IpcDependencies,
): Unsubscribe {
  // Read once per registration. A desktop provided later, or a changed environment variable, has
  // no effect until registerIpc runs again.
  const development = {
    packaged: desktop().app.isPackaged,
    pageServer: process.env[PAGE_SERVER_VARIABLE],
  }
  // One frame serves all channels, so the check of the sender and the logging of failures are the
  // same whichever module registers a handler.
  const frame: RequestFrame = {
    assertTrusted: (senderUrl) => assertTrustedSenderFrame(senderUrl, rendererFile, development),
    run: (channel, action) => runIpcHandler(services.logger, channel, action),
  }

  const removers: Unsubscribe[] = []
  // The modules below get this function instead of the frame. A handler registered through it is
  // noted in removers, so none is left behind when the returned function runs.
  const handle: HandleRequest = (channel, operation) => {
    removers.push(answerChannel(frame, channel, operation))
  }

  const { settings, credentials, models, consent, sync } = services
  registerChatIpc(handle, { ...services, makeAnswerImages: dependencies.makeAnswerImages })
  registerChatFolderLiveIpc(handle, services.folders)
  registerSettingsIpc(handle, settings)
  registerCredentialsIpc(handle, credentials, models)
  registerModelCatalogIpc(handle, models)
  registerAttachmentsIpc(handle, dependencies.showOpenDialog)
  registerDesktopIpc(handle, dependencies.relaunchApp)
  registerDataHandlers(handle, dependencies.data)
  registerConsentHandlers(handle, consent, models)
  // Sync also needs the settings, because switching it on or off is a write to a setting that the
  // host follows.
  registerSyncHandlers(handle, sync, settings)

  return () => {
    for (const remove of removers) remove()
  }
}
