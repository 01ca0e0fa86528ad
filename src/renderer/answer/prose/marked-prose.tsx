/**
 * Draws runs that hold a table. One after another they would tear a row apart wherever a cell changed; here the
 * table is drawn as a table, and each character in it still by its own run.
 */
import type { ReactElement, ReactNode } from 'react'
import { inOrder } from '../../controls/in-order'
import { type DrawnTable, drawnTables } from './marked-tables'
import { Table } from './prose-table'
import { type JoinedRuns, joinRuns, type Positions, type ProseRun, positionsBetween } from './runs'
import './prose.css'

type Part = { readonly prose: Positions } | { readonly table: DrawnTable }

/** Neighbouring characters of one run, and the position of the last. */
type Piece = { readonly run: ProseRun; text: string; last: number }

/**
 * Null when the runs hold no table or cannot be drawn with it; the caller then draws them plainly. A change's tag
 * follows its last drawn character, and not the line feeds behind that: there it would stand alone.
 */
export function markedProse(
  runs: readonly ProseRun[],
  renderRun: (piece: ProseRun) => ReactNode,
  renderTag?: (label: number) => ReactNode,
): ReactElement | null {
  // Hardly any text has a table.
  if (!runs.some(({ text }) => text.includes('|'))) return null
  const joined = joinRuns(runs)
  const tables = drawnTables(joined)
  if (tables === null) return null
  const parts = partsAround(tables, joined.text.length)
  const tagPlaces = lastDrawnByLabel(joined, parts)
  if (renderTag && runs.some(({ label }) => label !== undefined && !tagPlaces.has(label))) return null

  const tagged = new Set(tagPlaces.values())
  const draw = (positions: Positions) =>
    inOrder(piecesOf(joined, positions, tagged), ({ run, text, last }) => (
      <>
        {renderRun({ ...run, text })}
        {run.label !== undefined && tagPlaces.get(run.label) === last && renderTag?.(run.label)}
      </>
    ))
  return (
    <div className="chat-prose">
      {inOrder(parts, (part) =>
        'table' in part ? <Table {...part.table} drawCell={draw} /> : <p>{draw(part.prose)}</p>,
      )}
    </div>
  )
}

function partsAround(tables: readonly DrawnTable[], length: number): Part[] {
  const prose = (start: number, end: number) => (start < end ? [{ prose: positionsBetween(start, end) }] : [])
  return [
    ...tables.flatMap((table, place) => [...prose(tables[place - 1]?.end ?? 0, table.start), { table }]),
    ...prose(tables.at(-1)?.end ?? 0, length),
  ]
}

function lastDrawnByLabel({ text, runAt }: JoinedRuns, parts: readonly Part[]): Map<number, number> {
  const drawn = parts.flatMap((part) =>
    'table' in part ? [part.table.head, ...part.table.rows].flat(2) : part.prose,
  )
  const places = new Map<number, number>()
  for (const position of drawn) {
    const label = runAt[position]?.label
    const isBlank = text.charAt(position).trim() === ''
    if (label !== undefined && !isBlank) places.set(label, Math.max(position, places.get(label) ?? 0))
  }
  return places
}

/** A piece ends at a tag, if not before. */
function piecesOf({ text, runAt }: JoinedRuns, positions: Positions, tagged: ReadonlySet<number>): Piece[] {
  const pieces: Piece[] = []
  for (const position of positions) {
    const run = runAt[position]
    const open = pieces.at(-1)
    if (open && open.run === run && !tagged.has(open.last)) {
      open.text += text.charAt(position)
      open.last = position
    } else if (run) {
      pieces.push({ run, text: text.charAt(position), last: position })
    }
  }
  return pieces
}
