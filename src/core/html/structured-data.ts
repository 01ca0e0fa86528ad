/** What a page's JSON-LD says of it. The keys are searched in the raw page; no JSON is parsed. */

const LISTING_ARTICLES = 10
const LISTING_TYPES = ['collectionpage', 'searchresultspage']
const TYPES = Object.freeze({ keysRead: 256, checkEvery: 32, window: 1024, most: 64, perKey: 8, length: 63 })
const TYPE_KEY = '"@type"'

/** The publication date as written: the first value of a likely length. */
export function jsonLdDate(html: string): string | null {
  return /"datePublished"\s*:\s*"([^"]{4,40})"/.exec(html)?.[1] ?? null
}

/** The type names in lower case. `check` throws when time is up. */
export function jsonLdTypes(html: string, check: () => void): string[] {
  const types: string[] = []
  let at = 0
  for (let read = 1; read <= TYPES.keysRead && types.length < TYPES.most; read += 1) {
    const key = html.indexOf(TYPE_KEY, at)
    if (key === -1) break
    if (read % TYPES.checkEvery === 0) check()
    at = key + TYPE_KEY.length
    types.push(...typeNames(html.slice(at, at + TYPES.window)))
  }
  return types
}

/** The one name, or the list of names, that follows a key. */
function typeNames(afterKey: string): string[] {
  const value = /^\s*:\s*(\[[^\]]*\]|"[^"]*")/.exec(afterKey)?.[1] ?? ''
  const names = Array.from(value.matchAll(/"([^"]*)"/g), ([, name = '']) => name.toLowerCase())
  const tooLong = names.findIndex((name) => name.length > TYPES.length)
  return names.slice(0, tooLong === -1 ? undefined : tooLong).slice(0, TYPES.perKey)
}

/** Whether the page lists other pages, so that its pictures are theirs. */
export function listingPage(
  html: string,
  ogType: string | undefined,
  articleCount: number,
  check: () => void,
): boolean {
  if (ogType?.trim().toLowerCase() === 'article') return false
  return (
    articleCount >= LISTING_ARTICLES || jsonLdTypes(html, check).some((type) => LISTING_TYPES.includes(type))
  )
}
