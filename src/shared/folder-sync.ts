/** What the folder file and sync hand each other. Every stamp here is the text of a `Stamp`. */

export type FolderRecord = {
  readonly id: string
  /** A tombstone keeps its last name. */
  readonly name: string
  readonly nameStamp: string
  readonly sortOrder: number
  readonly sortOrderStamp: string
  readonly summary: string
  readonly summaryStamp: string
  readonly createdAtMs: number
  readonly deleted: boolean
  readonly deletedStamp: string
}

/** Where a question is filed; null is a stamped "in no folder". */
export type FolderFiling = { readonly folderId: string | null; readonly folderIdStamp: string }

export type FolderSyncSnapshot = {
  /** The folder file's own device id, which marks the fields that were written here. */
  readonly deviceId: string
  /** Tombstones included. */
  readonly folders: readonly FolderRecord[]
  readonly assignments: Readonly<Record<string, FolderFiling>>
}

/** A null stamp belongs to a field that the cloud never stamped. */
export type RemoteFolder = Pick<FolderRecord, 'id' | 'name' | 'sortOrder' | 'createdAtMs' | 'deleted'> & {
  readonly nameStamp: string | null
  readonly sortOrderStamp: string | null
  readonly deletedStamp: string | null
}

export type RemoteFiling = FolderFiling & { readonly questionId: string }

export type FolderRemoteBatch = {
  /** Tombstones first, so that they free places under the limit before new folders take them. */
  readonly folders: readonly RemoteFolder[]
  readonly filings: readonly RemoteFiling[]
  /** The latest stamp that the cloud showed. */
  readonly maxStamp: string | null
}

export type FolderMergeCounts = {
  readonly changed: boolean
  readonly inserted: number
  readonly updated: number
  readonly deleted: number
  readonly filed: number
  /** Filings that lost their folder. */
  readonly released: number
  /** Filings into a folder that is not live here; left out, like the invalid and those over the limit. */
  readonly dangling: number
  readonly invalid: number
  readonly overLimit: number
}
