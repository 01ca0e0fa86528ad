/** What became of the addresses that the seats proposed, the user wrote, or a model merely mentioned. */
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView, SourceView } from '../../../shared/question/view'
import { SEAT_SLOTS, type SeatSlot } from '../../../shared/question/vocabulary'
import { NOT_OPENED } from '../../../shared/rules/not-opened'
import { userUrlCap, userUrlsOf } from '../../../shared/rules/user-addresses'
import { normalizeUrl } from '../../../shared/web-addresses'
import { addressesOf, isAddressOf, proposedAddresses, userAddressesOf } from './source-addresses'

/** Counts of the pages that one seat proposed. */
export type WebStatusRow = {
  readonly slot: SeatSlot
  readonly proposed: number
  readonly fetched: number
  readonly failed: number
  readonly pending: number
}

export type UnreadUserUrl = {
  readonly url: string
  readonly why: 'no_record' | 'over_limit' | 'status'
  readonly source: SourceView | null
  /** How many addresses of each message are read. */
  readonly limit: number
}

/** `slot` is null for an address in the answer itself. */
export type UnregisteredLink = { readonly url: string; readonly slot: SeatSlot | null }

type NotOpenedPage = { readonly address: string; readonly slot: SeatSlot | null }

export function webStatus(view: QuestionView, version: VersionState): WebStatusRow[] {
  if (version.snapshot.web !== 'on') return []
  return SEAT_SLOTS.flatMap((slot) => {
    const statuses = proposedAddresses(version, slot).map((address) => sourceAt(view, address)?.record.status)
    const proposed = statuses.length
    const fetched = statuses.filter((status) => status === 'fetched').length
    const pending = statuses.filter((status) => status === undefined).length
    return proposed === 0 ? [] : [{ slot, proposed, fetched, failed: proposed - fetched - pending, pending }]
  })
}

export function unreadUserUrls(view: QuestionView, version: VersionState): UnreadUserUrl[] {
  if (version.snapshot.web !== 'on') return []
  const { read, skipped } = userAddressesOf(view, version)
  const limit = userUrlCap(view.budget.sourcesPerQuestion)
  return [...read, ...skipped].flatMap((url, place): UnreadUserUrl[] => {
    const source = sourceAt(view, url)
    if (source !== undefined)
      return source.record.status === 'fetched' ? [] : [{ url, why: 'status', source, limit }]
    if (place >= read.length) return [{ url, why: 'over_limit', source: null, limit }]
    // A running question may still read it.
    return view.run.status === 'running' ? [] : [{ url, why: 'no_record', source: null, limit }]
  })
}

/** The pages that the user named and the version would have read, had the web been on. */
export function closedUserPages(view: QuestionView, version: VersionState): string[] {
  if (version.snapshot.web === 'on') return []
  // An earlier version may have read one.
  const { question, additions } = version.snapshot
  const newest = additions.at(-1)?.text ?? question
  const { read } = userUrlsOf([newest], view.budget.sourcesPerQuestion)
  return read.filter((url) => sourceAt(view, url)?.record.status !== 'fetched')
}

/** The addresses that models wrote and no source stands for, each at its first place. */
export function unregisteredLinks(
  version: VersionState,
  sources: readonly SourceView[] = [],
): UnregisteredLink[] {
  const seen = new Set(sources.flatMap(({ record }) => addressesOf(record)))
  const links: UnregisteredLink[] = []
  for (const slot of [...SEAT_SLOTS, null]) {
    const writing = slot === null ? version.answer : version.initial[slot]
    for (const url of writing?.modelProvidedLinks ?? []) {
      if (!seen.has(url)) links.push({ url, slot })
      seen.add(url)
    }
  }
  return links
}

/**
 * The pages that the engine would not open because a seat may have made up their address, each once. The user or the
 * other seat may have named the same page, and then it stands among the sources.
 */
export function notOpenedPages(
  { diagnostics }: Pick<VersionState, 'diagnostics'>,
  view: QuestionView,
): NotOpenedPage[] {
  const pages = new Map<string, NotOpenedPage>()
  for (const { code, slot, detail } of diagnostics) {
    if (code !== NOT_OPENED || pages.has(detail)) continue
    if (sourceAt(view, normalizeUrl(detail) ?? detail) === undefined)
      pages.set(detail, { address: detail, slot })
  }
  return [...pages.values()]
}

/** A page can have a failed record of its own beside the one that was read in its place. */
function sourceAt(view: QuestionView, normalized: string): SourceView | undefined {
  const sources = view.sources.filter((source) => isAddressOf(source, normalized))
  return sources.find(({ record }) => record.status === 'fetched') ?? sources[0]
}
