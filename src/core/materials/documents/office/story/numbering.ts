/** The numbers that Word puts in front of clauses and headings. A file holds only the rules by which they are counted. */
import { answerBullet } from './bullets'
import { numeral } from './numerals'
import type { ParagraphNumber, Style, Styles } from './styles'

export type Level = {
  start: number
  format: string
  /** Such as "%1.%2", where "%2" stands for the count on the second level. */
  text: string
  /** In which a bullet is written. */
  font?: string | undefined
  /** The style whose paragraphs stand on this level. */
  style?: string
  /** It starts anew behind a paragraph on a level before this one. */
  restartsBelow: number
  /** All counts in it are written in digits. */
  inDigits: boolean
}
/** The lists that share their rules go on counting where the other stopped. */
export type Rules = {
  readonly levels: Map<number, Level>
  readonly counts: Map<number, number>
  style?: string
}
export type List = {
  rules: string
  /** Levels that differ from those of the rules. */
  readonly levels: Map<number, Level>
  /** The levels that start anew with the first paragraph of this list, and at which number. */
  readonly starts: Map<number, number>
  begun?: boolean
}

export const LEVELS = 9
const NO_LEVEL = newLevel(0)

export class Numbering {
  constructor(
    private readonly rules: ReadonlyMap<string, Rules>,
    private readonly lists: ReadonlyMap<string, List>,
    private readonly styles: Styles,
    private readonly besidePlus: boolean,
  ) {}

  /** The number of the next paragraph, or a bullet that carries an answer. To be asked in the document's order. */
  next(paragraph: ParagraphNumber): string {
    const styles = this.styles.chainOf(paragraph.style)
    const id = paragraph.list ?? styles.find(({ list }) => list !== undefined)?.list ?? ''
    const list = this.lists.get(id)
    const rules = list && this.rulesOf(list)
    if (!rules) return ''
    const level = paragraph.level ?? levelOfStyles(styles, rules)
    const levelAt = (index: number) => list.levels.get(index) ?? rules.levels.get(index)
    const startAt = (index: number) => list.starts.get(index) ?? levelAt(index)?.start ?? 1

    const { counts } = rules
    if (!list.begun) for (const fresh of list.starts.keys()) counts.delete(fresh)
    list.begun = true
    for (let below = level + 1; below < LEVELS; below++) {
      if (level < (levelAt(below)?.restartsBelow ?? below)) counts.delete(below)
    }
    // A level that was skipped counts as begun.
    for (let above = 0; above < level; above++) counts.set(above, counts.get(above) ?? startAt(above))
    counts.set(level, (counts.get(level) ?? startAt(level) - 1) + 1)

    const { format, text, font, inDigits } = levelAt(level) ?? NO_LEVEL
    if (format === 'bullet') return answerBullet(text, font, this.besidePlus)
    return text.replace(/%([1-9])/g, (_, place: string) => {
      const index = Number(place) - 1
      return numeral(
        counts.get(index) ?? startAt(index),
        inDigits ? 'decimal' : (levelAt(index)?.format ?? ''),
      )
    })
  }

  /** Rules may be kept with a style, which then names a list of its own. */
  private rulesOf(list: List): Rules | undefined {
    const rules = this.rules.get(list.rules)
    const kept = this.lists.get(this.styles.chainOf(rules?.style)[0]?.list ?? '')
    return kept ? this.rules.get(kept.rules) : rules
  }
}

function levelOfStyles(styles: readonly Style[], { levels }: Rules): number {
  for (const { id, level } of styles) {
    const linked = [...levels].find(([, { style }]) => style === id)?.[0] ?? level
    if (linked !== undefined) return linked
  }
  return 0
}

export function newLevel(index: number): Level {
  return { start: 0, format: 'decimal', text: '', restartsBelow: index, inDigits: false }
}
