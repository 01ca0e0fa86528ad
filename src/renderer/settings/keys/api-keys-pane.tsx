/** One field for each vendor's API key, and the caps on what a key may spend. */
import type { ByokCredentialStatus } from '../../../shared/ipc/answer-types'
import { CREDENTIAL_PROVIDER_NAMES } from '../../../shared/ipc/limits'
import { type SeatVendor, VENDORS } from '../../../shared/seats/vendors'
import { isMac } from '../../texts/labels/platform'
import { useSystemIdentity } from '../about-pane'
import { useSettingsCopy } from '../settings-copy'
import { CredentialField } from './credential-field'
import { SpendCapCard } from './spend-cap-card'

type ApiKeysPaneProps = {
  /**
   * Undefined while the status is not known; the fields then say that they are detecting it, not
   * that no key is set.
   */
  readonly status: ByokCredentialStatus | undefined
  /**
   * Receives the whole status, read afresh after a field has saved or cleared its key.
   */
  readonly onStatus: (status: ByokCredentialStatus) => void
}

export function ApiKeysPane({ status, onStatus }: ApiKeysPaneProps) {
  const copy = useSettingsCopy()
  const hintOf = (vendor: SeatVendor): string | undefined => {
    const { keyHint, label } = VENDORS[vendor]
    // Without a hint the field leaves out the paragraph below it.
    if (keyHint === null) return undefined
    // The hint's own fields fill the placeholders, so their names must match those in the texts.
    // One with an `endpoint` gets the text that names the endpoint as well as the platform.
    return copy('endpoint' in keyHint ? 'compatibleHint' : 'keyHint', { ...keyHint, product: label.product })
  }
  return (
    <>
      <div className="stack">
        <div className="card">
          {CREDENTIAL_PROVIDER_NAMES.map((provider) => (
            <CredentialField
              key={provider}
              provider={provider}
              hint={hintOf(provider)}
              present={status && status[provider] === true}
              onStatus={onStatus}
            />
          ))}
        </div>
        <ProtectionNote />
      </div>
      <SpendCapCard />
    </>
  )
}

/** Promises no more than is known of where the encryption key lies. */
function ProtectionNote() {
  const copy = useSettingsCopy()
  // Undefined until the identity is known. The note then falls through to 'encryptedHint', which
  // says nothing of a keychain.
  const keyPlace = useSystemIdentity()?.keyPlace
  if (keyPlace === 'file') return <p className="note is-warn">{copy('keyFileHint')}</p>
  // Only the wording for the platform is chosen here; it is used only if the key does lie in a
  // keychain.
  const keychain = isMac() ? 'keychainHint' : 'systemKeychainHint'
  return <p className="note">{copy(keyPlace === 'keychain' ? keychain : 'encryptedHint')}</p>
}
