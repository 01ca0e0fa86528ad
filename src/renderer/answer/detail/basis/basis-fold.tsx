/** The fold that every detail layout ends in: the sources, the fact-check record and the decision conditions. */
import type { ReactNode } from 'react'
import type { VersionAnswer, VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import { SEAT_SLOTS } from '../../../../shared/question/vocabulary'
import { Fold, FoldRow } from '../../../controls/fold'
import { answerSourceIds, sourceItems } from '../../../selectors/sources/source-items'
import { useTranslation } from '../../../texts/i18n'
import { dotted } from '../../../texts/labels/dotted'
import { UserUrlNotice } from '../../sources/user-url-notice'
import { type DetailProps, foldOf } from '../detail-state'
import { CheckBlock } from './check-block'
import { ConditionBlock } from './condition-block'
import { factFindingCount } from './fact-checks'
import { SourceRow } from './source-row'
import './basis-fold.css'

type BasisProps = DetailProps & {
  /** Null while the answer is taking shape. */
  readonly answer: VersionAnswer | null
  /** Stands at the top. */
  readonly notices?: ReactNode
  /** False leaves the fact-check record out. */
  readonly checks?: boolean
}

/** A letter that was asked for claims nothing, and so may rest on nothing that could be looked up. */
export function hasBasis(view: QuestionView, version: VersionState): boolean {
  const { answer, initial } = version
  return (
    SEAT_SLOTS.some((slot) => initial[slot]?.claims.length) ||
    sourceItems(view, version).length > 0 ||
    Boolean(answer?.decisionConditions)
  )
}

export function BasisFold(props: BasisProps) {
  const { view, version, answer, detail } = props
  const { t } = useTranslation()
  if (!hasBasis(view, version)) return null
  const counted = (what: 'sources' | 'facts' | 'conditions', n: number) =>
    n > 0 && t(`chat.detail.basisMeta.${what}`, { n })
  const meta = dotted(t, [
    counted('sources', answerSourceIds(version).size),
    counted('facts', factFindingCount(version)),
    counted('conditions', answer?.decisionConditions?.whenToChange.length ?? 0),
  ])
  return (
    <Fold {...foldOf(detail, 'basis')} row={<FoldRow title={t('chat.detail.basis')} meta={meta} />}>
      <BasisBody {...props} />
    </Fold>
  )
}

export function BasisBody({ view, version, answer, detail, notices, checks = true }: BasisProps) {
  return (
    <div className="basis-body">
      {notices}
      {/* A finished answer tells it above its folds. */}
      {answer === null && <UserUrlNotice view={view} version={version} />}
      <Sources view={view} version={version} detail={detail} />
      {checks && <CheckBlock view={view} version={version} answer={answer} />}
      <ConditionBlock view={view} version={version} answer={answer} />
    </div>
  )
}

function Sources({ view, version, detail }: DetailProps) {
  const { t } = useTranslation()
  const items = sourceItems(view, version)
  if (items.length === 0) return null
  return (
    <div className="stack">
      <h4 className="label">{t('chat.detail.sources')}</h4>
      <ul>
        {items.map((item) => (
          <SourceRow key={item.sourceId} view={view} version={version} item={item} detail={detail} />
        ))}
      </ul>
      <p className="note">{t('chat.detail.sourcesPanel')}</p>
    </div>
  )
}
