/// <reference lib="dom" />
/** Everything that the shell draws over the page, driven by this process over one line. */
import type { Line } from './line'
import type { createMenuView } from './menu'
import type { createMessageBoxes } from './message-box'
import type { FromOverlay, ToOverlay } from './overlay-messages'
import type { overlayTexts } from './overlay-texts'
import type { createPathPanels, PathPanel } from './path-panel'
import type { createSurface, Surface } from './surface'
import type { guardWindow } from './window-guard'

/**
 * Wires the overlay's parts together and connects them to the process by one line. Messages from
 * the process open boxes, panels and choosers under an id; what the user does goes back with the
 * same id, and `end` closes and forgets it. The parts come in as arguments, and the order matters:
 * the line and the surface exist before the parts built on them, and `ready` is sent after the
 * receiver is set.
 */
export function startOverlay(
  openLine: () => Line<FromOverlay, ToOverlay>,
  makeSurface: typeof createSurface,
  style: string,
  icon: string,
  title: string,
  texts: typeof overlayTexts,
  makeMessageBoxes: typeof createMessageBoxes,
  makePathPanels: typeof createPathPanels,
  makeMenuView: typeof createMenuView,
  guard: typeof guardWindow,
): void {
  // Frames inside the page stop here, before they open a line or draw anything.
  if (window !== window.top) return
  const line = openLine()
  const send = line.send
  const surface: Surface = makeSurface(style, texts)
  const showMessageBox = makeMessageBoxes(surface)
  const openPathPanel = makePathPanels(surface, showMessageBox, send)
  const menu = makeMenuView(surface, (place) => send({ kind: 'menu', place }))
  const panels = new Map<number, PathPanel>()
  // The closing function of each box, panel and chooser by id. Panels are also kept in `panels`,
  // since later messages address them.
  const open = new Map<number, () => void>()

  const openChooser = (id: number, several: boolean, accept: string) => {
    const input = surface.element('input', { type: 'file', multiple: several, accept, hidden: true })
    input.addEventListener('change', () => {
      // File objects do not survive JSON, so they are left on the global scope, and before the
      // message that says they are there.
      Object.assign(globalThis, { shellChosenFiles: [...(input.files ?? [])] })
      send({ kind: 'files', id })
    })
    input.addEventListener('cancel', () => send({ kind: 'canceled', id }))
    surface.attach()
    surface.root.append(input)
    open.set(id, () => input.remove())
    input.click()
  }

  line.receive((message) => {
    switch (message.kind) {
      case 'menu':
        return menu.show(message.menus)
      case 'box': {
        const { id, box } = message
        // The entry outlives the answer and goes only with `end`, so its function can be called on
        // a box that has already closed.
        open.set(
          id,
          showMessageBox(box, (answer) => send({ kind: 'answer', id, ...answer })),
        )
        return
      }
      case 'panel': {
        const panel = openPathPanel(message.id, message.panel, message.listing)
        panels.set(message.id, panel)
        open.set(message.id, panel.close)
        return
      }
      case 'listing':
        // A message for a panel that has ended finds no entry and is dropped; the same holds for
        // the next two kinds.
        return panels.get(message.id)?.list(message.listing)
      case 'problem':
        return panels.get(message.id)?.tell(message.problem)
      case 'exists':
        return panels.get(message.id)?.askToReplace(message.name)
      case 'chooser':
        return openChooser(message.id, message.several, message.accept)
      case 'end':
        open.get(message.id)?.()
        open.delete(message.id)
        panels.delete(message.id)
        return
    }
  })

  guard(surface, menu, send)
  const ready = () => {
    // The window takes its title and its icon from its document.
    document.title = title
    document.head?.append(surface.element('link', { rel: 'icon', href: icon }))
    send({ kind: 'ready' })
  }
  // The script can run before the document is parsed, when there may be no head to take the icon.
  if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', ready, { once: true })
  else ready()
}
