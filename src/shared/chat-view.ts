/** The records in which the main process shows questions, folders and their pictures to the window. */
import type { Language, QuestionTier, SeatSlot, WebAccess } from './question'
import type { SeatProvider } from './seat-providers'

export type RunStatus = 'running' | 'interrupted' | 'committed' | 'stopped_at_boundary' | 'failed'

/** One question. The fields that only the answer's own code reads are not spelled out here. */
export type QuestionView = {
  readonly questionId: string
  readonly title: string
  readonly createdAt: number
  readonly updatedAt: number
  readonly language: Language
  readonly tier: QuestionTier
  readonly web: WebAccess
  /** In the single tier both slots hold the one seat. */
  readonly seats: Readonly<
    Record<SeatSlot, { readonly provider: SeatProvider; readonly [field: string]: unknown }>
  >
  readonly run: { readonly status: RunStatus; readonly [field: string]: unknown }
  readonly [field: string]: unknown
}

/** A question's row in the list. */
export type ChatListItem = {
  readonly questionId: string
  readonly title: string
  readonly tier: QuestionTier
  readonly web: WebAccess
  readonly status: RunStatus
  readonly createdAt: number
  readonly updatedAt: number
  readonly versionCount: number
}

export type ChatListCursor = { readonly updatedAt: number; readonly id: string }

export type ChatListPage = {
  /** Newest first. */
  readonly items: readonly ChatListItem[]
  /** Where the next page begins; absent on the last one. */
  readonly next?: ChatListCursor
  readonly total: number
  readonly indexing: boolean
}

/** One attached file, read or refused. */
export type MaterialView = {
  readonly id: string | null
  readonly title: string
  readonly fileName: string
  readonly extension: string
  readonly bytes: number
  readonly chars: number
  readonly status: 'accepted' | 'rejected'
  readonly reason: string | null
  readonly questionVersion: number
  readonly addedAt: number
  readonly truncated: boolean
  /** The tool that read the file; null for plain text. */
  readonly extraction: string | null
  /** What the tool could not read. */
  readonly extractionLimitations?: readonly string[]
  /** Characters before the text was cut to what is kept on disk; only on a text that was cut. */
  readonly sourceChars?: number
  readonly partial?: true
  /** Labels of the pictures inside a document, in order. */
  readonly pictures?: readonly string[]
  /** What each seat receives: characters of the text, the material's own picture, pictures inside it. */
  readonly seatChars?: Readonly<Partial<Record<SeatSlot, number>>>
  readonly imageSeats?: Readonly<Partial<Record<SeatSlot, 'image' | 'text' | 'none'>>>
  readonly pictureSeats?: Readonly<Partial<Record<SeatSlot, number | 'text'>>>
}

export type MaterialsRejected = {
  readonly status: 'materials_rejected'
  readonly materials: readonly MaterialView[]
}

/** A picture from a page that an answer cites. */
export type AnswerImage = {
  readonly key: string
  readonly sourceId: string
  readonly pageUrl: string
  readonly host: string
  readonly title: string
  readonly dataUrl: string
  readonly width: number
  readonly height: number
}

export type AnswerImages = {
  readonly questionId: string
  readonly questionVersion: number
  readonly images: readonly AnswerImage[]
}

export type ChatFolder = {
  readonly id: string
  readonly name: string
  readonly sortOrder: number
  readonly collapsed: boolean
}

export type FolderListView = {
  readonly degraded: 'corrupt' | 'newer' | null
  /** In display order. */
  readonly folders: readonly ChatFolder[]
  /** Question id to folder id; a question that is not here is in no folder. */
  readonly assignments: Readonly<Record<string, string>>
}
