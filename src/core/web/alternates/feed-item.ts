/** Finds a page's own article in its site's feed. */
import { decodeEntities } from '../../html/entities'
import { runInSlices, type Steps } from '../../tasks/steps'
import { canonicalSourceUrl, SOURCE_URL_MAX_LENGTH } from '../source-url'
import { cdata, element, elements, elementText, plainOf, type Reading, readingOf } from './readers'

/**
 * In order of preference: the first element present in an item wins, even when a later one holds
 * more text.
 */
const CONTENT_ELEMENTS = ['content:encoded', 'content', 'description', 'summary']

export async function feedItemFor(feed: string, page: string): Promise<Reading | null> {
  const item = await runInSlices(findItem(feed, page))
  if (item === null) return null
  const content = CONTENT_ELEMENTS.map((name) => element(item, name)).find((found) => found !== null)
  return readingOf(await plainOf(elementText(item, 'title')), await plainOf(cdata(content?.inner ?? '')))
}

/**
 * Yields before each item, so that runInSlices can break up the scan of a long feed.
 */
function* findItem(feed: string, page: string): Steps<string | null> {
  const wanted = placeOf(page)
  for (const kind of ['item', 'entry']) {
    for (const item of elements(feed, kind)) {
      yield
      // RSS puts the address in the element's text; Atom leaves that empty and uses the href
      // attribute.
      const link = elementText(item, 'link') || (/href="([^"]*)"/.exec(item)?.[1] ?? '')
      // Checked first, so an oversized link is never decoded or parsed.
      if (link.length > SOURCE_URL_MAX_LENGTH) continue
      const { path, query } = placeOf(decodeEntities(link))
      // On many sites the query alone tells one article from another.
      if (path === wanted.path && (wanted.query === '' || query === wanted.query)) return item
    }
  }
  return null
}

/**
 * Both sides of a comparison go through here. A final slash is dropped and the query is written
 * anew, so different escapes of one value compare equal; the order of parameters still counts.
 */
function placeOf(address: string): { path: string; query: string } {
  const [path = '', ...query] = canonicalSourceUrl(address).split('?')
  return { path: path.replace(/\/$/, ''), query: new URLSearchParams(query.join('?')).toString() }
}
