/** The addresses of a page's pictures: taken from its tags, told from teasers, and made absolute. */
import { parseUrl } from '../../../shared/basics/parse-url'
import { decodeField } from '../entities'
import type { ScannedTag } from '../tag-scanner'
import { pathPart } from './words'

export const PAGE_IMAGES_MAX = 3
export const ADDRESS_MAX = 2048
/** What relative addresses are resolved against while the page's own address is unknown. */
export const PLACEHOLDER_BASE = 'https://page.invalid/'

const ARTICLE_PICTURE_MIN_PX = 200
/** Pages that load pictures late keep the real address in one of the first three. */
const ADDRESS_ATTRIBUTES = ['data-src', 'data-original', 'data-lazy-src', 'src']
const PICTURE_ENDING = /\.(?:jpe?g|png|webp|gif|avif|svg|tiff?)$/
const LANGUAGE_SEGMENT = /^[a-z]{2}(?:[_-][a-z]{2,4})?$/i

/** The address of an img tag that may illustrate an article; null for a small picture or a drawing. */
export function articlePicture(attributes: ScannedTag['attributes']): string | null {
  const isSmall = (side: string) => Number.parseInt(attributes.get(side) ?? '', 10) < ARTICLE_PICTURE_MIN_PX
  if (isSmall('width') || isSmall('height')) return null
  const address = ADDRESS_ATTRIBUTES.map((name) => decodeField(attributes.get(name) ?? '')).find(
    (value) => value !== '' && !/^data:/i.test(value),
  )
  if (address === undefined || address.length > ADDRESS_MAX) return null
  return /\.svg$|\/svg\//i.test(pathPart(address)) ? null : address
}

/** Whether a picture inside this link belongs to another page. */
export function teaserLink(href: string | undefined, canonical: string | undefined): boolean {
  if (href === undefined) return false
  if (href.length > ADDRESS_MAX) return true
  const address = decodeField(href)
  if (address === '' || /^(?:#|javascript:)/i.test(address)) return false
  // A canonical address that is relative is no base: against it no link would resolve, and none be a teaser.
  const page = canonical === undefined ? null : parseUrl(canonical)
  const target = parseUrl(address, page?.href ?? PLACEHOLDER_BASE)
  if (target === null) return false
  const path = target.pathname.toLowerCase()
  const leadsToThisPage = page?.host === target.host && page.pathname.toLowerCase() === path
  return !leadsToThisPage && !PICTURE_ENDING.test(path)
}

/** The labels of the host name, joined by spaces. */
export function hostLabels(address: string | undefined): string {
  if (address === undefined || address.length > ADDRESS_MAX) return ''
  return parseUrl(address)?.hostname.replaceAll('.', ' ') ?? ''
}

/** Absolute https addresses. A front page has none: its pictures stand for the site, not for a subject. */
export function pageImageUrls(images: readonly string[], pageUrl: string): string[] {
  if (frontPage(pageUrl)) return []
  const addresses = images.flatMap((image) => {
    const url = parseUrl(image, pageUrl)
    if (url?.protocol === 'http:' && pageUrl.startsWith('https:')) url.protocol = 'https:'
    if (url?.protocol !== 'https:' || url.username || url.password || url.href.length > ADDRESS_MAX) return []
    url.hash = ''
    return url.href
  })
  return [...new Set(addresses)].slice(0, PAGE_IMAGES_MAX)
}

/** The root of a site, or of one of its languages. */
export function frontPage(pageUrl: string): boolean {
  const url = parseUrl(pageUrl)
  if (url === null) return false
  const segments = url.pathname.split('/').filter((segment) => segment !== '')
  if (/^index\./i.test(segments.at(-1) ?? '')) segments.pop()
  return segments.length <= 1 && segments.every((segment) => LANGUAGE_SEGMENT.test(segment))
}
