/**
 * The reply of a version without an answer, as far as it has come: as it is being written, as the checks left it, or
 * where it was cut.
 */
import type { DeepSynthesis } from '../../../shared/question/answer/deep-synthesis'
import type { Summary } from '../../../shared/question/answer/first-answer'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { passageText, summaryOf } from '../../../shared/rules/summaries'
import { ChatStreamText } from '../../answer/draft/stream-text'
import { shownVerdict } from '../../answer/model/verdict'
import { SummaryText } from '../../answer/prose/summary-text'
import { useTranslation } from '../../texts/i18n'
import { BothReplies } from '../card/final/page/reply'
import { CheckedNote } from './checked-note'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  /** Without it nothing is written any more. */
  readonly live: boolean
}

export function ReplySoFar({ view, version, live }: Props) {
  const { t } = useTranslation()
  const { synthesis, snapshot, checked } = version
  const of = { view, version }
  if (!live && synthesis !== null) return <SummaryText summary={pageOf(synthesis)} />

  const shown = shownVerdict(view, version)
  // What to choose is not said before it was checked, not even in a draft.
  const isHeldBack = shown === null && snapshot.outputScope.kind === 'choice'
  if (isHeldBack || shown?.kind === 'choicePending') {
    return <p className="note">{t('chat.tpl.choicePending')}</p>
  }
  const chosen = shown && { ...shown.verdict, checked: shown.verdict.mark === 'agreed' }
  return (
    <>
      {shown?.rival ? (
        <BothReplies {...of} verdicts={[shown.verdict, shown.rival]} />
      ) : (
        <ChatStreamText {...of} live={live} {...(chosen && { chosen })} />
      )}
      {checked !== null && <CheckedNote {...of} />}
    </>
  )
}

/** A synthesis reads as the answer would have: its conclusion, and the passages that carry it. */
function pageOf(synthesis: DeepSynthesis): Summary {
  const { lead, points } = summaryOf(synthesis)
  if (synthesis.structure === undefined) return { lead, points }
  const passages = synthesis.structure.insights.map(passageText)
  return { lead: [lead, ...passages].join('\n\n'), points: [] }
}
