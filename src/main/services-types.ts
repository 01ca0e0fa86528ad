/** The services of the main process: the one record through which everything in it reaches them. */
import type { Logger } from 'pino'
import type { ChatService } from '../core/chat/service/chat-operations'
import type { ModelDiscovery } from '../core/seats/discovery/model-discovery'
import type { SyncHost } from '../sync/host/sync-host'
import type { ConsentHost } from './data/consent/consent-host'
import type { FolderService } from './data/folders/folder-service'
import type { CredentialStore } from './stores/credentials'
import type { SettingsService } from './stores/settings'

export type MainServices = {
  readonly logger: Logger
  /** Flushes and closes the main log. */
  readonly closeLogger: () => Promise<void>
  readonly settings: SettingsService
  readonly credentials: CredentialStore
  /** Refuses what the user has not consented to, and what belongs to another device. */
  readonly chat: ChatService
  readonly sync: SyncHost
  readonly folders: FolderService
  readonly consent: ConsentHost
  readonly models: ModelDiscovery
  readonly logDirectory: string
  /** Starts to close sync and, after it, the list index; returns at once. */
  readonly closeChatDb: () => void
}
