/** How a fetch ended: what the register keeps of it, and the page's text. */
import type { SourceFetchStatus, SourceRecord } from '../../../shared/question/sources'
import { sha256Hex } from '../../files/sha256'

type RegisterFields =
  'sourceId' | 'questionId' | 'registeredAtVersion' | 'aliasUrls' | 'snapshotPath' | 'support'

export type SourceFetchOutcome = Omit<SourceRecord, RegisterFields> & {
  /** With "fetched" only. */
  readonly text: string | null
}

/** What one step of a fetch found out. */
export type OutcomePart = Partial<SourceFetchOutcome> & Pick<SourceFetchOutcome, 'status'>

/** The outcome of a request about which nothing is known but its status. */
export function bareOutcome(address: string, status: SourceFetchStatus, askedAt: number): SourceFetchOutcome {
  return {
    requestUrl: address.trim(),
    finalUrl: null,
    status,
    title: null,
    publisher: null,
    publishedAt: null,
    fetchedAt: new Date(askedAt).toISOString(),
    elapsedMs: 0,
    contentType: null,
    snapshotSha256: null,
    snapshotChars: 0,
    truncated: false,
    redirects: [],
    protocolDowngraded: false,
    networkTouched: false,
    text: null,
  }
}

export function fetchedText(text: string): OutcomePart {
  return { status: 'fetched', text, snapshotSha256: sha256Hex(text), snapshotChars: text.length }
}
