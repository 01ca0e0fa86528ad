/**
 * Guards the user's files: tells which of the addresses that a reply names may be fetched.
 * The owner of a page sees every address that is asked for. So a page or a file that a seat has read could tell the seat to
 * write the user's other files into an address.
 * If the seat saw two files, or one file and text from the web, only these addresses are fetched:
 * - those that the seat's own search has found;
 * - those in the user's own text. A long text may have been pasted, and could list addresses to choose from, one for each digit
 *   of a salary. So of a long text only those count that are read anyway.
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
 * The longest text that counts as typed, in UTF-16 units; a longer one may be a pasted file. Beside an attached file the
 * limit is low, since even a stranger's mail counts as a file there. Without one it is high, so that a long question keeps
 * the pages that the models name.
 */
const TYPED_CHARS = { alone: 2_000, besideFile: 300 }
/** How many of the refused addresses are kept for the user to see, and how much of each. */
const SHOWN_ADDRESSES = 20
const SHOWN_CHARS = 2_048

/** What tells whether text from outside has come into the question before. */
type Earlier = {
  readonly registry: Pick<EngineView['registry'], 'fetched' | 'pageAllowance'>
  readonly runner: Pick<EngineView['runner'], 'hasReadWeb'>
}

/**
 * The candidates that may be fetched; the others are noted on the version. Where files have to be guarded, an address that
 * the user did not write comes back cleaned, since a tracking parameter can carry text too.
 */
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

/**
 * The addresses that the user wrote, by their cleaned form. They are fetched as the user wrote them: in another form, a page
 * that was read already would be asked for again.
 */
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

/** Whether the request may hold text from outside. What earlier replies have read there can have come in with them. */
function sawOutsideText(
  { registry, runner }: Earlier,
  { phase, sources }: SeatRequest,
  searched: SearchedAddresses,
): boolean {
  if (searched !== null || sources.some(({ seatText }) => seatText !== null)) return true
  return phase !== 'initial' && (registry.fetched().length > 0 || runner.hasReadWeb())
}
