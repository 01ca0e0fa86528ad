/**
 * Sends the composer's text as a new question or as a message to the shown one. The reply can take many seconds,
 * in which the user may type on or go elsewhere; it touches only the draft that was sent. The room is gone while the
 * settings are shown, so how a send ended is kept with the drafts until the draft that was sent is shown again.
 */
import { useEffect, useEffectEvent } from 'react'
import { useStore } from 'zustand'
import { MESSAGE_MAX_CHARS } from '../../shared/ipc/limits'
import type { QuestionView } from '../../shared/question/view'
import { useAppMode } from '../state/app-mode'
import { invoke } from '../state/bridge'
import { chatListChanged } from '../state/chat-list'
import { useListSearch } from '../state/list-search'
import { isMaterialsRefused, type RoomRefusal, refusalOf } from '../state/question/refusals'
import { useLanguage } from '../texts/i18n'
import { composerNoteCopy } from './composer/note-copy'
import type { ChatDrafts, Draft } from './drafts'
import type { RoomActions } from './use-room-actions'

type Sender = {
  /** Null while no question is shown. */
  readonly view: QuestionView | null
  readonly drafts: ChatDrafts
  /** The shown one. */
  readonly draft: Draft
  readonly actions: Pick<RoomActions, 'refuse' | 'setRefusal'>
}

export function useSend({ view, drafts, draft, actions }: Sender) {
  const questionId = view?.questionId
  const language = useLanguage()
  const { sending, ended } = useStore(drafts.sends)
  const action = questionId === undefined ? 'ask' : 'interject'

  const show = useEffectEvent((refusal: RoomRefusal | null) => {
    if (refusal === null) actions.setRefusal(null)
    else actions.refuse(refusal)
  })
  useEffect(() => {
    if (ended?.draft !== draft) return
    drafts.sends.setState({ ended: null })
    show(ended.refusal)
  }, [drafts, draft, ended])

  async function deliver(text: string): Promise<void> {
    const { attachments } = draft
    const paths = attachments.paths()
    const before = useAppMode.getState()
    const message = { text, ...attachments.payload() }
    const read = draft.begunOn.getState()
    const begunOn = read?.version === view?.snapshot.questionVersion ? read?.slot : undefined
    // Else the list would lack the new question. Once the reply is there, the user may be searching again.
    if (questionId === undefined) useListSearch.setState('')
    const reply = await (questionId === undefined
      ? invoke('chat.ask', { ...message, tier: drafts.tier.getState(), language })
      : invoke('chat.interject', { ...message, questionId, mode: 'soft', begunOn }))
    if (isMaterialsRefused(reply)) return attachments.refused(reply.materials, paths)

    draft.begunOn.setState(null, true)
    // What was typed since is the next message. If the user has changed the sent text itself, all of it stays.
    const typed = draft.text.getState().trimStart()
    if (typed.startsWith(text)) draft.text.setState(typed.slice(text.length).trimStart())
    attachments.remove(...paths)
    attachments.dismissNote()
    if (!('questionId' in reply)) return
    const now = useAppMode.getState()
    // If the user has opened another new question since, the draft belongs to that one by now.
    const isNewest = now.newQuestions === before.newQuestions
    if (isNewest) drafts.handOn(reply.questionId)
    const isElsewhere = before.chatQuestionId !== undefined && before.chatQuestionId !== now.chatQuestionId
    if (isNewest && !isElsewhere) now.openQuestion(reply.questionId)
    else chatListChanged()
  }

  /** Takes the trimmed text. */
  async function send(text: string): Promise<void> {
    if (text.length > MESSAGE_MAX_CHARS) {
      // The main process would refuse it too, but without a word about why.
      actions.refuse({ action, reason: null, message: composerNoteCopy(language).tooLong(text.length) })
      return
    }
    drafts.sends.setState({ sending: true })
    const refusal = await deliver(text).then(
      () => null,
      (cause) => refusalOf(action, cause, language),
    )
    drafts.sends.setState({ sending: false, ended: { draft, refusal } })
  }

  return { sending, send }
}
