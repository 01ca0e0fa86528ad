/** Theme, language and size. A choice shows once it is stored; only the size is shown ahead of that. */
import { LANGUAGES } from '../../../shared/question/vocabulary'
import { Segments } from '../../controls/segments'
import { SettingRow } from '../../controls/setting-row'
import { type AppearanceSettings, previewRootPixels, useAppearance } from '../../state/appearance'
import { useTranslation } from '../../texts/i18n'
import { FontSlider } from './font-slider'

type AppearancePaneProps = {
  /**
   * Each control sends a patch with its own field alone, such as `{ theme: 'light' }`. A field
   * that is absent means no change, not a reset.
   */
  readonly onChange: (patch: Partial<AppearanceSettings>) => void
}

/**
 * Keeps no state of its own. Theme and language go out through `onChange` and come back through
 * `useAppearance`. Size has a second path: each movement of the slider goes straight to
 * `previewRootPixels`, and `onChange` hears of it when the slider commits.
 */
export function AppearancePane({ onChange }: AppearancePaneProps) {
  const { t } = useTranslation('settings')
  const appearance = useAppearance()

  // Labels are given beside the values in a second list, so the order of `LANGUAGES` has to agree
  // with the two fixed language names.
  return (
    <div className="stack">
      <SettingRow title={t('appearance.theme')} description={t('appearance.themeHint')}>
        <Segments
          label={t('appearance.theme')}
          values={['dark', 'light']}
          labels={[t('appearance.dark'), t('appearance.light')]}
          selected={appearance.theme}
          onSelect={(theme) => onChange({ theme })}
        />
      </SettingRow>
      <SettingRow title={t('appearance.language')} description={t('appearance.languageHint')}>
        <Segments
          label={t('appearance.language')}
          values={LANGUAGES}
          labels={['English', '中文']}
          selected={appearance.language}
          onSelect={(language) => onChange({ language })}
        />
      </SettingRow>
      <SettingRow title={t('appearance.fontSize')} description={t('appearance.fontHint')}>
        <FontSlider
          size={appearance.fontSize}
          onPreview={previewRootPixels}
          onCommit={(fontSize) => onChange({ fontSize })}
        />
      </SettingRow>
    </div>
  )
}
