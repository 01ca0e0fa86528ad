/** The application menu as data: which menus there are, and which items in which order. */
import type { Language } from '../../shared/question/vocabulary'
import type { MenuItem, MenuRole, MenuSection } from '../../shell/shell'
import type { LegalPage } from './legal-links'
import { type MenuTextKey, menuText } from './menu-texts'

/**
 * The click actions are handed in, so building the template opens nothing and needs no window.
 */
type MenuTemplateOptions = {
  readonly name: string
  readonly language: Language
  /**
   * True leaves the reload and developer tools items out of the View menu, together with the
   * separator after them.
   */
  readonly packaged: boolean
  readonly openSettings: () => void
  readonly openLink: (page: LegalPage) => void
}

/**
 * The same object stands in many places of the menu, so it must not be changed.
 */
const SEPARATOR: MenuItem = { type: 'separator' }

/** The menu without the maker's legal pages. */
function appMenuTemplate(options: MenuTemplateOptions): readonly MenuSection[] {
  const label = (key: MenuTextKey) => menuText(options.language, key, options.name)
  // Each key has to be a menu role and a text key at once, because the one word chooses both what
  // the item does and its label. A role that has no text does not compile.
  const roles = (...keys: (MenuRole & MenuTextKey)[]): MenuItem[] =>
    keys.map((role) => ({ type: 'role', role, label: label(role) }))

  return [
    {
      label: options.name,
      items: [
        ...roles('about'),
        SEPARATOR,
        {
          type: 'action',
          id: 'settings',
          label: label('settings'),
          accelerator: 'CmdOrCtrl+,',
          click: options.openSettings,
        },
        SEPARATOR,
        ...roles('services'),
        SEPARATOR,
        ...roles('hide', 'hideOthers', 'unhide'),
        SEPARATOR,
        ...roles('quit'),
      ],
    },
    {
      label: label('edit'),
      items: [...roles('undo', 'redo'), SEPARATOR, ...roles('cut', 'copy', 'paste', 'selectAll')],
    },
    {
      label: label('view'),
      items: [
        ...(options.packaged ? [] : [...roles('reload', 'forceReload', 'toggleDevTools'), SEPARATOR]),
        ...roles('resetZoom', 'zoomIn', 'zoomOut'),
        SEPARATOR,
        ...roles('togglefullscreen'),
      ],
    },
    {
      label: label('window'),
      role: 'window',
      items: [...roles('minimize', 'zoom', 'close'), SEPARATOR, ...roles('front')],
    },
    {
      label: label('help'),
      role: 'help',
      items: [
        {
          type: 'action',
          id: 'help',
          label: label('helpItem'),
          click: () => options.openLink('support'),
        },
      ],
    },
  ]
}

/** The whole menu of this edition. */
export function velmarMenuTemplate(options: MenuTemplateOptions): readonly MenuSection[] {
  // `as const` keeps the two words as literal types, so each can serve as item id, text key and
  // page.
  const legal = (['privacy', 'terms'] as const).map(
    (page): MenuItem => ({
      type: 'action',
      id: page,
      label: menuText(options.language, page, options.name),
      click: () => options.openLink(page),
    }),
  )
  // The Help menu is found by its role, since its label changes with the language. The section is
  // copied with the longer list: help, separator, privacy, terms.
  return appMenuTemplate(options).map((section) =>
    section.role === 'help' ? { ...section, items: [...section.items, SEPARATOR, ...legal] } : section,
  )
}
