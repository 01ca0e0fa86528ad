/**
 * Which of the addresses that a reply names are fetched. Whoever owns a page reads the address that is asked for, and a
 * page or a file that a seat has read can tell it to put the user's other files into one. So a reply that saw two files, or
 * one and text from the web, is held to the addresses that stand in the user's own text or among the results of its own
 * search.
 */
import { sumOf } from '../../../../shared/basics/sum-of'
import { chatMaterialKind } from '../../../../shared/material-limits'
import type { QuestionSnapshot } from '../../../../shared/question/snapshot'
import type { VersionState } from '../../../../shared/question/version-state'
import { NOT_OPENED } from '../../../../shared/rules/not-opened'
import { userWrittenTexts } from '../../../../shared/rules/user-addresses'
import { extractUrls, normalizeUrl } from '../../../../shared/web-addresses'
import type { SearchedAddresses } from '../../../seats/chat-seat'
import { httpsSourceUrl } from '../../../seats/stream/found-sources'
import type { SeatRequest } from '../../seat-request'
import type { Stage } from './stage'

/**
 * In UTF-16 units. A longer message may well be a file that was pasted. Beside an attached file even a stranger's mail counts
 * as one; alone, a question of some length keeps the pages that the models name.
 */
const TYPED_CHARS = { alone: 2_000, besideFile: 300 }
/** What is kept of the others, for the user to see. */
const SHOWN_ADDRESSES = 20
const SHOWN_CHARS = 2_048

/** What tells whether text from outside has come into the question before. */
type Earlier = {
  readonly registry: Pick<Stage['registry'], 'fetched'>
  readonly runner: Pick<Stage['runner'], 'hasReadWeb'>
}

/** Notes on the version what is left out. The rest comes back cleaned, since a tracking parameter can carry text too. */
export function openable(
  earlier: Earlier,
  state: Pick<VersionState, 'diagnostics'>,
  request: SeatRequest,
  searched: SearchedAddresses,
  candidates: readonly string[],
): string[] {
  const files = filesIn(request.snapshot)
  if (files === 0 || (files === 1 && !sawOutsideText(earlier, request, searched))) return [...candidates]
  const known = new Set(userWrittenTexts(request.snapshot).flatMap(extractUrls).map(httpsSourceUrl))
  const opened = new Set<string>()
  const refused = new Set<string>()
  for (const candidate of candidates) {
    const address = httpsSourceUrl(candidate)
    if (address !== null && (known.has(address) || searched?.has(address))) opened.add(address)
    else if (normalizeUrl(candidate) !== null) refused.add(candidate.slice(0, SHOWN_CHARS))
  }
  for (const detail of [...refused].slice(0, SHOWN_ADDRESSES)) {
    state.diagnostics.push({ code: NOT_OPENED, slot: request.slot, detail })
  }
  return [...opened]
}

/** An archive counts as two, since it may hold a stranger's file beside the user's own. */
function filesIn(snapshot: QuestionSnapshot): number {
  const attached = sumOf(snapshot.materials, ({ title }) => (chatMaterialKind(title) === 'archive' ? 2 : 1))
  const typed = attached === 0 ? TYPED_CHARS.alone : TYPED_CHARS.besideFile
  return attached + userWrittenTexts(snapshot).filter((text) => text.length > typed).length
}

/** What earlier replies read from outside can have come into this request with them. */
function sawOutsideText(
  { registry, runner }: Earlier,
  { phase, sources }: SeatRequest,
  searched: SearchedAddresses,
): boolean {
  if (searched !== null || sources.some(({ seatText }) => seatText !== null)) return true
  return phase !== 'initial' && (registry.fetched().length > 0 || runner.hasReadWeb())
}
