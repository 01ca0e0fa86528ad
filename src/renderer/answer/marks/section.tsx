/** The titled sections of an answer, and the labelled fields inside them. */
import type { ReactNode } from 'react'
import { Sections } from '../../controls/field-lists'
import { ViewTag } from './origin'
import './section.css'

type SectionProps = {
  readonly id?: string
  readonly name: string
  readonly title: ReactNode
  /** It holds views, not checked facts. */
  readonly tagged?: boolean
  readonly meta?: ReactNode
  readonly action?: ReactNode
  readonly children: ReactNode
}

/** A jump can give it the focus; the Tab key passes it by. */
export function Section({ id, name, title, tagged = false, meta, action, children }: SectionProps) {
  return (
    <section id={id} className="section" data-section={name} tabIndex={-1}>
      <div className="section__head">
        <h4>{title}</h4>
        {tagged && <ViewTag />}
        {meta && <span className="note">{meta}</span>}
        {action && <span className="section__action">{action}</span>}
      </div>
      {children}
    </section>
  )
}

type FieldsProps = {
  readonly rows: readonly (readonly [label: ReactNode, value: ReactNode])[]
  readonly small?: boolean
}

/** Leaves out the rows without a value, and itself when none is left. */
export function Fields({ rows, small = false }: FieldsProps) {
  const filled = rows.filter(([, value]) => value || value === 0)
  return filled.length === 0 ? null : (
    <Sections rows={filled} className={small ? 'fields--small' : undefined} />
  )
}
