/**
 * Sends the composer's text as a new question or as a message to the shown one. The reply can take many seconds,
 * in which the user may type on or go elsewhere; it touches only what still belongs to this send. The room is gone
 * while the settings are shown, so the send is kept with the drafts, and its end waits there for the next room.
 */
import { useEffect, useEffectEvent } from 'react'
import { createStore, type StoreApi, useStore } from 'zustand'
import { MESSAGE_MAX_CHARS } from '../../shared/ipc/inputs/chat'
import type { MaterialView } from '../../shared/question/materials'
import type { QuestionTier } from '../../shared/question/vocabulary'
import { useAppMode } from '../state/app-mode'
import { invoke } from '../state/bridge'
import { chatListChanged } from '../state/chat-list'
import { isMaterialsRefused, type RoomRefusal, refusalOf } from '../state/question/refusals'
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

type Outcome =
  | { readonly kind: 'sent' }
  | { readonly kind: 'refused'; readonly refusal: RoomRefusal }
  | {
      readonly kind: 'filesRefused'
      readonly views: readonly MaterialView[]
      readonly paths: readonly string[]
    }

/** Where a send began. Each room has attachments of its own. */
type Origin = ReturnType<typeof noteSelection> & { readonly attachments: Attachments }

type EndedSend = { readonly origin: Origin; readonly outcome: Outcome }

/** `ended` until a room has taken note of it. */
type Sends = { readonly sending: boolean; readonly ended: EndedSend | null }

const sendsByDrafts = new WeakMap<ChatDrafts, StoreApi<Sends>>()

export function useSend({ questionId, tier, drafts, attachments, actions }: Sender) {
  const language = useLanguage()
  const sends = sendsOf(drafts)
  const { sending, ended } = useStore(sends)
  const action = questionId === undefined ? 'ask' : 'interject'

  const show = useEffectEvent(({ origin, outcome }: EndedSend) => {
    if (!concerns(origin, attachments)) return
    if (outcome.kind === 'refused') return actions.refuse(outcome.refusal)
    if (outcome.kind === 'filesRefused') return attachments.refused(outcome.views, outcome.paths)
    attachments.reset()
    actions.setRefusal(null)
  })
  useEffect(() => {
    if (ended === null) return
    sends.setState({ ended: null })
    show(ended)
  }, [sends, ended])

  async function deliver(text: string, { slot, stayed }: Origin): Promise<Outcome> {
    const paths = attachments.paths()
    const message = { text, ...attachments.payload() }
    const reply = await (questionId === undefined
      ? invoke('chat.ask', { ...message, tier, language })
      : invoke('chat.interject', { ...message, questionId, mode: 'soft' }))
    if (isMaterialsRefused(reply)) return { kind: 'filesRefused', views: reply.materials, paths }

    if (readDraft(drafts, slot).trim() === text) writeDraft(drafts, slot, '')
    dropFiles(drafts, slot)
    if ('questionId' in reply) {
      if (stayed()) useAppMode.getState().openQuestion(reply.questionId)
      else chatListChanged()
    }
    return { kind: 'sent' }
  }

  /** Takes the trimmed text. */
  async function send(text: string): Promise<void> {
    if (text.length > MESSAGE_MAX_CHARS) {
      // The main process would refuse it too, but without a word about why.
      actions.refuse({ action, reason: null, message: composerNoteCopy(language).tooLong(text.length) })
      return
    }
    const origin = { ...noteSelection(), attachments }
    sends.setState({ sending: true })
    const outcome = await deliver(text, origin).catch(
      (cause): Outcome => ({ kind: 'refused', refusal: refusalOf(action, cause, language) }),
    )
    sends.setState({ sending: false, ended: { origin, outcome } })
  }

  return { sending, send, sendEnded: () => whenIdle(sends) }
}

/** Resolves once no send is under way and a room has taken note of the last one. */
function whenIdle(sends: StoreApi<Sends>): Promise<void> {
  return new Promise((resolve) => {
    const look = ({ sending, ended }: Sends) => {
      if (sending || ended !== null) return
      stopLooking()
      resolve()
    }
    const stopLooking = sends.subscribe(look)
    look(sends.getState())
  })
}

function sendsOf(drafts: ChatDrafts): StoreApi<Sends> {
  const sends = sendsByDrafts.get(drafts) ?? createStore<Sends>(() => ({ sending: false, ended: null }))
  sendsByDrafts.set(drafts, sends)
  return sends
}

/** From the settings, "New question" is the only way back to an unsent question, so there it is no moving away. */
function concerns(origin: Origin, roomAttachments: Attachments): boolean {
  return origin.attachments === roomAttachments ? origin.stayed() : origin.slot === noteSelection().slot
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
