/** The reply that this user gets, whole and in one piece, with nothing about how it was made. */
import type { VersionAnswer, VersionState } from '../../../../../shared/question/version-state'
import type { QuestionView } from '../../../../../shared/question/view'
import { settlingOf } from '../../../../../shared/rules/dispute'
import { citedInReply } from '../../../../answer/detail/cited'
import { opensWithLetter } from '../../../../answer/detail/deep/outline'
import { Passages } from '../../../../answer/detail/deep/passages'
import type { DetailState } from '../../../../answer/detail/detail-state'
import { putRightLines } from '../../../../answer/model/put-right'
import { verdictOf } from '../../../../answer/model/verdict'
import { ChatProse } from '../../../../answer/prose/chat-prose'
import { inline } from '../../../../answer/prose/inline'
import { ReplyLead, SummaryText } from '../../../../answer/prose/summary-text'
import { inOrder } from '../../../../controls/in-order'
import { useTranslation } from '../../../../texts/i18n'
import { Paragraphs } from './paragraphs'

type VersionProps = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly detail: DetailState
}

type ReplyProps = VersionProps & {
  readonly answer: VersionAnswer
  /** The detail is open, and with it who proposed what. */
  readonly marked: boolean
}

export function Reply({ answer, marked, ...of }: ReplyProps) {
  const { renderCite } = citedInReply(of)
  const { t } = useTranslation()
  const verdict = verdictOf(of.view, of.version)
  if (verdict === null) return null
  const putRight = inOrder(putRightLines(t, of.version), (line) => (
    <p dir="auto">{inline(line, true, renderCite)}</p>
  ))
  const { summary, mark } = verdict
  const checked = mark === 'agreed'
  if (answer.tier === 'deep' && answer.structure) {
    return (
      <>
        {!opensWithLetter(answer.structure) && (
          <ReplyLead text={summary.lead} checked={checked} renderCite={renderCite} />
        )}
        <Passages {...of} answer={answer} structure={answer.structure} marked={marked} />
      </>
    )
  }
  if (answer.tier === 'deep' && answer.summary && answer.paragraphs?.length) {
    return (
      <SummaryText summary={summary} checked={checked} renderCite={renderCite}>
        <Paragraphs {...of} answer={answer} marked={marked} />
      </SummaryText>
    )
  }
  return (
    <>
      <Settling version={of.version} />
      <SummaryText summary={summary} checked={checked} renderCite={renderCite} />
      {putRight}
    </>
  )
}

/** What the user can do that is right whichever side of a dispute is. */
export function Settling({ version }: Pick<VersionProps, 'version'>) {
  const settling = settlingOf(version)
  return settling && <ChatProse text={settling} />
}
