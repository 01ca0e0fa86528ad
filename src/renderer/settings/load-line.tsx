/** The line that stands where settings are still being read, or could not be. */
import { LinkButton } from '../controls/button'
import { Notice } from '../controls/notice'
import { ipcErrorMessage } from '../state/ipc-failure'
import { useTranslation } from '../texts/i18n'
import type { Load } from './use-load'

/**
 * Looks only at the state of the load and never at the value read, so it serves loads of any type.
 */
export function LoadLine({ load }: { readonly load: Load<unknown> }) {
  const { t, i18n } = useTranslation('settings')
  switch (load.state) {
    case 'ready':
      // Once the settings are there, the line gives up its place.
      return null
    case 'loading':
      return (
        <p className="note" role="status">
          {t('settingsLoading')}
        </p>
      )
    // Announced as an alert, unlike the loading line, and offers the retry that belongs to this
    // load.
    case 'failed':
      return (
        <Notice tone="warn" role="alert">
          {ipcErrorMessage(load.reason, i18n.language, t('settingsLoadFailed'))}{' '}
          <LinkButton onClick={load.retry}>{t('retry')}</LinkButton>
        </Notice>
      )
  }
}
