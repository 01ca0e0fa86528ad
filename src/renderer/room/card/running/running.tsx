/** A version while it runs: the reply as it is written, where it will stand, and below it, quiet, how it comes about. */
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import type { ShowSource } from '../../../answer/detail/detail-state'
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
  /**
   * It may be left undefined and is handed on as it is, so the lines that take a time must cope
   * without one.
   */
  readonly now?: number | undefined
  readonly onCite: ShowSource
}

/**
 * The rest object keeps view and version together, and most blocks below get both by one spread. A
 * prop that is added here lands in that object too, and so in those blocks, unless it is named in
 * the pattern as stage, now and onCite are.
 */
export function Running({ stage, now, onCite, ...of }: Props) {
  const { view, version } = of
  return (
    <>
      <ReplySoFar {...of} live onCite={onCite} />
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
