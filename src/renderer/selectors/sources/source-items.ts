/** The question's web sources as one version shows them: who named each page, and what was made of it. */
import {
  NOT_READ_YET,
  type QuoteMatchStatus,
  type SourceLayer,
  type SourceRecord,
  type SourceSupport,
} from '../../../shared/question/sources'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView, SourceView } from '../../../shared/question/view'
import { SEAT_SLOTS, type SeatSlot } from '../../../shared/question/vocabulary'
import { idsInBody, idsInText } from '../../../shared/rules/chat-answer-media'
import { claimById, ownerOfClaim } from '../../../shared/rules/claim-ids'
import { quotesBehind } from '../../../shared/rules/dispute'
import { textsOf } from '../../../shared/rules/summaries'
import { plainRemarks } from '../plain-references'
import { settledClaims } from '../version'
import { isSourceId, sourceNumber } from './links'
import { misquotingClaims } from './located-quotes'
import { normalAddressesOf, proposedAddresses, userAddressesOf } from './source-addresses'
import { fetchTone, type ShownVerdict, type Tone } from './source-tones'

/** One seat's judgement of whether the page supports a claim. */
type SupportEntry = {
  readonly claimId: string
  /** Null when the version that made the layer does not hold the claim. */
  readonly claimText: string | null
  readonly verdict: ShownVerdict
  readonly judge: SeatSlot
  readonly owner: SeatSlot
  /** What the judge remarked. */
  readonly note: string | null
}

export type SourceItem = {
  readonly source: SourceView
  readonly sourceId: string
  readonly number: string | null
  /** The version's own, else the latest that the question has. */
  readonly layers: SourceLayer | null
  readonly citedBy: readonly SeatSlot[]
  readonly proposedBy: readonly SeatSlot[]
  readonly userWritten: boolean
  /** The answer cites the page, and the page was fetched. Null while there is no answer. */
  readonly used: boolean | null
  readonly fetchTone: Tone
  /** What stands for the page: the claims of the reply whose quotes it lacks, else a quote. Only a located one has a text. */
  readonly quote: {
    readonly status: QuoteMatchStatus
    readonly text: string | null
    readonly misquotedIn?: readonly string[]
  } | null
  readonly support: readonly SupportEntry[]
}

/** The sources that the version's answer cites. */
export function answerSourceIds({ answer }: VersionState): Set<string> {
  return new Set(answer === null ? [] : [...answer.citedSourceIds, ...idsInBody(answer)].filter(isSourceId))
}

/** The sources without those that had to wait, and were read since: that page has another record. */
export function listedSources({ sources }: Pick<QuestionView, 'sources'>): readonly SourceView[] {
  const hadToWait = ({ record }: SourceView) => NOT_READ_YET.includes(record.status)
  if (!sources.some(hadToWait)) return sources
  const read = new Set(
    sources.flatMap(({ record }) => (record.status === 'fetched' ? normalAddressesOf(record) : [])),
  )
  const isRead = ({ record }: SourceView) => normalAddressesOf(record).some((page) => read.has(page))
  return sources.filter((source) => !(hadToWait(source) && isRead(source)))
}

/** Every listed source of the question, also those that this version neither cites nor judges. */
export function sourceItems(view: QuestionView, version: VersionState): SourceItem[] {
  const { answer } = version
  // What a small line in the reply names is part of what is read, though it may speak against the words above it.
  const told = answer?.summary ? textsOf(answer.summary).flatMap(idsInText) : []
  const cited = new Set([...answerSourceIds(version), ...told])
  const visibleClaims = visibleClaimIds(version)
  const written = userAddressesOf(view, version).read
  const plainRemark = plainRemarks(view)
  const proposed = { A: proposedAddresses(version, 'A'), B: proposedAddresses(version, 'B') }

  return listedSources(view).map((source) => {
    const { record } = source
    const { sourceId } = record
    const ownLayer = ownLayerOf(version, sourceId)
    const layers = ownLayer ?? source.layers
    // While a version is being written, an earlier one may still speak of the page, and its claims are only there.
    const maker = ownLayer
      ? version
      : (view.versions.findLast((each) => ownLayerOf(each, sourceId)) ?? version)
    const addresses = normalAddressesOf(record)
    const isOwn = (address: string) => addresses.includes(address)
    return {
      source,
      sourceId,
      number: sourceNumber(sourceId),
      layers,
      citedBy: layers?.citedBy ?? [],
      proposedBy: SEAT_SLOTS.filter((slot) => proposed[slot].some(isOwn)),
      userWritten: written.some(isOwn),
      used: answer && cited.has(sourceId) && record.status === 'fetched',
      fetchTone: fetchTone(record.status),
      quote:
        missingQuote(version, sourceId) ??
        correctionQuote(version, sourceId) ??
        (layers && leadingQuote(maker, layers, visibleClaims)) ??
        changeQuote(view, sourceId),
      support: layers?.support.map((row) => supportEntry(maker, record, row, plainRemark)) ?? [],
    }
  })
}

export function ownLayerOf(version: VersionState, sourceId: string): SourceLayer | undefined {
  return version.sources.find((layer) => layer.sourceId === sourceId)
}

function visibleClaimIds({ answer }: VersionState): ReadonlySet<string> {
  if (answer?.tier === 'quick') {
    return new Set(answer.sections.flatMap(({ items }) => items.map((item) => item.claimId)))
  }
  return new Set(answer?.tier === 'deep' ? answer.usedClaimIds : [])
}

function missingQuote(version: VersionState, sourceId: string): SourceItem['quote'] {
  const misquotedIn = misquotingClaims(version, sourceId)
  return misquotedIn.length === 0 ? null : { status: 'not_found', text: null, misquotedIn }
}

/** What a correction in the reply rests on. */
function correctionQuote({ answer }: VersionState, sourceId: string): SourceItem['quote'] {
  const edits = (answer?.tier === 'quick' && answer.summaryEdits) || []
  const quote = quotesBehind(edits).find((each) => each.sourceId === sourceId)
  return quote ? { status: 'verbatim', text: quote.text } : null
}

/** The quote behind a change that the reply does not have, or only an earlier reply has. No claim need quote that page. */
function changeQuote({ versions }: QuestionView, sourceId: string): SourceItem['quote'] {
  const quotes = versions.flatMap(({ crossChecks }) =>
    SEAT_SLOTS.flatMap((slot) => crossChecks[slot] ?? [])
      .flatMap(({ edits = [] }) => edits)
      .flatMap(({ quote }) => quote ?? []),
  )
  const quote = quotes.findLast((each) => each.sourceId === sourceId && each.found !== undefined)
  if (quote === undefined) return null
  return quote.found ? { status: 'verbatim', text: quote.text } : { status: 'not_found', text: null }
}

/** A located quote before any other, and of those one whose claim the reader can see in the answer. */
function leadingQuote(
  version: VersionState,
  { sourceId, quotes }: SourceLayer,
  visibleClaims: ReadonlySet<string>,
): SourceItem['quote'] {
  const located = quotes.filter((row) => row.status === 'verbatim')
  const row = located.find(({ claimId }) => visibleClaims.has(claimId)) ?? located[0] ?? quotes[0]
  if (row === undefined) return null
  if (row.status !== 'verbatim') return { status: row.status, text: null }

  // A claim may quote a page more than once, and its rows follow its quotes: the first need not be the located one.
  const place = quotes.filter(({ claimId }) => claimId === row.claimId).indexOf(row)
  const texts = claimById(version, row.claimId)?.quotes.filter((quote) => quote.sourceId === sourceId)
  return { status: row.status, text: texts?.[place]?.text ?? null }
}

/** Whether the seat that doubted the claim has given up its doubt since. */
export function isTakenBack(
  version: VersionState,
  { claimId, judgement }: Pick<SourceSupport, 'claimId' | 'judgement'>,
): boolean {
  return judgement !== 'supports' && settledClaims(version).get(claimId) === 'kept'
}

function supportEntry(
  version: VersionState,
  record: SourceRecord,
  row: SourceSupport,
  plainRemark: ReturnType<typeof plainRemarks>,
): SupportEntry {
  const { claimId, judge } = row
  const remark = record.support.find(
    (each) => each.claimId === claimId && each.judgedBy.startsWith(judge),
  )?.note
  return {
    claimId,
    claimText: claimById(version, claimId)?.text ?? null,
    verdict: isTakenBack(version, row) ? 'taken_back' : row.judgement,
    judge,
    owner: ownerOfClaim(claimId),
    note: remark ? plainRemark(version, remark) : null,
  }
}
