/** The sections of a deep answer while they take shape. Those that can be read already open as folds. */
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import { BasisBody } from '../../../answer/detail/basis/basis-fold'
import { foldOf, useDetailState } from '../../../answer/detail/detail-state'
import { type PendingRow, pendingRows } from '../../../answer/detail/pending-rows'
import { RawBody } from '../../../answer/detail/raw-fold'
import { Chevron, Fold } from '../../../controls/fold'
import type { AnswerStage } from '../../../selectors/stages'
import { useTranslation } from '../../../texts/i18n'

const ROW_NAMES = Object.freeze({
  plans: 'chat.detail.plans',
  risks: 'chat.detail.risks',
  dispute: 'chat.detail.disputes',
  order: 'chat.detail.order.both',
  basis: 'chat.detail.basis',
  raw: 'chat.detail.raw.title',
} as const satisfies Record<PendingRow['key'], string>)

const CLOSED = Object.freeze({ basis: false, raw: false })

type Props = { readonly view: QuestionView; readonly version: VersionState; readonly stage: AnswerStage }

export function DetailPending({ view, version, stage }: Props) {
  const { t } = useTranslation()
  const detail = useDetailState(CLOSED, 'basis')

  const readyRow = ({ key, state }: PendingRow) => (
    <Fold
      key={key}
      {...foldOf(detail, key)}
      row={
        <>
          <Chevron />
          <b>{t(ROW_NAMES[key])}</b>
          <span className="note">{state}</span>
        </>
      }
    >
      {key === 'basis' ? (
        <BasisBody view={view} version={version} answer={null} detail={detail} />
      ) : (
        <RawBody view={view} version={version} />
      )}
    </Fold>
  )
  const waitingRow = ({ key, state }: PendingRow) => (
    <div key={key} className="fold">
      <div className="fold__row">
        <i />
        <span>{t(ROW_NAMES[key])}</span>
        <span className="note">{state}</span>
      </div>
    </div>
  )

  return (
    <section className="stack">
      <h3 className="label">{t('chat.detail.forming')}</h3>
      <div className="chat-forming">
        {pendingRows(t, view, version, stage).map((row) => (row.ready ? readyRow(row) : waitingRow(row)))}
      </div>
    </section>
  )
}
