/** A table in an answer. One wider than the column scrolls inside it. */
import { Children, type ReactNode } from 'react'
import { inOrder } from '../../controls/in-order'
import './prose-table.css'

type TableProps<Cell> = {
  readonly head: readonly Cell[]
  readonly rows: readonly (readonly Cell[])[]
  /** Of each column: "center", "left" or "right". */
  readonly align?: readonly (string | undefined)[]
  /** An empty list for a cell without text. */
  readonly drawCell: (cell: Cell) => ReactNode
}

export function Table<Cell>({ head, rows, align = [], drawCell }: TableProps<Cell>) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be within reach of the arrow keys.
    <div className="chat-prose__table" tabIndex={0}>
      <table dir="auto">
        <thead>
          <tr>
            {inOrder(head, (cell, column) => {
              const drawn = drawCell(cell)
              // The corner above the names of the rows is often empty, and then heads nothing.
              if (Children.count(drawn) === 0) return <td />
              return (
                <th scope="col" data-align={align[column]}>
                  <span className="chat-prose__column">{drawn}</span>
                </th>
              )
            })}
          </tr>
        </thead>
        <tbody>
          {inOrder(rows, (row) => (
            <tr>
              {inOrder(row, (cell, column) => (
                <td data-align={align[column]}>{drawCell(cell)}</td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}
