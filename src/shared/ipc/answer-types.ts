/** What each request channel answers. */
import type { ChatFolder, ChatListItem, ChatListPage, FolderListView } from '../library'
import type { MaterialsRejected, MaterialView } from '../question/materials'
import type { AnswerImages } from '../question/sources'
import type { QuestionView } from '../question/view'
import type { ChatSeatsView } from '../seats/chat-seats'
import type { ModelCatalogView } from '../seats/model-catalog-view'
import type { SeatVendor } from '../seats/seat-providers'
import type { ClearResult, ExportResult, SyncView } from './answers'
import type { KeyName } from './limits'

export type PickedFile = {
  readonly name: string
  readonly path: string
  readonly size: number
  /** Anything but a regular file counts as one, a link too. */
  readonly directory: boolean
}

type PickedAttachments = {
  readonly canceled: boolean
  readonly paths: readonly string[]
  /** Only when sizes were asked for; in the order of `paths`. */
  readonly fileDetails?: readonly PickedFile[]
}

export type SystemIdentity = {
  readonly osFullName: string
  readonly appVersion: string
  /** The empty text when the build has no number. */
  readonly appBuild: string
  /** Where the key lies that encrypts the user's API keys: in the system's keychain, or in a file of the user's. */
  readonly keyPlace: 'keychain' | 'file'
}

type KeySource = 'byok' | 'blocked'

export type AgentKeyStatus = {
  readonly source: 'byok'
  readonly effectiveSource: KeySource
  readonly keyPresent: boolean
  readonly blocked: boolean
}

/** Which API keys are stored. Only the two that the agent kinds belong to are always told. */
export type ByokCredentialStatus = Readonly<Partial<Record<KeyName, boolean>>> & {
  readonly anthropic: boolean
  readonly openai: boolean
  readonly source: 'byok'
  readonly effectiveSource: KeySource
  readonly missingProviders: readonly ('anthropic' | 'openai')[]
  readonly claude: AgentKeyStatus
  readonly codex: AgentKeyStatus
}

export type ConsentStatusView = {
  readonly copyVersion: string
  readonly storage: 'ok' | 'unreadable'
  readonly providers: readonly {
    readonly provider: SeatVendor
    readonly state: 'granted' | 'needed' | 'outdated'
    readonly epoch: number
    readonly acceptedAtMs?: number
    readonly acceptedVersion?: string
  }[]
  /** The vendors that the user is yet to be asked about. */
  readonly pending: readonly SeatVendor[]
}

type Saved = { readonly saved: true }

export type IpcAnswers = {
  'attachments.pick': PickedAttachments
  /** The stored value in whatever form it has, or the default; undefined when there is neither. */
  'settings.get': unknown
  'settings.set': Saved
  /** The whole record after the merge. */
  'settings.patch': Readonly<Record<string, unknown>>
  'credentials.status': ByokCredentialStatus
  'credentials.set': Saved
  'credentials.clear': { readonly cleared: true }
  'system.identity': SystemIdentity
  'app.relaunch': undefined
  'shell.open': undefined
  'modelCatalog.state': ModelCatalogView
  'modelCatalog.check': ModelCatalogView
  'modelCatalog.acknowledge': ModelCatalogView
  'chat.list': readonly ChatListItem[]
  'chat.listPage': ChatListPage
  'chat.get': QuestionView | null
  'chat.ask': { readonly questionId: string } | MaterialsRejected
  'chat.interject': { readonly messageId: string; readonly questionVersion: number } | MaterialsRejected
  'chat.interruptNow': { readonly escalated: boolean; readonly reason: string | null }
  'chat.switchSeat': { readonly switched: boolean; readonly reason: string | null; readonly resumed: boolean }
  'chat.stop': { readonly stopped: boolean; readonly reason?: string }
  'chat.continueCheck': { readonly started: boolean; readonly reason?: string }
  'chat.wrapUp': { readonly wrapped: boolean; readonly reason?: string }
  'chat.folderList': FolderListView
  'chat.folderCreate': { readonly folder: ChatFolder }
  'chat.folderRename': Saved
  'chat.folderDelete': { readonly deleted: true }
  'chat.folderMove': { readonly moved: number }
  'chat.folderSetCollapsed': Saved
  'chat.delete': { readonly deleted: boolean }
  'chat.seats': ChatSeatsView
  'chat.prepareMaterials': { readonly materials: readonly MaterialView[] }
  'chat.answerImages': AnswerImages
  'perf.mark': undefined
  'consent.accept': { readonly result: 'saved' | 'stale' }
  'consent.revoke': { readonly revoked: true; readonly aborted: number }
  'consent.status': ConsentStatusView
  'data.clearAll': ClearResult
  'data.exportAll': ExportResult
  'sync.acceptAccount': SyncView
  'sync.setEnabled': SyncView
  'sync.status': SyncView
  'sync.syncNow': SyncView
}
