/** The tags of a few local names, under any prefix and in document order, with a pause at each. All other markup is passed over. */
import type { Steps } from '../../../../tasks/steps'
import { find } from '../../../containers/long-text'
import { ANY_PREFIX } from '../../../containers/xml-elements'
import { parseStartTag } from '../../../containers/xml-start-tag'

export type Tag = {
  readonly local: string
  /** What the tag does to the depth: 1 for a start tag, -1 for an end tag, 0 for one that is both. */
  readonly step: 1 | 0 | -1
  readonly attributes: ReadonlyMap<string, string>
  readonly end: number
}

const NO_ATTRIBUTES: ReadonlyMap<string, string> = new Map()

export function tagPattern(localNames: readonly string[]): RegExp {
  return new RegExp(`<(/?)${ANY_PREFIX}(${localNames.join('|')})(?=[\\s/>])`)
}

export class TagScan {
  private at = 0

  constructor(
    private readonly xml: string,
    private readonly pattern: RegExp,
  ) {}

  *next(): Steps<Tag | undefined> {
    const { xml, pattern } = this
    for (;;) {
      const found = yield* find(xml, pattern, this.at)
      if (!found) return undefined
      yield
      this.at = found.end
      const local = found.text.slice(Math.max(found.text.indexOf(':'), found.text.lastIndexOf('/'), 0) + 1)
      if (found.text[1] === '/') return { local, step: -1, attributes: NO_ATTRIBUTES, end: found.end }
      const tag = yield* parseStartTag(xml, found.start)
      if (!tag) continue
      this.at = tag.end
      return { local, step: tag.selfClosing ? 0 : 1, attributes: tag.attributes, end: tag.end }
    }
  }
}

/** Whether a property holds, given its value: without one it does. */
export function isOn(value = ''): boolean {
  return !/^(?:0|false|off)$/.test(value)
}

/** The value of an attribute under any prefix. */
export function attributeOf({ attributes }: Tag, localName: string): string | undefined {
  for (const [name, value] of attributes) {
    if (name === localName || name.endsWith(`:${localName}`)) return value
  }
  return undefined
}
