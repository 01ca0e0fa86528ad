/** What the program says of itself in a request, and what it reads from the head of a response. */
import { PALIMORE_SITE } from '../../../shared/product'
import type { Language } from '../../../shared/question/vocabulary'
import type { ResponseHeaders } from './fetch-deps'

export const SOURCE_FETCH_IDENTITY = Object.freeze({
  fetchUserAgent: `Mozilla/5.0 (compatible; PalimoreSourceFetch/1.0; +${PALIMORE_SITE})`,
  robotsTokens: ['palimoresourcefetch', 'kestranesourcefetch'],
  eutilsTool: 'palimore',
})

export const REQUEST_HEADERS = Object.freeze({
  accept: 'text/html, application/xhtml+xml, text/plain;q=0.9, application/pdf;q=0.8, */*;q=0.1',
  'accept-encoding': 'gzip, br',
  'user-agent': SOURCE_FETCH_IDENTITY.fetchUserAgent,
  'cache-control': 'no-cache',
})

/** By the window's language. Some sites give everybody the first language that is named here and that they have. */
export const ACCEPT_LANGUAGE: Readonly<Record<Language, string>> = Object.freeze({
  en: 'en, *;q=0.5',
  zh: 'zh-CN, zh;q=0.9, en;q=0.8',
})

export const INVALID_MIME = 'invalid'

const REDIRECT_STATUSES = [301, 302, 303, 307, 308]
const CHALLENGE_HEADERS = ['cf-mitigated', 'x-amzn-waf-action', 'x-vercel-mitigated']
const RETRY_AFTER = Object.freeze({ defaultMs: 1000, maxMs: 5000 })

export function isSuccess(status: number): boolean {
  return status >= 200 && status < 300
}

export function isRedirect(status: number): boolean {
  return REDIRECT_STATUSES.includes(status)
}

/** The first value of a header. */
export function headerOf(headers: ResponseHeaders, name: string): string | undefined {
  const value = headers[name]
  return typeof value === 'string' ? value : value?.[0]
}

/** Where a redirect points. Header bytes arrive as one character each, so raw UTF-8 is escaped byte by byte. */
export function locationOf(headers: ResponseHeaders): string | undefined {
  const escaped = (byte: string) => `%${byte.charCodeAt(0).toString(16).toUpperCase()}`
  return headerOf(headers, 'location')?.replace(/[\x80-\xff]/g, escaped)
}

/** The media type in lower case, without parameters; null when the response names none. */
export function mimeOf(headers: ResponseHeaders): string | null {
  const type = headerOf(headers, 'content-type')?.split(';', 1)[0]?.trim().toLowerCase()
  if (type === undefined) return null
  return /^[\w!#$&^.+-]{1,64}\/[\w!#$&^.+-]{1,64}$/.test(type) ? type : INVALID_MIME
}

/** 0 when the response declares none. */
export function declaredLength(headers: ResponseHeaders): number {
  return Number(headerOf(headers, 'content-length')) || 0
}

/** Whether a protection service says that it answered with a test for humans. */
export function challengeHeader(headers: ResponseHeaders): boolean {
  return CHALLENGE_HEADERS.some((name) => /challenge|captcha|deny/i.test(String(headers[name])))
}

/** How long a Retry-After header asks to wait; null when that is too long. */
export function retryAfterMs(value: ResponseHeaders[string], now: number): number | null {
  const text = ([value].flat()[0] ?? '').trim()
  // The date parser also makes dates of bare numbers.
  const dateIn = /[a-z]/i.test(text) ? Date.parse(text) - now : Number.NaN
  const asked = /^\d+$/.test(text) ? Number(text) * 1000 : dateIn
  if (Number.isNaN(asked)) return RETRY_AFTER.defaultMs
  return asked > RETRY_AFTER.maxMs ? null : Math.max(0, asked)
}
