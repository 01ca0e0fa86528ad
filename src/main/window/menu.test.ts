import { expect, test, vi } from 'vitest'
import { loadFrame, settle } from '../../../test/support/shell/frame'
import type { StandInOptions } from '../../../test/support/shell/stand-in-shell'
import type { ShellWindow } from '../../shell/shell'

async function installMenu(appearance: unknown, options: StandInOptions = {}) {
  const frame = await loadFrame(() => import('./menu'), options)
  const logger = { error: vi.fn() }
  const listeners: ((key: string, value: unknown, previous: unknown) => void)[] = []
  // The menu asks for the window at each click, so a test can supply one after the installation.
  let window: ShellWindow | null = null
  let stored = appearance
  frame.installVelmarAppMenu({
    settings: {
      get: () => stored,
      subscribe: (listener) => {
        listeners.push(listener)
        return () => {}
      },
    },
    logger,
    packaged: options.packaged ?? false,
    mainWindow: () => window,
  })
  return {
    stand: frame.stand,
    logger,
    show(next: ShellWindow) {
      window = next
    },
    setAppearance(next: unknown) {
      stored = next
      // The stored value changes first, because the menu reads it again through `get` and ignores
      // the value passed to the listener.
      for (const listener of listeners) listener('appearance', next, undefined)
    },
    // The labels of the menu set last; every successful update adds one to the list.
    labels: () => frame.stand.calls.menus.at(-1)?.map(({ label }) => label),
  }
}

test('the menu follows the display language, and only that', async () => {
  const menu = await installMenu({ theme: 'dark' })
  expect(menu.labels()).toEqual(['Palimore', 'Edit', 'View', 'Window', 'Help'])
  menu.setAppearance({ theme: 'light', language: 'en' })
  // Without a stored language the menu was already English, so naming `en` outright builds nothing
  // new.
  expect(menu.stand.calls.menus).toHaveLength(1)
  menu.setAppearance({ theme: 'light', language: 'zh' })
  expect(menu.labels()).toEqual(['Palimore', '编辑', '显示', '窗口', '帮助'])
  expect(menu.stand.menuItem('settings').label).toBe('设置…')
})

test('a menu that could not be built is tried again at the next change', async () => {
  const menu = await installMenu(null)
  menu.stand.answers.menuFailure = new Error('no menu bar')
  menu.setAppearance({ language: 'zh' })
  expect(menu.logger.error).toHaveBeenCalledWith('application menu update failed')
  menu.stand.answers.menuFailure = null
  // The same language is announced again. It works because the failed attempt did not record `zh`
  // as shown; otherwise this call would return early.
  menu.setAppearance({ language: 'zh' })
  expect(menu.labels()).toContain('编辑')
})

test('developer items stand in development only', async () => {
  const roles = async (packaged: boolean) => {
    const menu = await installMenu(null, { packaged })
    // Index 2 is the View menu. Separators carry no role and are dropped.
    return menu.stand.calls.menus[0]?.[2]?.items.flatMap((item) => (item.type === 'role' ? [item.role] : []))
  }
  const kept = ['resetZoom', 'zoomIn', 'zoomOut', 'togglefullscreen']
  await expect(roles(true)).resolves.toEqual(kept)
  await expect(roles(false)).resolves.toEqual(['reload', 'forceReload', 'toggleDevTools', ...kept])
})

test('the Settings item brings the window to the front and asks its page', async () => {
  const menu = await installMenu(null)
  // There is no window yet, so this click must pass without an error.
  menu.stand.menuItem('settings').click()

  const window = menu.stand.openWindow()
  window.minimized = true
  menu.show(window)
  menu.stand.menuItem('settings').click()
  expect(window.calls).toEqual(['restore', 'show', 'focus'])
  expect(window.pushes).toEqual([{ channel: 'appMenu.openSettings', payload: {} }])
})

test('the Help menu opens the maker’s pages, and says in the log when it cannot', async () => {
  const menu = await installMenu(null)
  for (const id of ['help', 'privacy', 'terms']) menu.stand.menuItem(id).click()
  // A click does not hand back the promise of the opening, so the test has to let it finish before
  // it looks.
  await settle()
  expect(menu.stand.calls.opened.map((address) => new URL(address).pathname)).toEqual([
    '/palimore/support/',
    '/palimore/privacy/',
    '/palimore/terms/',
  ])

  menu.stand.answers.openFailure = new Error('no browser')
  menu.stand.menuItem('help').click()
  await settle()
  expect(menu.logger.error).toHaveBeenCalledWith('application menu help link failed')
})

test('only https addresses open from the menu, and a nameless product has no pages', async () => {
  const { openHttpsExternal, legalLinkUrl } = await loadFrame(() => import('./legal-links'))
  await expect(openHttpsExternal('http://example.com')).rejects.toThrow(/^AppMenuLinkRefused: /)
  await expect(openHttpsExternal('nonsense')).rejects.toThrow(/^AppMenuLinkRefused: /)
  // The name has no character from a to z or 0 to 9, so nothing is left for the slug.
  expect(() => legalLinkUrl('privacy', '寻')).toThrow('LegalLinkRefused: no product slug')
})
