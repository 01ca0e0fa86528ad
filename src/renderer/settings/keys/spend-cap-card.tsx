/** The dollar amount at which a question is paused: one default, and an override for each vendor. */
import { useId, useState } from 'react'
import { SEAT_VENDOR_LABELS, selectableSeatVendors } from '../../../shared/seats/seat-providers'
import {
  apiSpendCapUsdFor,
  DEFAULT_API_SPEND_CAP_USD,
  MAX_API_SPEND_CAP_USD,
  validApiSpendCapUsd,
} from '../../../shared/settings'
import { isImeKey } from '../../controls/behaviour/ime'
import { Field, FieldError } from '../../controls/field'
import { Notice } from '../../controls/notice'
import { SettingGroup, SettingRow } from '../../controls/setting-row'
import { StateText } from '../../controls/signs'
import { ipcErrorMessage } from '../../state/ipc-failure'
import { useTranslation } from '../../texts/i18n'
import { useSettingsCopy } from '../settings-copy'
import { useSpendCaps } from './use-spend-caps'
import './spend-cap-card.css'

export function SpendCapCard() {
  const { t, i18n } = useTranslation('settings')
  const copy = useSettingsCopy()
  const { defaultCap, overrides, loadFailure, saveDefault, saveOverride } = useSpendCaps()
  // One name for the whole card, so at most one row carries the mark of a finished save.
  const [savedField, setSavedField] = useState<string>()
  const markOf = (field: string) => ({
    marked: savedField === field,
    // Taking the mark away clears it whichever row holds it: typing in one row also removes the
    // 'Saved' of another.
    onMark: (marked: boolean) => setSavedField(marked ? field : undefined),
  })

  return (
    <SettingGroup title={copy('capTitle')} description={copy('capHint')}>
      <div className="card">
        <CapRow
          title={copy('capDefault')}
          placeholder={String(DEFAULT_API_SPEND_CAP_USD)}
          amount={defaultCap}
          onSave={saveDefault}
          {...markOf('default')}
        />
        {selectableSeatVendors(false).map((vendor) => (
          <CapRow
            key={vendor}
            title={SEAT_VENDOR_LABELS[vendor].company}
            description={copy('capEffective', {
              value: apiSpendCapUsdFor(defaultCap, overrides, vendor).toFixed(2),
            })}
            placeholder={copy('capDefaultPlaceholder')}
            amount={overrides[vendor]}
            onSave={(amount) => saveOverride(vendor, amount)}
            onRemove={() => saveOverride(vendor, undefined)}
            {...markOf(vendor)}
          />
        ))}
      </div>
      {loadFailure !== undefined && (
        <Notice tone="bad">
          {ipcErrorMessage(loadFailure.reason, i18n.language, t('settingsResourceFailed'))}
        </Notice>
      )}
    </SettingGroup>
  )
}

type CapRowProps = {
  readonly title: string
  readonly description?: string
  readonly placeholder: string
  readonly amount: number | undefined
  readonly onSave: (amount: number) => Promise<void>
  /** For an emptied field. Without it, the field must hold an amount. */
  readonly onRemove?: () => Promise<void>
  /** This is the field that saved last. */
  readonly marked: boolean
  /**
   * Called with false when the user types or a save starts, and with true once the write has
   * succeeded.
   */
  readonly onMark: (marked: boolean) => void
}

/**
 * Holds typed text apart from the stored amount until it is saved. Blur and Enter both go through
 * `save`, which asks `writeFor` for the write and shows a refusal or a failure below the field.
 */
function CapRow({ title, description, placeholder, amount, onSave, onRemove, marked, onMark }: CapRowProps) {
  const { t, i18n } = useTranslation('settings')
  const copy = useSettingsCopy()
  const errorId = useId()
  // Undefined means that nothing unsaved was typed, and the field shows the stored amount. An
  // empty string is different: the user has emptied the field, and it must stay empty.
  const [pending, setPending] = useState<string>()
  const [error, setError] = useState('')

  async function save(): Promise<void> {
    // Passing through a field without typing writes nothing, and neither does the blur that
    // follows a finished save by Enter.
    if (pending === undefined) return
    onMark(false)
    const write = writeFor(pending, { onSave, onRemove })
    // Picked beforehand but used only if there is no write. '0' and '0.00' get the text on zero;
    // '-1' has no amount at all and gets the one on the range.
    const refusal = amountIn(pending) === 0 ? 'capZero' : 'capInvalid'
    // An accepted text clears the old error before its write begins.
    setError(write === undefined ? copy(refusal, { max: String(MAX_API_SPEND_CAP_USD) }) : '')
    if (write === undefined) return
    try {
      await write()
      // What was typed during the save is still to be saved.
      setPending((now) => (now === pending ? undefined : now))
      // Reached only after the write has succeeded, so a failed save is never marked as saved.
      onMark(true)
    } catch (reason) {
      // The typed text stays in `pending`, so the next blur or Enter tries it again.
      setError(ipcErrorMessage(reason, i18n.language, t('settingSaveFailed')))
    }
  }

  return (
    <SettingRow title={title} description={description} card={false} className="cap-field">
      {marked && (
        <StateText state="ok" className="note" role="status">
          {copy('capSaved')}
        </StateText>
      )}
      <span className="is-muted">$</span>
      <Field
        inputMode="decimal"
        aria-label={title}
        placeholder={placeholder}
        value={pending ?? amount?.toString() ?? ''}
        errorId={error === '' ? undefined : errorId}
        onChange={({ target }) => {
          // Kept as typed, not as a number: a half-typed '1.' would otherwise lose its point.
          setPending(target.value)
          onMark(false)
        }}
        onBlur={save}
        onKeyDown={(event) => event.key === 'Enter' && !isImeKey(event) && save()}
      />
      {error !== '' && <FieldError id={errorId}>{error}</FieldError>}
    </SettingRow>
  )
}

/** A comma may stand before the cents or between the thousands; where it could be neither, there is no amount. */
function amountIn(text: string): number | undefined {
  const typed = text.trim()
  // Groups of exactly three digits after a first group that does not start with 0. '1,000' and
  // '1,000.50' match; '0,005' does not.
  const hasThousands = /^[1-9]\d{0,2}(,\d{3})+(\.\d*)?$/.test(typed)
  // Otherwise a comma becomes a point only before one or two last digits: '1,50' turns into
  // '1.50'. In '0,005' the comma stays, and '1,2,3' becomes '1,2.3'; the next test refuses both.
  const plain = hasThousands ? typed.replaceAll(',', '') : typed.replace(/,(?=\d{1,2}$)/, '.')
  // The pattern comes before `Number`, which would read '1e3' as 1000 and '0x10' as 16. '5.' and
  // '.5' are accepted.
  return /^(\d+\.?\d*|\.\d+)$/.test(plain) ? Number(plain) : undefined
}

/** The write that a typed text asks for; undefined when the text is refused. */
function writeFor(
  text: string,
  { onSave, onRemove }: Pick<CapRowProps, 'onSave' | 'onRemove'>,
): (() => Promise<void>) | undefined {
  // An emptied field asks for the removal of an override. The default cap has no `onRemove`, so
  // the undefined returned here refuses the empty text.
  if (text.trim() === '') return onRemove
  const amount = amountIn(text)
  // The first half stops both undefined and 0, so a zero never reaches the check of the range.
  return amount && validApiSpendCapUsd(amount) ? () => onSave(amount) : undefined
}
