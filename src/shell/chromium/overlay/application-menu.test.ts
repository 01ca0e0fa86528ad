/*
 * Checks the menu from both ends: accelerators become texts, sections become what the overlay
 * shows, and a chosen place runs the item behind it. No browser is needed, since the window is a
 * bare object whose page records the messages it is told.
 */
import { expect, test, vi } from 'vitest'
import type { MenuSection } from '../../shell'
import type { ChromiumWindow } from '../window/window'
import { runMenuItem, shownMenu } from './application-menu'
import { parseShortcut, shortcutText } from './menu-shortcuts'

test.each([
  ['CmdOrCtrl+,', 'Ctrl+,', '⌘,'],
  ['CmdOrCtrl+Shift+R', 'Ctrl+Shift+R', '⇧⌘R'],
  ['CmdOrCtrl+Plus', 'Ctrl++', '⌘+'],
  ['F11', 'F11', 'F11'],
])('%s reads as %s or %s', (accelerator, elsewhere, mac) => {
  expect(shortcutText(parseShortcut(accelerator), false)).toBe(elsewhere)
  expect(shortcutText(parseShortcut(accelerator), true)).toBe(mac)
})

test('a shortcut that does not exist is refused before anything is shown', () => {
  const click = () => {}
  const item = { type: 'action', id: 'x', label: 'X', accelerator: 'Hyper+X', click } as const
  expect(() => shownMenu([{ label: 'Menu', items: [item] }])).toThrow('"Hyper+X" is no shortcut')
})

test('items that the platform keeps for itself leave the places of the others unchanged', () => {
  const menu: MenuSection = {
    label: 'App',
    items: [
      { type: 'role', role: 'services', label: 'Services' },
      { type: 'role', role: 'quit', label: 'Quit' },
    ],
  }
  // "Services" stays as an absent entry at index 0, so "Quit" keeps index 1, the place under which
  // `runMenuItem` looks it up.
  expect(shownMenu([menu], 'linux')[0]?.items).toMatchObject([
    { kind: 'absent' },
    { kind: 'command', label: 'Quit', shortcutText: 'Ctrl+Q' },
  ])
})

// The same role sends command (4) with the Mac's own key number and a character, or control (2)
// with the number 187.
test.each([
  ['darwin', { modifiers: 4, nativeVirtualKeyCode: 24, text: '=' }],
  ['linux', { modifiers: 2, nativeVirtualKeyCode: 187 }],
] as const)('zooming from the menu presses the keys of %s', (platform, pressed) => {
  const tell = vi.fn()
  // Holds only what `zoomIn` touches, hence the cast below; a role that uses more of the window
  // needs more here.
  const window = { withPage: (act: (target: object) => void) => act({ page: { tell } }) }
  const menu: MenuSection = { label: 'View', items: [{ type: 'role', role: 'zoomIn', label: 'Zoom in' }] }
  runMenuItem([menu], { menu: 0, item: 0 }, window as unknown as ChromiumWindow, {
    app: { platform, quit: () => {} },
    showAbout: () => {},
  })
  expect(tell).toHaveBeenCalledWith('Input.dispatchKeyEvent', expect.objectContaining(pressed))
})
