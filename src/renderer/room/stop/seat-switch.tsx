/** Hands a seat that failed to another vendor, whose model then does what the seat still owes. */
import { useContext, useEffect, useState } from 'react'
import type { IpcAnswers } from '../../../shared/ipc/answer-types'
import type { QuestionView } from '../../../shared/question/view'
import { type Language, otherSlot, type SeatSlot } from '../../../shared/question/vocabulary'
import type { SeatProvider } from '../../../shared/seats/seat-providers'
import { useFocusKept } from '../../controls/behaviour/use-focus-kept'
import { Button } from '../../controls/button'
import { Select } from '../../controls/field'
import { Notice } from '../../controls/notice'
import { invoke } from '../../state/bridge'
import { followCatalogLists, useModelCatalogSnapshot } from '../../state/catalog/catalog-store'
import { freshTagFor } from '../../state/catalog/catalog-view'
import { useOnceAllowed } from '../../state/consent-answer'
import { ChatRoomContext, closesQuestion, refusalOf } from '../../state/question/refusals'
import { type Translate, useLanguage, useTranslation } from '../../texts/i18n'
import { reasonText } from '../../texts/labels/failures'
import { offerableSeatSwitchOptions, optionKey, optionLabel, type SwitchCredentials } from './switch-options'

/**
 * `satisfies` makes the compiler ask for every language and still keeps the exact type of each
 * entry, so that `apply` and `failedWith` can be called as functions.
 */
const SEAT_SWITCH_COPY = Object.freeze({
  en: {
    label: 'Switch this seat to',
    apply: (seat: string) => `Switch to ${seat} & continue`,
    noneAvailable: 'There is no seat to switch to right now:',
    failedWith: (error: string) => `The switch did not take effect: ${error}`,
    accessApi: 'API',
  },
  zh: {
    label: '把这一席换成',
    apply: (seat: string) => `换成 ${seat} 并继续`,
    noneAvailable: '现在没有可以换过去的席位：',
    failedWith: (error: string) => `换席未生效：${error}`,
    accessApi: 'API',
  },
} satisfies Record<Language, unknown>)

/**
 * The options are worked out anew at each render from the view, the stored keys and the catalog.
 * All hooks stand above the first early return, because React needs them to run in the same order
 * each time.
 */
export function ChatSeatSwitch({ view, slot }: { readonly view: QuestionView; readonly slot: SeatSlot }) {
  // The second namespace is needed for the `settings:` key further down.
  const { t } = useTranslation(['translation', 'settings'])
  const copy = SEAT_SWITCH_COPY[useLanguage()]
  const credentials = useCredentials()
  const catalog = useModelCatalogSnapshot()
  // Holds the key of an option and not the option itself, as the list is rebuilt at each render.
  // Until the user picks one it is empty.
  const [choice, setChoice] = useState('')
  const { busy, error, switchTo } = useSeatSwitch(view.questionId, slot)
  // Before the first answer nothing is drawn; otherwise the note that no seat is available could
  // show up too early.
  if (credentials === null) return null

  const current = view.seats[slot].provider
  const partner = view.seats[otherSlot(slot)].provider
  const options = offerableSeatSwitchOptions({ current, partner, credentials, catalog })
  // When the chosen option drops out of the list, for instance after the keys were read again, the
  // first one takes its place. The button uses this same value, so it sends what the list shows.
  const selected = options.find((option) => optionKey(option) === choice) ?? options[0]
  if (selected === undefined) return <p className="note">{copy.noneAvailable}</p>

  const newTag = t('settings:modelCatalog.newTag')
  return (
    <div className="chat-seat-switch stack">
      {/* biome-ignore lint/a11y/noLabelWithoutControl: Select is the control */}
      <label className="row">
        {copy.label}
        <Select
          value={optionKey(selected)}
          disabled={busy}
          onChange={({ target }) => setChoice(target.value)}
        >
          {options.map((option) => (
            <option key={optionKey(option)} value={optionKey(option)}>
              {optionLabel(option, copy.accessApi, freshTagFor(catalog, option, newTag))}
            </option>
          ))}
        </Select>
      </label>
      {view.tier !== 'single' && <p className="note">{t('chat.seatSwitch.hint')}</p>}
      <div className="row">
        <Button disabled={busy} onClick={() => switchTo(selected)}>
          {copy.apply(optionLabel(selected, copy.accessApi))}
        </Button>
      </div>
      {error !== null && <Notice tone="bad">{error}</Notice>}
    </div>
  )
}

/** Null until the first answer. Read again when the lists of models change, as they do after a new key. */
function useCredentials(): SwitchCredentials | null {
  const [credentials, setCredentials] = useState<SwitchCredentials | null>(null)
  useEffect(() => {
    // Counts the reads, as two may overlap. If read 2 answers before read 1, its result is kept,
    // and the late answer of read 1 is dropped because 1 is no longer `newest`.
    let newest = 0
    const read = async () => {
      const request = ++newest
      // Where nothing is known of the keys, no vendor is offered.
      const stored = await invoke('credentials.status', {}).catch(() => ({}))
      if (request === newest) setCredentials(stored)
    }
    void read()
    // What this returns is handed to React as the effect's cleanup.
    return followCatalogLists(read)
  }, [])
  return credentials
}

function useSeatSwitch(questionId: string, slot: SeatSlot) {
  const { t } = useTranslation()
  const language = useLanguage()
  const { refuse } = useContext(ChatRoomContext)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  useFocusKept(busy)
  const onceAllowed = useOnceAllowed()

  // Both outcomes end in `error`: an answer may still tell of a shortfall, and a thrown cause
  // becomes a refusal. The old error is cleared first, so it does not stand beside a new attempt.
  const switchTo = async (seat: SeatProvider) => {
    setBusy(true)
    setError(null)
    try {
      setError(shortfallText(t, await invoke('chat.switchSeat', { questionId, slot, seat })))
    } catch (cause) {
      const refusal = refusalOf('switchSeat', cause, language)
      // A refusal that closes the question concerns the whole room and is passed up through the
      // context. Any other is shown beside the button.
      if (closesQuestion(refusal)) refuse(refusal)
      else setError(SEAT_SWITCH_COPY[language].failedWith(reasonText(t, refusal)))
      // Stands apart from the branch above, so it applies wherever the refusal was shown. The
      // repeat asks for the same seat, even if another has been picked in the list since.
      if (refusal.awaitsConsent) onceAllowed(() => void switchTo(seat))
    }
    // Reached after success and failure alike, which makes the list and the button usable again.
    setBusy(false)
  }
  return { busy, error, switchTo }
}

/** Null when the new seat has gone to work. */
function shortfallText(
  t: Translate,
  { switched, reason, resumed }: IpcAnswers['chat.switchSeat'],
): string | null {
  // Every reason other than `running` shares the second text.
  if (!switched) return t(reason === 'running' ? 'chat.seatSwitch.running' : 'chat.seatSwitch.notFailed')
  // Here the switch itself did take effect, but the work has not gone on, so the user still gets a
  // message.
  return resumed ? null : t('chat.seatSwitch.notResumed')
}
