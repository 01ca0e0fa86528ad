/**
 * The one object through which questions reach the web: it admits fetches within the limit of each version, registers
 * how they ended, and finds quotes in the pages that were kept.
 */
import {
  type QuoteKind,
  type QuoteMatch,
  RETRY_WHEN_POSSIBLE,
  SOURCE_ID_PATTERN,
  type SourceRecord,
  type SupportJudgement,
  type SupportVerdict,
} from '../../shared/question/sources'
import { bareOutcome } from './fetch/outcome'
import { createFetchChain, type FetchChain, type FetchLayers } from './fetch-chain'
import type { FetchDeps } from './network/fetch-deps'
import { systemFetchDeps } from './network/system-deps'
import { FoldedPages } from './quotes/folded-pages'
import { SourceRegister } from './register/source-register'
import {
  QUESTION_FETCH_LIMIT_BOUNDS,
  SOURCE_LIMITS,
  type SourceLimits,
  type SourcePort,
  type SourceQuestionRef,
  TIER_FETCH_LIMIT_MAX,
} from './source-record'
import { canonicalSourceUrl } from './source-url'

const VERDICTS: readonly SupportVerdict[] = ['supports', 'partial', 'not_supported', 'contradicts']

/** The service as the application runs it. PDF pages are read when `deps` has a `readPdf`. */
export function createWebSources(deps: Partial<FetchDeps> = {}): SourcePort {
  return createSourceService(deps, {}, { robots: true, alternates: true })
}

export function createSourceService(
  deps: Partial<FetchDeps>,
  limits: Partial<SourceLimits>,
  layers: FetchLayers,
): SourcePort {
  return new SourceService({ ...systemFetchDeps, ...deps }, { ...SOURCE_LIMITS, ...limits }, layers)
}

/** Wrapped, so that the register's queue moves on while the answer is still on its way. */
type Admission = { readonly answer: SourceRecord | Promise<SourceRecord> }

type Hold = {
  readonly register: SourceRegister
  readonly version: number
  readonly ended: Promise<unknown>
}

class SourceService implements SourcePort {
  readonly #now: () => number
  readonly #defaultLimit: number
  readonly #seeksAlternates: boolean
  readonly #chain: FetchChain
  readonly #folded: FoldedPages
  /** By question folder. A closed register stays, so that its folder is never written to again. */
  readonly #registers = new Map<string, SourceRegister>()
  /** The fetches that hold a second attempt for an alternate. Most of them hand it back unused when they end. */
  readonly #holds = new Set<Hold>()

  constructor(deps: FetchDeps, limits: SourceLimits, layers: FetchLayers) {
    this.#now = deps.now
    this.#defaultLimit = limits.perQuestion
    this.#seeksAlternates = layers.alternates
    this.#chain = createFetchChain(deps, limits, layers)
    this.#folded = new FoldedPages(Math.max(limits.perQuestion, TIER_FETCH_LIMIT_MAX))
  }

  async fetchSource(address: string, question: SourceQuestionRef): Promise<SourceRecord> {
    const page = canonicalSourceUrl(address.trim())
    if (!question.webSourcesEnabled) {
      const register = this.#registerOf(question.directory)
      const skipped = bareOutcome(address, 'network_disabled', this.#now())
      return register.run(() => register.byRequestUrl(page) ?? register.register(skipped, question))
    }

    const { running } = this.#registerOf(question.directory)
    const fetch =
      running.get(page) ?? this.#fetch(address, page, question).finally(() => running.delete(page))
    running.set(page, fetch)
    return structuredClone(await fetch)
  }

  async locateQuote(
    question: SourceQuestionRef,
    sourceId: string,
    quote: string,
    kind: QuoteKind = 'verbatim',
  ): Promise<QuoteMatch> {
    const unavailable: QuoteMatch = { sourceId, status: 'source_unavailable', quote, snapshotSha256: null }
    if (!SOURCE_ID_PATTERN.test(sourceId)) return unavailable
    const register = this.#registerOf(question.directory)
    const record = await register.run(() => register.find(sourceId))
    if (record?.status !== 'fetched') return unavailable
    const { snapshotSha256 } = record
    if (kind === 'paraphrase') return { sourceId, status: 'paraphrase_declared', quote, snapshotSha256 }

    const text = await register.snapshot(sourceId)
    if (text === null || snapshotSha256 === null) return unavailable
    return { sourceId, snapshotSha256, ...(await this.#folded.locate(snapshotSha256, text, quote)) }
  }

  listSources(question: SourceQuestionRef): Promise<SourceRecord[]> {
    const register = this.#registerOf(question.directory)
    return register.run(() => register.list(question.version))
  }

  async recordSupport(
    question: SourceQuestionRef,
    sourceId: string,
    judgement: Omit<SupportJudgement, 'at'>,
  ): Promise<SourceRecord> {
    if (!VERDICTS.includes(judgement.verdict))
      throw new Error(`support_verdict_invalid: ${judgement.verdict}`)
    const trimmed = { ...judgement, claimId: judgement.claimId.trim(), judgedBy: judgement.judgedBy.trim() }
    if (trimmed.claimId === '' || trimmed.judgedBy === '') throw new Error('support_judgement_incomplete')
    const register = this.#registerOf(question.directory)
    return register.run(() => register.addSupport(sourceId, trimmed))
  }

  async sourceText(question: SourceQuestionRef, sourceId: string): Promise<string | null> {
    if (!SOURCE_ID_PATTERN.test(sourceId)) return null
    const register = this.#registerOf(question.directory)
    // An empty turn in the queue loads the register, and fails once it is closed.
    await register.run(() => {})
    return register.snapshot(sourceId)
  }

  invalidateQuestion(directory: string): Promise<void> {
    return this.#registerOf(directory).close()
  }

  async reopenQuestion(directory: string): Promise<void> {
    await this.invalidateQuestion(directory)
    this.#registers.delete(directory)
  }

  #registerOf(directory: string): SourceRegister {
    const register =
      this.#registers.get(directory) ?? new SourceRegister(directory, this.#now, this.#defaultLimit)
    this.#registers.set(directory, register)
    return register
  }

  /** The queue is held to admit and to register, never while a page downloads. */
  async #fetch(address: string, page: string, question: SourceQuestionRef): Promise<SourceRecord> {
    const register = this.#registerOf(question.directory)
    const { answer } = await register.run(() => this.#admit(address, page, question, register))
    return answer
  }

  async #admit(
    address: string,
    page: string,
    question: SourceQuestionRef,
    register: SourceRegister,
  ): Promise<Admission> {
    const { version } = question
    const known = knownAnswer(register, page, version)
    if (known !== null) return { answer: known }

    const room = this.#fetchLimit(question) - register.attempts(version)
    if (room >= 2 && this.#seeksAlternates) {
      return { answer: this.#holding(register, version, this.#download(address, question, register, 2)) }
    }
    if (room >= 1) return { answer: this.#download(address, question, register, 1) }

    // A refusal is for good, so none is given while an attempt may still come back.
    const holds = [...this.#holds]
      .filter((hold) => hold.register === register && hold.version === version)
      .map(({ ended }) => ended)
    if (holds.length > 0)
      return { answer: Promise.race(holds).then(() => this.#fetch(address, page, question)) }
    const refused = register.byRequestUrl(page)
    if (refused?.status === 'source_limit') return { answer: refused }
    return { answer: await register.register(bareOutcome(address, 'source_limit', this.#now()), question) }
  }

  #holding(
    register: SourceRegister,
    version: number,
    download: Promise<SourceRecord>,
  ): Promise<SourceRecord> {
    const release = () => this.#holds.delete(hold)
    const hold: Hold = { register, version, ended: download.then(release, release) }
    this.#holds.add(hold)
    return download
  }

  /** Takes `reserved` of the version's attempts at once, and keeps them until the outcome is registered. */
  async #download(
    address: string,
    question: SourceQuestionRef,
    register: SourceRegister,
    reserved: 1 | 2,
  ): Promise<SourceRecord> {
    register.reserve(question.version, reserved)
    const { primary, alternate } = await this.#chain(address, { alternate: reserved === 2 }).catch(
      (error: unknown) => {
        register.reserve(question.version, -reserved)
        throw error
      },
    )
    // This turn can only be refused by a closed register, whose count no longer matters.
    const record = await register.run(async () => {
      register.reserve(question.version, -reserved)
      const own = await register.register(primary, question)
      return alternate === undefined ? own : register.register(alternate, question)
    })

    const { text, snapshotSha256 } = alternate ?? primary
    if (text !== null && snapshotSha256 !== null && snapshotSha256 === record.snapshotSha256) {
      await this.#folded.fold(snapshotSha256, text)
    }
    return record
  }

  #fetchLimit({ perQuestion }: SourceQuestionRef): number {
    if (perQuestion === undefined || !Number.isInteger(perQuestion)) return this.#defaultLimit
    return Math.min(QUESTION_FETCH_LIMIT_BOUNDS.max, Math.max(QUESTION_FETCH_LIMIT_BOUNDS.min, perQuestion))
  }
}

/** The record that answers for a page without a request; null when the page is new, or worth another try. */
function knownAnswer(register: SourceRegister, page: string, version: number): SourceRecord | null {
  const known = register.byRequestUrl(page)
  if (known === null || RETRY_WHEN_POSSIBLE.includes(known.status)) return null
  // An earlier version had no room for it.
  if (known.status === 'source_limit' && known.registeredAtVersion < version) return null
  if (known.status === 'fetched') return known
  // An alternate names the page at which the redirects ended.
  const reached = canonicalSourceUrl(known.finalUrl ?? page)
  return register.byOriginalUrl(page) ?? register.byOriginalUrl(reached) ?? known
}
