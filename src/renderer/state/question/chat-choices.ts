/** What the next question will be asked with: the chosen seats, and whether it may fetch web sources. */
import { useCallback, useEffect, useState } from 'react'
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

/** A change shows at once, and is turned back when it cannot be saved. */
export function useChatWebSources(): { readonly enabled: boolean; readonly set: (enabled: boolean) => void } {
  const [enabled, setEnabled] = useState(chatWebSourcesEnabled(undefined))
  useEffect(() => {
    invoke('settings.get', { key: CHAT_WEB_SOURCES_SETTING_KEY }).then(
      (stored) => setEnabled(chatWebSourcesEnabled(stored)),
      keepShownValue,
    )
  }, [])
  const set = useCallback((value: boolean) => {
    setEnabled(value)
    invoke('settings.set', { key: CHAT_WEB_SOURCES_SETTING_KEY, value }).catch(() => setEnabled(!value))
  }, [])
  return { enabled, set }
}

/** The room works without either reading, since the main process reads both again for each question. */
function keepShownValue(): void {}
