/** The desktop shell whose window is a Chromium-family browser in application mode, driven over a private pipe. */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { MenuSection, Shell } from '../shell'
import { createApplication } from './application'
import { BROWSER_MISSING, findBrowser } from './browser/browser-path'
import { readDisplay } from './browser/display'
import { createNetwork } from './network/network'
import type { ChromiumShellOptions } from './options'
import { runMenuItem, shownMenu } from './overlay/application-menu'
import { createDialogs } from './overlay/dialogs'
import { createEncryption } from './secrets/encryption'
import { showErrorBox } from './system/error-box'
import { createLocalNotifications, createNotifications } from './system/notifications'
import { createOpenExternal, openWith } from './system/open-external'
import { createRequestHandlers } from './window/requests'
import type { ChromiumWindow } from './window/window'
import { createWindows } from './window/windows'

/** Ends the process with code 1 and one sentence on the standard error stream when there is no browser. */
export function createChromiumShell(options: ChromiumShellOptions): Shell {
  const { name, version, env } = options

  const program = findBrowser(env)
  if (program === null) {
    writeError(`${BROWSER_MISSING}\n`)
    process.exit(1)
  }
  const { headless, debugPort, notice } = readDisplay(options)
  const asRoot = process.getuid?.() === 0
  let menu: readonly MenuSection[] = []

  const requests = createRequestHandlers()
  const { app, raise, fail } = createApplication(options, {
    closeWindows: () => windows.closeAll(),
    hasWindows: () => windows.shell.all().length > 0,
  })
  const warn = (line: string) => {
    writeError(`${line}\n`)
    raise('warning', line)
  }
  const windows = createWindows({
    env,
    launchSettings: () => ({
      program,
      profile: join(app.folder('userData'), 'browser'),
      crashDumps: app.folder('crashDumps'),
      applicationName: name,
      headless,
      debugPort,
      asRoot,
    }),
    answer: requests.answer,
    chooseMenuItem: (place, window) => runMenuItem(menu, place, window, { app, showAbout }),
    warn,
    passOn(address) {
      // Not through the system, which may bring it back here.
      openWith(program, address, env).catch(() => warn('A link of another program could not be passed on'))
    },
    notStarted(reason) {
      dialogs.showErrorBox(`${name} cannot show its window`, reason)
      fail()
    },
    raise,
  })
  const dialogs = createDialogs({
    overlayOf: (window) => windows.find(window)?.overlay ?? null,
    showErrorBox: (title, body) =>
      showErrorBox(title, body, {
        headless,
        env,
        applicationName: name,
        browser: program,
        asRoot,
        writeError,
      }),
  })
  const showAbout = (window: ChromiumWindow) => {
    void dialogs.showMessageBox(window, { type: 'info', message: name, detail: version, buttons: [] })
  }

  // A process that gets the lock goes on to open a window, so the browser starts while the services are built.
  const requestLock = app.requestSingleInstanceLock
  app.requestSingleInstanceLock = () => {
    const obtained = requestLock()
    if (obtained) {
      if (notice !== undefined) warn(notice)
      windows.prepare()
    }
    return obtained
  }

  const localNotifications = createLocalNotifications({ env })
  return {
    app,
    windows: windows.shell,
    ipc: requests.ipc,
    menu: {
      setApplicationMenu(sections) {
        windows.showMenu(shownMenu(sections))
        menu = sections
      },
    },
    dialogs,
    notifications: createNotifications({ env }),
    encryption: createEncryption({ name, env }, warn),
    network: createNetwork(options),
    openExternal: createOpenExternal({ env, browser: program }),
    ...(localNotifications === undefined ? {} : { localNotifications }),
  }
}

/** Not through `process.stderr`, which answers a closed stream with an uncaught exception. */
function writeError(text: string): void {
  try {
    writeFileSync(2, text)
  } catch {
    // Nobody reads there any more.
  }
}
