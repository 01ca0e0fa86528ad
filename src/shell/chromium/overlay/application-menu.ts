/** The application menu: what the overlay shows of it, and what its items do. */
import type { MenuItem, MenuRole, MenuSection, ShellApp } from '../../shell'
import type { ItemPlace, ShownItem, ShownMenu } from '../page/overlay-messages'
import type { ChromiumWindow } from '../window/window'
import { parseShortcut, shortcutText } from './menu-shortcuts'

/**
 * What a role may need beyond its window. The caller of `runMenuItem` supplies it, so the table of
 * roles holds no state.
 */
type RolePorts = {
  readonly app: Pick<ShellApp, 'quit' | 'platform'>
  showAbout(window: ChromiumWindow): void
}

/**
 * `run` does the work; the other fields only describe the item to the overlay. On a Mac
 * `macShortcut` goes before `shortcut`, and a role with neither is shown without keys.
 */
type Role = {
  readonly shortcut?: string
  readonly macShortcut?: string
  /** The browser does it by itself when the keys are pressed. */
  readonly nativeKeys?: true
  /**
   * Passed on to the overlay as it is: "text" for copying and selecting all, "field" for the other
   * editing commands.
   */
  readonly edits?: 'field' | 'text'
  run(window: ChromiumWindow, ports: RolePorts): void
}

/** The protocol's numbers for the keys that are held. */
const HELD = { control: 2, command: 4 } as const

/**
 * Typed over every `MenuRole`, so a new role doesn't compile until it has an entry. Null means
 * that the item is shown as absent and does nothing when it is run.
 */
const ROLES: Readonly<Record<MenuRole, Role | null>> = {
  about: { run: (window, ports) => ports.showAbout(window) },
  // The system offers these to the program that owns the window, in that program's own menu.
  services: null,
  hide: null,
  hideOthers: null,
  unhide: null,
  quit: { shortcut: 'CmdOrCtrl+Q', run: (_, { app }) => app.quit() },
  undo: editing('undo', 'CmdOrCtrl+Z'),
  redo: editing('redo', 'CmdOrCtrl+Shift+Z'),
  cut: editing('cut', 'CmdOrCtrl+X'),
  copy: editing('copy', 'CmdOrCtrl+C', 'text'),
  paste: editing('paste', 'CmdOrCtrl+V'),
  selectAll: editing('selectAll', 'CmdOrCtrl+A', 'text'),
  reload: { shortcut: 'CmdOrCtrl+R', run: (window) => window.reload(false) },
  forceReload: { shortcut: 'CmdOrCtrl+Shift+R', run: (window) => window.reload(true) },
  toggleDevTools: {
    shortcut: 'Ctrl+Shift+I',
    macShortcut: 'CmdOrCtrl+Alt+I',
    run: (window) => window.toggleDevTools(),
  },
  resetZoom: zooming('CmdOrCtrl+0', { key: '0', code: 'Digit0', number: 48, macNumber: 29 }),
  zoomIn: zooming('CmdOrCtrl+Plus', { key: '=', code: 'Equal', number: 187, macNumber: 24 }),
  zoomOut: zooming('CmdOrCtrl+-', { key: '-', code: 'Minus', number: 189, macNumber: 27 }),
  togglefullscreen: {
    shortcut: 'F11',
    macShortcut: 'Ctrl+CmdOrCtrl+F',
    run: (window) => toggleState(window, 'fullscreen'),
  },
  minimize: {
    shortcut: 'CmdOrCtrl+M',
    run: (window) => window.setBounds(() => ({ windowState: 'minimized' })),
  },
  zoom: { run: (window) => toggleState(window, 'maximized') },
  close: { shortcut: 'CmdOrCtrl+W', run: (window) => window.close() },
  front: { run: (window) => window.focus() },
}

/**
 * Runs an editing command in the page by sending its name along with a key event, so the command
 * doesn't depend on which keys the platform uses for it.
 */
function editing(command: string, shortcut: string, edits: Role['edits'] = 'field'): Role {
  return {
    shortcut,
    nativeKeys: true,
    edits,
    run: (window) =>
      window.withPage(({ page }) => {
        page.tell('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] })
        // Completes the press, since the event before it only reports a key going down.
        page.tell('Input.dispatchKeyEvent', { type: 'keyUp' })
      }),
  }
}

type Key = {
  readonly key: string
  readonly code: string
  readonly number: number
  /** A Mac's own number of the key. */
  readonly macNumber: number
}

/** The protocol has no command for the browser's zoom, but the browser takes its keys. */
function zooming(shortcut: string, { key, code, number, macNumber }: Key): Role {
  // For `zoomIn` this gives modifiers 2 and native number 187 elsewhere, but modifiers 4, native
  // number 24 and the text "=" on a Mac. The Windows number is 187 in both.
  const common = { key, code, windowsVirtualKeyCode: number }
  const elsewhere = { ...common, modifiers: HELD.control, nativeVirtualKeyCode: number }
  // A Mac's menu knows its shortcuts by the character.
  const onMac = {
    ...common,
    modifiers: HELD.command,
    nativeVirtualKeyCode: macNumber,
    text: key,
    unmodifiedText: key,
  }
  return {
    shortcut,
    nativeKeys: true,
    run: (window, { app }) =>
      window.withPage(({ page }) => {
        // The order matters: the key has to go down before it comes up.
        for (const type of ['rawKeyDown', 'keyUp'] as const) {
          page.tell('Input.dispatchKeyEvent', { type, ...(app.platform === 'darwin' ? onMac : elsewhere) })
        }
      }),
  }
}

function toggleState(window: ChromiumWindow, state: 'fullscreen' | 'maximized'): void {
  // Decides from the window's present state. A maximized window asked for "fullscreen" becomes
  // fullscreen, and asked again becomes "normal", not maximized.
  window.setBounds((now) => ({ windowState: now.windowState === state ? 'normal' : state }))
}

/** Throws on a shortcut that does not exist. */
export function shownMenu(
  sections: readonly MenuSection[],
  platform = process.platform,
): readonly ShownMenu[] {
  const isMac = platform === 'darwin'
  // Keeps one shown item for each given item, in the same order. Leaving one out would shift the
  // indexes, and `runMenuItem` would then run a neighbour of the chosen item.
  return sections.map(({ label, items }) => ({ label, items: items.map((item) => shownItem(item, isMac)) }))
}

function shownItem(item: MenuItem, isMac: boolean): ShownItem {
  if (item.type === 'separator') return { kind: 'separator' }
  if (item.type === 'action') {
    return { kind: 'command', label: item.label, ...shownShortcut(item.accelerator, isMac) }
  }
  const role = ROLES[item.role]
  if (role === null) return { kind: 'absent' }
  // `run` stays behind, and a field that is not set is left out of the result instead of being
  // present as undefined.
  const { nativeKeys, edits, macShortcut, shortcut } = role
  return {
    kind: 'command',
    label: item.label,
    ...(nativeKeys && { nativeKeys }),
    ...(edits && { edits }),
    ...shownShortcut((isMac ? macShortcut : undefined) ?? shortcut, isMac),
  }
}

function shownShortcut(accelerator: string | undefined, isMac: boolean) {
  // An item without keys gets neither field; otherwise the parsed shortcut and its text are given
  // together.
  if (accelerator === undefined) return {}
  const shortcut = parseShortcut(accelerator)
  return { shortcut, shortcutText: shortcutText(shortcut, isMac) }
}

/**
 * `place` counts within the sections that were given to `shownMenu`, so both calls need the same
 * sections in the same order.
 */
export function runMenuItem(
  sections: readonly MenuSection[],
  place: ItemPlace,
  window: ChromiumWindow,
  ports: RolePorts,
): void {
  // A place outside the menu gives undefined and nothing happens; the same holds for a separator
  // and for a role whose entry is null.
  const item = sections[place.menu]?.items[place.item]
  if (item?.type === 'action') item.click()
  if (item?.type === 'role') ROLES[item.role]?.run(window, ports)
}
