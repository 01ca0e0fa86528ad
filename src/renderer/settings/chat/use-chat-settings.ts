/** The stored seats and web switches. A change shows at once, and is taken back when it cannot be stored. */
import { useState } from 'react'
import type { IpcInputs } from '../../../shared/ipc/inputs'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import {
  CHAT_SEATS_SETTING_KEY,
  CHAT_SINGLE_SEAT_SETTING_KEY,
  chatSeatsFromSettings,
  chatSingleSeatFromSettings,
  type PairTier,
} from '../../../shared/seats/chat-seats'
import type { SeatProvider } from '../../../shared/seats/seat-providers'
import {
  CHAT_SEAT_WEB_SEARCH_SETTING_KEY,
  CHAT_WEB_SOURCES_SETTING_KEY,
  chatSeatWebSearchEnabled,
  chatWebSourcesEnabled,
} from '../../../shared/settings'
import { invoke } from '../../state/bridge'
import { useLoad } from '../use-load'

/**
 * The list both drives the reading and defines `Key`, so a setting left out here is neither loaded
 * nor accepted by `write`.
 */
const KEYS = [
  CHAT_SEATS_SETTING_KEY,
  CHAT_WEB_SOURCES_SETTING_KEY,
  CHAT_SINGLE_SEAT_SETTING_KEY,
  CHAT_SEAT_WEB_SEARCH_SETTING_KEY,
] as const
type Key = (typeof KEYS)[number]

/** The values as the settings hold them, in whatever form. */
type Stored = Readonly<Partial<Record<Key, unknown>>>

/**
 * The keys are read side by side. One failed read rejects the whole, so the load never becomes
 * ready with only some of the values.
 */
async function readStored(): Promise<Stored> {
  return Object.fromEntries(
    await Promise.all(KEYS.map(async (key) => [key, await invoke('settings.get', { key })])),
  )
}

type Change = Pick<IpcInputs['settings.set'], 'value'> & { readonly key: Key }

/**
 * Three layers make up what is shown: the values loaded, those saved since, and the changes still
 * being written. The setters all go through `write`, which moves a change from the last layer to
 * the second or drops it.
 */
export function useChatSettings() {
  const load = useLoad(readStored)
  const [saved, setSaved] = useState<Stored>({})
  /** Laid over what is stored. A failed write leaves this list, and so leaves exactly what was there before. */
  const [underWay, setUnderWay] = useState<readonly Change[]>([])
  const [failure, setFailure] = useState<{ readonly ofSeat: boolean; readonly reason: unknown }>()

  async function write(change: Change): Promise<void> {
    setUnderWay((now) => [...now, change])
    setFailure(undefined)
    try {
      await invoke('settings.set', change)
      // The value has to be in `saved` by the time the change leaves `underWay`, or the older one
      // would show again.
      setSaved((now) => ({ ...now, [change.key]: change.value }))
    } catch (reason) {
      setFailure({ ofSeat: isOfSeat(change), reason })
    }
    // Compared by identity, not by key. When a switch is turned off and on again quickly, each
    // write removes only its own change.
    setUnderWay((now) => now.filter((each) => each !== change))
  }

  // Later layers win. With the web loaded as true and a write of false waiting, false is shown; if
  // that write fails, true is back. Of two waiting changes to one key, the later one counts.
  const shown: Stored = {
    ...(load.state === 'ready' && load.value),
    ...saved,
    ...Object.fromEntries(underWay.map(({ key, value }) => [key, value])),
  }
  const { seats, source } = chatSeatsFromSettings(shown[CHAT_SEATS_SETTING_KEY])

  return {
    load,
    failure,
    saving: underWay.some(isOfSeat),
    seats,
    source,
    single: chatSingleSeatFromSettings(shown[CHAT_SINGLE_SEAT_SETTING_KEY], seats).seat,
    web: chatWebSourcesEnabled(shown[CHAT_WEB_SOURCES_SETTING_KEY]),
    search: chatSeatWebSearchEnabled(shown[CHAT_SEAT_WEB_SEARCH_SETTING_KEY]),
    // Builds the full value from the seats shown in this render and replaces a single slot, so the
    // other seats are written back unchanged.
    setPairSeat: (tier: PairTier, slot: SeatSlot, seat: SeatProvider) =>
      write({ key: CHAT_SEATS_SETTING_KEY, value: { ...seats, [tier]: { ...seats[tier], [slot]: seat } } }),
    setSingle: (seat: SeatProvider) => write({ key: CHAT_SINGLE_SEAT_SETTING_KEY, value: seat }),
    setWeb: (on: boolean) => write({ key: CHAT_WEB_SOURCES_SETTING_KEY, value: on }),
    setSearch: (on: boolean) => write({ key: CHAT_SEAT_WEB_SEARCH_SETTING_KEY, value: on }),
  }
}

/**
 * Decides both whether a waiting write counts as `saving` and beside which settings a failure is
 * shown.
 */
function isOfSeat({ key }: Change): boolean {
  return key === CHAT_SEATS_SETTING_KEY || key === CHAT_SINGLE_SEAT_SETTING_KEY
}
