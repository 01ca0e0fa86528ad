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
import type { MessageBoxAnswer, MessageBoxOptions, ShellRequest } from '../shell/shell'
import { makeWebSources } from './chat/web-access'
import { openChatDb } from './data/index/open-chat-db'
import type { LastBreathWriter } from './observe/last-breath'
import type { LogFunction } from './observe/log-guards'
import type {
  DataControlHost,
  FolderService,
  MainServices,
  SyncBridge,
  SyncHostLinks,
} from './services-types'
import { noFolderService } from './stand-ins/no-folder-service'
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

/** Where the data lies that an export reads and a clearing removes. */
export type DataLayout = {
  readonly userData: string
  readonly logDir: string
  readonly crashDumpsDir: string
  readonly homeDir: string
  readonly logFilePrefix: string
  readonly lastBreathPrefix: string
  readonly chatDbFileName: string
}

export type PendingClearDeps = DataLayout & {
  readonly clearWebStorage: () => Promise<void>
  readonly now: () => number
  readonly randomId: () => string
  readonly say: (line: string) => void
}

export type DataWiringDeps = {
  readonly layout: DataLayout
  readonly services: MainServices
  readonly chatStopStalled: () => boolean
  readonly lastBreath: LastBreathWriter | null
  readonly confirm: (options: MessageBoxOptions, request: ShellRequest) => Promise<MessageBoxAnswer>
  readonly pickSavePath: (
    options: { readonly title: string; readonly message: string; readonly defaultPath: string },
    request: ShellRequest,
  ) => Promise<string | null>
  readonly clearWebStorage: () => Promise<void>
  readonly relaunch: () => void
  readonly quit: () => void
  readonly now: () => number
  readonly randomId: () => string
  readonly stopSync: () => Promise<void>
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
  readonly recoverPendingClear: (deps: PendingClearDeps) => Promise<{ readonly status: string }>
  /** Null where data can be neither exported nor cleared. */
  readonly dataWiring: (deps: DataWiringDeps) => { readonly host: DataControlHost } | null
}

export const serviceMakers: ServiceMakers = {
  webSources: makeWebSources,
  openChatDb,
  folderService: noFolderService,
  chatService: createChatService,
  syncBridge: noSyncBridge,
  syncHost: noSyncHost,
  recoverPendingClear: async () => ({ status: 'none' }),
  dataWiring: () => null,
}
