/** Installs the application menu and keeps it in the display language. */
import type { Logger } from 'pino'
import { IPC_PUSH_CHANNELS } from '../../shared/ipc/channels'
import { PRODUCT_NAME } from '../../shared/product'
import type { Language } from '../../shared/question/vocabulary'
import { APPEARANCE_SETTING_KEY } from '../../shared/settings'
import type { ShellWindow } from '../../shell/shell'
import { desktop } from '../desktop'
import { languageOf, type SettingsService } from '../stores/settings'
import { type LegalPage, legalLinkUrl, openHttpsExternal } from './legal-links'
import { velmarMenuTemplate } from './menu-template'
import { focusExistingWindow } from './window-focus'

type AppMenuDeps = {
  readonly settings: { get(key: string): unknown } & Pick<SettingsService, 'subscribe'>
  readonly logger: Pick<Logger, 'error'>
  readonly packaged: boolean
  /** The window that is open now, when there is one. */
  readonly mainWindow: () => ShellWindow | null
}

export function installVelmarAppMenu(deps: AppMenuDeps): void {
  let shown: Language | null = null

  const apply = () => {
    const language = languageOf(deps.settings)
    if (language === shown) return
    try {
      desktop().menu.setApplicationMenu(
        velmarMenuTemplate({
          name: PRODUCT_NAME,
          language,
          packaged: deps.packaged,
          openSettings: () => openSettingsIn(deps.mainWindow()),
          openLink: (page) => void openLegalPage(page, deps.logger),
        }),
      )
      shown = language
    } catch {
      // The language counts as not shown, so the next change of the appearance tries again.
      deps.logger.error('application menu update failed')
    }
  }

  apply()
  deps.settings.subscribe((key) => {
    if (key === APPEARANCE_SETTING_KEY) apply()
  })
}

/** Brings the window to the front and asks its page to open the settings. */
export function openSettingsIn(window: ShellWindow | null): void {
  if (!focusExistingWindow(window)) return
  window.send(IPC_PUSH_CHANNELS.appMenuOpenSettings, {})
}

async function openLegalPage(page: LegalPage, logger: Pick<Logger, 'error'>): Promise<void> {
  try {
    await openHttpsExternal(legalLinkUrl(page))
  } catch {
    logger.error('application menu help link failed')
  }
}
