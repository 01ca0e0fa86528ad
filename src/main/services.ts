/**
 * The composition root: builds every service of the main process once, in a fixed order, wires them to each
 * other and to the windows, and keeps them until the process ends.
 */
import { chmodSync, existsSync } from 'node:fs'
import { join } from 'node:path'
import { createChatService } from '../core/chat/service/chat-service'
import { createChatWaitGate } from '../core/chat/service/wait-gate'
import { CHAT_DIRECTORY } from '../core/chat/store/question-file'
import { ChatQuestionStore } from '../core/chat/store/question-store'
import { pictureTokens } from '../core/materials/intake/picture-tokens'
import { planOutgoing } from '../core/materials/pictures/picture-plan'
import { stripImageMetadata } from '../core/materials/pictures/strip-metadata'
import type { SeatFactory } from '../core/seats/chat-seat'
import { createModelDiscovery } from '../core/seats/discovery/model-discovery'
import { chatSeatFactoryFor } from '../core/seats/seat-factory'
import { createDirectApiFetch, createDirectApiGet } from '../core/seats/transport/vendor-network'
import { IPC_PUSH_CHANNELS } from '../shared/ipc/channels'
import type { IpcPushes } from '../shared/ipc/pushes'
import { createSyncBridge } from '../sync/helper/sync-bridge'
import { guardForeign } from '../sync/host/joints/foreign-guard'
import { storeLibrary } from '../sync/host/joints/library'
import { foldersChangedPush, windowNotice } from '../sync/host/joints/window-notice'
import { SyncMetaStore } from '../sync/host/sidecar/meta-store'
import { SyncHost } from '../sync/host/sync-host'
import { readerTools } from './chat/reader-access'
import { makeWebSources } from './chat/web-access'
import { guardChatService } from './data/consent/chat-guard'
import { createConsentHost } from './data/consent/consent-host'
import { createFolderService } from './data/folders/folder-service'
import { connectInMemory } from './data/index/connection'
import { openChatDb } from './data/index/open-chat-db'
import { desktop } from './desktop'
import { attempt } from './observe/attempt'
import { createMainLogger } from './observe/log'
import { createChatStallWatch, type LogFunction, withSweepBrake } from './observe/log-guards'
import { isolatedLogProfile, variantLogDirectory } from './profile'
import type { MainServices } from './services-types'
import { mainState } from './state'
import { CredentialStore, KEYS_FILE } from './stores/credentials'
import { applyFirstRunLanguage, languageOf, SETTINGS_FILE, SettingsService } from './stores/settings'
import { pushToWindows } from './window/push-to-windows'

const stallWatch = createChatStallWatch()

/** Whether the chat service once gave up waiting for a run when it was stopped. */
export function chatStopStalled(): boolean {
  return stallWatch.stalled()
}

/** The services; builds them at the first call. Throws what a constructor throws, and keeps nothing then. */
export function getServices(): MainServices {
  if (mainState.services !== null) return mainState.services
  const shell = desktop()
  if (!shell.app.isReady()) throw new Error('The services need an initialised application')
  const userData = shell.app.folder('userData')

  const logDirectory = variantLogDirectory(
    shell.app.name,
    shell.app.folder('logs'),
    shell.app.platform,
    isolatedLogProfile(shell.app.isPackaged, process.env, shell.app.switchValue('user-data-dir')),
  )
  const { logger, closeLogger } = createMainLogger(join(logDirectory, `${shell.app.name}.log`))
  const log: LogFunction = stallWatch.wrap((message, fields) => logger.info(fields ?? {}, message))

  const settingsFile = join(userData, SETTINGS_FILE)
  const settingsFileExisted = existsSync(settingsFile)
  const settings = new SettingsService(settingsFile)
  applyFirstRunLanguage({ settingsFileExisted, settings, locale: shell.app.locale() })
  const credentials = new CredentialStore(join(userData, KEYS_FILE), shell.encryption)

  const language = () => languageOf(settings)
  const sourcePort = makeWebSources(language)
  const consent = createConsentHost({ userData, log: (event) => logger.info(event, 'consent') })
  const seatFactory: SeatFactory = chatSeatFactoryFor(process.env, {
    credentials,
    log,
    consent,
    fetch: createDirectApiFetch(shell),
    pictures: { planOutgoing, stripImageMetadata, pictureTokens },
  })

  // Made by an earlier version, it may be open to every user of the computer.
  attempt(() => chmodSync(join(userData, CHAT_DIRECTORY), 0o700))
  const chatDb = openChatDb({ userData, logger }).handle ?? connectInMemory()
  const listIndex = chatDb?.index ?? null

  // The chat service tells the sync host of its writes, and is made before it.
  let syncHost: SyncHost | null = null

  const models = createModelDiscovery({
    userData,
    async key(vendor) {
      await credentials.unlock()
      return credentials.get(vendor)
    },
    consent,
    get: createDirectApiGet(shell),
    now: Date.now,
    log,
    publish: (view) => pushToWindows(IPC_PUSH_CHANNELS.modelCatalogUpdated, view),
  })
  models.start()

  const folders = createFolderService(join(userData, 'chat'))
  const chat = createChatService(
    {
      userData,
      settings,
      sourcePort,
      readerTools,
      language,
      seatFactory,
      catalogModels: models.catalogModels,
      push: (channel, payload) => {
        pushToWindows(channel, payload)
        if (channel !== IPC_PUSH_CHANNELS.chatUpdated) return
        // Told of a write that failed: the file is still the one that sync knows.
        const { run, failure } = payload.view ?? {}
        if (run?.notResumableReason === 'storage_unavailable' || failure?.reason === 'disk_full') return
        syncHost?.onLocalPersist(payload.questionId, payload.view?.run.status)
      },
      log: withSweepBrake(log),
      autoResume: false,
      waitGate: createChatWaitGate({ online: () => shell.app.isOnline() }),
      keptTitle: (view) => syncHost?.keptTitle(view) ?? null,
    },
    listIndex,
  )

  const bridge = createSyncBridge({
    settings,
    log,
    packaged: shell.app.isPackaged,
    inProcess: shell.app.isStoreBuild,
    resourcesPath: shell.app.resourcesPath,
    afterHostStopped: () => chatDb?.close(),
  })
  // Past the chat service's push, so that sync does not take its own writes for local changes.
  const pushUpdated = (payload: IpcPushes['chat.updated']) =>
    pushToWindows(IPC_PUSH_CHANNELS.chatUpdated, payload)
  const sync: SyncHost = new SyncHost({
    meta: new SyncMetaStore(userData),
    library: storeLibrary(new ChatQuestionStore(userData, listIndex, log)),
    folders,
    cloud: bridge.cloud,
    zoneWatch: { portFor: bridge.portFor, pauseOnLoss: true },
    nowMs: Date.now,
    log,
    // The cloud removes a question whoever owns it, so this goes past the guards.
    removeQuestion: (questionId) => chat.remove(questionId),
    notify: windowNotice({ get: (questionId) => ownChat.get(questionId), folders, log, push: pushUpdated }),
    notifyFolders: foldersChangedPush(pushUpdated),
  })
  const ownChat = guardForeign(chat, sync)
  syncHost = sync
  folders.onChanged(() => sync.onLocalFolders())
  bridge.attach(sync)

  const services: MainServices = {
    logger,
    closeLogger,
    settings,
    credentials,
    chat: guardChatService(ownChat, consent),
    sync,
    folders,
    consent,
    models,
    logDirectory,
    closeChatDb: () => {
      bridge.dispose().catch((error: unknown) => log('sync shutdown failed', { error: String(error) }))
    },
  }
  mainState.services = services
  log('main services ready')
  return services
}
