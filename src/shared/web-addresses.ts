/** Web addresses in text, and the one form in which two of them are compared. */
import { parseUrl } from './basics/parse-url'

/** More than any server takes. The time to parse a host name grows with the square of its length. */
const ADDRESS_MAX_CHARS = 16_384

/**
 * A part of a host's name, as people write it. Chinese and Japanese go on right behind an address, so their characters are
 * of the name only where they fill the part.
 */
const HOST_PART = String.raw`(?:[\w\-\p{M}\p{Script=Latin}\p{Script=Cyrillic}\p{Script=Greek}]+|[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}ー]+)\.`
/** Letters beyond ASCII are of the host only before a dot and more ASCII; cut at one, the address would be another's. */
const ADDRESS = new RegExp(
  String.raw`https?:\/\/(?:(?:${HOST_PART})+(?=[A-Za-z0-9]))?[A-Za-z0-9\-._~:\/?#!$&*+,;=%@]+`,
  'gu',
)

/** The web addresses written in a text, in order, repeats included. */
export function extractUrls(text: string): string[] {
  return (text.match(ADDRESS) ?? []).map(withoutClosingMarks)
}

/** A sentence's own punctuation after an address. A regular expression would take quadratic time here. */
export function withoutClosingMarks(address: string): string {
  let end = address.length
  while (end > 0 && '.,;:!?'.includes(address.charAt(end - 1))) end -= 1
  return address.slice(0, end)
}

/** The address without its fragment, as the URL standard writes it; null for anything but http and https. */
export function normalizeUrl(address: string): string | null {
  if (address.length > ADDRESS_MAX_CHARS) return null
  const url = parseUrl(address.trim())
  if (url?.protocol !== 'http:' && url?.protocol !== 'https:') return null
  url.hash = ''
  return url.href
}

/** The names of this machine, as `URL.hostname` gives them. */
export const LOOPBACK_HOSTS: readonly string[] = ['127.0.0.1', 'localhost', '[::1]']
