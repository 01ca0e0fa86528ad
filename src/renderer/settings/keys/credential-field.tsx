/** Saves or clears one vendor's API key. The window never reads a key back; it only learns whether one is set. */
import { useId, useRef, useState } from 'react'
import type { ByokCredentialStatus } from '../../../shared/ipc/answer-types'
import { CREDENTIAL_KEY_MAX_LENGTH, CREDENTIAL_KEY_MIN_LENGTH } from '../../../shared/ipc/limits'
import { SEAT_VENDOR_LABELS, type SeatVendor } from '../../../shared/seats/seat-providers'
import { isImeKey } from '../../controls/behaviour/ime'
import { useFocusKept } from '../../controls/behaviour/use-focus-kept'
import { Button } from '../../controls/button'
import { Field, FieldError } from '../../controls/field'
import { SettingRow } from '../../controls/setting-row'
import { StateText } from '../../controls/signs'
import { invoke } from '../../state/bridge'
import { ipcErrorMessage } from '../../state/ipc-failure'
import { useLanguage } from '../../texts/i18n'
import { type SettingsCopyKey, settingsCopy } from '../settings-copy'
import './credential-field.css'

type CredentialFieldProps = {
  readonly provider: SeatVendor
  readonly hint: string | undefined
  /** Absent while it is not known. */
  readonly present: boolean | undefined
  readonly onStatus: (status: ByokCredentialStatus) => void
}

/** A failure without a reason, or with one that has no text of its own, reads as its fallback. */
type Failure = { readonly fallback: SettingsCopyKey; readonly reason?: unknown }

export function CredentialField({ provider, hint, present, onStatus }: CredentialFieldProps) {
  const language = useLanguage()
  const copy = settingsCopy(language)
  const errorId = useId()
  // The field is left uncontrolled: React would mirror a controlled value, the key, into the page's markup.
  const inputRef = useRef<HTMLInputElement>(null)
  const [work, setWork] = useState<'saving' | 'clearing'>()
  const [failure, setFailure] = useState<Failure>()
  const busy = work !== undefined
  useFocusKept(busy)

  async function change(
    request: () => Promise<unknown>,
    failed: SettingsCopyKey,
    refreshFailed: SettingsCopyKey,
  ): Promise<void> {
    setFailure(undefined)
    let fallback = failed
    try {
      await request()
      fallback = refreshFailed
      onStatus(await invoke('credentials.status', {}))
    } catch (reason) {
      setFailure({ fallback, reason })
    }
    setWork(undefined)
  }

  function save(): void {
    const input = inputRef.current
    if (input === null) return
    const value = keyIn(input.value)
    if (value.length < CREDENTIAL_KEY_MIN_LENGTH || value.length > CREDENTIAL_KEY_MAX_LENGTH) {
      setFailure({ fallback: 'keyLength' })
      input.focus()
      return
    }
    const store = async () => {
      await invoke('credentials.set', { provider, value })
      input.value = ''
    }
    setWork('saving')
    void change(store, 'saveFailed', 'statusRefreshFailed')
  }

  /** A user who has mistyped a new key wants to clear that one, not the stored one. */
  function clear(): void {
    const input = inputRef.current
    if (input !== null && input.value !== '') {
      input.value = ''
      setFailure(undefined)
      input.focus()
      return
    }
    setWork('clearing')
    void change(() => invoke('credentials.clear', { provider }), 'clearFailed', 'clearStatusRefreshFailed')
  }

  const vendor = SEAT_VENDOR_LABELS[provider].company
  const bounds = {
    min: String(CREDENTIAL_KEY_MIN_LENGTH),
    max: CREDENTIAL_KEY_MAX_LENGTH.toLocaleString(language),
  }
  const presence = <StateText state={present ? 'ok' : 'none'}>{copy(presenceWord(present))}</StateText>
  return (
    <SettingRow title={vendor} description={presence} card={false} className="key-field" busy={busy}>
      <Field
        ref={inputRef}
        type="password"
        autoComplete="off"
        maxLength={CREDENTIAL_KEY_MAX_LENGTH}
        aria-label={copy('keyLabel', { vendor })}
        placeholder={copy(present ? 'replaceKey' : 'enterKey')}
        errorId={failure && errorId}
        disabled={busy}
        onInput={() => setFailure(undefined)}
        onKeyDown={(event) => event.key === 'Enter' && !isImeKey(event) && save()}
      />
      <Button disabled={busy} onClick={save}>
        {copy(work === 'saving' ? 'savingKey' : 'saveKey')}
      </Button>
      {present ? (
        // The second click of a double click would go on to the stored key.
        <Button look="quiet" disabled={busy} onClick={({ detail }) => detail < 2 && clear()}>
          {copy(work === 'clearing' ? 'clearingKey' : 'clearKey')}
        </Button>
      ) : (
        <span className="key-field__slot" />
      )}
      {hint !== undefined && <p className="note">{hint}</p>}
      {failure !== undefined && (
        <FieldError id={errorId}>
          {ipcErrorMessage(failure.reason, language, copy(failure.fallback, bounds))}
        </FieldError>
      )}
    </SettingRow>
  )
}

/** The key without the quotation marks in which files of settings keep one, and which no key has. */
function keyIn(entry: string): string {
  const text = entry.trim()
  return /^["'“].*["'”]$/.test(text) ? text.slice(1, -1).trim() : text
}

function presenceWord(present: boolean | undefined): SettingsCopyKey {
  if (present === undefined) return 'detecting'
  return present ? 'isSet' : 'notSet'
}
