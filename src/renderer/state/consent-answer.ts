/** Tells the window whether the user has just allowed what a refused request was waiting for. */
import { useRef } from 'react'
import { useWindowEvent } from './use-window-event'

export const CONSENT_ANSWER_EVENT = 'kestrane:consent-answer'

declare global {
  interface WindowEventMap {
    [CONSENT_ANSWER_EVENT]: CustomEvent<{ readonly isGiven: boolean }>
  }
}

export function announceConsent(isGiven: boolean): void {
  window.dispatchEvent(new CustomEvent(CONSENT_ANSWER_EVENT, { detail: { isGiven } }))
}

/** Takes an action that was refused, to be done as soon as the user has allowed it. If the user declines, it is dropped. */
export function useOnceAllowed(): (action: (() => void) | null) => void {
  const refused = useRef<(() => void) | null>(null)
  useWindowEvent(CONSENT_ANSWER_EVENT, ({ detail: { isGiven } }) => {
    const action = refused.current
    refused.current = null
    if (isGiven) action?.()
  })
  return (action) => {
    refused.current = action
  }
}
