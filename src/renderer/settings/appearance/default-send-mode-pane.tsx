/** Whether an addition to a running question waits or interrupts, unless the user says otherwise. */
import { useState } from 'react'
import type { InterjectionMode } from '../../../shared/question/vocabulary'
import { DEFAULT_INTERJECTION_MODE_SETTING_KEY, interjectionModeFrom } from '../../../shared/settings'
import { useFocusKept } from '../../controls/behaviour/use-focus-kept'
import { Notice } from '../../controls/notice'
import { Segments } from '../../controls/segments'
import { SettingRow } from '../../controls/setting-row'
import { invoke } from '../../state/bridge'
import { ipcErrorMessage } from '../../state/ipc-failure'
import { useTranslation } from '../../texts/i18n'
import { useLoad } from '../use-load'

/**
 * Stands outside the component so that `useLoad` is handed the same function on each render.
 */
const readStored = () => invoke('settings.get', { key: DEFAULT_INTERJECTION_MODE_SETTING_KEY })

export function DefaultSendModePane() {
  const { t, i18n } = useTranslation('settings')
  const load = useLoad(readStored)
  // Undefined until a write succeeds. From then on it outranks the loaded value, which was read
  // before that write.
  const [saved, setSaved] = useState<InterjectionMode>()
  const [saving, setSaving] = useState(false)
  const [error, setError] = useState('')
  useFocusKept(saving)
  // While the load is not ready, `interjectionModeFrom` is given undefined and decides which mode
  // is shown.
  const mode = saved ?? interjectionModeFrom(load.state === 'ready' ? load.value : undefined)

  async function choose(value: InterjectionMode): Promise<void> {
    if (value === mode) return
    // The segments are disabled from here to the end of the write, so that a second choice can't
    // overtake the first. The error of an earlier attempt goes at the same time.
    setSaving(true)
    setError('')
    try {
      await invoke('settings.set', { key: DEFAULT_INTERJECTION_MODE_SETTING_KEY, value })
      // Reached only once the write has resolved. When it fails, `mode` still has its former value
      // and nothing has to be undone.
      setSaved(value)
    } catch (reason) {
      setError(ipcErrorMessage(reason, i18n.language, t('sendMode.saveFailed')))
    }
    // Serves both outcomes, since the catch does not throw the reason on. Without it the segments
    // would stay disabled.
    setSaving(false)
  }

  return (
    <SettingRow title={t('sendMode.title')} description={t('sendMode.hint')} busy={saving}>
      <Segments
        label={t('sendMode.title')}
        values={['soft', 'hard']}
        labels={[t('sendMode.soft'), t('sendMode.hard')]}
        selected={mode}
        disabled={saving}
        onSelect={choose}
      />
      {error !== '' && <Notice tone="bad">{error}</Notice>}
    </SettingRow>
  )
}
