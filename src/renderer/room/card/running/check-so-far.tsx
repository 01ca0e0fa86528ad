/** What the cross-check of a running version has brought up to now. */
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import { seatProduct } from '../../../answer/model/seats'
import {
  bothFoundNothing,
  briefCounterCheck,
  findingRows,
  keyClaimRelation,
  wrongConclusions,
} from '../../../selectors/findings'
import type { AnswerStage } from '../../../selectors/stages'
import { bothChecked } from '../../../selectors/version'
import { type Translate, useTranslation } from '../../../texts/i18n'
import { Findings } from '../../blocks/findings'

type Props = { readonly view: QuestionView; readonly version: VersionState; readonly stage: AnswerStage }

export function CheckSoFar({ view, version, stage }: Props) {
  const { t } = useTranslation()
  const relation = stage === 'checking' || stage === 'organizing' ? keyClaimRelation(version) : null
  const counterCheck = stage === 'checking' && !bothChecked(version) && briefCounterCheck(version)
  const findings = findingRows(view, version)
  return (
    <div className="chat-check-so-far stack">
      {relation === 'differ' && <p className="note is-warn">{t('chat.prelim.second.diff')}</p>}
      {relation === 'agree' && <p className="note">{agreementText(t, view, version)}</p>}
      {counterCheck && <p className="note">{t('chat.finding.counterCheck')}</p>}
      {findings.length > 0 && <Findings view={view} version={version} rows={findings} />}
      {bothFoundNothing(version) && <p className="note">{t('chat.finding.none')}</p>}
    </div>
  )
}

function agreementText(t: Translate, view: QuestionView, version: VersionState): string {
  const wrong = wrongConclusions(version).map((slot) => seatProduct(view, version, slot))
  return wrong.length === 0
    ? t('chat.prelim.second.same')
    : t('chat.prelim.second.sameButConclusion', { seats: wrong.join(t('chat.joiner')) })
}
