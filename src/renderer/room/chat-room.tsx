/** The window's main screen: top bar, the shown question, the composer, and the basis of the answer beside them. */
import { useMemo, useRef } from 'react'
import { useStore } from 'zustand'
import { classNames } from '../controls/class-names'
import { useParts } from '../later/use-parts'
import { useAppMode } from '../state/app-mode'
import { useChatSeats, useChatWebSources } from '../state/question/chat-choices'
import { useChatQuestion } from '../state/question/chat-question'
import { ChatRoomContext } from '../state/question/refusals'
import { useTranslation } from '../texts/i18n'
import { ChatComposer } from './composer/composer'
import { useChatMaterials, useFileDrop } from './composer/use-materials'
import { Contained } from './contained'
import { type ChatDrafts, carryOver, hasBegun } from './drafts'
import { Drawer } from './drawer'
import { askedAgain, composerState, configuredSeats, questionSeats, unreadableReason } from './shown-question'
import { StreamArea } from './stream/stream-area'
import { ChatTopbar } from './top-bar/top-bar'
import { useChatPanels, useNarrow } from './use-panels'
import { useChatRoomActions } from './use-room-actions'
import { useSelectionChange } from './use-selection'
import { useSend } from './use-send'
import './chat-room.css'

/**
 * Draft text goes down as a store and is not read here, so typing does not render the room. What
 * the room does follow is the chosen question, the state of the attached files and the panels.
 */
export function ChatRoom({ drafts }: { readonly drafts: ChatDrafts }) {
  const { t } = useTranslation()
  const { chatQuestionId: chosen, openQuestion } = useAppMode()
  const question = useChatQuestion(chosen)
  const parts = useParts()
  const { view } = question
  // `view` is null for a new question and while a chosen one still loads. A question that came but
  // cannot be read keeps its `view`, so the title, the locked tier and the composer still follow
  // it, while the basis, its versions and its seats need `readable`.
  const readable = view !== null && unreadableReason(view) === null ? view : null
  const seatMenu = useChatSeats()
  const web = useChatWebSources()
  // The draft under null belongs to the new question; `askAgain` fills that same one.
  const draft = drafts.of(chosen)
  const tier = useStore(drafts.tier)

  const element = useRef<HTMLDivElement>(null)
  const narrow = useNarrow(element)
  const panels = useChatPanels(narrow, readable?.versions.length)
  const actions = useChatRoomActions(view)
  const attached = useChatMaterials(draft.attachments)
  const { sending, send } = useSend({ view, drafts, draft, actions })
  const { dropping, dragProps } = useFileDrop(draft.attachments, !sending)

  // Clears what concerned the question just left. `dismissNote` empties only the note about
  // refused files; the attached files stay.
  useSelectionChange(() => {
    panels.reset()
    actions.reset()
    draft.attachments.dismissNote()
  })

  // A readable question shows the tier it was asked with, whatever the picker holds now. Otherwise
  // the picked tier counts, and the seats come from the configured menu for that tier.
  const shownTier = readable?.tier ?? tier
  const seats = readable ? questionSeats(readable) : configuredSeats(seatMenu, tier)
  // Only an explicit false closes a question: with `run.resumable` undefined and its id not in
  // `closedIds`, this is true. A null view counts as resumable too, or the composer for a new
  // question would be told otherwise.
  const resumable = view === null || (view.run.resumable !== false && !actions.closedIds.has(view.questionId))
  // A new object on each render would make every reader of the context render along with the room.
  const context = useMemo(() => ({ resumable, refuse: actions.refuse }), [resumable, actions.refuse])

  // Moves the question into the new question's draft. Opening comes last, so that text and tier
  // are in place when the room turns there. A question without a known tier leaves the picked one
  // as it was.
  function askAgain(): void {
    if (view === null) return
    const asked = askedAgain(view)
    carryOver(draft, drafts.of(null), asked.text)
    if (asked.tier !== undefined) drafts.tier.setState(asked.tier)
    openQuestion(null)
  }

  // Stays empty until the question is readable, the later-loaded parts are there and the panel is
  // open. It is built once and placed below either in a drawer or beside the centre, depending on
  // `narrow`.
  const basis = readable && parts && panels.shown && (
    <Contained view={readable}>
      <parts.ChatBasisPanel
        view={readable}
        focusSource={panels.focusSource}
        followed={panels.followed}
        questionVersion={panels.shownVersion}
        drawer={narrow}
        onClose={panels.close}
      />
    </Contained>
  )

  return (
    <ChatRoomContext value={context}>
      <div
        className="chat-room"
        ref={element}
        data-focus-home="textarea:enabled, [data-state='closed'] .button--primary"
      >
        <div className={classNames('chat-room__centre', dropping && 'is-dropping')} {...dragProps}>
          <ChatTopbar
            title={view?.title ?? t('chat.newQuestion')}
            tier={shownTier}
            tierLocked={view !== null}
            running={view?.run.status === 'running'}
            seats={seats}
            seatMenu={seatMenu}
            web={web.enabled}
            narrow={narrow}
            onTier={(chosenTier) => drafts.tier.setState(chosenTier)}
            onWeb={web.set}
            basisShown={panels.shown}
            onBasis={readable && panels.toggle}
          />
          <div className="sheet">
            <StreamArea
              question={question}
              draft={draft}
              single={tier === 'single'}
              hasBegun={() => hasBegun(drafts.of(null))}
              interrupt={actions.interrupt}
              onCite={panels.onCite}
              onContinue={actions.continueCheck}
              onInterrupt={actions.interruptNow}
            />
            <ChatComposer
              state={composerState(view, resumable)}
              single={shownTier === 'single'}
              seats={seats}
              busy={sending || (Boolean(chosen) && view === null)}
              text={draft.text}
              forNewQuestion={!chosen}
              fromOtherDevice={view?.run.notResumableReason === 'other_device'}
              refusal={actions.refusal}
              {...attached}
              onSend={send}
              onStop={actions.stop}
              onNewQuestion={askAgain}
              onPickMaterials={draft.attachments.pick}
              onRemoveMaterial={draft.attachments.remove}
            />
          </div>
        </div>
        {narrow && basis ? <Drawer onClose={panels.close}>{basis}</Drawer> : basis}
      </div>
    </ChatRoomContext>
  )
}
