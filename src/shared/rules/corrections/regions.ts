/** A Markdown text with its parts that are taken over letter by letter, where no remark has a place. */

export type Region = {
  readonly kind: 'code' | 'address' | 'quote'
  readonly start: number
  readonly end: number
}

export type Sheet = {
  readonly text: string
  readonly regions: readonly Region[]
  /** The text with as many other letters in code and addresses, where a star or a stroke marks nothing. */
  readonly marked: string
}

const REGION = new RegExp(
  [
    String.raw`(?<code>^[ \t]*(?<fence>${'`'}{3}|~{3}).*(?:\n(?![ \t]*\k<fence>).*)*(?:\n.*)?|${'`'}[^${'`'}\n]+${'`'})`,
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
  const marked = text.replace(REGION, (written) =>
    /^[ \t]*>/.test(written) ? written : written.replace(/[^`\n]/g, 'x'),
  )
  return { text, regions, marked }
}

/** Whether the place lies wholly within a part of one of these kinds. */
export function liesIn(
  { regions }: Sheet,
  { start, end }: { readonly start: number; readonly end: number },
  ...kinds: readonly Region['kind'][]
): boolean {
  return regions.some((region) => kinds.includes(region.kind) && region.start <= start && end <= region.end)
}
