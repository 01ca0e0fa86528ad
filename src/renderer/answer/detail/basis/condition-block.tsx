/** The decision conditions in short: when the advice changes, what is still to confirm, what rests on nothing. */
import type { VersionAnswer, VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import { inOrder } from '../../../controls/in-order'
import { useTranslation } from '../../../texts/i18n'
import { clauses } from '../../../texts/labels/dotted'
import { DecisionChanges } from '../../conclusion/decision'
import { decisionNote } from '../../conclusion/decision-texts'
import { Fields } from '../../marks/section'
import { inline } from '../../prose/inline'

export function ConditionBlock({
  view,
  version,
  answer,
}: {
  readonly view: QuestionView
  readonly version: VersionState
  readonly answer: VersionAnswer | null
}) {
  const { t } = useTranslation()
  if (!answer?.decisionConditions) return null
  const conditions = answer.decisionConditions
  const toConfirm = clauses(t, conditions.stillToConfirm)
  const unsupported = [
    ...conditions.facts.filter(({ basis }) => basis === 'unsupported'),
    ...conditions.assumptions.filter(({ origin }) => origin === 'no_evidence'),
  ]
  return (
    <div className="stack">
      <h4 className="label">{t('chat.detail.conditions')}</h4>
      {conditions.whenToChange.length > 0 && <DecisionChanges conditions={conditions} />}
      <Fields small rows={[[t('chat.decision.rows.confirm'), toConfirm && inline(toConfirm)]]} />
      {unsupported.length > 0 && (
        <div className="note">
          <p>{t('chat.detail.conditionsUnsupported', { n: unsupported.length })}</p>
          {inOrder(unsupported, ({ text }) => (
            <p dir="auto">{inline(text)}</p>
          ))}
        </div>
      )}
      <p className="note">{decisionNote(t, view, version, answer)}</p>
    </div>
  )
}
