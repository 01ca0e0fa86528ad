/** How alarming the three layers of a source are shown: its fetch, its quote, and the verdict on its support. */
import type { QuoteMatchStatus, SourceFetchStatus, SupportVerdict } from '../../../shared/question/sources'

/** "taken_back": the seat has given up its doubt since, and the claim stands. */
export type ShownVerdict = SupportVerdict | 'taken_back'

export type Tone = 'plain' | 'warn' | 'bad'

/** The page was asked for and did not come. */
export const FETCH_FAILURE_STATUSES: readonly SourceFetchStatus[] = Object.freeze([
  'login_required',
  'http_error',
  'timeout',
  'too_large',
  'blocked',
  'unreachable',
  'blocked_by_site',
  'robots_disallowed',
  'paywalled',
])

const WARN_FETCH: readonly SourceFetchStatus[] = [
  ...FETCH_FAILURE_STATUSES,
  'unsupported_format',
  'extraction_failed',
  'source_limit',
]

export function fetchTone(status: SourceFetchStatus): Tone {
  return WARN_FETCH.includes(status) ? 'warn' : 'plain'
}

export function quoteTone(status: QuoteMatchStatus): Tone {
  return status === 'not_found' || status === 'verbatim_case_insensitive' ? 'warn' : 'plain'
}

export function supportTone(verdict: ShownVerdict | null | undefined): Tone {
  if (verdict === 'contradicts') return 'bad'
  return verdict === 'partial' || verdict === 'not_supported' ? 'warn' : 'plain'
}
