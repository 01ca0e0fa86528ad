/** When a recommendation holds: one line that opens into its facts, its assumptions and what would change it. */
import { type ReactNode, useState } from 'react'
import type { DecisionConditions } from '../../../shared/question/answer/decision-conditions'
import type { VersionAnswer, VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { LinkButton } from '../../controls/button'
import { classNames } from '../../controls/class-names'
import { Kv, type SectionRow, Sections } from '../../controls/field-lists'
import { inOrder } from '../../controls/in-order'
import { useTranslation } from '../../texts/i18n'
import { clauses } from '../../texts/labels/dotted'
import { inline } from '../prose/inline'
import { Table } from '../prose/prose-table'
import { basisText, decisionNote, originText, thresholdText } from './decision-texts'
import '../marks/marks.css'
import './decision.css'

type ConditionsProps = { readonly conditions: DecisionConditions }

export function ChatDecision({
  view,
  version,
  answer,
}: {
  readonly view: QuestionView
  readonly version: VersionState
  readonly answer: VersionAnswer
}) {
  const { t } = useTranslation()
  const [open, setOpen] = useState(false)
  const conditions = answer.decisionConditions
  if (conditions === null) return null
  const counts = { r: 1, c: conditions.whenToChange.length, u: conditions.stillToConfirm.length }
  return (
    <div className={classNames('chat-decision', open && 'is-open')}>
      <div className="chat-decision__head">
        {open && <h4>{t('chat.decision.title')}</h4>}
        {/* One button for both forms, so that it keeps the focus. */}
        <LinkButton aria-expanded={open} onClick={() => setOpen(!open)}>
          {open ? t('chat.decision.collapse') : `${t('chat.decision.title')} ›`}
        </LinkButton>
        {!open && <span className="note">{t('chat.decision.summary', counts)}</span>}
      </div>
      {open && <DecisionRows conditions={conditions} />}
      {open && <p className="note">{decisionNote(t, view, version, answer)}</p>}
    </div>
  )
}

export function DecisionChanges({ conditions }: ConditionsProps) {
  const { t } = useTranslation()
  return (
    <Table
      head={[
        t('chat.decision.table.condition'),
        t('chat.decision.table.change'),
        t('chat.decision.table.basis'),
      ]}
      rows={conditions.whenToChange.map((row) => [row.condition, row.change, thresholdText(t, row)])}
      drawCell={(cell) => inline(cell)}
    />
  )
}

function DecisionRows({ conditions }: ConditionsProps) {
  const { t } = useTranslation()
  const { text, goal, reasons } = conditions.recommendation
  const facts = listOf(conditions.facts, (fact) => (
    <>
      <bdi>{inline(fact.text)}</bdi>{' '}
      <span className={classNames('mark', fact.basis === 'unsupported' && 'is-warn')}>
        {basisText(t, fact)}
      </span>
    </>
  ))
  const assumptions = listOf(conditions.assumptions, (assumption) => (
    <>
      <bdi>{inline(assumption.text)}</bdi> <span className="mark">{originText(t, assumption.origin)}</span>
      <br />
      <span className="note">{inline(t('chat.decision.why', { text: assumption.whyItMatters }))}</span>
    </>
  ))
  const advice = (
    <div className="stack">
      <p dir="auto">{inline(text)}</p>
      <Kv
        rows={[
          [t('chat.decision.goal'), inline(goal)],
          [t('chat.decision.reasons'), inline(clauses(t, reasons))],
        ]}
      />
    </div>
  )
  const changes = <DecisionChanges conditions={conditions} />
  const { stillToConfirm } = conditions
  const toConfirm = listOf(stillToConfirm, (matter) => inline(matter))
  const rows: SectionRow[] = [
    [t('chat.decision.rows.facts'), facts],
    [t('chat.decision.rows.assumptions'), assumptions],
    [t('chat.decision.rows.advice'), advice],
    [t('chat.decision.rows.changes'), changes],
  ]
  if (stillToConfirm.length > 0) rows.push([t('chat.decision.rows.confirm'), toConfirm])
  return <Sections rows={rows} />
}

function listOf<Item>(items: readonly Item[], draw: (item: Item) => ReactNode) {
  return (
    <ul className="stack">
      {inOrder(items, (item) => (
        <li>{draw(item)}</li>
      ))}
    </ul>
  )
}
