/** Small forgiving readers of the JSON and XML that interfaces and feeds answer with. None of them fails. */
import { isRecord } from '../../../shared/basics/is-record'
import { parseJson } from '../../../shared/basics/parse-json'
import { decodeEntities } from '../../html/entities'
import { ExtractionLimitError, extractHtmlSteps } from '../../html/extract'
import { withinLimits } from '../fetch/read-page'

/** What an alternate has to say of a page. */
export type Reading = { readonly title: string | null; readonly text: string }

type JsonObject = Readonly<Record<string, unknown>>

/** The title and the parts under it, as paragraphs; empty ones are left out. */
export function readingOf(title: string, ...parts: readonly string[]): Reading {
  return { title: title || null, text: [title, ...parts].filter((part) => part !== '').join('\n\n') }
}

/** Null for anything but a JSON object. */
export function json(text: string): JsonObject | null {
  return object(parseJson(text))
}

export function object(value: unknown): JsonObject | null {
  return isRecord(value) ? value : null
}

export function str(value: unknown): string {
  return typeof value === 'string' ? value : ''
}

/** The readable text of a fragment of markup. */
export async function plainOf(fragment: string): Promise<string> {
  const page = await withinLimits(extractHtmlSteps(`<article>${fragment}</article>`))
  return page instanceof ExtractionLimitError ? '' : page.text
}

/** The text that an XML element holds. */
export function cdata(inner: string): string {
  const text = inner.trim()
  return text.startsWith('<![CDATA[') && text.endsWith(']]>') ? text.slice(9, -3) : decodeEntities(text)
}

/** The first element at or after `from` whose tag begins with the name: what it holds, and the index after it. */
export function element(xml: string, name: string, from = 0): { inner: string; end: number } | null {
  const closingTag = `</${name}>`
  const opens = xml.indexOf(`<${name}`, from)
  const holdsFrom = opens === -1 ? -1 : xml.indexOf('>', opens)
  const closes = holdsFrom === -1 ? -1 : xml.indexOf(closingTag, holdsFrom)
  return closes === -1 ? null : { inner: xml.slice(holdsFrom + 1, closes), end: closes + closingTag.length }
}

/** What each element of that name holds, in order. */
export function* elements(xml: string, name: string): Iterable<string> {
  for (let found = element(xml, name); found !== null; found = element(xml, name, found.end))
    yield found.inner
}

/** The text of the first element of that name; empty without one. */
export function elementText(xml: string, name: string): string {
  return cdata(element(xml, name)?.inner ?? '')
}
