/** The makers of the services that the composition root wires together; a test may put its own in their place. */
import type { ChatService } from '../core/chat/service/chat-operations'
import { createChatService } from '../core/chat/service/chat-service'
import type { ChatServiceDeps } from '../core/chat/service/deps'
import type { ChatListIndex } from '../core/chat/store/list-index'
import type { SourcePort } from '../core/web/source-record'
import { createSyncBridge } from '../sync/helper/sync-bridge'
import type { SyncHostDeps } from '../sync/host/host-types'
import { SyncHost } from '../sync/host/sync-host'
import { makeWebSources } from './chat/web-access'
import { createFolderService } from './data/folders/folder-service'
import { openChatDb } from './data/index/open-chat-db'
import { createDataWiring, recoverPendingClear } from './data/wiring'
import type { FolderService } from './services-types'

export type ServiceMakers = {
  readonly webSources: () => SourcePort | null
  /** Never throws; without a handle the services go without an index. */
  readonly openChatDb: typeof openChatDb
  readonly folderService: (folder: string) => FolderService
  readonly chatService: (deps: ChatServiceDeps, listIndex: ChatListIndex | null) => ChatService
  readonly syncBridge: typeof createSyncBridge
  readonly syncHost: (deps: SyncHostDeps) => SyncHost
  /** Carries out a clearing of all data that a crash interrupted. */
  readonly recoverPendingClear: typeof recoverPendingClear
  readonly dataWiring: typeof createDataWiring
}

export const serviceMakers: ServiceMakers = {
  webSources: makeWebSources,
  openChatDb,
  folderService: createFolderService,
  chatService: createChatService,
  syncBridge: createSyncBridge,
  syncHost: (deps) => new SyncHost(deps),
  recoverPendingClear,
  dataWiring: createDataWiring,
}
