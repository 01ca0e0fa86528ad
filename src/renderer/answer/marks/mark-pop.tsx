/** Explanations. Each is a note in the flow, under the row that opened it, and covers nothing. */
import type { ReactNode } from 'react'
import { Kv } from '../../controls/field-lists'
import { useTranslation } from '../../texts/i18n'
import { inline, withBreaks } from '../prose/inline'
import { type ExplainedClaim, explainMark } from './mark-explanation'
import './marks.css'

export function Pop({ title, children }: { readonly title?: ReactNode; readonly children: ReactNode }) {
  return (
    <div className="pop" role="note">
      {title && <b>{title}</b>}
      {children}
    </div>
  )
}

export function MarkPop(claim: ExplainedClaim) {
  const { t } = useTranslation()
  const { title, rows } = explainMark(t, claim)
  return (
    <Pop title={title}>
      <Kv rows={rows.map(([label, lines]) => [label, withBreaks(lines.map((line) => inline(line)))])} />
    </Pop>
  )
}
