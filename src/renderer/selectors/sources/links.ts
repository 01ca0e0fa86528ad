/** How a model's text names sources (cite marks, entity links, bare addresses), and where such a link leads. */
import { sameSite } from '../../../shared/basics/same-site'
import { SOURCE_ID_PATTERN, type SourceRecord } from '../../../shared/question/sources'
import type { QuestionView } from '../../../shared/question/view'
import { ENTITY_LINK, splitAddresses } from '../../../shared/web-addresses'
import { addressesOf, comparable, hostOf, httpUrl, sourcePageUrl } from './source-addresses'

type CitePart = { readonly text: string } | { readonly cite: string }

/** From a source id or an address to the page that may be opened for it. */
export type LinkResolver = (target: string) => string | null

/** Unlike an entity link, a cite may have leading zeros. */
const CITE = /\[(S\d{1,4})\]/

export function splitCites(text: string): CitePart[] {
  // Splitting at a pattern with one group alternates between the text and that group.
  return text.split(CITE).flatMap((piece, place): CitePart[] => {
    if (place % 2 === 1) return [{ cite: piece }]
    return piece === '' ? [] : [{ text: piece }]
  })
}

/** The text with each cite as its number in square brackets. */
export function citesAsText(text: string): string {
  return splitCites(text)
    .map((part) => ('cite' in part ? citeText(part.cite) : part.text))
    .join('')
}

/** A source id as the reader sees it: "[3]" for "S3". */
export function citeText(sourceId: string): string {
  return `[${sourceNumber(sourceId) ?? sourceId}]`
}

export function sourceNumber(id: string): string | null {
  return /^S(\d{1,4})$/.exec(id)?.[1] ?? null
}

export function isSourceId(id: string): boolean {
  return sourceNumber(id) !== null
}

/** Splits off what the sentence goes on with behind a bare address. */
export function trimBareUrl(match: string): { readonly url: string; readonly rest: string } {
  const [first] = splitAddresses(match)
  const url = first !== undefined && 'address' in first ? first.address : match
  return { url, rest: match.slice(url.length) }
}

export const noLinks: LinkResolver = () => null

/** Only a page that the question fetched can be linked to. */
export function linkResolver(view: QuestionView): LinkResolver {
  const pages = new Map<string, string | null>()
  for (const { record } of view.sources) {
    if (record.status !== 'fetched') continue
    pages.set(record.sourceId, sourcePageUrl(record))
    for (const address of addressesOf(record)) {
      const key = comparable(address)
      if (key !== null && !pages.has(key)) pages.set(key, pageAt(address, record))
    }
  }
  return (target) => {
    const key = SOURCE_ID_PATTERN.test(target) ? target : comparable(target)
    return key === null ? null : (pages.get(key) ?? null)
  }
}

/**
 * Pages of one site with equal text are one source, though they may be two people's: there each address opens itself. An
 * alias on a foreign site opens the page that it led to, since it may lead the user elsewhere than it led the program.
 */
function pageAt(address: string, record: SourceRecord): string | null {
  const page = sourcePageUrl(record)
  const isOwnPage = record.aliasUrls.includes(address) && sameSite(hostOf(address), hostOf(page))
  return isOwnPage ? httpUrl(address) : page
}

/** Each entity link as `written` words it; its name alone where it leads nowhere. */
export function linksAsText(
  text: string,
  resolve: LinkResolver,
  written: (name: string, url: string) => string,
): string {
  return text.replace(ENTITY_LINK, (_link, name: string, target: string) => {
    const url = resolve(target)
    return url === null ? name : written(name, url)
  })
}

/** A host's name without "https://", with its path. Bounded, like a name. */
const BARE_HOST = /((?:[\w\-\p{Cased_Letter}]{1,63}\.){1,9}[\p{Ll}\p{Lu}]{2,})(?:\/\S*)?/gu
/** Endings of files that no host has. */
const FILE = /\.(?:css|csv|docx?|html?|js|json|pdf|pptx?|tsx?|txt|xlsx?|xml|ya?ml)$/i

/** What nobody sees, and white space too narrow to part two words. */
const UNSEEN = /[\p{Default_Ignorable_Code_Point}\p{Cf}\p{Cc}\u2005\u2006\u2008-\u200a\u202f\u205f]/gu
/** Punctuation that can pass for a dot, which is all but quotes, dashes, brackets and "、", and letters and signs that do. */
const DOT = /[^\P{P}\p{ASCII}\p{Pi}\p{Pf}\p{Pd}\p{Ps}\p{Pe}、]|[\u2219\u22c5\ua78f\u119e]/gu

/** A sign of a script that is not usually written among Latin letters. Some look just like these, or like a dot. */
const FOREIGN =
  /[^\p{scx=Latin}\p{scx=Greek}\p{scx=Cyrillic}\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}\p{scx=Hangul}\p{scx=Common}\p{scx=Inherited}]/u

/**
 * The host that a link opens, when its text names another one or may hide one; else null. Names are compared as they are
 * written: one with a look-alike letter is another one in the address.
 */
export function otherHost(text: string, url: string): string | null {
  const host = hostOf(url)
  const read = text.replace(UNSEEN, '').normalize('NFKC').replace(DOT, '.')
  const named = [...splitAddresses(read)].flatMap((part) => {
    if ('address' in part) return part.address.split(/[/?#]/)[2] ?? ''
    const names = [...part.text.matchAll(BARE_HOST)].map(([, name = '']) => name)
    return names.filter((name) => !FILE.test(name))
  })
  const isOther = named.some((name) => withoutWww(name) !== withoutWww(host))
  return isOther || read.split(/\s+/).some(mixesScripts) ? host : null
}

function mixesScripts(word: string): boolean {
  return /\p{Script=Latin}/u.test(word) && FOREIGN.test(word)
}

function withoutWww(host: string): string {
  return host.toLowerCase().replace(/^www\./, '')
}
