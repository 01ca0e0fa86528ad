/** The scrolling part of the sheet: the chosen question, or what stands there in its place. */
import { useEffect, useEffectEvent } from 'react'
import { LinkButton } from '../../controls/button'
import { Notice } from '../../controls/notice'
import { useParts } from '../../later/use-parts'
import { useAppMode } from '../../state/app-mode'
import { useChatList } from '../../state/chat-list'
import type { ChatListState } from '../../state/chat-list-store'
import type { ChatQuestionState } from '../../state/question/chat-question'
import { useTranslation } from '../../texts/i18n'
import { Contained } from '../contained'
import type { Draft } from '../drafts'
import { unreadableReason } from '../shown-question'
import type { StreamProps } from './chat-stream'
import { EmptyRoom } from './empty-room'
import { useWayOn } from './use-way-on'
import './stream.css'

type StreamAreaProps = Omit<StreamProps, 'view' | 'stopCause'> & {
  readonly question: ChatQuestionState
  /** What is written below it. */
  readonly draft: Draft
  /** The next question would be of the single tier. */
  readonly single: boolean
  /** Whether the user has typed or attached something for a new question. */
  readonly hasBegun: () => boolean
}

export function StreamArea({ question, single, hasBegun, ...rest }: StreamAreaProps) {
  const { view, failed, stopCause } = question
  const { t } = useTranslation()
  const chosen = useAppMode((mode) => mode.chatQuestionId)
  const list = useChatList()
  const parts = useParts()
  const scrolling = useWayOn(question)
  useFirstChoice(list, hasBegun)

  return (
    // The key gives each question a scroll position and toggles of its own.
    <div className="chat-stream" key={chosen} {...scrolling}>
      {!chosen && !list.failed ? (
        <EmptyRoom single={single} />
      ) : (
        <div className="column">
          {list.failed && <ListFailure onRetry={list.retry} />}
          {view === null && failed && (
            <Notice tone="warn">{t('chat.restart.reason.state_unreadable')}</Notice>
          )}
          {view !== null && parts !== null && (
            <Contained view={view} fallback={<Notice tone="bad">{t('rendererError.title')}</Notice>}>
              <parts.ShownQuestion view={view} stopCause={stopCause} {...rest} />
            </Contained>
          )}
        </div>
      )}
      {view !== null && unreadableReason(view) === null && <i className="chat-stream__room" />}
      <i className="chat-stream__ground" />
    </div>
  )
}

/**
 * At start the newest question opens, or a new one when there is none. Nothing opens
 * - if the user has begun to ask before the list came: the rest of their words would go to the old question
 * - while questions are missing from the list: its first one may be old.
 */
function useFirstChoice(
  { loaded, failed, indexing, incomplete, items }: ChatListState,
  hasBegun: () => boolean,
): void {
  const isAsking = useEffectEvent(hasBegun)
  const newest = items[0]?.questionId ?? null
  const known = loaded && !failed && !incomplete && !(indexing && newest === null)
  useEffect(() => {
    const { chatQuestionId, openQuestion } = useAppMode.getState()
    if (known && chatQuestionId === undefined && !isAsking()) openQuestion(newest)
  }, [known, newest])
}

function ListFailure({ onRetry }: { readonly onRetry: () => void }) {
  const { t } = useTranslation()
  return (
    <Notice tone="warn" role="status">
      {t('chat.list.title') + t('chat.dot') + t('chat.material.reason.unreadable')}{' '}
      <LinkButton onClick={onRetry}>{t('chat.failure.retry')}</LinkButton>
    </Notice>
  )
}
