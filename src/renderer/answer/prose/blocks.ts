/** The grammar of a text that has only one line: a heading, a bullet, numbered items, or plain words. */

export type ProseLine = {
  readonly kind: 'heading' | 'paragraph' | 'bullets' | 'numbered'
  /** Without their marks. */
  readonly lines: readonly string[]
}

const HEADING = /^#{1,6}\s+/
const BULLET = /^\s*[-*•–]\s+/
const INLINE_NUMBER = /(?<=^|[\s。；;.!?！？])(\d{1,2})(?:[)、]|\.(?=\s|$))(?!\d)/g

export function withLineFeeds(text: string): string {
  return text.replace(/\r\n?/g, '\n')
}

/**
 * Full-width punctuation brings its own room, and a blank behind it, as models write it after bold words, would tear
 * a gap. `before` is what stands in front of the text.
 */
export function closeGaps(text: string, before = ''): string {
  const last = before.slice(-1)
  return (last + text).replace(/([、。，；：！？）」』]\**) +/gu, '$1').slice(last.length)
}

export function hasOneLine(text: string): boolean {
  return !/[\r\n]/.test(text.trim())
}

/** The items of a line that is all one list, as in "1) this 2) that", without their numbers. */
export function inlineNumbered(line: string): string[] | null {
  const marks: { readonly start: number; readonly end: number }[] = []
  for (const { 0: mark, 1: number, index } of line.matchAll(INLINE_NUMBER)) {
    if (Number(number) === marks.length + 1) marks.push({ start: index, end: index + mark.length })
  }
  if (marks.length < 2 || marks[0]?.start !== line.search(/\S/)) return null
  return marks.map(({ end }, place) => line.slice(end, marks[place + 1]?.start).trim())
}

export function readLine(text: string): ProseLine {
  const line = text.trim()
  if (HEADING.test(line)) return { kind: 'heading', lines: [line.replace(HEADING, '')] }
  if (BULLET.test(line)) return { kind: 'bullets', lines: [line.replace(BULLET, '')] }
  const items = inlineNumbered(line)
  return items === null ? { kind: 'paragraph', lines: [line] } : { kind: 'numbered', lines: items }
}
