/** Which of the web addresses that the user wrote are read for the question. */
import type { QuestionSnapshot } from '../question/snapshot'
import { extractUrls, normalizeUrl } from '../web-addresses'

/** The most addresses of the user's own text that one version reads. */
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

/** The addresses in the user's texts, each once in normal form: those that are read, and the rest. */
export function userUrlsOf(
  texts: readonly string[],
  pageAllowance?: number,
): { readonly read: readonly string[]; readonly skipped: readonly string[] } {
  const addresses = texts.flatMap(extractUrls).map(normalizeUrl)
  const distinct = [...new Set(addresses.filter((address) => address !== null))]
  const cap = userUrlCap(pageAllowance)
  return { read: distinct.slice(0, cap), skipped: distinct.slice(cap) }
}
