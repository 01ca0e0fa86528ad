/**
 * Which of the addresses that a reply names are fetched. Whoever owns a page reads the address that is asked for, and a
 * page or a file that a seat has read can tell it to put the user's other files into one. So a reply that saw two files, or
 * one and text from the web, is held to the addresses that stand in the user's own text or among the results of its own
 * search. A text that may have been pasted can list addresses to choose from, one for each digit of a salary: of it only
 * those count that are read anyway.
 */
import { sumOf } from '../../../../shared/basics/sum-of'
import { chatMaterialKind } from '../../../../shared/material-limits'
import type { QuestionSnapshot } from '../../../../shared/question/snapshot'
import type { VersionState } from '../../../../shared/question/version-state'
import { NOT_OPENED } from '../../../../shared/rules/not-opened'
import { userUrlsOf, userWrittenTexts } from '../../../../shared/rules/user-addresses'
import { extractUrls, normalizeUrl } from '../../../../shared/web-addresses'
import type { SearchedAddresses } from '../../../seats/chat-seat'
import type { SeatRequest } from '../../../seats/seat-request'
import { httpsSourceUrl } from '../../../seats/stream/found-sources'
import type { EngineView } from './engine-view'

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
  readonly registry: Pick<EngineView['registry'], 'fetched' | 'pageAllowance'>
  readonly runner: Pick<EngineView['runner'], 'hasReadWeb'>
}

/** Notes on the version what is left out. Of the rest, what the user did not write comes back cleaned: a tracking parameter can carry text too. */
export function allowedAddresses(
  earlier: Earlier,
  version: Pick<VersionState, 'diagnostics'>,
  request: SeatRequest,
  searched: SearchedAddresses,
  candidates: readonly string[],
): string[] {
  const files = filesIn(request.snapshot)
  if (files === 0 || (files === 1 && !sawOutsideText(earlier, request, searched))) return [...candidates]
  const own = ownAddresses(request.snapshot, earlier.registry.pageAllowance)
  const opened = new Set<string>()
  const refused = new Set<string>()
  for (const candidate of candidates) {
    const cleaned = httpsSourceUrl(candidate)
    const address = cleaned && (own.get(cleaned) ?? (searched?.has(cleaned) ? cleaned : null))
    if (address !== null) opened.add(address)
    else if (normalizeUrl(candidate) !== null) refused.add(candidate.slice(0, SHOWN_CHARS))
  }
  for (const detail of [...refused].slice(0, SHOWN_ADDRESSES)) {
    version.diagnostics.push({ code: NOT_OPENED, slot: request.slot, detail })
  }
  return [...opened]
}

/** By their cleaned form, as the user wrote them: in another form a page that was read would be asked for once more. */
function ownAddresses(snapshot: QuestionSnapshot, pageAllowance?: number): Map<string, string> {
  const texts = userWrittenTexts(snapshot)
  const typed = texts.filter((text) => text.length <= TYPED_CHARS.besideFile)
  const addresses = [...typed.flatMap(extractUrls), ...userUrlsOf(texts, pageAllowance).read]
  return new Map(
    addresses.flatMap((address) => {
      const cleaned = httpsSourceUrl(address)
      return cleaned === null ? [] : [[cleaned, address]]
    }),
  )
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
