/** A version while it runs: the reply as it is written, where it will stand, and below it, quiet, how it comes about. */
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import { seatRows } from '../../../selectors/seat-rows'
import type { AnswerStage } from '../../../selectors/stages'
import { ReplySoFar } from '../../blocks/reply-so-far'
import { SeatRows } from '../../blocks/seat-rows'
import { ChatAutoLine } from './auto-line'
import { LongerLine, Progress } from './progress'
import { WorkSoFar } from './work-so-far'
import './running.css'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly stage: AnswerStage
  readonly now?: number | undefined
}

export function Running({ stage, now, ...of }: Props) {
  const { view, version } = of
  return (
    <>
      <ReplySoFar {...of} live />
      <div className="chat-below">
        {version.snapshot.tier !== 'single' && <Progress {...of} stage={stage} />}
        <LongerLine {...of} now={now} />
        <ChatAutoLine {...of} now={now} />
        <SeatRows view={view} rows={seatRows(view, version)} now={now} />
        <WorkSoFar {...of} stage={stage} />
      </div>
    </>
  )
}
