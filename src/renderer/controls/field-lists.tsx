/** Values beside their labels, in two columns. A caller sets the width of the first with `--label-w`. */
import { Fragment, type ReactNode } from 'react'
import { classNames } from './class-names'
import './field-lists.css'

export type KvRow = readonly [label: ReactNode, value: ReactNode]
export type SectionRow = readonly [term: ReactNode, detail: ReactNode, detailClass?: string]

type Props<Row> = { readonly rows: readonly Row[]; readonly className?: string }

export function Kv({ rows, className }: Props<KvRow>) {
  return <FieldList rows={rows} className={classNames('chat-kv', className)} />
}

export function Sections({ rows, className }: Props<SectionRow>) {
  return <FieldList rows={rows} className={classNames('chat-sections', className)} />
}

function FieldList({ rows, className }: Props<SectionRow>) {
  return (
    <dl className={className}>
      {rows.map(([term, detail, detailClass], place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a label may be any node, and may repeat
        <Fragment key={place}>
          <dt>{term}</dt>
          <dd className={detailClass}>{detail}</dd>
        </Fragment>
      ))}
    </dl>
  )
}
