/** Tells the window that the user has just allowed what a refused request was waiting for. */

export const CONSENT_GIVEN_EVENT = 'kestrane:consent-given'

declare global {
  interface WindowEventMap {
    [CONSENT_GIVEN_EVENT]: Event
  }
}

export function announceConsent(): void {
  window.dispatchEvent(new Event(CONSENT_GIVEN_EVENT))
}
