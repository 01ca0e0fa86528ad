/**
 * Text in the manner of Word and RTF, which mark the end of each paragraph, cell and row. A merged cell is only wider
 * than the others there, so the columns of a table come from the edges of all its cells.
 */
import { TextFlow } from '../../../../documents/text-flow'

/** A table in a cell of a table in a cell and so on; what is further down counts as part of the last. */
const MAX_DEPTH = 20
/** In twips, as all edges. Rows whose edges differ by no more were meant to stand in line. */
const SAME_EDGE = 120
/** The widest page, so that no row gets more columns than could be seen. */
const FARTHEST_EDGE = 31_680

type Row = { readonly cells: Content[]; open: Content; edges: readonly number[] }
/** Paragraphs and tables. */
type Content = (string | Row[])[]

export class MarkedText {
  readonly #body: Content = []
  /** The open rows, the outermost first. */
  readonly #rows: Row[] = []

  /** `depth` is the number of tables around the paragraph. */
  endParagraph(text: string, depth: number): void {
    this.#goTo(depth).push(text)
  }

  endCell(text: string, depth: number): void {
    this.#goTo(Math.max(1, depth)).push(text)
    const row = this.#rows.at(-1)
    if (row) endOpenCell(row)
  }

  /** `edges` are the left one of the row, then the right one of each cell. */
  endRow(depth: number, edges: readonly number[]): void {
    this.#goTo(Math.max(1, depth))
    const row = this.#rows.pop()
    if (row) row.edges = edges.map((edge) => Math.max(-FARTHEST_EDGE, Math.min(edge, FARTHEST_EDGE)))
  }

  text(): string {
    this.#goTo(0)
    const flow = new TextFlow()
    writeContent(this.#body, flow)
    return [...flow.end()].join('\n')
  }

  /** Closes and opens rows until so many are open, and gives what the next text belongs to. */
  #goTo(depth: number): Content {
    while (this.#rows.length > depth) {
      const row = this.#rows.pop()
      if (row && row.open.length > 0) endOpenCell(row)
    }
    let content = this.#rows.at(-1)?.open ?? this.#body
    while (this.#rows.length < Math.min(depth, MAX_DEPTH)) {
      const row: Row = { cells: [], open: [], edges: [] }
      const last = content.at(-1)
      if (Array.isArray(last)) last.push(row)
      else content.push([row])
      this.#rows.push(row)
      content = row.open
    }
    return content
  }
}

function endOpenCell(row: Row): void {
  row.cells.push(row.open)
  row.open = []
}

function writeContent(content: Content, flow: TextFlow): void {
  for (const part of content) {
    if (typeof part === 'string') {
      flow.openParagraph()
      flow.write(part)
      flow.closeParagraph()
    } else writeTable(part, flow)
  }
}

function writeTable(rows: readonly Row[], flow: TextFlow): void {
  const columns = columnEdges(rows)
  for (const { cells, edges } of rows) {
    flow.openRow()
    const [start = 0, ...ends] = edges.map((edge) => columnAt(columns, edge))
    if (start > 0) flow.skipColumns(start)
    for (const [at, cell] of cells.entries()) {
      flow.openCell()
      // A cell without an edge takes one column.
      flow.spanColumns(Math.max(1, (ends[at] ?? 0) - (ends[at - 1] ?? start)))
      writeContent(cell, flow)
      flow.closeCell()
    }
    flow.closeRow()
  }
}

function columnEdges(rows: readonly Row[]): readonly number[] {
  const columns: number[] = []
  const edges = new Set(rows.flatMap((row) => row.edges))
  let sameEdge = SAME_EDGE
  // The two edges of a narrow cell are never the same.
  for (const row of rows) {
    for (const [at, edge] of row.edges.entries()) {
      const width = edge - (row.edges[at - 1] ?? -Infinity)
      if (width > 0) sameEdge = Math.min(sameEdge, width - 1)
    }
  }
  for (const edge of [...edges].sort((a, b) => a - b)) {
    if (edge - (columns.at(-1) ?? -Infinity) > sameEdge) columns.push(edge)
  }
  return columns
}

/** The number of the last column edge that is not to the right of this one. */
function columnAt(columns: readonly number[], edge: number): number {
  return columns.findLastIndex((column) => column <= edge)
}
