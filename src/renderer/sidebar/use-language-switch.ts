/** Changes the window to the other of its two languages, once that is stored. */
import { useRef, useState } from 'react'
import { useFocusKept } from '../controls/behaviour/use-focus-kept'
import { changeAppearance, useAppearance } from '../state/appearance'
import { ipcErrorMessage } from '../state/ipc-failure'
import { useTranslation } from '../texts/i18n'

export function useLanguageSwitch() {
  const { t, i18n } = useTranslation('sidebar')
  const [switching, setSwitching] = useState(false)
  const [error, setError] = useState('')
  /** Set at once, so that a second click cannot slip in before the button is drawn as disabled. */
  const running = useRef(false)
  useFocusKept(switching)

  async function switchLanguage(): Promise<void> {
    if (running.current) return
    running.current = true
    setSwitching(true)
    setError('')
    try {
      const { language } = useAppearance.getState()
      await changeAppearance({ language: language === 'en' ? 'zh' : 'en' })
    } catch (reason) {
      setError(ipcErrorMessage(reason, i18n.language, t('language.saveFailed')))
    }
    running.current = false
    setSwitching(false)
  }

  return { switching, error, switchLanguage }
}
