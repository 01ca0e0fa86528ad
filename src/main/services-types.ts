/**
 * The services of the main process, as far as the frame uses them: the one record that everything in it
 * reaches them through, and the operations behind the window's requests.
 */
import type { Logger } from 'pino'
import type { ChatService } from '../core/chat/service/chat-operations'
import type { ModelDiscovery } from '../core/seats/discovery/model-discovery'
import type { ClearResult, ExportResult } from '../shared/ipc/answers'
import type { ChatFolder, FolderListView } from '../shared/library'
import type { AnswerImages } from '../shared/question/sources'
import type { ShellRequest } from '../shell/shell'
import type { SyncFolders } from '../sync/host/host-types'
import type { SyncHost } from '../sync/host/sync-host'
import type { ConsentHost } from './data/consent/consent-host'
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

export interface FolderService extends SyncFolders {
  list(): FolderListView
  create(name: string): { readonly folder: ChatFolder }
  rename(folderId: string, name: string): { readonly saved: true }
  remove(folderId: string): { readonly deleted: true }
  /** Files questions in one folder, or with null in none. */
  move(questionIds: readonly string[], folderId: string | null): { readonly moved: number }
  setCollapsed(folderId: string, collapsed: boolean): { readonly saved: true }
  /** Tells the listener after every create, rename, remove and move, failed ones too; answers its own end. */
  onChanged(listener: () => void): () => void
}

/** Panels and boxes open over the window that sent the request. */
export interface DataControlHost {
  exportAll(request: ShellRequest): Promise<ExportResult>
  clearAll(request: ShellRequest): Promise<ClearResult>
}

/** Reads the pictures of one answer version; a picture that cannot be fetched is left out. */
export type AnswerImagesReader = (questionId: string, questionVersion: number) => Promise<AnswerImages>
