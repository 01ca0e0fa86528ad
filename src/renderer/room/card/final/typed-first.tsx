/** A draft that is still being typed when the answer lands is finished first; then the answer takes its place. */
import { type ReactNode, useState } from 'react'
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import type { ShowSource } from '../../../answer/detail/detail-state'
import { revealKey, revealOf } from '../../../answer/draft/frame-store'
import { backlogOf } from '../../../answer/draft/reveal'
import { ChatStreamText } from '../../../answer/draft/stream-text'
import { draftOf } from '../../../answer/model/verdict'
import { Cautioned } from '../../blocks/cautioned'

type Props = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly onCite: ShowSource
  readonly children: ReactNode
}

export function TypedFirst({ view, version, onCite, children }: Props) {
  const [finished, setFinished] = useState(false)
  const reveal = revealOf(revealKey(view.questionId, version.snapshot.questionVersion))
  // A draft that still grew would push down the message that the user has sent since.
  const isFollowed = view.snapshot.additions.length > version.snapshot.additions.length
  if (finished || isFollowed || !reveal?.live || backlogOf(reveal) <= 0) return children
  const draft = draftOf(view, version)
  if (draft === null) return children
  return (
    <Cautioned view={view} version={version} isDraft={version.snapshot.tier !== 'single'} onCite={onCite}>
      <ChatStreamText
        view={view}
        version={version}
        live
        chosen={{ ...draft, checked: false }}
        finishing
        onDone={() => setFinished(true)}
      />
    </Cautioned>
  )
}
