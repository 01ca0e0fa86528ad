/** What a seat is told of its own web search: whether this step has any, and what becomes of a page that it finds. */
import type { SeatRequest } from '../seat-request'

const MAY_SEARCH =
  'You may use your web search tool for facts that can change over time (versions, dates, prices, rates, rules).'
const FOUND = Object.freeze({
  answer:
    'A page that you find has no source id yet: put its address into candidateUrls, and the host fetches it.',
  quickCheck: 'A page that you find has no source id: an edit quotes it with its address as sourceId.',
  check:
    'A page that you find has no source id: name it, with its address, in the reason of the verdict that it settles.',
})
const NOT_IN_THIS_STEP =
  'Do not search the web in this reply: this step has no searches. Work from what was checked and the listed materials.'
const NEVER =
  'You have no web search in this run: answer from what you know and the listed materials, say plainly when something may be out of date, and do not write that you looked anything up.'

/** `searches` is how many the call is offered; `hasTool` is false for a seat that can never search. */
export function searchNote(
  { phase, snapshot: { tier } }: Pick<SeatRequest, 'phase' | 'snapshot'>,
  searches: number,
  hasTool: boolean,
): string {
  if (searches === 0) return hasTool ? NOT_IN_THIS_STEP : NEVER
  const isCheck = phase === 'cross_check'
  return `${MAY_SEARCH} ${FOUND[isCheck ? (tier === 'quick' ? 'quickCheck' : 'check') : 'answer']}`
}
