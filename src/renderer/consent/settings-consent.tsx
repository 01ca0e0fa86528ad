/** The block of the settings in which the user sees, gives and withdraws consent for each vendor. */
import { useEffect, useState } from 'react'
import { CONSENT_PROVIDER_IDS } from '../../shared/consent'
import type { ConsentStatusView } from '../../shared/ipc/answer-types'
import type { Language } from '../../shared/question/vocabulary'
import type { SeatVendor } from '../../shared/seats/seat-providers'
import { useFocusKept } from '../controls/behaviour/use-focus-kept'
import { LinkButton } from '../controls/button'
import { Notice } from '../controls/notice'
import { SettingGroup, SettingRow } from '../controls/setting-row'
import { Switch } from '../controls/switch'
import { useLanguage } from '../texts/i18n'
import { type ConsentClient, ConsentClientError, openPolicyLink, windowConsentClient } from './consent-client'
import { copyText, type VendorView, vendorView } from './consent-copy'
import { ConsentDialog } from './consent-dialog'

/**
 * A failed request and storage that cannot be read both end as 'unreadable'.
 */
type Load = ConsentStatusView | 'loading' | 'unreadable'

export function SettingsConsent({ client = windowConsentClient }: { readonly client?: ConsentClient }) {
  const language = useLanguage()
  const [load, setLoad] = useState<Load>('loading')
  // `void` keeps the promise from being returned, since React would take a returned value for the
  // cleanup function.
  useEffect(() => void loadFrom(client).then(setLoad), [client])
  // Does not go back to 'loading', so the rows keep their old state until the new view arrives.
  const refresh = () => loadFrom(client).then(setLoad)

  // Without a view the switches are disabled, both while loading and when the storage is
  // unreadable.
  const view = typeof load === 'string' ? undefined : load
  // A vendor without wording gets no row at all.
  const vendors = CONSENT_PROVIDER_IDS.flatMap((id) => vendorView(id, language) ?? [])
  return (
    <SettingGroup
      title={copyText('settings.title', language)}
      description={copyText('settings.intro', language)}
    >
      {load === 'unreadable' && (
        <Notice tone="warn" role="status">
          {copyText('settings.unreadable', language)}
        </Notice>
      )}
      <div className="card">
        {vendors.map((vendor) => (
          <ConsentRow key={vendor.id} vendor={vendor} view={view} client={client} refresh={refresh} />
        ))}
      </div>
    </SettingGroup>
  )
}

type ConsentRowProps = {
  readonly vendor: VendorView
  /** Absent while the consents cannot be read. */
  readonly view: ConsentStatusView | undefined
  readonly client: ConsentClient
  /**
   * Resolves even when loading fails, because `loadFrom` turns the failure into a value. The row
   * relies on this to leave its busy state.
   */
  readonly refresh: () => Promise<void>
}

function ConsentRow({ vendor, view, client, refresh }: ConsentRowProps) {
  const language = useLanguage()
  const [busy, setBusy] = useState(false)
  const [asking, setAsking] = useState(false)
  /** The last withdrawal holds for this run, but is not on the disk. */
  const [unsaved, setUnsaved] = useState(false)
  useFocusKept(busy)
  const status = statusOf(view, vendor.id)
  // A vendor that is missing from the view counts as not granted.
  const granted = status?.state === 'granted'

  // Serves both the switch and the retry link. A retry that succeeds takes the notice away; one
  // that fails in the same way leaves it.
  async function withdraw(): Promise<void> {
    setBusy(true)
    try {
      await client.revoke(vendor.id)
      setUnsaved(false)
    } catch (failure) {
      // After any other failure the refreshed row tells how things stand.
      if (failure instanceof ConsentClientError && failure.kind === 'revoke_not_saved') setUnsaved(true)
    }
    // Awaited before the row is released, so that the switch cannot be used while it still shows
    // the old state.
    await refresh()
    setBusy(false)
  }

  // Switching on only opens the dialog; the switch itself follows the refreshed view, so it stays
  // off when the user declines. The notice needs `!granted` as well, because its text says that
  // sending has stopped.
  return (
    <SettingRow title={vendor.name} description={stateText(status, language)} card={false}>
      <Switch
        label={`${copyText('settings.toggle.label', language)} ${vendor.name}`}
        on={granted}
        disabled={view === undefined || busy}
        onChange={(on) => (on ? setAsking(true) : withdraw())}
      />
      {unsaved && !granted && (
        <Notice tone="bad">
          {copyText('settings.revokeFailed', language)}{' '}
          <LinkButton disabled={busy} onClick={withdraw}>
            {copyText('settings.retry', language)}
          </LinkButton>
        </Notice>
      )}
      {asking && view !== undefined && (
        <ConsentDialog
          providers={[vendor.id]}
          status={view}
          client={client}
          language={language}
          openLink={openPolicyLink}
          onResult={({ outcome }) => {
            // A new grant overrides the withdrawal, so the notice about it no longer applies.
            // After a decline the notice stays.
            if (outcome === 'granted') setUnsaved(false)
            setAsking(false)
            void refresh()
          }}
        />
      )}
    </SettingRow>
  )
}

/**
 * Never rejects, so callers need no failure path of their own.
 */
function loadFrom(client: ConsentClient): Promise<Load> {
  return client.status().then(
    (view) => (view.storage === 'ok' ? view : 'unreadable'),
    () => 'unreadable',
  )
}

function statusOf(view: ConsentStatusView | undefined, id: SeatVendor) {
  return view?.providers.find(({ provider }) => provider === id)
}

/**
 * A missing status reads as 'Not allowed'. A grant gives 'Allowed · Allowed on: ' and the time;
 * without a usable time, NaN leads to an empty text and the label stands alone.
 */
function stateText(status: ReturnType<typeof statusOf>, language: Language): string {
  const label = copyText(`settings.state.${status?.state ?? 'needed'}`, language)
  const time = status?.state === 'granted' ? formatGrantedAt(status.acceptedAtMs ?? Number.NaN, language) : ''
  return time === '' ? label : `${label} · ${copyText('settings.grantedAt', language)}${time}`
}

/** The empty text for a time that no date can hold. */
export function formatGrantedAt(ms: number, language: Language): string {
  const date = new Date(ms)
  // Checked before formatting, which would otherwise put 'Invalid Date' on the page. This catches
  // NaN as well as numbers out of range, such as 9e15.
  if (Number.isNaN(date.getTime())) return ''
  return date.toLocaleString(language === 'zh' ? 'zh-CN' : 'en-AU', {
    dateStyle: 'medium',
    timeStyle: 'short',
  })
}
