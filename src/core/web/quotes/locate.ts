/** Looks for a quote in the text of a page, and tells where it stands in the page's own characters. */

import { clusterEnd } from '../../../shared/basics/characters'
import type { QuoteMatch, QuoteMatchStatus } from '../../../shared/question/sources'
import type { TextRange } from '../../html/tag-scanner'
import { runSteps, type Steps } from '../../tasks/steps'
import { type BareText, bareTextSteps, settingAgrees, withSigns } from './bare-text'
import { DASH, edgesHold, isDashAt, lineBreakBefore } from './edges'
import { foldCase, type MatchText, normalizeForMatch, normalizeSteps } from './match-text'
import { isTableRow } from './table-row'

export type QuoteLocation = Omit<QuoteMatch, 'sourceId' | 'snapshotSha256'>
type FoundStatus = Extract<QuoteMatchStatus, 'verbatim' | 'verbatim_case_insensitive'>

const MIN_QUOTE_LETTERS = 6
const CONTEXT_CHARS = 160
/** What tells that a quote begins or ends within a sentence: "…", "..." or "[…]". */
const CUT_MARKS = /^\[?\.{3}\]? ?|(?<!\.) ?\[?\.{3}\]?$/g
/** After so many occurrences that do not stand, a pass gives up. */
const MAX_CANDIDATES = 64
/** What was left out within a quote, or stands there in brackets in the words of the quoting model. These hold no figure. */
const GAP = /[[(]?\.{3,}[\])]?|[\p{L}\p{M}]{0,30}\[[^\][\d]{1,80}\][\p{L}\p{M}]*/gu
/** Bold type, the quotation marks around a quote, and what ends it but not its page's sentence. */
const OWN_MARKS = /\*\*|^[\s"'.,;:]+|[\s"'.,;:]{1,9}$/g
/** Most pages hold a bare figure somewhere, so the pieces of a quote must stand so near to the longest of them. */
const PIECES = Object.freeze({ most: 20, reachChars: 500 })
/** A page made to resemble the quote everywhere costs the product of both lengths; this much of it between pauses. */
const COMPARISONS_PER_STEP = 2_000_000

/** `folded` is the case fold of the haystack, made here when absent; with null, only the exact pass runs. */
export function locateInText(
  snapshot: string,
  quote: string,
  haystack: MatchText = normalizeForMatch(snapshot),
  folded?: string | null,
): QuoteLocation {
  return runSteps(locateSteps(snapshot, quote, haystack, folded))
}

/** `bare` is made of the case fold, here when absent. */
export function* locateSteps(
  snapshot: string,
  quote: string,
  haystack: MatchText,
  folded: string | null | undefined,
  bare?: BareText,
): Steps<QuoteLocation> {
  const needle = (yield* normalizeSteps(quote)).text.replace(CUT_MARKS, '')
  if (letterCount(needle) < MIN_QUOTE_LETTERS) {
    const row = yield* locateNeedle(snapshot, quote, needle, haystack, folded, bare, isTableRow)
    return row.status === 'not_found' ? { status: 'quote_too_short', quote } : row
  }
  const whole = yield* locateNeedle(snapshot, quote, needle, haystack, folded, bare)
  if (whole.status !== 'not_found' || folded === null) return whole

  const pieces = needle.split(GAP).flatMap((piece) => piece.replace(OWN_MARKS, '') || [])
  if (pieces.join('') === needle || pieces.length > PIECES.most) return whole
  if (letterCount(pieces.join('')) < MIN_QUOTE_LETTERS) return { status: 'quote_too_short', quote }
  const longest = pieces.reduce((one, other) => (other.length > one.length ? other : one))
  const { start, end } = yield* locateNeedle(snapshot, quote, longest, haystack, folded, bare)
  if (start === undefined || end === undefined) return whole
  const from = Math.max(0, start - PIECES.reachChars)
  return (yield* locatePieces(snapshot, quote, pieces, from, end + PIECES.reachChars)) ?? whole
}

/** Null unless they stand in their order between the two places. */
function* locatePieces(
  snapshot: string,
  quote: string,
  pieces: readonly string[],
  from: number,
  to: number,
): Steps<QuoteLocation | null> {
  let status: FoundStatus = 'verbatim'
  let start: number | undefined
  let at = from
  for (const piece of pieces) {
    const rest = snapshot.slice(at, to)
    const found = yield* locateNeedle(rest, piece, piece, yield* normalizeSteps(rest), undefined)
    if (found.start === undefined || found.end === undefined) return null
    start ??= at + found.start
    at += found.end
    if (found.status !== 'verbatim') status = 'verbatim_case_insensitive'
  }
  return start === undefined ? null : passage(status, snapshot, quote, start, at)
}

function* locateNeedle(
  snapshot: string,
  quote: string,
  needle: string,
  haystack: MatchText,
  folded: string | null | undefined,
  bare?: BareText,
  holds: typeof edgesHold = edgesHold,
): Steps<QuoteLocation> {
  const stands = (found: number) => holds(snapshot, haystack, found, found + needle.length)
  const exact = yield* standingIndex(haystack.text, needle, stands)
  if (exact !== null) return located('verbatim', snapshot, quote, haystack, exact, needle.length)

  const caseless = folded === undefined ? foldCase(haystack.text) : folded
  const caselessNeedle = foldCase(needle)
  if (caseless?.length !== haystack.text.length || caselessNeedle === null)
    return { status: 'not_found', quote }
  const found = yield* standingIndex(caseless, caselessNeedle, stands)
  if (found !== null) {
    return located('verbatim_case_insensitive', snapshot, quote, haystack, found, needle.length)
  }

  const barePage = bare ?? (yield* bareTextSteps(caseless))
  const bareLocation = (asked: string) => locateBare(snapshot, quote, haystack, barePage, asked, holds)
  const location = yield* bareLocation(needle)
  if (location !== null) return location
  const signed = yield* withSigns(needle, haystack.text)
  return (signed === null ? null : yield* bareLocation(signed)) ?? { status: 'not_found', quote }
}

function* locateBare(
  snapshot: string,
  quote: string,
  haystack: MatchText,
  page: BareText,
  needle: string,
  holds: typeof edgesHold,
): Steps<QuoteLocation | null> {
  const caseless = foldCase(needle)
  if (caseless === null) return null
  const asked = yield* bareTextSteps(caseless)
  const place = yield* barePlace(snapshot, haystack, page, asked, DASH.test(quote), holds)
  if (place === null) return null
  const { from, to } = place
  const matched = yield* bareTextSteps(haystack.text.slice(from, to))
  const exact = yield* bareTextSteps(needle)
  const status = matched.bare.text === exact.bare.text ? 'verbatim' : 'verbatim_case_insensitive'
  return located(status, snapshot, quote, haystack, from, to - from)
}

/** Where the quote stands in the folded page, but for what it may leave out. */
function* barePlace(
  snapshot: string,
  haystack: MatchText,
  page: BareText,
  quote: BareText,
  quotesDash: boolean,
  holds: typeof edgesHold,
): Steps<TextRange | null> {
  const { text } = quote.bare
  const lineBreakAt = (place: number) => lineBreakBefore(snapshot, haystack, place)
  const partsWords = (place: number) => quotesDash || isDashAt(snapshot, haystack, place)
  const placeAt = (found: number) => ({
    from: (page.bare.map[found] ?? 0) - (quote.bare.map[0] ?? 0),
    to: (page.bare.map[found + text.length - 1] ?? 0) + 1,
  })
  const found = yield* standingIndex(page.bare.text, text, (at) => {
    const { from, to } = placeAt(at)
    return holds(snapshot, haystack, from, to) && settingAgrees(page, at, quote, lineBreakAt, partsWords)
  })
  return found === null ? null : placeAt(found)
}

export function letterCount(text: string): number {
  return text.match(/\p{L}/gu)?.length ?? 0
}

/** The first occurrence that stands. Nothing is found nowhere. */
export function* standingIndex(
  text: string,
  needle: string,
  standsAt: (found: number) => boolean,
): Steps<number | null> {
  const reach = Math.ceil(COMPARISONS_PER_STEP / needle.length)
  let refused = 0
  let from = 0
  while (needle !== '' && from + needle.length <= text.length && refused < MAX_CANDIDATES) {
    const offset = text.slice(from, from + reach + needle.length).indexOf(needle)
    if (offset === -1) {
      from += reach + 1
    } else {
      if (standsAt(from + offset)) return from + offset
      refused += 1
      from += offset + 1
    }
    yield
  }
  return null
}

/** Maps an occurrence in the folded page back to whole clusters of the stored one. */
export function located(
  status: FoundStatus,
  snapshot: string,
  quote: string,
  { map }: MatchText,
  found: number,
  length: number,
): QuoteLocation {
  const end = clusterEnd(snapshot, map[found + length - 1] ?? 0)
  return passage(status, snapshot, quote, map[found] ?? 0, end)
}

function passage(
  status: FoundStatus,
  snapshot: string,
  quote: string,
  start: number,
  end: number,
): QuoteLocation {
  return {
    status,
    quote,
    start,
    end,
    matched: snapshot.slice(start, end),
    before: snapshot.slice(Math.max(0, start - CONTEXT_CHARS), start),
    after: snapshot.slice(end, end + CONTEXT_CHARS),
  }
}
