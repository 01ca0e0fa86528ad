/**
 * The ledger of the pages that one question tried to read. Once loaded, memory is the truth and every change is
 * written through. Whatever is handed out is a copy.
 */
import { join } from 'node:path'
import { parseUrl } from '../../../shared/basics/parse-url'
import { sameSite } from '../../../shared/basics/same-site'
import { TaskSlots } from '../../../shared/basics/task-slots'
import type { SourceFetchStatus, SourceRecord, SupportJudgement } from '../../../shared/question/sources'
import { bareOutcome, type SourceFetchOutcome } from '../fetch/outcome'
import { SOURCE_LIMITS, type SourceQuestionRef, snapshotPathOf } from '../source-record'
import { canonicalSourceUrl } from '../source-url'
import { REGISTER_PATH, readRecords, readSnapshot, registerText, writeAtomic } from './register-files'

/** Statuses that can be decided without the network. */
const NO_REQUEST: readonly SourceFetchStatus[] = ['blocked', 'network_disabled', 'offline', 'source_limit']
/** Such records cost no attempt, so in each version they have a cap of their own. */
const FREE_RECORDS_PER_BUDGET = 4
const REGISTER_FULL_DETAIL = 'register full'

/** Everything but `close` and `snapshot` is called from a task given to `run`. */
export class SourceRegister {
  /** By version, the attempts that its records do not show: those under way, and those that led to an earlier page. */
  readonly #unrecorded = new Map<number, number>()
  /** The fetches that are under way, by page. */
  readonly running = new Map<string, Promise<SourceRecord>>()

  readonly #directory: string
  readonly #now: () => number
  readonly #budget: number
  readonly #queue = new TaskSlots(1)
  #records: SourceRecord[] = []
  #loaded = false
  #closed = false

  /** `budget` is the most aliases of one record. */
  constructor(directory: string, now: () => number = Date.now, budget: number = SOURCE_LIMITS.perQuestion) {
    this.#directory = directory
    this.#now = now
    this.#budget = budget
  }

  /** Runs the task after all earlier ones, on a register that is loaded and open. */
  run<Result>(task: () => Result | Promise<Result>): Promise<Result> {
    return this.#queue.run(async () => {
      this.#assertOpen()
      if (!this.#loaded) {
        this.#records = await readRecords(this.#directory, this.#now)
        this.#loaded = true
        this.#assertOpen()
      }
      return task()
    })
  }

  /** For good. Resolves when the tasks that were queued have ended. */
  close(): Promise<void> {
    this.#closed = true
    return this.#queue.run(async () => {})
  }

  list(version: number): SourceRecord[] {
    return structuredClone(this.#records.filter((record) => record.registeredAtVersion <= version))
  }

  find(sourceId: string): SourceRecord | null {
    return this.#latest((record) => record.sourceId === sourceId)
  }

  /** `page` is a canonical address. */
  byRequestUrl(page: string): SourceRecord | null {
    return this.#latest((record) => wasAskedAs(record, page))
  }

  /** The alternate that was read for a page. */
  byOriginalUrl(page: string): SourceRecord | null {
    return this.#latest((record) => record.status === 'fetched' && samePage(record.originalUrl, page))
  }

  /** What counts against the limit of a version. */
  attempts(version: number): number {
    return this.#recordsOf(version)
      .filter(touchedNetwork)
      .reduce((sum, { aliasUrls }) => sum + 1 + aliasUrls.length, this.#unrecorded.get(version) ?? 0)
  }

  /** Takes attempts of a version before their outcomes are known; a negative number gives them back. */
  reserve(version: number, attempts: number): void {
    this.#unrecorded.set(version, (this.#unrecorded.get(version) ?? 0) + attempts)
  }

  /** The record that now stands for the outcome: a new one, or that of the same page under another address. */
  async register(outcome: SourceFetchOutcome, question: SourceQuestionRef): Promise<SourceRecord> {
    const freeRecords = this.#recordsOf(question.version).filter((record) => !touchedNetwork(record)).length
    if (!touchedNetwork(outcome) && freeRecords >= this.#budget * FREE_RECORDS_PER_BUDGET) {
      return this.#fullMarker(outcome.requestUrl, question)
    }
    const twin = this.#records.find((record) => isTwin(record, outcome))
    if (twin === undefined || twin.aliasUrls.length >= this.#budget) return this.#add(outcome, question)
    if (wasAskedAs(twin, canonicalSourceUrl(outcome.requestUrl))) return structuredClone(twin)
    if (twin.registeredAtVersion !== question.version) this.reserve(question.version, 1)
    return this.#keep({ ...twin, aliasUrls: [...twin.aliasUrls, outcome.requestUrl] })
  }

  async addSupport(sourceId: string, judgement: Omit<SupportJudgement, 'at'>): Promise<SourceRecord> {
    const record = this.find(sourceId)
    if (record === null) throw new Error(`source_unknown: ${sourceId}`)
    if (record.status !== 'fetched')
      throw new Error(`support_source_not_fetched: ${sourceId} is ${record.status}`)
    const { claimId, verdict, judgedBy, note, quoteStatus } = judgement
    const entry = {
      claimId,
      verdict,
      judgedBy,
      ...(note !== undefined && { note }),
      ...(quoteStatus !== undefined && { quoteStatus }),
      at: new Date(this.#now()).toISOString(),
    }
    return this.#keep({ ...record, support: [...record.support, entry] })
  }

  /** The verified text of a page. It needs no turn: a snapshot is written before its record and never changed. */
  async snapshot(sourceId: string): Promise<string | null> {
    const record = this.#records.find((each) => each.sourceId === sourceId)
    if (record?.status !== 'fetched' || record.snapshotPath === null || record.snapshotSha256 === null)
      return null
    return readSnapshot(this.#directory, sourceId, record.snapshotSha256)
  }

  #recordsOf(version: number): SourceRecord[] {
    return this.#records.filter((record) => record.registeredAtVersion === version)
  }

  #latest(matches: (record: SourceRecord) => boolean): SourceRecord | null {
    return structuredClone(this.#records.findLast(matches) ?? null)
  }

  /** The one record that answers for everything that a full register does not take in a version. */
  async #fullMarker(address: string, question: SourceQuestionRef): Promise<SourceRecord> {
    return (
      this.#latest(
        ({ detail, registeredAtVersion }) =>
          detail === REGISTER_FULL_DETAIL && registeredAtVersion === question.version,
      ) ??
      this.#add(
        { ...bareOutcome(address, 'source_limit', this.#now()), detail: REGISTER_FULL_DETAIL },
        question,
      )
    )
  }

  async #add({ text, ...fields }: SourceFetchOutcome, question: SourceQuestionRef): Promise<SourceRecord> {
    const sourceId = `S${1 + Math.max(0, ...this.#records.map((record) => Number(record.sourceId.slice(1))))}`
    // The register never names a snapshot that is not on the disk.
    if (text !== null) await this.#write(snapshotPathOf(sourceId), text)
    return this.#keep({
      sourceId,
      questionId: question.questionId,
      registeredAtVersion: question.version,
      ...structuredClone(fields),
      aliasUrls: [],
      snapshotPath: text === null ? null : snapshotPathOf(sourceId),
      support: [],
    })
  }

  /** When the write fails, the change stays in memory and reaches the disk with the next one. */
  async #keep(record: SourceRecord): Promise<SourceRecord> {
    const index = this.#records.findIndex(({ sourceId }) => sourceId === record.sourceId)
    this.#records[index === -1 ? this.#records.length : index] = record
    await this.#write(REGISTER_PATH, registerText(this.#records))
    return structuredClone(record)
  }

  #write(path: string, text: string): Promise<void> {
    return writeAtomic(join(this.#directory, path), text, () => this.#assertOpen())
  }

  #assertOpen(): void {
    if (this.#closed) throw new Error('source_question_removed')
  }
}

function touchedNetwork({
  networkTouched,
  status,
}: Pick<SourceRecord, 'networkTouched' | 'status'>): boolean {
  return networkTouched || !NO_REQUEST.includes(status)
}

function wasAskedAs({ requestUrl, aliasUrls }: SourceRecord, page: string): boolean {
  return [requestUrl, ...aliasUrls].some((address) => canonicalSourceUrl(address) === page)
}

function samePage(one: string | null | undefined, other: string | null | undefined): boolean {
  return !!one && !!other && canonicalSourceUrl(one) === canonicalSourceUrl(other)
}

function isTwin(record: SourceRecord, outcome: SourceFetchOutcome): boolean {
  if (record.status !== 'fetched' || outcome.status !== 'fetched') return false
  // Elsewhere it is a copy, which must not pass for the page that it was copied from.
  const isEqualText = outcome.snapshotSha256 !== null && record.snapshotSha256 === outcome.snapshotSha256
  if (isEqualText && sameSite(siteOf(record), siteOf(outcome))) return true
  // All the articles of a site that were read from its feed end at the feed's address.
  return record.via !== 'rss' && outcome.via !== 'rss' && samePage(record.finalUrl, outcome.finalUrl)
}

/** The host that the text is from; for an alternate, that of the page in whose place it was read. */
function siteOf({ originalUrl, finalUrl, requestUrl }: SourceFetchOutcome | SourceRecord): string {
  return parseUrl(originalUrl ?? finalUrl ?? requestUrl)?.hostname ?? ''
}
