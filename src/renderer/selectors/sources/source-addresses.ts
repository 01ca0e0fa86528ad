/** The addresses of a question's sources: which are the same page, and which page a source opens. */
import { parseUrl } from '../../../shared/basics/parse-url'
import type { SourceRecord } from '../../../shared/question/sources'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView, SourceView } from '../../../shared/question/view'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { pageAddressOf } from '../../../shared/rules/chat-answer-media'
import { userUrlsOf, userWrittenTexts } from '../../../shared/rules/user-addresses'
import { normalizeUrl } from '../../../shared/web-addresses'

/** Every address under which the record was asked for or arrived, and those in whose place it was read. */
export function addressesOf(record: SourceRecord): string[] {
  const { requestUrl, finalUrl, aliasUrls, originalUrl, redirectedFrom } = record
  return [requestUrl, finalUrl, ...aliasUrls, originalUrl, redirectedFrom].flatMap((address) => address ?? [])
}

/** The page that was read; else the address that was asked for, since a redirect may have ended at some login host. */
export function citedAddress({ status, finalUrl, requestUrl }: SourceRecord): string {
  return status === 'fetched' ? (finalUrl ?? requestUrl) : requestUrl
}

/** Compares as text. An address that a person or a model wrote wants `isAddressOf`. */
export function matches(source: SourceView, address: string): boolean {
  return addressesOf(source.record).includes(address)
}

export function normalAddressesOf(record: SourceRecord): string[] {
  return addressesOf(record).flatMap((address) => normalizeUrl(address) ?? [])
}

export function isAddressOf(source: SourceView, normalized: string): boolean {
  return normalAddressesOf(source.record).includes(normalized)
}

/**
 * The pages that the seat's first answer proposes. They are saved as the seat wrote them but fetched in normal form;
 * what has no such form is never asked for.
 */
export function proposedAddresses(version: VersionState, slot: SeatSlot): string[] {
  return version.initial[slot]?.candidateUrls.flatMap((address) => normalizeUrl(address) ?? []) ?? []
}

export function userAddressesOf(view: QuestionView, version: VersionState): ReturnType<typeof userUrlsOf> {
  return userUrlsOf(userWrittenTexts(version.snapshot), view.budget.sourcesPerQuestion)
}

/** The address as the URL standard writes it, with its fragment; null for anything but http and https. */
export function httpUrl(value: string | null | undefined): string | null {
  const url = parseUrl(value ?? '')
  return url?.protocol === 'http:' || url?.protocol === 'https:' ? url.href : null
}

/** The page that a source opens; null when its address is none that may be opened. */
export function sourcePageUrl(record: SourceRecord): string | null {
  return httpUrl(pageAddressOf(record))
}

/** A key that is equal for addresses that differ only in credentials, trailing slashes or fragment. */
export function comparable(address: string): string | null {
  const url = parseUrl(address)
  if (url === null) return null
  let end = url.pathname.length
  while (url.pathname[end - 1] === '/') end -= 1
  return `${url.protocol}//${url.host.toLowerCase()}${url.pathname.slice(0, end)}${url.search}`
}

/** With its port; the empty text for what is no address. */
export function hostOf(address: string | null | undefined): string {
  return parseUrl(address ?? '')?.host ?? ''
}
