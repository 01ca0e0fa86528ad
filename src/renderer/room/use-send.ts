/**
 * Sends the composer's text as a new question or as a message to the shown one. The reply can take many seconds,
 * in which the user may type on or go elsewhere; it touches only what still belongs to this send.
 */
import { useState } from 'react'
import { MESSAGE_MAX_CHARS } from '../../shared/ipc/inputs/chat'
import type { QuestionTier } from '../../shared/question/vocabulary'
import { useAppMode } from '../state/app-mode'
import { invoke } from '../state/bridge'
import { chatListChanged } from '../state/chat-list'
import { isMaterialsRefused, refusalOf } from '../state/question/refusals'
import { useLanguage } from '../texts/i18n'
import type { Attachments } from './composer/attachments'
import { composerNoteCopy } from './composer/note-copy'
import { type ChatDrafts, draftSlot, dropFiles, readDraft, writeDraft } from './drafts'
import type { RoomActions } from './use-room-actions'

type Sender = {
  /** Undefined while no question is shown. */
  readonly questionId: string | undefined
  readonly tier: QuestionTier
  readonly drafts: ChatDrafts
  readonly attachments: Attachments
  readonly actions: Pick<RoomActions, 'refuse' | 'setRefusal'>
}

export function useSend({ questionId, tier, drafts, attachments, actions }: Sender) {
  const language = useLanguage()
  const [sending, setSending] = useState(false)
  const action = questionId === undefined ? 'ask' : 'interject'

  /** Takes the trimmed text, and answers whether it went out. */
  async function send(text: string): Promise<boolean> {
    if (text.length > MESSAGE_MAX_CHARS) {
      // The main process would refuse it too, but without a word about why.
      actions.refuse({ action, reason: null, message: composerNoteCopy(language).tooLong(text.length) })
      return false
    }
    const { slot, stayed } = noteSelection()
    const paths = attachments.paths()
    const message = { text, ...attachments.payload() }
    setSending(true)
    try {
      const reply = await (questionId === undefined
        ? invoke('chat.ask', { ...message, tier, language })
        : invoke('chat.interject', { ...message, questionId, mode: 'soft' }))
      if (isMaterialsRefused(reply)) {
        if (stayed()) attachments.refused(reply.materials, paths)
        return false
      }
      if (readDraft(drafts, slot).trim() === text) writeDraft(drafts, slot, '')
      dropFiles(drafts, slot)
      if (stayed()) {
        attachments.reset()
        actions.setRefusal(null)
        if ('questionId' in reply) useAppMode.getState().openQuestion(reply.questionId)
      } else if ('questionId' in reply) chatListChanged()
      return true
    } catch (cause) {
      if (stayed()) actions.refuse(refusalOf(action, cause, language))
      return false
    } finally {
      setSending(false)
    }
  }

  return { sending, send }
}

/** The draft slot of the present selection, and a test of whether the user is still there. */
function noteSelection(): { readonly slot: string; readonly stayed: () => boolean } {
  const { chatQuestionId, newQuestions } = useAppMode.getState()
  return {
    slot: draftSlot(chatQuestionId),
    stayed() {
      const now = useAppMode.getState()
      const sameQuestion = chatQuestionId === undefined || now.chatQuestionId === chatQuestionId
      return sameQuestion && now.newQuestions === newQuestions
    },
  }
}
