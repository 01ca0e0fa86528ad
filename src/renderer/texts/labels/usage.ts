/** The words for what a version used: calls, tokens, cost, and the seats' own web searches. */
import type { PhaseRow } from '../../../shared/question/timing'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { SEAT_SLOTS } from '../../../shared/question/vocabulary'
import { type UsageSum, usageOfCalls } from '../../selectors/usage'
import { phasesOf } from '../../selectors/version'
import type { Translate } from '../i18n'
import { grouped } from './figures'
import { seatShort } from './seat-names'

/**
 * Caps only the queries quoted for a seat; the number of searches beside them stays the full
 * count.
 */
const SHOWN_QUERIES = 5

export function usageHead(t: Translate, view: QuestionView, version: VersionState): string {
  // The count and both sums come from this one list, so they describe the same calls.
  const calls = phasesOf(view, version)
  return t('chat.panel.usageSummary', {
    calls: calls.length,
    output: outputText(t, usageOfCalls(calls, 'output')),
    cost: costText(t, usageOfCalls(calls, 'costUsd')),
  })
}

/** An amount spent, in a sentence; null when no call reported a cost. */
export function spentText(t: Translate, usd: number | null): string {
  return usd === null ? t('chat.auto.spentNone') : t('chat.auto.spent', { usd: usd.toFixed(2) })
}

/**
 * The sum's precision picks the text here and in COST_KEYS, so a new precision needs an entry in
 * both.
 */
const OUTPUT_KEYS = {
  exact: 'usageOutput',
  atLeast: 'usageOutputPartial',
  atMost: 'usageOutputAtMost',
} as const
const COST_KEYS = { exact: 'usageCost', atLeast: 'usageCostPartial', atMost: 'usageCostAtMost' } as const

/**
 * Null has its own text, while a sum of 0 is still shown as a figure.
 */
function outputText(t: Translate, sum: UsageSum | null): string {
  if (sum === null) return t('chat.panel.usageOutputUnknown')
  return t(`chat.panel.${OUTPUT_KEYS[sum.precision]}`, { n: grouped(sum.value) })
}

function costText(t: Translate, sum: UsageSum | null): string {
  if (sum === null) return t('chat.panel.usageCostUnknown')
  // Four decimals keep small costs visible: 0.0042 would read 0.00 with two.
  return t(`chat.panel.${COST_KEYS[sum.precision]}`, { v: sum.value.toFixed(4) })
}

/** One line for each seat that searched the web by itself in these calls. */
export function searchLines(t: Translate, view: QuestionView, calls: readonly PhaseRow[]): string[] {
  return SEAT_SLOTS.flatMap((slot) => {
    // The fallback to an empty list drops the other seat's calls as well as calls that carry no
    // searches.
    const searches = calls.flatMap((call) => (call.slot === slot && call.webSearches) || [])
    if (searches.length === 0) return []
    const counted = { seat: seatShort(view, slot), n: searches.length }
    // Empty queries go before the cut, so they take up no place: of 7 searches with 1 empty query,
    // n is 7 and 5 of the other 6 are quoted.
    const queries = searches
      .filter(({ query }) => query !== '')
      .slice(0, SHOWN_QUERIES)
      .map(({ query }) => t('chat.summary.searchQuery', { q: query }))
      .join(t('chat.joiner'))
    // Reached with an empty text when every search lacked its query; the seat still gets a line
    // with its count.
    return queries === ''
      ? t('chat.summary.searchesNoQuery', counted)
      : t('chat.summary.searches', { ...counted, queries })
  })
}
