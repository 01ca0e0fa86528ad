/// <reference lib="dom" />
/**
 * Keeps the window an application's window: the browser's own shortcuts, its context menu, links that would open
 * a tab, and files dropped beside the page's drop places do nothing.
 */
import type { MenuView } from './menu'
import type { FromOverlay } from './overlay-messages'
import type { Surface } from './surface'

export function guardWindow(surface: Surface, menu: MenuView, send: (message: FromOverlay) => void): void {
  const isMac = navigator.platform.startsWith('Mac')
  const resizePauseMs = 200
  const shiftedTypingKeys = new Set([
    ...'vz',
    ...['arrowleft', 'arrowright', 'arrowup', 'arrowdown', 'home', 'end'],
    ...['insert', 'enter', ' '],
    // The browser's own zoom.
    ...'+=-_0',
  ])
  // With Shift, these open the developer tools, the search of tabs or the browser's settings.
  const typingKeys = new Set([...shiftedTypingKeys, ...'acxy', 'backspace', 'delete'])

  const isBrowserShortcut = (event: KeyboardEvent): boolean => {
    const key = event.key.toLowerCase()
    if (/^f\d+$/.test(key) || key.startsWith('browser')) return true
    if (key === 'escape' && event.shiftKey) return true
    const types = !event.altKey && (event.shiftKey ? shiftedTypingKeys : typingKeys).has(key)
    // On macOS, Option writes characters and Control moves the cursor; elsewhere AltGraph writes characters.
    // Hiding the window is the system's; with Shift the same key opens the browser's home page.
    if (isMac) return event.metaKey && !types && (key !== 'h' || event.shiftKey)
    if (event.getModifierState('AltGraph')) return false
    return event.altKey || (event.ctrlKey && !types)
  }

  const onKey = (event: KeyboardEvent) => {
    if (!event.isTrusted) return
    const isDown = event.type === 'keydown'
    if (isDown && isBrowserShortcut(event)) event.preventDefault()
    if (surface.offerKey(event)) return
    if (isDown && menu.press(event)) {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
  }
  for (const type of ['keydown', 'keypress', 'keyup'] as const) addEventListener(type, onKey, true)

  const isEditable = (target: EventTarget | undefined): boolean =>
    target instanceof HTMLElement &&
    (target.isContentEditable || target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement)

  const onLink = (event: MouseEvent) => {
    const elsewhere = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey
    if (!elsewhere) return
    const isLink = (node: EventTarget) => node instanceof Element && node.matches('a[href], area[href]')
    if (event.composedPath().some(isLink)) event.preventDefault()
    // A closed shadow root hides its links from here.
    else if (event.isTrusted) send({ kind: 'tab-click' })
  }
  addEventListener('click', onLink, true)
  addEventListener('auxclick', onLink, true)

  addEventListener('contextmenu', (event) => {
    // The page may have shown a menu of its own.
    const isFree = !event.defaultPrevented
    event.preventDefault()
    const hasSelection = getSelection()?.isCollapsed === false
    const inField = isEditable(event.composedPath()[0])
    if (isFree && (hasSelection || inField)) menu.openContext(event.clientX, event.clientY, inField)
  })

  const onDrag = (event: DragEvent) => {
    const carriesFiles = event.dataTransfer?.types.includes('Files') === true
    if (event.defaultPrevented || (!carriesFiles && isEditable(event.composedPath()[0]))) return
    event.preventDefault()
    if (event.dataTransfer !== null) event.dataTransfer.dropEffect = 'none'
  }
  addEventListener('dragover', onDrag)
  addEventListener('drop', onDrag)

  // Nobody else could hold these back: documents without a request, and addresses that start another program.
  const { navigation } = window as unknown as { navigation?: EventTarget }
  navigation?.addEventListener('navigate', (event) => {
    const { destination } = event as unknown as { destination: { url: string; sameDocument: boolean } }
    if (!destination.sameDocument && !/^(file|https?):/.test(destination.url)) event.preventDefault()
  })

  let pause = 0
  addEventListener('resize', () => {
    clearTimeout(pause)
    pause = window.setTimeout(
      () => send({ kind: 'resized', width: outerWidth, height: outerHeight }),
      resizePauseMs,
    )
  })
  document.addEventListener('visibilitychange', () => send({ kind: 'visibility' }))
}
