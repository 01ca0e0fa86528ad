/** What the next question will be asked with: the chosen seats, and whether it may fetch web sources. */
import { useEffect, useRef, useState } from 'react'
import type { ChatSeatsView } from '../../../shared/seats/chat-seats'
import { CHAT_WEB_SOURCES_SETTING_KEY, chatWebSourcesEnabled } from '../../../shared/settings'
import { invoke } from '../bridge'

/** Null until the seats have arrived, and when they could not be read. */
export function useChatSeats(): ChatSeatsView | null {
  const [seats, setSeats] = useState<ChatSeatsView | null>(null)
  useEffect(() => {
    invoke('chat.seats', {}).then(setSeats, keepShownValue)
  }, [])
  return seats
}

/** A change shows at once, and is turned back to what is stored when it cannot be saved. */
export function useChatWebSources(): { readonly enabled: boolean; readonly set: (enabled: boolean) => void } {
  const [enabled, setEnabled] = useState(chatWebSourcesEnabled(undefined))
  const stored = useRef(enabled)
  const writesUnderWay = useRef(0)
  useEffect(() => {
    invoke('settings.get', { key: CHAT_WEB_SOURCES_SETTING_KEY }).then((value) => {
      stored.current = chatWebSourcesEnabled(value)
      setEnabled(stored.current)
    }, keepShownValue)
  }, [])

  async function save(value: boolean): Promise<void> {
    setEnabled(value)
    writesUnderWay.current += 1
    const saved = await invoke('settings.set', { key: CHAT_WEB_SOURCES_SETTING_KEY, value }).catch(() => null)
    if (saved !== null) stored.current = value
    writesUnderWay.current -= 1
    if (writesUnderWay.current === 0) setEnabled(stored.current)
  }
  return { enabled, set: (value) => void save(value) }
}

/** The room works without either reading, since the main process reads both again for each question. */
function keepShownValue(): void {}
