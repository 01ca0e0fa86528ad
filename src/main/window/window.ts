/** Makes the application's one window and loads its page. */
import { join } from 'node:path'
import { APPEARANCE_SETTING_KEY } from '../../shared/settings'
import { applyRendererThemeQuery, persistedRendererTheme, rendererThemeQuery } from '../../shared/theme'
import type { ShellWindow, ShellWindowOptions } from '../../shell/shell'
import { desktop } from '../desktop'
import { PAGE_SERVER_VARIABLE } from '../profile'
import { getServices } from '../services'
import { mainState } from '../state'
import { installArtifactPreviewSecurity } from './preview-security'

/** The page that the window loads from disk, and the only file page whose requests are answered. */
export const RENDERER_FILE = join(import.meta.dirname, '../renderer/index.html')

const WINDOW_OPTIONS: ShellWindowOptions = Object.freeze({
  width: 1440,
  height: 900,
  minWidth: 1180,
  minHeight: 760,
  titleBar: 'hiddenInset',
  // An answer streams in while the window is covered; the page's timers must keep their pace.
  backgroundThrottling: false,
  bridgeScript: join(import.meta.dirname, '../bridge/bridge.js'),
})

export function createWindow(): ShellWindow {
  const window = desktop().windows.open(WINDOW_OPTIONS)
  window.page.on('will-navigate', (navigation) => {
    // The page may load itself again, which is the way out of its error screen, and may go nowhere else.
    if (navigation.isMainFrame && navigation.url !== window.page.mainFrame.url) navigation.preventDefault()
  })
  window.page.denyNewWindows()
  installArtifactPreviewSecurity(window.page)

  const theme = persistedRendererTheme(getServices().settings.get(APPEARANCE_SETTING_KEY))
  // A packaged build removed this variable when it started.
  const pageServer = process.env[PAGE_SERVER_VARIABLE]
  void guardLoad(
    pageServer
      ? window.loadAddress(applyRendererThemeQuery(pageServer, theme))
      : window.loadFile(RENDERER_FILE, rendererThemeQuery(theme)),
  )

  window.onClosed(() => {
    if (mainState.mainWindow === window) mainState.mainWindow = null
  })
  mainState.mainWindow = window
  return window
}

/** Logs a failed page load; the window stays open. */
export async function guardLoad(load: Promise<void>): Promise<void> {
  try {
    await load
  } catch {
    try {
      getServices().logger.error('window load failed')
    } catch {
      // Without a log there is nobody left to tell.
    }
  }
}
