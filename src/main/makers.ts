/**
 * The makers of the services that the composition root wires together. A service that does not exist yet has
 * a stand-in here that answers honestly that there is nothing; the real one takes its place in this record.
 */
import type { ChatService } from '../core/chat/service/chat-operations'
import { createChatService } from '../core/chat/service/chat-service'
import type { ChatServiceDeps } from '../core/chat/service/deps'
import type { ChatListIndex } from '../core/chat/store/list-index'
import type { SourcePort } from '../core/web/source-record'
import type { IpcPushes } from '../shared/ipc/pushes'
import { makeWebSources } from './chat/web-access'
import { createFolderService } from './data/folders/folder-service'
import { openChatDb } from './data/index/open-chat-db'
import { createDataWiring, recoverPendingClear } from './data/wiring'
import type { LogFunction } from './observe/log-guards'
import type { FolderService, SyncBridge, SyncHostLinks } from './services-types'
import { noSyncBridge, noSyncHost } from './stand-ins/no-sync'
import type { SettingsService } from './stores/settings'

export type SyncHostDeps = {
  readonly userData: string
  readonly listIndex: ChatListIndex | null
  readonly bridge: SyncBridge
  readonly nowMs: () => number
  readonly log: LogFunction
  readonly removeQuestion: (questionId: string) => Promise<{ readonly deleted: boolean }>
  readonly getQuestion: ChatService['get']
  readonly folders: FolderService
  /** Tells the windows of a question or of folders that the cloud changed. */
  readonly pushUpdated: (payload: IpcPushes['chat.updated']) => void
}

export type ServiceMakers = {
  readonly webSources: () => SourcePort | null
  /** Never throws; without a handle the services go without an index. */
  readonly openChatDb: typeof openChatDb
  readonly folderService: (folder: string) => FolderService
  readonly chatService: (deps: ChatServiceDeps, listIndex: ChatListIndex | null) => ChatService
  readonly syncBridge: (deps: {
    readonly settings: SettingsService
    readonly log: LogFunction
    readonly packaged: boolean
    /** Whether the cloud helper runs inside this process. */
    readonly inProcess: boolean
    readonly afterHostStopped: () => void
  }) => SyncBridge
  readonly syncHost: (deps: SyncHostDeps) => SyncHostLinks
  /** Carries out a clearing of all data that a crash interrupted. */
  readonly recoverPendingClear: typeof recoverPendingClear
  readonly dataWiring: typeof createDataWiring
}

export const serviceMakers: ServiceMakers = {
  webSources: makeWebSources,
  openChatDb,
  folderService: createFolderService,
  chatService: createChatService,
  syncBridge: noSyncBridge,
  syncHost: noSyncHost,
  recoverPendingClear,
  dataWiring: createDataWiring,
}
