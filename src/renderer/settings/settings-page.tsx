/** The window's second page: a column of sections, and the chosen section's panes. */
import { Cloud, Contrast, Info, KeyRound, type LucideIcon, MessagesSquare } from 'lucide-react'
import { useState } from 'react'
import type { ByokCredentialStatus } from '../../shared/ipc/answer-types'
import { SettingsConsent } from '../consent/settings-consent'
import { Icon } from '../controls/icon'
import { Notice } from '../controls/notice'
import { type AppearanceSettings, changeAppearance, restoreAppearance } from '../state/appearance'
import { invoke } from '../state/bridge'
import { ipcErrorMessage } from '../state/ipc-failure'
import { SETTINGS_SECTIONS, type SettingsSection } from '../state/open-settings'
import { useTranslation } from '../texts/i18n'
import { AboutPane } from './about-pane'
import { AppearancePane } from './appearance/appearance-pane'
import { DefaultSendModePane } from './appearance/default-send-mode-pane'
import { ChatSettingsPane } from './chat/chat-settings-pane'
import { SettingsDataControl } from './data/settings-data-control'
import { ApiKeysPane } from './keys/api-keys-pane'
import { LoadLine } from './load-line'
import { SettingsSync } from './sync/settings-sync'
import { useSyncCopy } from './sync/sync-copy'
import { useInTurn } from './use-in-turn'
import { useLoad } from './use-load'
import './settings-page.css'

/**
 * The `Record` over `SettingsSection` makes a section without an icon a compile error.
 */
const SECTION_SIGNS: Readonly<Record<SettingsSection, LucideIcon>> = {
  apiKeys: KeyRound,
  chat: MessagesSquare,
  sync: Cloud,
  appearance: Contrast,
  about: Info,
}

/**
 * Asks for both at once and rejects as soon as either fails, so one failed read is enough to keep
 * the panes locked. `restoreAppearance` is awaited for its effect on the appearance state and its
 * result is dropped; only the credential status becomes the value of the load.
 */
async function readStored() {
  const [credentialStatus] = await Promise.all([invoke('credentials.status', {}), restoreAppearance()])
  return credentialStatus
}

/**
 * The parent owns the chosen section. A click only reports the wish through `onSection`, and the
 * page changes when the new `section` comes back as a prop.
 */
type SectionChoice = {
  readonly section: SettingsSection
  readonly onSection: (section: SettingsSection) => void
}

/**
 * Loads once for all sections and shows the panes only when that load is ready. The load, the
 * newer key status and the save error are kept here, above the keyed element below, so they
 * outlive a change of section.
 */
export function SettingsPage({ section, onSection }: SectionChoice) {
  const { t, i18n } = useTranslation('settings')
  const load = useLoad(readStored)
  // What was saved since the page opened holds over what its load answers, however late that comes.
  const [newerStatus, setNewerStatus] = useState<ByokCredentialStatus>()
  // The empty string stands for no error, and the notice is then left out.
  const [saveError, setSaveError] = useState('')
  const inTurn = useInTurn()

  // Queues the patch behind the ones before it, so that answers cannot arrive out of order: with
  // "Light" and then "Dark" clicked quickly, the second is sent after the first has settled. The
  // `catch` turns a failure into the notice's text, so the queued task itself does not reject on a
  // failed save.
  const patchAppearance = (patch: Partial<AppearanceSettings>) =>
    inTurn(async () => {
      // Cleared when the patch gets its turn, not when it is queued, so the message of an earlier
      // failure goes once a later patch starts.
      setSaveError('')
      await changeAppearance(patch).catch((reason: unknown) =>
        setSaveError(ipcErrorMessage(reason, i18n.language, t('settingSaveFailed'))),
      )
    })

  // A save error belongs to the section in which it arose, so it is dropped before the parent is
  // told of the choice.
  function choose(next: SettingsSection): void {
    setSaveError('')
    onSection(next)
  }

  // The `key` builds the page element anew for each section, so local state and the scroll
  // position of one section do not carry into the next. `newerStatus ?? load.value` prefers what
  // the keys pane reported after a save over the first reading.
  return (
    <div className="sheet settings">
      <SectionList section={section} onSection={choose} />
      <div className="settings__page" key={section} data-focus-home="input:enabled">
        <div className="column">
          <SectionHead section={section} />
          <LoadLine load={load} />
          {saveError !== '' && <Notice tone="bad">{saveError}</Notice>}
          {load.state === 'ready' && (
            <div className="settings__panes">
              {section === 'apiKeys' && (
                <>
                  <ApiKeysPane status={newerStatus ?? load.value} onStatus={setNewerStatus} />
                  <SettingsConsent />
                  <SettingsDataControl />
                </>
              )}
              {section === 'chat' && <ChatSettingsPane />}
              {section === 'sync' && <SettingsSync />}
              {section === 'appearance' && (
                <>
                  <AppearancePane onChange={patchAppearance} />
                  <DefaultSendModePane />
                </>
              )}
              {section === 'about' && <AboutPane />}
            </div>
          )}
          {/* After a clear that did not finish the keys cannot be read, and this is where it is tried again. */}
          {load.state === 'failed' && section === 'apiKeys' && (
            <div className="settings__panes">
              <SettingsDataControl />
            </div>
          )}
        </div>
      </div>
    </div>
  )
}

/**
 * Sync takes its title from its own table of texts, and the other sections from the `settings`
 * translations under `<section>.title` and `<section>.description`. A new section needs both
 * entries there.
 */
function SectionHead({ section }: { readonly section: SettingsSection }) {
  const { t } = useTranslation('settings')
  const syncText = useSyncCopy()
  return (
    <header className="settings__head">
      <h2>{section === 'sync' ? syncText('sync.title') : t(`${section}.title`)}</h2>
      {section !== 'sync' && <p>{t(`${section}.description`)}</p>}
    </header>
  )
}

/**
 * The buttons follow the order of `SETTINGS_SECTIONS`. `aria-current` is `undefined` rather than
 * `false` on the others, which leaves the attribute out. `onSection` is the page's `choose` here,
 * so a click also clears a save error.
 */
function SectionList({ section, onSection }: SectionChoice) {
  const { t } = useTranslation('settings')
  const syncText = useSyncCopy()
  return (
    <nav className="settings__nav" aria-label={t('title')}>
      <h1>{t('title')}</h1>
      {SETTINGS_SECTIONS.map((each) => (
        <button
          key={each}
          type="button"
          aria-current={each === section ? 'page' : undefined}
          onClick={() => onSection(each)}
        >
          <Icon of={SECTION_SIGNS[each]} />
          {each === 'sync' ? syncText('sync.nav') : t(`sections.${each}`)}
        </button>
      ))}
    </nav>
  )
}
