/** The application's name, version and build. */
import type { SystemIdentity } from '../../shared/ipc/answer-types'
import { PRODUCT_NAME } from '../../shared/product'
import { invoke } from '../state/bridge'
import { useTranslation } from '../texts/i18n'
import { useLoad } from './use-load'

/** One request for the life of the page, whatever came of it: answering it starts programs. */
let identityRequest: Promise<SystemIdentity> | undefined

function readIdentity(): Promise<SystemIdentity> {
  // The promise itself is stored, not its value, so a caller that comes while the first is still
  // waiting joins it and starts no second request.
  identityRequest ??= invoke('system.identity', {})
  return identityRequest
}

export function useSystemIdentity(): SystemIdentity | undefined {
  const load = useLoad(readIdentity)
  // Loading and failure both come out as undefined, so callers can't tell them apart by this
  // value.
  return load.state === 'ready' ? load.value : undefined
}

export function AboutPane() {
  const { t } = useTranslation('settings')
  const identity = useSystemIdentity()
  return (
    <dl className="card">
      <AboutRow label={t('about.appName')} value={PRODUCT_NAME} />
      <AboutRow label={t('about.version')} value={identity?.appVersion} />
      <AboutRow label={t('about.build')} value={identity?.appBuild} />
    </dl>
  )
}

/**
 * The default turns a missing value into a string before `trim` is called. Undefined, an empty
 * string and plain spaces thus all show as the dash, while "1.2" shows as it is.
 */
function AboutRow({ label, value = '' }: { readonly label: string; readonly value: string | undefined }) {
  return (
    <div className="setting">
      <dt className="setting__words">{label}</dt>
      <dd className="is-muted">{value.trim() === '' ? '—' : value}</dd>
    </div>
  )
}
