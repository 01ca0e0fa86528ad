/**
 * The engine's view of a question's web pages: which addresses were asked for, what each request shows of the
 * pages, and what may be cited. Fetching, finding quotes and keeping the register on disk are the port's.
 */
import { TaskSlots } from '../../../../shared/basics/task-slots'
import type { AnswerClaim } from '../../../../shared/question/answer/first-answer'
import { DEFAULT_PAGE_ALLOWANCE } from '../../../../shared/question/budget'
import {
  NOT_READ_YET,
  type QuoteCheck,
  type QuoteMatch,
  type SourceRecord,
  type SourceSupport,
  type SupportVerdict,
} from '../../../../shared/question/sources'
import type { StatementDecision, StatementQuote } from '../../../../shared/question/statements'
import type { SeatSlot, WebAccess } from '../../../../shared/question/vocabulary'
import { pageAddressOf } from '../../../../shared/rules/chat-answer-media'
import { extractUrls, normalizeUrl } from '../../../../shared/web-addresses'
import {
  clipTitle,
  newSourceFenceNonce,
  SOURCE_TEXT_SHARE_MAX,
  sourceTextShare,
} from '../../../materials/fence/source-fence'
import type { SeatSourceEntry } from '../../../seats/seat-request'
import type { SourcePort, SourceQuestionRef } from '../../../web/source-record'
import { AskedAddresses, type Reservation } from './asked-addresses'

/** What became of the addresses that were asked for. */
export type SourceRegistration = {
  readonly registered: readonly SourceRecord[]
  readonly skipped: readonly { readonly url: string; readonly reason: SkipReason }[]
}

type SkipReason = 'web_off' | 'not_http' | 'duplicate' | 'port_failed'

/** Puts at most `share` characters of a page's text into a fenced block. */
export type SourceFence = (source: SourceRecord, text: string, share: number, nonce: string) => string

export type SeatSourceOptions = {
  /** Only these pages, all of them with their text. */
  readonly sourceIds?: ReadonlySet<string>
  /** Shows only which pages there are. */
  readonly withoutText?: true
  /** The earlier pages that keep their text whatever came after them, by id or by address in normal form. */
  readonly named?: ReadonlySet<string>
  /** Only pages that an earlier version registered. */
  readonly registeredBefore?: number
  /** "always": pages whose address the user wrote, whatever the options above say; "only": just those. */
  readonly userSources?: 'always' | 'only'
}

type SourceQuestion = { readonly questionId: string; readonly directory: string }

type KnownPage = {
  readonly record: SourceRecord
  /** Every address that leads to the page, in normal form. */
  readonly addresses: readonly string[]
  /** The version in which the page was first registered. */
  readonly registeredAt: number
}

const MAX_FETCHES = 4
/** Fetches beyond a version's allowance for the pages that its checks find: the answers may have used it up. */
const FOUND_FETCHES = 2

export class SourceRegistry {
  /** Closes every fenced block of the question. */
  readonly fenceNonce: string
  /** How many pages each version may read; absent where the port's own limit applies. */
  readonly pageAllowance: number | undefined

  readonly #port: SourcePort | null
  readonly #question: SourceQuestion | null
  readonly #web: WebAccess
  readonly #fence: SourceFence | null
  readonly #fetches = new TaskSlots(MAX_FETCHES)
  /** By source id, in the order in which the registry learned of them. */
  readonly #pages = new Map<string, KnownPage>()
  readonly #asked = new AskedAddresses()
  /** By an address that gave no text, the page to which it led. A page that was read in its place names only that one. */
  readonly #endedAt = new Map<string, string>()
  /** Restored pages whose text is gone. */
  readonly #unavailable = new Set<string>()
  readonly #trimmedIn = new Set<number>()
  readonly #foundIn = new Set<number>()
  #userAddresses: ReadonlySet<string> = new Set()
  #retired = false

  /**
   * With `web` "off" nothing new is fetched or recorded, while the pages of a restored question still reach
   * the seats as long as there is a port.
   */
  constructor(
    port: SourcePort | null,
    question: SourceQuestion | null,
    web: WebAccess,
    fence: SourceFence | null,
    fenceNonce: string = newSourceFenceNonce(),
    pageAllowance?: number,
  ) {
    this.#port = port
    this.#question = question
    this.#web = web
    this.#fence = fence
    this.fenceNonce = fenceNonce
    this.pageAllowance = pageAllowance
  }

  /** For good: nothing more is asked for or recorded, and what is still on its way is dropped. */
  retire(): void {
    this.#retired = true
  }

  get fetchesPages(): boolean {
    return this.#web === 'on' && this.#port !== null && this.#question !== null && !this.#retired
  }

  /** Takes over the question's own register from disk; `missing` names the pages whose text is gone. */
  restore(records: readonly SourceRecord[], missing: readonly string[] = []): void {
    for (const sourceId of missing) this.#unavailable.add(sourceId)
    for (const record of records) {
      const version = record.registeredAtVersion
      const { addresses } = this.#keep(structuredClone(record), version)
      if (NOT_READ_YET.includes(record.status)) continue
      if (record.status !== 'fetched')
        this.#endedAt.set(record.requestUrl, record.finalUrl ?? record.requestUrl)
      for (const address of addresses) this.#asked.restore(address, version, record.sourceId)
    }
  }

  /** From now on the version may read a few pages more. */
  admitFound(version: number): void {
    this.#foundIn.add(version)
  }

  ref(version: number): SourceQuestionRef {
    const more = this.#foundIn.has(version) ? FOUND_FETCHES : 0
    return {
      questionId: this.#question?.questionId ?? '',
      version,
      directory: this.#question?.directory ?? '',
      webSourcesEnabled: this.#web === 'on',
      ...(this.pageAllowance === undefined ? {} : { perQuestion: this.pageAllowance + more }),
    }
  }

  /**
   * Has the port fetch every address that was not asked for yet, one after another.
   * - A page or port that fails never rejects it.
   * - A page that comes back after `active` has failed is dropped. If `retainAdmitted` holds, it is kept, without a call of
   *   `onRecord`.
   * - It resolves once all pages of the list have come, also those that another list was the first to name.
   */
  async register(
    candidates: readonly string[],
    version: number,
    onRecord: (record: SourceRecord) => void = () => {},
    active: () => boolean = () => true,
    retainAdmitted: () => boolean = () => false,
  ): Promise<SourceRegistration> {
    const registered: SourceRecord[] = []
    const skipped: { url: string; reason: SkipReason }[] = []
    for (const url of candidates) {
      const outcome = await this.#registerOne(url, version, onRecord, active, retainAdmitted)
      if (typeof outcome === 'string') skipped.push({ url, reason: outcome })
      else if (outcome !== null) registered.push(outcome)
    }
    const repeated = skipped.filter(({ reason }) => reason === 'duplicate')
    await this.#asked.settled(repeated.flatMap(({ url }) => normalizeUrl(url) ?? []))
    return { registered, skipped }
  }

  /** Null when the page came too late. */
  async #registerOne(
    url: string,
    version: number,
    onRecord: (record: SourceRecord) => void,
    active: () => boolean,
    retainAdmitted: () => boolean,
  ): Promise<SourceRecord | SkipReason | null> {
    if (!this.fetchesPages || !active()) return 'web_off'
    const address = normalizeUrl(url)
    if (address === null) return 'not_http'
    const reservation = this.#asked.reserve(address, version, active)
    if (reservation === null) return 'duplicate'
    const outcome = this.#registerReserved(reservation, onRecord, retainAdmitted)
    reservation.outcome = outcome
    return outcome
  }

  async #registerReserved(
    reservation: Reservation,
    onRecord: (record: SourceRecord) => void,
    retainAdmitted: () => boolean,
  ): Promise<SourceRecord | SkipReason | null> {
    const { address, version, active } = reservation
    const record = await this.#fetches.run(() => this.#fetch(address, version, active))
    if (record === null) {
      this.#asked.release(reservation)
      return 'port_failed'
    }
    if (this.#retired || !this.#asked.holds(reservation) || !(active() || retainAdmitted())) {
      this.#asked.release(reservation)
      return null
    }

    if (NOT_READ_YET.includes(record.status)) this.#asked.release(reservation)
    else reservation.sourceId = record.sourceId
    if (record.originalUrl !== undefined) this.#endedAt.set(address, record.originalUrl)
    // Another address may have led to a page that is known already.
    const isKnown = this.#pages.has(record.sourceId)
    this.#keep(record, version)
    try {
      if (active()) onRecord(record)
    } catch {
      // The page is registered whether or not anybody could be told, and the next addresses are still due.
    }
    return isKnown ? 'duplicate' : record
  }

  async #fetch(address: string, version: number, active: () => boolean): Promise<SourceRecord | null> {
    if (this.#port === null || this.#retired || !active()) return null
    try {
      return await this.#port.fetchSource(address, this.ref(version))
    } catch {
      // The address is listed as skipped; the question goes on without the page.
      return null
    }
  }

  #keep(record: SourceRecord, version: number): KnownPage {
    const registeredAt = this.#pages.get(record.sourceId)?.registeredAt ?? version
    const page = { record, addresses: addressesOf(record), registeredAt }
    this.#pages.set(record.sourceId, page)
    return page
  }

  get(sourceId: string): SourceRecord | null {
    return this.#pages.get(sourceId)?.record ?? null
  }

  registered(): SourceRecord[] {
    return [...this.#pages.values()].map((page) => page.record)
  }

  registeredIds(): Set<string> {
    return new Set(this.#pages.keys())
  }

  /** The pages that were read and whose text is still there. */
  fetched(): SourceRecord[] {
    return this.registered().filter((record) => this.#isFetched(record))
  }

  fetchedIds(): Set<string> {
    return new Set(this.fetched().map((record) => record.sourceId))
  }

  #isFetched(record: SourceRecord): boolean {
    return record.status === 'fetched' && !this.#unavailable.has(record.sourceId)
  }

  /** What a claim may cite. */
  citable(materials: readonly { readonly id: string }[]): Set<string> {
    return new Set([...materials.map((material) => material.id), ...this.fetchedIds()])
  }

  isFetchedUrl(address: string): boolean {
    const normal = normalizeUrl(address)
    if (normal === null) return false
    const pages = [...this.#pages.values()]
    return pages.some((page) => page.addresses.includes(normal) && this.#isFetched(page.record))
  }

  /** The fetched page to which the address leads, or the one that was read in its place. */
  idOf(address: string): string | null {
    const normal = normalizeUrl(address)
    const page = this.fetched().find((record) => normal !== null && this.#leadsTo(normal, record))
    return page?.sourceId ?? null
  }

  #leadsTo(address: string, record: SourceRecord): boolean {
    const reached = this.#endedAt.get(address) ?? address
    return addressesOf(record).includes(address) || reached === record.originalUrl
  }

  /** The addresses in the texts that lead to no fetched page, each once. */
  unfetchedLinks(texts: readonly string[]): string[] {
    return [...new Set(texts.flatMap(extractUrls))].filter((address) => !this.isFetchedUrl(address))
  }

  setUserAddresses(addresses: readonly string[]): void {
    this.#userAddresses = new Set(addresses.map(normalizeUrl).filter((address) => address !== null))
  }

  /** Whether the user wrote an address of the page, or of the page in whose place it was read. */
  isUserSource(record: SourceRecord): boolean {
    return [...this.#userAddresses].some((address) => this.#leadsTo(address, record))
  }

  /**
   * The pages that a request shows. Those with text share the request's budget for it evenly. Of the pages that earlier
   * versions read, only the latest have theirs, as many as one version may read, and those that are named.
   */
  async seatSources(version: number, options: SeatSourceOptions = {}): Promise<SeatSourceEntry[]> {
    const shown = this.#shownPages(options)
    const fetched = shown.filter((record) => this.#isFetched(record))
    const readable =
      this.#port === null || this.#fence === null || options.withoutText
        ? []
        : fetched.filter(options.sourceIds ? () => true : this.#inSight(version, options.named))
    const share = sourceTextShare(readable.length)
    const entries: SeatSourceEntry[] = []
    for (const record of shown) {
      const text = readable.includes(record)
        ? ((await this.#port?.sourceText(this.ref(version), record.sourceId)) ?? null)
        : null
      const gaveWay = text !== null && text.length > share && share < SOURCE_TEXT_SHARE_MAX
      if (gaveWay) this.#trimmedIn.add(version)
      entries.push({
        sourceId: record.sourceId,
        status: record.status,
        seatText: text === null ? null : this.#fenced(record, text, share),
        ...(fetched.includes(record) && text === null ? { address: pageAddressOf(record) } : {}),
        ...(gaveWay ? { trimmed: { shown: share, total: text.length } } : {}),
        ...(this.isUserSource(record) ? { fromUser: true } : {}),
      })
    }
    return entries
  }

  /** Told from the records on disk, so that a revived question shows what it showed before. */
  #inSight(version: number, named: ReadonlySet<string> = new Set()): (record: SourceRecord) => boolean {
    const earlier = this.fetched().filter((record) => record.registeredAtVersion < version)
    const latestFirst = earlier.sort((one, other) => numberOf(other) - numberOf(one))
    const overtaken = new Set(latestFirst.slice(this.pageAllowance ?? DEFAULT_PAGE_ALLOWANCE))
    return (record) =>
      !overtaken.has(record) || [record.sourceId, ...addressesOf(record)].some((name) => named.has(name))
  }

  #shownPages(options: SeatSourceOptions): SourceRecord[] {
    const { sourceIds, registeredBefore = Number.POSITIVE_INFINITY, userSources } = options
    const shown = [...this.#pages.values()].filter(({ record, registeredAt }) => {
      // It has been read since.
      if (NOT_READ_YET.includes(record.status) && this.isFetchedUrl(record.requestUrl)) return false
      if (userSources === 'only') return this.isUserSource(record)
      const isChosen = (sourceIds?.has(record.sourceId) ?? true) && registeredAt < registeredBefore
      return isChosen || (userSources === 'always' && this.isUserSource(record))
    })
    return shown.map((page) => page.record)
  }

  /** Whether a page had to give way to others in a request of that version. */
  trimmed(version: number): boolean {
    return this.#trimmedIn.has(version)
  }

  /** Each passage that statements or changes quote, once, with its surroundings, in the place of whole pages. */
  statementExcerptSources(
    decisions: readonly Pick<StatementDecision, 'quotes'>[],
    version: number,
  ): SeatSourceEntry[] {
    if (this.#web === 'off') return []
    const excerpts = new Map<string, Set<string>>()
    const located = decisions.flatMap((decision) => decision.quotes)
    for (const { sourceId, before = '', matched = '', after = '' } of located) {
      if (matched === '') continue
      const excerpt = `${before && `…${before}`}${matched}${after && `${after}…`}`
      excerpts.set(sourceId, (excerpts.get(sourceId) ?? new Set()).add(excerpt))
    }
    const entries: SeatSourceEntry[] = []
    for (const [sourceId, passages] of excerpts) {
      const record = this.get(sourceId)
      if (record?.status !== 'fetched' || record.registeredAtVersion > version) continue
      const seatText = this.#fenced(record, [...passages].join('\n---\n'), SOURCE_TEXT_SHARE_MAX)
      if (seatText !== null) entries.push({ sourceId, status: record.status, seatText })
    }
    return entries
  }

  #fenced(record: SourceRecord, text: string, share: number): string | null {
    if (this.#fence === null) return null
    return this.#fence({ ...record, title: clipTitle(record.title) }, text, share, this.fenceNonce)
  }

  /** Looks up every quote of the claims in its page. */
  async quoteChecks(claims: readonly AnswerClaim[], version: number): Promise<QuoteCheck[]> {
    const checks: QuoteCheck[] = []
    for (const { claimId, quotes } of claims) {
      for (const { sourceId, text, kind } of quotes) {
        const isThere = this.#pages.has(sourceId) && !this.#unavailable.has(sourceId)
        const match = isThere
          ? await this.#port?.locateQuote(this.ref(version), sourceId, text, kind)
          : undefined
        checks.push({ claimId, sourceId, status: match?.status ?? 'source_unavailable' })
      }
    }
    return checks
  }

  /** Looks up a statement's quote in the stored page alone; whatever fails reads as "source_unavailable". */
  async locateStatementQuote(quote: StatementQuote, version: number): Promise<QuoteMatch> {
    const { sourceId, text, kind } = quote
    const unavailable: QuoteMatch = {
      sourceId,
      quote: text,
      status: 'source_unavailable',
      snapshotSha256: null,
    }
    if (this.#web === 'off' || this.#port === null || !this.#isFetchedId(sourceId)) return unavailable
    try {
      return await this.#port.locateQuote(this.ref(version), sourceId, text, kind)
    } catch {
      return unavailable
    }
  }

  /** Keeps a statement's support with the page it quotes. Throws when it may not, and when the port does. */
  async recordStatementSupport(
    sourceId: string,
    claimId: string,
    judgedBy: string,
    note: string,
    version: number,
    verdict: SupportVerdict = 'supports',
    active: () => boolean = () => true,
  ): Promise<void> {
    const mayRecord = this.#web === 'on' && !this.#retired && active() && this.#isFetchedId(sourceId)
    if (this.#port === null || !mayRecord) {
      throw new Error(`source support not recorded: ${sourceId}/${claimId}`)
    }
    const judgement = { claimId, verdict, judgedBy, note, quoteStatus: 'verbatim' } as const
    const record = await this.#port.recordSupport(this.ref(version), sourceId, judgement)
    if (active()) this.#keep(record, version)
  }

  /** Keeps the seats' judgements with the pages, under the name that `judgeLabel` gives the judging seat. */
  async recordSupport(
    rows: readonly SourceSupport[],
    judgeLabel: (judge: SeatSlot) => string,
    version: number,
  ): Promise<void> {
    for (const { sourceId, claimId, judgement, judge } of rows) {
      if (this.#port === null || this.#retired) return
      const support = { claimId, verdict: judgement, judgedBy: judgeLabel(judge) }
      this.#keep(await this.#port.recordSupport(this.ref(version), sourceId, support), version)
    }
  }

  #isFetchedId(sourceId: string): boolean {
    const record = this.get(sourceId)
    return record !== null && this.#isFetched(record)
  }
}

function numberOf({ sourceId }: SourceRecord): number {
  return Number(sourceId.slice(1))
}

/** Every address that leads to the page, in normal form. */
function addressesOf(record: SourceRecord): string[] {
  const addresses = [record.requestUrl, record.finalUrl ?? '', ...record.aliasUrls]
  return addresses.map(normalizeUrl).filter((address) => address !== null)
}
