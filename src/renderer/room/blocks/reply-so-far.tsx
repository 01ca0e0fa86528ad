/**
 * The reply of a version without an answer, as far as it has come: as it is being written, as the checks left it, or
 * where it was cut.
 */
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import type { ShowSource } from '../../answer/detail/detail-state'
import { ChatStreamText } from '../../answer/draft/stream-text'
import { asAnswered } from '../../answer/model/as-answered'
import { isDraft, shownVerdict } from '../../answer/model/verdict'
import { stageOf } from '../../selectors/stages'
import { wasOrganisedBefore } from '../../selectors/timing'
import { breaksOff, currentVersion } from '../../selectors/version'
import { useTranslation } from '../../texts/i18n'
import { CopyReply } from '../card/final/copy-reply'
import { Final } from '../card/final/final'
import { Settling } from '../card/final/page/reply'
import { Cautioned } from './cautioned'
import { CheckedNote } from './checked-note'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  /** Without it nothing is written any more. */
  readonly live: boolean
  readonly onCite: ShowSource
}

export function ReplySoFar({ view, version, live, onCite }: Props) {
  const { t } = useTranslation()
  const { snapshot, checked } = version
  const of = { view, version }
  const organised = asAnswered(view, version)
  const mayChange = live && isDraft(view, version)
  if (organised && (!live || wasOrganisedBefore(view, version))) {
    return <Final {...organised} isDraft={mayChange} onCite={onCite} />
  }

  const shown = shownVerdict(view, version)
  // What to choose is not said before it was checked, not even in a draft.
  const isHeldBack = shown === null && snapshot.outputScope.kind === 'choice'
  if (isHeldBack || shown?.kind === 'choicePending') {
    return <p className="note">{t('chat.tpl.choicePending')}</p>
  }
  // Where the other seat gave no answer, the question's last version says so itself, further down.
  const isAlone = version === currentVersion(view) && stageOf(view, version) === 'oneSeat'
  const isLeft = !live && shown !== null && snapshot.tier !== 'single' && !isAlone
  const copy = !live && shown !== null && <CopyReply {...of} />
  const chosen = shown && { ...shown.verdict, checked: shown.verdict.mark === 'agreed' }
  return (
    <>
      <Cautioned {...of} isDraft={mayChange} onCite={onCite}>
        <Settling version={version} />
        <ChatStreamText {...of} live={live} {...(chosen && { chosen })} />
      </Cautioned>
      {!live && breaksOff(view, version) && <p className="note is-warn">{t('chat.stop.brokenOff')}</p>}
      {checked !== null || isLeft ? (
        <CheckedNote {...of}>{copy}</CheckedNote>
      ) : (
        copy && <div className="chat-behind">{copy}</div>
      )}
    </>
  )
}
