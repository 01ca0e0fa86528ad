/** A Markdown text with its marks, and with its parts that are taken over letter by letter, where no remark has a place. */
import { type Marks, marksIn } from './marks'

type Region = Span & { readonly kind: 'code' | 'address' | 'quote' }

export type Span = { readonly start: number; readonly end: number }

export type Sheet = {
  readonly text: string
  readonly regions: readonly Region[]
  readonly marks: Marks
}

const REGION = new RegExp(
  [
    String.raw`(?<code>^[ \t]*(?:(?:[-*+•–]|\d{1,3}[.)])[ \t]+)?(?<fence>${'`'}{3,}(?!.*${'`'})|~{3,}).*(?:\n(?![ \t]*\k<fence>).*)*(?:\n.*)?|${'`'}[^${'`'}\n]+${'`'})`,
    String.raw`(?<quote>^[ \t]*>.*)`,
    String.raw`(?<=\]\()[^\s)]+|https?:\/\/[^\s<>"'${'`'})\]]+`,
  ].join('|'),
  'gm',
)

export function sheetOf(text: string): Sheet {
  const regions = [...text.matchAll(REGION)].map(({ 0: written, index: start, groups = {} }): Region => {
    const kind = groups['code'] ? 'code' : groups['quote'] ? 'quote' : 'address'
    return { kind, start, end: start + written.length }
  })
  // In code and addresses a star or a stroke marks nothing.
  const marked = text.replace(REGION, (written) =>
    /^[ \t]*>/.test(written) ? written : written.replace(/[^`\n]/g, 'x'),
  )
  return { text, regions, marks: marksIn(marked) }
}

/** Whether the place lies wholly within a part of this kind. */
export function liesIn({ regions }: Sheet, { start, end }: Span, kind: Region['kind']): boolean {
  return regions.some((region) => region.kind === kind && region.start <= start && end <= region.end)
}

/**
 * Part of the text without its marks, but with those of code, in which every sign counts. A star without its other half is a
 * sign, as in "VAT*".
 */
export function plainWords({ text, marks }: Sheet, start = 0, end = text.length): string {
  return text
    .slice(start, end)
    .replace(/[*~]/g, (sign, at: number) => (marks.get(start + at) == null ? sign : ''))
}
