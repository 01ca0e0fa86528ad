/** The strip at the foot of the room. It alone follows the typed text, so that a key renders nothing but the strip. */
import { Plus } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { type StoreApi, useStore } from 'zustand'
import { CHAT_MATERIAL_LIMITS } from '../../../shared/material-limits'
import { isImeKey } from '../../controls/behaviour/ime'
import { Button, IconButton } from '../../controls/button'
import { Notice } from '../../controls/notice'
import { useAppMode } from '../../state/app-mode'
import type { RoomRefusal } from '../../state/question/refusals'
import { useTranslation } from '../../texts/i18n'
import type { ComposerState, TopbarSeats } from '../shown-question'
import type { DropNote, MaterialPreviews } from './attachments'
import { useFieldText } from './field-text'
import { DropNotice, MaterialList } from './material-list'
import { NoKeyHint, OfflineNote, RefusalNotice, usePasteNote } from './notes'
import './composer.css'

type ComposerProps = {
  readonly state: ComposerState
  readonly single: boolean
  /** Who is to answer. Null while it is not known. */
  readonly seats: TopbarSeats | null
  /** A send is under way, or the chosen question still loads. */
  readonly busy: boolean
  /** Of the shown draft. Besides the keyboard, a send that went out changes it. */
  readonly text: StoreApi<string>
  readonly forNewQuestion: boolean
  readonly fromOtherDevice: boolean
  readonly previews: MaterialPreviews
  /** The state of an attached file that cannot be sent. */
  readonly blockedBy: 'rejected' | 'reading' | undefined
  readonly dropNote: DropNote | null
  readonly refusal: RoomRefusal | null
  readonly onSend: (text: string) => void
  readonly onStop: () => void
  readonly onNewQuestion: () => void
  readonly onPickMaterials: () => void
  readonly onRemoveMaterial: (path: string) => void
}

const LIMITS_IN_HINT = Object.freeze({
  max: CHAT_MATERIAL_LIMITS.maxFiles,
  mb: CHAT_MATERIAL_LIMITS.maxFileBytes / 1_000_000,
})

export function ChatComposer(props: ComposerProps) {
  const { state, single, busy, text, forNewQuestion, blockedBy, dropNote, refusal } = props
  const { t } = useTranslation()
  const field = useRef<HTMLTextAreaElement>(null)
  const paste = usePasteNote()
  const closed = state === 'closed'
  const isBlank = useStore(text, (typed) => typed.trim() === '')
  useFieldText(field, text)

  const isShown = useRef(false)
  useEffect(() => {
    const isLeftAlone = !isShown.current && isSearching()
    isShown.current = true
    if (!closed && ((forNewQuestion && !isLeftAlone) || hasClicked())) field.current?.focus()
  }, [forNewQuestion, closed])
  // From one new question to the next the draft stays the same, and a question that is shown can be clicked again.
  useEffect(
    () =>
      useAppMode.subscribe((now, before) => {
        const isLeftAlone = before.chatQuestionId === undefined && isSearching()
        if ((now.chatQuestionId === null && !isLeftAlone) || hasClicked()) field.current?.focus()
      }),
    [],
  )

  const canSend = !isBlank && !busy && !blockedBy && !closed

  function send(): void {
    if (canSend) props.onSend(text.getState().trim())
  }

  function sendOnEnter(event: KeyboardEvent): void {
    if (event.key !== 'Enter' || event.shiftKey || isImeKey(event)) return
    event.preventDefault()
    send()
  }

  /** After a click on a button here the user types on. The button may also vanish with it, and take the focus along. */
  function backToField(): void {
    field.current?.focus()
  }

  return (
    <div
      className="composer"
      data-state={state}
      // When a file is removed by keyboard, the focus goes to the next one: in the field another Enter would send.
      data-focus-home=".material button, textarea:enabled, [data-state='closed'] .button--primary"
    >
      <MaterialList
        previews={props.previews}
        onRemove={(path, clicks) => {
          // The second click of a double click would meet the next file, which has moved there.
          if (clicks !== 2) props.onRemoveMaterial(path)
          if (clicks > 0) backToField()
        }}
      />
      {dropNote !== null && <DropNotice note={dropNote} />}
      {refusal !== null && <RefusalNotice refusal={refusal} />}
      {refusal === null && closed && (
        <Notice>
          {t(props.fromOtherDevice ? 'chat.composer.otherDeviceNote' : 'chat.composer.closedNote')}
        </Notice>
      )}
      <NoKeyHint seats={closed ? null : props.seats} />
      <OfflineNote />
      {paste.note}
      <div className="composer__input">
        <IconButton
          icon={Plus}
          label={t('chat.composer.materials')}
          title={t('chat.composer.materialsHint', LIMITS_IN_HINT)}
          disabled={busy || closed}
          onClick={() => {
            props.onPickMaterials()
            backToField()
          }}
        />
        <textarea
          ref={field}
          rows={1}
          dir="auto"
          aria-label={t('chat.composer.label')}
          placeholder={t(
            `chat.composer.placeholder.${single && state === 'running' ? 'runningSingle' : state}`,
          )}
          disabled={closed}
          onChange={(event) => text.setState(event.target.value)}
          onKeyDown={sendOnEnter}
          onPaste={paste.onPaste}
        />
      </div>
      <ComposerFoot
        state={state}
        canSend={canSend}
        blockedBy={blockedBy}
        onSend={() => {
          send()
          backToField()
        }}
        onStop={() => {
          props.onStop()
          backToField()
        }}
        onNewQuestion={props.onNewQuestion}
      />
    </div>
  )
}

/** At the start the composer, and after it the list, may come while the user types into the search already. */
function isSearching(): boolean {
  return document.activeElement instanceof HTMLInputElement
}

/** A user who opens questions by keyboard stays in the list. */
function hasClicked(): boolean {
  return document.activeElement?.matches('button:not(:focus-visible)') ?? false
}

type FootProps = Pick<ComposerProps, 'state' | 'blockedBy' | 'onStop' | 'onNewQuestion'> & {
  readonly canSend: boolean
  readonly onSend: () => void
}

function ComposerFoot({ state, canSend, blockedBy, onSend, onStop, onNewQuestion }: FootProps) {
  const { t } = useTranslation()
  return (
    <div className="composer__foot">
      <p>{t(blockedBy ? `chat.composer.blocked.${blockedBy}` : 'chat.composer.note')}</p>
      {state === 'running' && (
        <Button className="composer__stop" onClick={onStop}>
          {t('chat.composer.stop')}
        </Button>
      )}
      {state === 'closed' ? (
        <Button look="primary" onClick={onNewQuestion}>
          {t('chat.composer.newQuestion')}
        </Button>
      ) : (
        <Button
          look="primary"
          className="composer__send"
          title={blockedBy && t(`chat.composer.blocked.${blockedBy}`)}
          disabled={!canSend}
          onClick={onSend}
        >
          {t('chat.composer.send')}
        </Button>
      )}
    </div>
  )
}
