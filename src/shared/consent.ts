/** What the main process and the window agree on about the user's consent to each vendor. */
import { SEAT_VENDORS } from './seats/seat-providers'

/** The vendors that need consent, in the order that every list of them follows. */
export const CONSENT_PROVIDER_IDS = SEAT_VENDORS

/** A question was not sent, because a vendor that it involves lacks consent. */
export const CONSENT_REQUIRED = 'CONSENT_REQUIRED'
/** Nothing has changed. */
export const CONSENT_NOT_SAVED = 'CONSENT_NOT_SAVED'
/** The withdrawal holds, but only until the next start. */
export const CONSENT_REVOKE_NOT_SAVED = 'CONSENT_REVOKE_NOT_SAVED'
