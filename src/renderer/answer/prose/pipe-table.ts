/** Reads tables written with pipes: a header line, a rule of hyphens, and a line for each row. */

export type Alignment = 'center' | 'left' | 'right' | undefined

/** `end` is the index of the first line after the table. */
type TableShape = { readonly align: readonly Alignment[]; readonly end: number }

export type PipeTable = TableShape & {
  readonly head: readonly string[]
  /** Each as long as the head. */
  readonly rows: readonly (readonly string[])[]
}

type Range = { readonly start: number; readonly end: number }

const BORDER = /(?<!\\)\|/

/** Where the cells of a line stand in it, without the blanks around them. */
export function cellRanges(line: string): Range[] {
  const opening = /^\s*\|?/.exec(line)?.[0] ?? ''
  const inside = line.slice(opening.length).trimEnd()
  let next = opening.length
  return (endsWithBorder(inside) ? inside.slice(0, -1) : inside).split(BORDER).map((piece) => {
    const start = next + piece.length - piece.trimStart().length
    next += piece.length + 1
    return { start, end: start + piece.trim().length }
  })
}

export function endsWithBorder(line: string): boolean {
  return /(?<!\\)\|$/.test(line.trimEnd())
}

export function cellsOf(line: string): string[] {
  return cellRanges(line).map(({ start, end }) => line.slice(start, end).replaceAll('\\|', '|'))
}

export function isRule(line: string): boolean {
  return line.includes('|') && cellsOf(line).every((cell) => /^:?-+:?$/.test(cell))
}

/** The columns and the extent of the table whose header is that line, if it is one. */
export function tableShapeAt(lines: readonly string[], start: number): TableShape | null {
  const [header = '', rule = ''] = lines.slice(start, start + 2)
  if (!header.includes('|') || !isRule(rule)) return null
  const align = cellsOf(rule).map(alignmentOf)
  if (cellRanges(header).length !== align.length) return null

  // Short rows are filled up, so a wide header over many bare pipes would make millions of cells out of a few
  // thousand characters. A table ends before it has more cells than characters.
  let spare = header.length + rule.length
  let end = start + 2
  for (let row = lines[end]; row?.includes('|'); row = lines[end]) {
    spare += row.length + 1 - align.length
    if (spare < 0) break
    end += 1
  }
  return { align, end }
}

export function tableAt(lines: readonly string[], start: number): PipeTable | null {
  const shape = tableShapeAt(lines, start)
  if (shape === null) return null
  const [head = [], , ...rows] = lines.slice(start, shape.end).map(cellsOf)
  const last = head.length - 1
  const fitted = (cells: string[]) =>
    head.map((_, column) => (column < last ? (cells[column] ?? '') : cells.slice(last).join(' | ')))
  return { ...shape, head, rows: rows.map(fitted) }
}

function alignmentOf(ruleCell: string): Alignment {
  if (ruleCell.endsWith(':')) return ruleCell.startsWith(':') ? 'center' : 'right'
  return ruleCell.startsWith(':') ? 'left' : undefined
}
