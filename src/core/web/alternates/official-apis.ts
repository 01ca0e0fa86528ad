/** The sites that offer their content through an interface: where to ask for a page, and how to read the answer. */
import { itemsOf } from '../../../shared/basics/items-of'
import { parseUrl } from '../../../shared/basics/parse-url'
import { extractHtmlSteps, extractPlainSteps } from '../../html/extract'
import { collapseWhitespace } from '../../html/tidy-text'
import { runInSlices } from '../../tasks/steps'
import { SITE_HOSTS } from '../hosts'
import { SOURCE_FETCH_IDENTITY } from '../network/headers'
import {
  cdata,
  element,
  elements,
  elementText,
  json,
  object,
  plainOf,
  type Reading,
  readingOf,
  str,
} from './readers'

export type OfficialApi = {
  readonly url: string
  /** Null when the answer does not hold the page. May reject with a limit of the page readers. */
  readonly read: (body: string) => Promise<Reading | null>
}

/**
 * Caps on what one answer can add to a text, however many authors or replies it lists.
 */
const MOST = Object.freeze({ authors: 50, comments: 30 })
/**
 * Accepts new ids such as 2401.01234 and old ones such as hep-th/9901001. The version stands
 * outside the captured group, so the interface is asked for the id alone.
 */
const ARXIV_PATH =
  /^\/(?:abs|pdf|html)\/(\d{4}\.\d{4,5}|[a-z-]+(?:\.[A-Z]{2})?\/\d{7})(?:v\d+)?(?:\.pdf)?\/?$/

export function officialApiFor(page: string): OfficialApi | null {
  const url = parseUrl(page)
  if (url === null) return null
  // The first match wins. Most of these recognise a site by its host, while crossref also accepts
  // a DOI in the path on any host.
  return wikipedia(url) ?? arxiv(url) ?? pubmed(url) ?? crossref(url) ?? stackExchange(url) ?? hackerNews(url)
}

/** The DOI that an address names, at the resolver or on a publisher's site. */
export function doiOf(url: URL): string | null {
  let path: string
  try {
    // Decoded first, so that a DOI written with %2F is recognised. A malformed escape throws,
    // which counts as no DOI.
    path = decodeURIComponent(url.pathname)
  } catch {
    return null
  }
  if (SITE_HOSTS.doiResolvers.includes(url.hostname) && path.startsWith('/10.')) return path.slice(1)
  // Without "/doi/" the index is -1 and the whole path is kept, which the anchored pattern then
  // rejects. From /j/doi/abs/10.1000/x/ this leaves /doi/abs/10.1000/x/, and the lines below
  // reduce it to 10.1000/x.
  const fromDoi = path.slice(Math.max(0, path.indexOf('/doi/')))
  const doi = /^\/doi\/(?:(?:abs|full|pdf|epdf|fulltext)\/)?(10\.\d{4,9}\/\S+)$/.exec(fromDoi)?.[1]
  return doi?.replace(/\/$/, '') ?? null
}

/** What stands before the domain in the host's name; empty for a host that does not lie under it. */
function labelsBefore(domain: string, { hostname }: URL): string {
  // The extra 1 removes the dot as well: zh.m.wikipedia.org gives "zh.m".
  return hostname.endsWith(`.${domain}`) ? hostname.slice(0, -domain.length - 1) : ''
}

function wikipedia(url: URL): OfficialApi | null {
  // Drops the mobile label, so "zh.m" becomes "zh". The bare domain gives an empty string, which
  // does not match.
  const language = /^([a-z-]{2,12})(?:\.m)?$/.exec(labelsBefore(SITE_HOSTS.wikipedia, url))?.[1]
  const article = /^\/wiki\/(.+)$/.exec(url.pathname)?.[1]
  if (language === undefined || article === undefined) return null
  // The article comes from the URL's pathname and is still percent-encoded; encoding it again
  // would ask for another title.
  return {
    url: `https://${language}.${SITE_HOSTS.wikipedia}/api/rest_v1/page/html/${article}`,
    read: (body) => runInSlices(extractHtmlSteps(body)),
  }
}

function arxiv(url: URL): OfficialApi | null {
  const id = ARXIV_PATH.exec(url.pathname)?.[1]
  if (url.hostname.replace(/^www\./, '') !== SITE_HOSTS.arxiv || id === undefined) return null
  return {
    url: `https://${SITE_HOSTS.arxivApi}/api/query?id_list=${encodeURIComponent(id)}`,
    async read(body) {
      // Narrowed to the entry first, because the feed around it has a title of its own.
      const entry = element(body, 'entry')?.inner
      if (entry === undefined) return null
      const authors = [...elements(entry, 'name')].slice(0, MOST.authors).map(cdata)
      const title = collapseWhitespace(elementText(entry, 'title'))
      return readingOf(title, authors.join(', '), elementText(entry, 'summary').trim())
    },
  }
}

function pubmed(url: URL): OfficialApi | null {
  const id = /^\/(\d{1,9})\/?$/.exec(url.pathname)?.[1]
  if (url.hostname !== SITE_HOSTS.pubmed || id === undefined) return null
  const query = `db=pubmed&id=${id}&rettype=abstract&retmode=text&tool=${SOURCE_FETCH_IDENTITY.eutilsTool}`
  return {
    url: `https://${SITE_HOSTS.pubmedApi}/entrez/eutils/efetch.fcgi?${query}`,
    async read(body) {
      const { text } = await runInSlices(extractPlainSteps(body))
      // The plain answer marks no title, so the first line of more than 20 characters serves as
      // one. It also stays in the text.
      return { title: text.split('\n').find((line) => line.length > 20) ?? null, text }
    },
  }
}

function crossref(url: URL): OfficialApi | null {
  const doi = doiOf(url)
  if (doi === null) return null
  return {
    url: `https://${SITE_HOSTS.crossrefApi}/works/${encodeURIComponent(doi)}`,
    async read(body) {
      const work = object(json(body)?.['message'])
      if (work === null) return null
      // Title and journal arrive as lists, of which the first value is used.
      const first = (key: string) => str(itemsOf(work[key])[0])
      return readingOf(
        first('title'),
        first('container-title'),
        `DOI ${doi}`,
        await plainOf(str(work['abstract'])),
      )
    },
  }
}

function stackExchange(url: URL): OfficialApi | null {
  // Sites with their own domain are named by it, superuser.com as "superuser"; the others by their
  // label, math.stackexchange.com as "math".
  const site = SITE_HOSTS.stackExchangeSites.includes(url.hostname)
    ? url.hostname.replace(/\.(?:com|net)$/, '')
    : labelsBefore(SITE_HOSTS.stackExchange, url)
  const id = /^\/questions\/(\d{1,12})(?:\/|$)/.exec(url.pathname)?.[1]
  // An unrelated host yields an empty site and fails here. The pattern also keeps dots and
  // separators out of the query.
  if (!/^[a-z0-9-]+$/.test(site) || id === undefined) return null
  return {
    url: `https://${SITE_HOSTS.stackExchangeApi}/2.3/questions/${id}?site=${site}&filter=withbody`,
    async read(body) {
      // An unknown question comes back as an empty list, which makes this null and so the reading
      // null.
      const question = object(itemsOf(json(body)?.['items'])[0])
      return (
        question && readingOf(await plainOf(str(question['title'])), await plainOf(str(question['body'])))
      )
    },
  }
}

function hackerNews(url: URL): OfficialApi | null {
  const id = url.searchParams.get('id') ?? ''
  // The id goes into the path of the request, so it must be digits throughout; a missing one is an
  // empty string and fails.
  if (url.hostname !== SITE_HOSTS.hackerNews || url.pathname !== '/item' || !/^\d{1,12}$/.test(id))
    return null
  return {
    url: `https://${SITE_HOSTS.hackerNewsApi}/api/v1/items/${id}`,
    async read(body) {
      const item = json(body)
      if (item === null) return null
      // The post itself comes first, then its direct replies; replies to replies are not visited.
      const posts = [item, ...itemsOf(item['children']).slice(0, MOST.comments)]
      // A child that is no object, or has no text, becomes an empty string and does not fail the
      // rest. Promise.all keeps the order of the posts.
      const texts = await Promise.all(posts.map((post) => plainOf(str(object(post)?.['text']))))
      return readingOf(str(item['title']), ...texts)
    },
  }
}
