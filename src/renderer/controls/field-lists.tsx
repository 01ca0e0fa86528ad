/** Values beside their labels, in two columns. A caller sets the width of the first with `--label-w`. */
import type { ReactNode } from 'react'
import { classNames } from './class-names'
import { inOrder } from './in-order'
import './field-lists.css'

export type KvRow = readonly [label: ReactNode, value: ReactNode]
/**
 * A row without the third entry fits too, which is why FieldList can take the rows of Kv as they
 * are.
 */
export type SectionRow = readonly [term: ReactNode, detail: ReactNode, detailClass?: string]

type Props<Row> = { readonly rows: readonly Row[]; readonly className?: string }

export function Kv({ rows, className }: Props<KvRow>) {
  return <FieldList rows={rows} className={classNames('chat-kv', className)} />
}

export function Sections({ rows, className }: Props<SectionRow>) {
  return <FieldList rows={rows} className={classNames('chat-sections', className)} />
}

/**
 * Rows are keyed by their place: when one is inserted or moved, state inside the rows stays with
 * the position and does not follow the content.
 */
function FieldList({ rows, className }: Props<SectionRow>) {
  return (
    <dl className={className}>
      {inOrder(rows, ([term, detail, detailClass]) => (
        <>
          <dt>{term}</dt>
          <dd className={detailClass}>{detail}</dd>
        </>
      ))}
    </dl>
  )
}
