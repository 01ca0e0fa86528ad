/**
 * The services of the main process, as far as the frame uses them: the one record that everything in it
 * reaches them through, and the operations behind the window's requests.
 */
import type { Logger } from 'pino'
import type { ChatService } from '../core/chat/service/chat-operations'
import type { ModelDiscovery } from '../core/seats/discovery/model-discovery'
import type { FolderMergeCounts, FolderRemoteBatch, FolderSyncSnapshot } from '../shared/folder-sync'
import type { ClearResult, ExportResult } from '../shared/ipc/answers'
import type { ChatFolder, FolderListView } from '../shared/library'
import type { AnswerImages } from '../shared/question/sources'
import type { QuestionView } from '../shared/question/view'
import type { ShellRequest } from '../shell/shell'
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
  readonly sync: SyncHostLinks
  readonly folders: FolderService
  readonly consent: ConsentHost
  readonly models: ModelDiscovery
  readonly logDirectory: string
  /** Starts to close sync and, after it, the list index; returns at once. */
  readonly closeChatDb: () => void
}

export interface FolderService {
  list(): FolderListView
  create(name: string): { readonly folder: ChatFolder }
  rename(folderId: string, name: string): { readonly saved: true }
  remove(folderId: string): { readonly deleted: true }
  /** Files questions in one folder, or with null in none. */
  move(questionIds: readonly string[], folderId: string | null): { readonly moved: number }
  setCollapsed(folderId: string, collapsed: boolean): { readonly saved: true }
  /** Drops a question's filing; whether it had one. */
  forget(questionId: string): boolean
  degraded(): FolderListView['degraded']
  /** Merges what the cloud holds, in one write; refused while the file is degraded. */
  applyRemote(batch: FolderRemoteBatch): FolderMergeCounts
  /** A copy of everything that sync carries; null while the file is degraded. */
  exportForSync(): FolderSyncSnapshot | null
  /** Tells the listener after every create, rename, remove and move, failed ones too; answers its own end. */
  onChanged(listener: () => void): () => void
}

export type SyncCycleStatus =
  | 'ok'
  | 'disabled'
  | 'busy'
  | 'backoff'
  | 'noAccount'
  | 'accountChanged'
  | 'error'
  | 'paused'
  | 'held'
  | 'zoneLost'

export type SyncHostStatus = {
  readonly enabled: boolean
  readonly degraded: 'corrupt' | 'newer' | null
  readonly pending: number
  /** How the last cycle of this run ended; null before the first. */
  readonly last: SyncCycleStatus | null
  readonly needsUpdate: boolean
  readonly errorKind: string | null
  readonly lastOkAtMs: number | null
  readonly tooLarge?: number
}

export interface SyncHost {
  status(): SyncHostStatus
  /** Runs one cycle; resolves when it has ended. */
  syncNow(): Promise<unknown>
  /** Binds sync to the account that is signed in now. */
  resolveAccountChange(choice: { readonly uploadLocal: boolean }): Promise<unknown>
}

/** The sync host as the rest of the main process tells it of local changes. None of these throws but the last. */
export interface SyncHostLinks extends SyncHost {
  /** A question was written on this computer, or removed (then it has no run status). */
  onLocalPersist(questionId: string, runStatus: string | undefined): void
  /** The folders changed on this computer. */
  onLocalFolders(): void
  /** The name that a phone user gave a question of this computer. */
  keptTitle(view: QuestionView): string | null
  /** Whether the question belongs to another device. */
  isForeign(questionId: string): boolean
  /** Pauses sync while all data is cleared. */
  pauseForClear(): Promise<void>
  /** Records the deletion of a question before it is removed; when it throws, nothing may be removed. */
  onLocalDelete(questionId: string): void
}

/** Panels and boxes open over the window that sent the request. */
export interface DataControlHost {
  exportAll(request: ShellRequest): Promise<ExportResult>
  clearAll(request: ShellRequest): Promise<ClearResult>
}

/** Reads the pictures of one answer version; a picture that cannot be fetched is left out. */
export type AnswerImagesReader = (questionId: string, questionVersion: number) => Promise<AnswerImages>

export type SyncBridge = {
  /** Lets the bridge switch the host on and off as the setting says. */
  readonly attach: (host: SyncHostLinks) => void
  /** Stops the host, runs `afterHostStopped`, ends the cloud helper; every caller shares one run. */
  readonly dispose: () => Promise<void>
}
