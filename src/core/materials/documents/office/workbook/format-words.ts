/** The words that a number's format shows beside it, such as a unit: "12 t" is stored as 12. */

/** One part of a format, which is for some numbers only. */
type Section = {
  /** Such as ">=" and a limit; null where only the place of the section tells. */
  readonly condition: readonly [operator: string, limit: number] | null
  readonly before: string
  readonly behind: string
  /** A shorter number has zeros in front, as in "KW 05". */
  readonly digits: number
}
export type FormatWords = readonly Section[]

const SECTION = /((?:"[^"]*"|\\.|[^;])*)(;|$)/gsu
const CONDITION = /\[([<>=]{1,2})(-?[\d.]+)\]/
/** Words in quotes or behind "\", a currency, what only takes up room or gives a colour, the number, any other sign. */
const PIECE =
  /"([^"]*)"|\\(.)|\[\$([^\]-]*)(?:-[^\]]*)?\]|[_*].|\[[^\]]*\]|([#0?][#0?.,]*|\.[#0?]+|General)|(.)/gisu
const WORD = /[^\s\p{Pd}().,:;+]/u
/** How a section for negative numbers shows that they are. The stored number has a sign of its own. */
const MINUS = /[(\p{Pd}\u2212]\s*$/u

/** Null for a format that shows no words. */
export function formatWords(format: string): FormatWords | null {
  const sections: Section[] = []
  for (const [, section = '', end] of format.matchAll(SECTION)) {
    sections.push(readSection(section, sections.length > 0))
    if (!end) break
  }
  return sections.some(({ before, behind }) => before || behind) ? sections : null
}

function readSection(section: string, hasNoSign: boolean): Section {
  const [, operator, limit] = CONDITION.exec(section) ?? []
  const words = ['']
  let number = ''
  for (const [, quoted, escaped, currency, digits, other] of section.matchAll(PIECE)) {
    if (digits) {
      number = digits
      words.push('')
    } else words.push(words.pop() + (quoted ?? escaped ?? currency ?? other ?? ' '))
  }
  const [before = '', behind = ''] = words
  // Behind a comma digits are left out, and a sign amid them may stand for a point: the words say by how much.
  const isShown = words.length === 2 && !number.endsWith(',') && WORD.test(before + behind)
  return {
    condition: operator ? [operator, Number(limit)] : null,
    before: isShown ? (hasNoSign ? before.replace(MINUS, '') : before).trimStart() : '',
    behind: isShown ? (hasNoSign ? behind.replace(/\)\s*$/, '') : behind).trimEnd() : '',
    digits: /^0+$/.test(number) ? number.length : 0,
  }
}

export function withWords(number: string, sections: FormatWords): string {
  const section = sectionFor(Number(number), sections)
  if (!section?.before && !section?.behind) return number
  const digits = /^\d+$/.test(number) ? number.padStart(section.digits, '0') : number
  return section.before + digits + section.behind
}

function sectionFor(value: number, sections: FormatWords): Section | undefined {
  const [first, negative, zero] = sections
  if (sections.some(({ condition }) => condition))
    return sections.find(({ condition }) => !condition || holds(value, ...condition))
  if (value < 0) return negative ?? first
  return value === 0 ? (zero ?? first) : first
}

function holds(value: number, operator: string, limit: number): boolean {
  return operator.includes(value < limit ? '<' : value > limit ? '>' : '=')
}
