/**
 * A text made of kept, deleted and inserted runs, and its old and new side as lines. A position is an index into
 * all runs joined, so that whatever is cut out of a side still knows the run of each of its characters.
 */
import { withLineFeeds } from './blocks'

/** Every run of one change carries that change's number as its label. */
export type ProseRun = {
  readonly kind: 'same' | 'ins' | 'del'
  readonly text: string
  readonly label?: number
}

export type Positions = readonly number[]

type Span = { readonly run: ProseRun; readonly start: number; readonly end: number }

export type JoinedRuns = {
  readonly text: string
  readonly spans: readonly Span[]
  /** By position. */
  readonly runAt: readonly ProseRun[]
}

export type ProjectedLine = {
  readonly text: string
  /** Of each character of the text. */
  readonly positions: Positions
  /** Just after the line, its line break included. */
  readonly end: number
}

export function joinRuns(runs: readonly ProseRun[]): JoinedRuns {
  let text = ''
  const spans = runs.map((run) => {
    const start = text.length
    text += withLineFeeds(run.text)
    return { run, start, end: text.length }
  })
  const runAt = Array<ProseRun>(text.length)
  for (const { run, start, end } of spans) runAt.fill(run, start, end)
  return { text, spans, runAt }
}

export function positionsBetween(start: number, end: number): number[] {
  return Array.from({ length: end - start }, (_, offset) => start + offset)
}

/** The lines of the old side (without "ins") or of the new side (without "del"). */
export function projectedLines(
  text: string,
  spans: readonly Span[],
  excluded: 'ins' | 'del',
): ProjectedLine[] {
  const lines: ProjectedLine[] = []
  let line: { text: string; positions: number[]; end: number } = { text: '', positions: [], end: 0 }
  for (const { run, start, end } of spans) {
    if (run.kind === excluded) continue
    for (let position = start; position < end; position += 1) {
      line.end = position + 1
      if (text[position] === '\n') {
        lines.push(line)
        line = { text: '', positions: [], end: line.end }
      } else {
        line.text += text[position]
        line.positions.push(position)
      }
    }
  }
  return [...lines, line]
}
