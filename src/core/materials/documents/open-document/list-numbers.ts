/** The numbers in front of clauses and headings. An OpenDocument text holds only the rules by which they are counted. */
import type { XmlToken } from '../../containers/xml-tokens'
import { answerBullet, isPlusBullet } from '../office/story/bullets'
import { numeral } from '../office/story/numerals'
import { countIn } from './text-collector'

type Level = {
  /** Empty for a level with numbers. */
  readonly bullet: string
  /** In which the bullet is written. It stands in an element of its own, behind that of the level. */
  font?: string | undefined
  readonly format: string
  readonly prefix: string
  readonly suffix: string
  /** How many levels are shown: 2 for "4.2". */
  readonly shown: number
  readonly start: number
}
type Levels = Map<number, Level>
/** By level, the outermost being 1. */
type Counts = Map<number, number>

/** Headings are counted by one list without a name. */
const OUTLINE = ''
const MOST = 10_000
const MAX_LEVELS = 10
const FORMATS: Readonly<Record<string, string>> = Object.freeze({
  ...{ a: 'lowerLetter', A: 'upperLetter', i: 'lowerRoman', I: 'upperRoman' },
  '一, 二, 三, ...': 'chineseCounting',
})

export class ListNumbers {
  private readonly styles = new Map<string, Levels>()
  private levels: Levels = new Map()
  /** The one whose bullet is being described. */
  private level: Level | undefined
  private hasPlusBullet = false
  /** The style of each open list, the innermost last. */
  private readonly open: string[] = []
  /** Of all lists that another may continue, by their id and by their style. */
  private readonly known = new Map<string, Counts>()
  private counts: Counts = new Map()
  private readonly headings: Counts = new Map()
  /** The open item, until its first paragraph has taken the number. */
  private item: XmlToken | undefined

  /** To be told of every tag, those of the styles first. */
  meet(token: XmlToken): void {
    const { name, attrs, close, self } = token
    switch (name) {
      case 'text:list-style':
      case 'text:outline-style':
        if (close) break
        this.levels = new Map()
        this.styles.set(name === 'text:list-style' ? (attrs.get('style:name') ?? '') : OUTLINE, this.levels)
        break
      case 'text:list-level-style-number':
      case 'text:list-level-style-bullet':
      case 'text:outline-level-style':
        this.level = close ? undefined : levelOf(token)
        if (!this.level) break
        this.levels.set(countIn(token, 'text:level', MAX_LEVELS), this.level)
        this.hasPlusBullet ||= isPlusBullet(attrs.get('text:bullet-char'))
        if (self) this.level = undefined
        break
      case 'style:text-properties':
        if (this.level)
          this.level.font ??= attrs.get('style:font-name') ?? attrs.get('fo:font-family')?.replaceAll("'", '')
        break
      case 'text:list':
        if (close) this.open.pop()
        else if (!self) this.openList(attrs)
        break
      case 'text:list-item':
        this.item = close || self ? undefined : token
        break
    }
  }

  /** The number of a paragraph that begins, or a bullet that carries an answer; empty for one without. */
  next(paragraph: XmlToken): string {
    const { item } = this
    this.item = undefined
    if (item) {
      const start = item.attrs.has('text:start-value') ? countIn(item, 'text:start-value', MOST) : undefined
      return this.count(this.counts, this.open.at(-1) ?? '', this.open.length, start)
    }
    if (paragraph.name !== 'text:h' || this.open.length > 0) return ''
    if (paragraph.attrs.get('text:is-list-header') === 'true') return ''
    return this.count(this.headings, OUTLINE, countIn(paragraph, 'text:outline-level', MAX_LEVELS))
  }

  private openList(attrs: XmlToken['attrs']): void {
    const style = attrs.get('text:style-name') ?? this.open.at(-1) ?? ''
    if (this.open.push(style) > 1) return
    const continued =
      attrs.get('text:continue-list') ??
      (attrs.get('text:continue-numbering') === 'true' ? `style ${style}` : undefined)
    this.counts = (continued !== undefined && this.known.get(continued)) || new Map()
    this.known.set(`style ${style}`, this.counts)
    this.known.set(attrs.get('xml:id') ?? '', this.counts)
  }

  private count(counts: Counts, style: string, level: number, start?: number): string {
    const levels = this.styles.get(style)
    const startAt = (index: number) => levels?.get(index)?.start ?? 1
    for (const below of [...counts.keys()]) if (below > level) counts.delete(below)
    counts.set(level, start ?? (counts.get(level) ?? startAt(level) - 1) + 1)
    const rules = levels?.get(level)
    if (!rules?.format) return answerBullet(rules?.bullet ?? '', rules?.font, this.hasPlusBullet)
    const numbers: string[] = []
    for (let index = Math.max(level - rules.shown + 1, 1); index <= level; index++) {
      const { format = '' } = levels?.get(index) ?? {}
      if (format) numbers.push(numeral(counts.get(index) ?? startAt(index), FORMATS[format] ?? 'decimal'))
    }
    return rules.prefix + numbers.join('.') + rules.suffix
  }
}

function levelOf(token: XmlToken): Level {
  const { attrs } = token
  return {
    bullet: attrs.get('text:bullet-char') ?? '',
    format: attrs.get('style:num-format') ?? '',
    prefix: attrs.get('style:num-prefix') ?? '',
    suffix: attrs.get('style:num-suffix') ?? '',
    shown: countIn(token, 'text:display-levels', MAX_LEVELS),
    start: countIn(token, 'text:start-value', MOST),
  }
}
