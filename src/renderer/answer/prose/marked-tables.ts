/** Finds the tables on the old and the new side of a revised text, and lays each pair over one another. */
import { type Alignment, cellRanges, tableShapeAt } from './pipe-table'
import { type JoinedRuns, type Positions, type ProjectedLine, projectedLines } from './runs'

type Cells = readonly Positions[]

/** `positions` is the row's whole line, pipes included. */
type SourceRow = { readonly cells: Cells; readonly positions: Positions }

type TableFrame = {
  readonly head: Cells
  readonly align: readonly Alignment[]
  readonly start: number
  readonly end: number
}

/** A table of one side. `structure` is its header line and its rule line. */
type SourceTable = TableFrame & { readonly rows: readonly SourceRow[]; readonly structure: Positions }

export type DrawnTable = TableFrame & { readonly rows: readonly Cells[] }

/** The tables of the text in order; null when there is none, or when the two sides cannot be drawn as one. */
export function drawnTables(joined: JoinedRuns): DrawnTable[] | null {
  const { text, spans } = joined
  const before = sourceTables(projectedLines(text, spans, 'ins'))
  if (spans.every(({ run }) => run.kind === 'same')) return before.length > 0 ? before.map(unmerged) : null
  const after = sourceTables(projectedLines(text, spans, 'del'))
  if (before.length === 0 && after.length === 0) return null

  if (before.length === 0 || after.length === 0) {
    const side = before.length === 0 ? 'ins' : 'del'
    if (spans.some(({ run }) => run.kind !== side && run.text.trim() !== '')) return null
    return [...before, ...after].map(unmerged)
  }

  if (before.length !== after.length) return null
  const tables: DrawnTable[] = []
  for (const [place, old] of before.entries()) {
    const revised = after[place]
    const table = revised && mergedTable(text, old, revised)
    if (!table || table.start < (tables.at(-1)?.end ?? 0)) return null
    tables.push(table)
  }
  return tables
}

export function sourceTables(lines: readonly ProjectedLine[]): SourceTable[] {
  const texts = lines.map(({ text }) => text)
  const tables: SourceTable[] = []
  for (let at = 0; at < lines.length; at += 1) {
    const shape = tableShapeAt(texts, at)
    const [header, rule, ...rows] = lines.slice(at, shape?.end ?? at)
    if (!shape || !header || !rule) continue
    tables.push({
      head: sourceCells(header),
      rows: rows.map((row) => ({ cells: sourceCells(row, shape.align.length), positions: row.positions })),
      align: shape.align,
      structure: [...header.positions, ...rule.positions],
      start: firstOf(header),
      end: (rows.at(-1) ?? rule).end,
    })
    at = shape.end - 1
  }
  return tables
}

/** With a width, a short line is filled up and surplus cells stay inside the last one. */
export function sourceCells({ text, positions }: ProjectedLine, width?: number): Positions[] {
  const ranges = cellRanges(text)
  const length = width ?? ranges.length
  return Array.from({ length }, (_, column) => {
    const first = ranges[column]
    const last = column === length - 1 ? ranges.at(-1) : first
    if (!first || !last) return []
    return positions
      .slice(first.start, last.end)
      .filter((_, offset) => !text.startsWith('\\|', first.start + offset))
  })
}

/** Rows that share a character are one row. Null when a row was split, two were joined, or cells shifted. */
export function mergedRows(before: readonly SourceRow[], after: readonly SourceRow[]): Cells[] | null {
  const rowAt = new Map<number, SourceRow>()
  for (const row of after) for (const position of row.positions) rowAt.set(position, row)
  const untaken = new Set(after)
  const rows: { readonly cells: Cells; readonly start: number }[] = []
  for (const old of before) {
    const shared = old.positions.map((position) => rowAt.get(position)).filter((row) => row !== undefined)
    // Positions ascend, so the first and the last differ when there are several rows.
    const [match] = shared
    if (match !== shared.at(-1) || (match && !untaken.delete(match))) return null
    const cells = old.cells.map((cell, column) => union(cell, match?.cells[column]))
    // Kept text that changed its column would be drawn in both.
    const drawn = cells.flat()
    if (new Set(drawn).size < drawn.length) return null
    rows.push({ cells, start: Math.min(firstOf(old), firstOf(match ?? old)) })
  }
  for (const row of untaken) rows.push({ cells: row.cells, start: firstOf(row) })
  return rows.sort((one, other) => one.start - other.start).map(({ cells }) => cells)
}

function unmerged(table: SourceTable): DrawnTable {
  return { ...table, rows: table.rows.map(({ cells }) => cells) }
}

function mergedTable(text: string, before: SourceTable, after: SourceTable): DrawnTable | null {
  // What stands on both sides was kept, so equal positions mean that header and rule are unchanged.
  if (before.structure.join() !== after.structure.join()) return null
  const end = Math.max(before.end, after.end)

  // Prose that one side has between the rows would be drawn nowhere.
  const inTable = new Uint8Array(end - before.start)
  for (const { positions } of [{ positions: before.structure }, ...before.rows, ...after.rows]) {
    for (const position of positions) inTable[position - before.start] = 1
  }
  if (inTable.some((isIn, offset) => !isIn && /\S/.test(text.charAt(before.start + offset)))) return null

  const rows = mergedRows(before.rows, after.rows)
  return rows && { ...before, rows, end }
}

function union(one: Positions, other: Positions = []): Positions {
  // Most cells are the same on both sides.
  if (one.length === other.length && one.every((position, at) => position === other[at])) return one
  return [...new Set([...one, ...other])].sort((a, b) => a - b)
}

function firstOf({ positions }: { readonly positions: Positions }): number {
  return positions[0] ?? Number.MAX_VALUE
}
