/** Opens the consent dialog for the vendors that a refused question is waiting for. */
import { useEffect, useEffectEvent, useState } from 'react'
import { CONSENT_PROVIDER_IDS } from '../../shared/consent'
import type { ConsentStatusView } from '../../shared/ipc/answer-types'
import type { Language } from '../../shared/question/vocabulary'
import type { SeatVendor } from '../../shared/seats/seat-providers'
import { Notice } from '../controls/notice'
import { onPush } from '../state/bridge'
import { announceConsent } from '../state/consent-answer'
import { useLanguage } from '../texts/i18n'
import { type ConsentClient, namesAProvider, openPolicyLink, windowConsentClient } from './consent-client'
import { copyText, vendorView } from './consent-copy'
import { ConsentDialog } from './consent-dialog'

/**
 * The vendors may grow while the dialog is open; the status stays the one it was opened with.
 */
type Asking = { readonly providers: readonly SeatVendor[]; readonly status: ConsentStatusView }

/**
 * Filters the fixed vendor list, so the result has a stable order and no duplicates. A vendor
 * without wording in this language is left out, as it could not be allowed anyway.
 */
export function toAsk(view: ConsentStatusView, language: Language): readonly SeatVendor[] {
  const isGranted = (id: SeatVendor) =>
    view.providers.some((row) => row.provider === id && row.state === 'granted')
  return CONSENT_PROVIDER_IDS.filter(
    (id) => view.pending.includes(id) && !isGranted(id) && vendorView(id, language) !== undefined,
  )
}

export function FirstRunHost({ client = windowConsentClient }: { readonly client?: ConsentClient }) {
  const language = useLanguage()
  const [asking, setAsking] = useState<Asking>()
  const [unreadable, setUnreadable] = useState(false)

  // An effect event sees the current language without making the effect below listen and pull anew
  // when the language changes.
  const apply = useEffectEvent((status: ConsentStatusView) => {
    setUnreadable(status.storage === 'unreadable')
    const providers = status.storage === 'ok' ? toAsk(status, language) : []
    // An empty list leaves an open dialog as it is; it does not close it.
    if (providers.length > 0)
      setAsking((open) => (open === undefined ? { providers, status } : widened(open, providers)))
  })

  useEffect(() => {
    const pull = () =>
      client.status({ takePending: true }).then(apply, () => {
        // Nothing is sent without consent, and the next refused question asks again.
      })
    const stopListening = onPush('consent.required', (payload) => {
      // The payload serves only as a signal. The vendors to ask for come from the status.
      if (namesAProvider(payload)) void pull()
    })
    // Finds questions that were refused before this component began to listen.
    void pull()
    return stopListening
  }, [client])

  return (
    <>
      {unreadable && (
        <Notice tone="warn" role="status">
          {copyText('settings.unreadable', language)}
        </Notice>
      )}
      {asking !== undefined && (
        <ConsentDialog
          {...asking}
          client={client}
          language={language}
          openLink={openPolicyLink}
          onResult={({ outcome }) => {
            setAsking(undefined)
            // Declining after a partly stored run also announces false, although some vendors were
            // granted.
            announceConsent(outcome === 'granted')
          }}
        />
      )}
    </>
  )
}

/**
 * Merges in the order of the fixed list: OpenAI open and Anthropic added gives Anthropic, OpenAI.
 * The dialog reads `status` only when it mounts, so the old one is kept.
 */
function widened(open: Asking, more: readonly SeatVendor[]): Asking {
  return {
    ...open,
    providers: CONSENT_PROVIDER_IDS.filter((id) => open.providers.includes(id) || more.includes(id)),
  }
}
