/** A source service over pages in memory. Around a quote it shows only a few characters. */
import { createHash } from 'node:crypto'
import { locateInText } from '../../../src/core/web/quotes/locate'
import type { SourcePort } from '../../../src/core/web/source-record'
import type {
  QuoteMatch,
  SourceFetchStatus,
  SourceRecord,
  SupportJudgement,
} from '../../../src/shared/question/sources'

/**
 * The addresses are made from the lower-cased source id. `finalUrl` looks at `more.requestUrl`
 * itself, because the spread at the end would change only `requestUrl` and leave the two apart.
 */
export function sourceRecord(more: Partial<SourceRecord> & Pick<SourceRecord, 'sourceId'>): SourceRecord {
  return {
    questionId: 'q1',
    registeredAtVersion: 1,
    requestUrl: `https://${more.sourceId.toLowerCase()}.example/`,
    finalUrl: more.requestUrl ?? `https://${more.sourceId.toLowerCase()}.example/`,
    status: 'fetched',
    title: null,
    publisher: null,
    publishedAt: null,
    fetchedAt: '2024-03-06T08:00:00.000Z',
    elapsedMs: 1,
    contentType: 'text/html',
    snapshotSha256: null,
    snapshotChars: 0,
    truncated: false,
    redirects: [],
    protocolDowngraded: false,
    networkTouched: true,
    aliasUrls: [],
    snapshotPath: null,
    support: [],
    ...more,
  }
}

export class StandInSources implements SourcePort {
  /** The addresses that were asked for, in order. */
  readonly asked: string[] = []
  /** The folders that were given up, in order. */
  readonly invalidated: string[] = []
  readonly #pages: Readonly<Record<string, string | { readonly status: SourceFetchStatus }>>
  /**
   * By source id, like the texts below. `fetchSource` fills both maps and nothing removes an
   * entry, which keeps the numbering of new ids free of clashes.
   */
  readonly #records = new Map<string, SourceRecord>()
  readonly #texts = new Map<string, string>()

  /** By address, a page's text or the status of an address that gives none; any other address is a fault. */
  constructor(pages: Readonly<Record<string, string | { readonly status: SourceFetchStatus }>>) {
    this.#pages = pages
  }

  async fetchSource(
    address: string,
    question: { questionId: string; version: number },
  ): Promise<SourceRecord> {
    // Noted before the lookup, so repeated addresses and those that end in an error are in the
    // list too.
    this.asked.push(address)
    const page = this.#pages[address]
    if (page === undefined) throw new Error('no such page')
    // An address with only a status gets an empty text, which is kept but never matched with
    // another record.
    const text = typeof page === 'string' ? page : ''
    const hash = createHash('sha256').update(text).digest('hex')
    // Pages with the same text share one record, whatever their address. If a second address has
    // the text of S1, the caller gets S1 back, still with the first address and version, and no S2
    // is made. Empty texts are left out, so each fetch of an address without a page makes a new
    // record.
    const twin = [...this.#records.values()].find((record) => text !== '' && record.snapshotSha256 === hash)
    if (twin !== undefined) return twin

    // Counts from one: with two records stored, the next is S3.
    const sourceId = `S${this.#records.size + 1}`
    this.#texts.set(sourceId, text)
    return this.#store(
      sourceRecord({
        sourceId,
        questionId: question.questionId,
        registeredAtVersion: question.version,
        requestUrl: address,
        status: typeof page === 'string' ? 'fetched' : page.status,
        snapshotSha256: text === '' ? null : hash,
      }),
    )
  }

  /**
   * An unknown source does not throw: the quote is looked for in an empty text, and the hash is
   * null.
   */
  async locateQuote(_question: unknown, sourceId: string, quote: string): Promise<QuoteMatch> {
    const snapshotSha256 = this.#records.get(sourceId)?.snapshotSha256 ?? null
    const { before, after, ...match } = locateInText(this.#texts.get(sourceId) ?? '', quote)
    // When `before` is missing this is false, and spreading false adds no fields. Otherwise the
    // last ten characters before the quote and the first ten after it are kept: of 30 characters
    // before it, the final 10.
    const context = before !== undefined && { before: before.slice(-10), after: after?.slice(0, 10) ?? '' }
    return { sourceId, snapshotSha256, ...match, ...context }
  }

  async listSources(question: { version: number }): Promise<SourceRecord[]> {
    // A source registered at version 2 is left out when version 1 asks, and listed for versions 2
    // and 3. The question's id plays no part.
    return [...this.#records.values()].filter((record) => record.registeredAtVersion <= question.version)
  }

  async recordSupport(
    _question: unknown,
    sourceId: string,
    judgement: Omit<SupportJudgement, 'at'>,
  ): Promise<SourceRecord> {
    const record = this.#records.get(sourceId)
    if (record === undefined) throw new Error(`source_unknown: ${sourceId}`)
    // Stores a copy with the longer list, so a record handed out earlier does not change. Setting
    // an existing key keeps its place in the map, and with it the order of `listSources`.
    return this.#store({ ...record, support: [...record.support, { ...judgement, at: '2024-03-06' }] })
  }

  async sourceText(_question: unknown, sourceId: string): Promise<string | null> {
    // Null means an unknown id. A source that was fetched without a page gives an empty string,
    // which `??` lets through.
    return this.#texts.get(sourceId) ?? null
  }

  async invalidateQuestion(directory: string): Promise<void> {
    // Only notes the folder. Records and texts stay, so the sources can still be read afterwards.
    this.invalidated.push(directory)
  }

  async reopenQuestion(): Promise<void> {}

  #store(record: SourceRecord): SourceRecord {
    this.#records.set(record.sourceId, record)
    return record
  }
}
