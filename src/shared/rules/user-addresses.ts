/** Which of the web addresses that the user wrote are read for the question. */
import type { QuestionSnapshot } from '../question/snapshot'
import { extractUrls, normalizeUrl } from '../web-addresses'

/** The most addresses that are read of each text of the user. */
export const MAX_USER_URLS = 4
/** How long the first answers wait for those pages, in milliseconds. */
export const USER_URL_WAIT_MS = 12_000

/** The question, the user's facts and the user's messages, in that order. */
export function userWrittenTexts(snapshot: QuestionSnapshot): string[] {
  return [snapshot.question, ...snapshot.userFacts, ...snapshot.additions.map((message) => message.text)]
}

export function userUrlCap(pageAllowance?: number): number {
  const named = pageAllowance !== undefined && Number.isFinite(pageAllowance) && pageAllowance > 0
  return named ? Math.min(MAX_USER_URLS, Math.floor(pageAllowance)) : MAX_USER_URLS
}

/**
 * The addresses in the user's texts, each once in normal form: those that are read, the first few of each text, and the
 * rest. Those of the newest text come first, since a version has room for only so many pages.
 */
export function userUrlsOf(
  texts: readonly string[],
  pageAllowance?: number,
): { readonly read: readonly string[]; readonly skipped: readonly string[] } {
  const cap = userUrlCap(pageAllowance)
  const newestFirst = texts.map(addressesIn).reverse()
  const read = new Set(newestFirst.flatMap((addresses) => addresses.slice(0, cap)))
  const others = newestFirst.flat().filter((address) => !read.has(address))
  return { read: [...read], skipped: [...new Set(others)] }
}

function addressesIn(text: string): string[] {
  const addresses = extractUrls(text).map(normalizeUrl)
  return [...new Set(addresses.filter((address) => address !== null))]
}
