/**
 * Finds the elements of one local name, under any prefix, without building a tree. Nesting is not followed:
 * an element ends at the first end tag of its name. What does not parse is passed over.
 */
import type { Steps } from '../../tasks/steps'
import { find, TextBuilder } from './long-text'
import { parseStartTag, type XmlStartTag } from './xml-start-tag'
import { decodeXml, XmlDeadlineError } from './xml-text'

type ScanOptions = { readonly withInner?: boolean; readonly deadline?: number }

/** The source of a pattern for a prefix, if there is one. */
export const ANY_PREFIX = '(?:[A-Za-z_][\\w.-]{0,254}:)?'

const DEADLINE_STEPS = 1_024
const ELEMENTS_PER_STEP = 8
const END_TAG = /<\/[\w:.-]{1,512}>/

/** By local name. The names come from our code, never from a file, and a pattern is costly to make. */
const patterns = new Map<string, { readonly opening: RegExp; readonly closing: RegExp }>()

function patternsOf(localName: string) {
  const known = patterns.get(localName)
  if (known) return known
  const made = {
    opening: new RegExp(`<${ANY_PREFIX}${localName}(?=[\\s/>])`),
    closing: new RegExp(`</${ANY_PREFIX}${localName}>`),
  }
  patterns.set(localName, made)
  return made
}

function checkDeadline(step: number, deadline: number | undefined): void {
  if (step % DEADLINE_STEPS === 0 && deadline !== undefined && Date.now() >= deadline)
    throw new XmlDeadlineError()
}

/** Gives the elements one by one, so that a caller who has seen enough pays for no more. */
export class ElementScan {
  private at = 0
  private steps = 0
  /** By name, the end tags not yet passed, the nearest last. Made only for a text that needs it. */
  private endTags: Map<string, number[]> | undefined

  constructor(
    private readonly xml: string,
    private readonly localName: string,
    private readonly options: ScanOptions = {},
  ) {}

  *next(): Steps<XmlStartTag | undefined> {
    for (;;) {
      const candidate = yield* find(this.xml, patternsOf(this.localName).opening, this.at)
      if (!candidate) return undefined
      checkDeadline(++this.steps, this.options.deadline)
      if (this.steps % ELEMENTS_PER_STEP === 0) yield
      const tag = yield* parseStartTag(this.xml, candidate.start)
      this.at = tag?.end ?? candidate.end
      if (!tag) continue
      if (!this.options.withInner || tag.selfClosing) return tag
      const end = yield* this.endTagOf(tag)
      if (end !== undefined) this.at = end + `</${tag.qname}>`.length
      return Object.assign(tag, { inner: this.xml.slice(tag.end, end ?? tag.end) })
    }
  }

  /** In a sound text it is the next end tag. Searching on for each element of another would take square time. */
  private *endTagOf({ qname, end }: XmlStartTag): Steps<number | undefined> {
    if (!this.endTags) {
      const next = yield* find(this.xml, patternsOf(this.localName).closing, end)
      if (next?.text === `</${qname}>`) return next.start
      this.endTags = yield* endTagPositions(this.xml, this.options.deadline)
      for (const positions of this.endTags.values()) {
        positions.reverse()
        yield
      }
    }
    const positions = this.endTags.get(qname) ?? []
    while ((positions.at(-1) ?? end) < end) positions.pop()
    return positions.at(-1)
  }
}

/** The ascending positions of the end tags by name. One with white space before its ">" does not count. */
export function* endTagPositions(xml: string, deadline?: number): Steps<Map<string, number[]>> {
  const byName = new Map<string, number[]>()
  let steps = 0
  for (let tag = yield* find(xml, END_TAG); tag; tag = yield* find(xml, END_TAG, tag.end)) {
    checkDeadline(++steps, deadline)
    const name = tag.text.slice(2, -1)
    const positions = byName.get(name)
    if (positions) positions.push(tag.start)
    else byName.set(name, [tag.start])
    yield
  }
  return byName
}

/** All of them at once, for a text that is known to be small. */
export function* elements(xml: string, localName: string, options?: ScanOptions): Steps<XmlStartTag[]> {
  const scan = new ElementScan(xml, localName, options)
  const found: XmlStartTag[] = []
  for (let tag = yield* scan.next(); tag; tag = yield* scan.next()) found.push(tag)
  return found
}

/** The raw inner text of the first element of this name; empty for a self-closing one. */
export function* firstInner(xml: string, localName: string): Steps<string | undefined> {
  const first = yield* new ElementScan(xml, localName, { withInner: true }).next()
  return first && (first.inner ?? '')
}

/** The text less what stands inside the elements of this name, whose tags stay. */
export function* withoutElements(xml: string, localName: string): Steps<string> {
  if (!xml.includes(localName)) return xml
  const kept = new TextBuilder()
  const scan = new ElementScan(xml, localName, { withInner: true })
  let at = 0
  for (let tag = yield* scan.next(); tag; tag = yield* scan.next()) {
    kept.add(xml.slice(at, tag.end))
    at = tag.end + (tag.inner?.length ?? 0)
  }
  kept.add(xml.slice(at))
  return kept.text()
}

/** The decoded texts of all "t" elements, with nothing between them. */
export function* textRuns(fragment: string, deadline?: number): Steps<string> {
  const runs = new ElementScan(fragment, 't', { withInner: true, deadline })
  const text = new TextBuilder()
  for (let run = yield* runs.next(); run; run = yield* runs.next())
    text.add(yield* decodeXml(run.inner ?? ''))
  return text.text()
}
