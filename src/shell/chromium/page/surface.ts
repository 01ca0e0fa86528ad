/// <reference lib="dom" />
/**
 * Where the overlay draws: a closed shadow root over the page. Dialogs stand in the browser's top layer, which
 * keeps the focus inside and the page beneath out of reach.
 */
import type { OverlayTexts } from './overlay-texts'

type Child = Node | string | null

export type Surface = {
  readonly root: HTMLElement
  readonly texts: OverlayTexts
  element<Tag extends keyof HTMLElementTagNameMap>(
    tag: Tag,
    properties: Partial<HTMLElementTagNameMap[Tag]>,
    ...children: readonly Child[]
  ): HTMLElementTagNameMap[Tag]
  /** One of a dialog's buttons. "default" looks like the one that Return presses, "apart" stands at the other end. */
  button(label: string, onPress: () => void, kind?: 'default' | 'apart'): HTMLButtonElement
  icon(path: string): SVGElement
  /** Puts the surface over the page, again if the page has removed it. */
  attach(): void
  /** Takes every key away from the page until the returned function is called. */
  takeKeys(onKeyDown: (event: KeyboardEvent) => void): () => void
  /** Hands a key event to the newest function that takes the keys; false if there is none, and the key is the page's. */
  offerKey(event: Event): boolean
  /** Opens a dialog over everything before it; the returned function closes and removes it. */
  openDialog(dialog: HTMLDialogElement, onReturn: () => void, onCancel: () => void): () => void
}

export function createSurface(style: string, overlayTexts: (language: string) => OverlayTexts): Surface {
  const host = document.createElement('div')
  const shadow = host.attachShadow({ mode: 'closed' })
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(style)
  shadow.adoptedStyleSheets = [sheet]
  const keyTakers: ((event: KeyboardEvent) => void)[] = []

  const element: Surface['element'] = (tag, properties, ...children) => {
    const made = Object.assign(document.createElement(tag), properties)
    made.append(...children.filter((child) => child !== null))
    return made
  }
  const root = element('div', { className: 'surface' })
  shadow.append(root)

  const attach = () => {
    const page = document.documentElement
    if (page === null) return
    if (!host.isConnected) page.append(host)
    // The one thing that a page can do to all its elements, whatever they say themselves.
    root.style.zoom = String(1 / host.currentCSSZoom)
  }

  const takeKeys: Surface['takeKeys'] = (onKeyDown) => {
    keyTakers.push(onKeyDown)
    return () => {
      const at = keyTakers.indexOf(onKeyDown)
      if (at >= 0) keyTakers.splice(at, 1)
    }
  }

  return {
    root,
    get texts() {
      return overlayTexts(document.documentElement?.lang ?? '')
    },
    element,
    button: (label, onPress, kind) =>
      element('button', {
        type: 'button',
        className: kind === undefined ? 'button' : `button ${kind}`,
        textContent: label,
        // The second click of a double click meets what the first one has just opened. It neither answers that nor moves
        // the focus there, where Return would press the button. A key press counts no clicks.
        onmousedown: (event) => {
          if (event.detail > 1) event.preventDefault()
        },
        onclick: (event) => {
          if (event.detail < 2) onPress()
        },
      }),
    icon(path) {
      const space = 'http://www.w3.org/2000/svg'
      const icon = document.createElementNS(space, 'svg')
      icon.setAttribute('viewBox', '0 0 16 16')
      const line = document.createElementNS(space, 'path')
      line.setAttribute('d', path)
      line.setAttribute('fill', 'none')
      line.setAttribute('stroke', 'currentColor')
      line.setAttribute('stroke-width', '1.5')
      icon.append(line)
      return icon
    },
    attach,
    takeKeys,
    offerKey(event) {
      const taker = keyTakers.at(-1)
      if (taker === undefined) return false
      // The browser still acts on the key: it types, moves the focus, presses the focused button.
      event.stopImmediatePropagation()
      if (event.type === 'keydown') taker(event as KeyboardEvent)
      return true
    },
    openDialog(dialog, onReturn, onCancel) {
      attach()
      const release = takeKeys((event) => {
        const focused = shadow.activeElement
        const pressesItself = focused instanceof HTMLButtonElement
        if (event.key === 'Enter' && !event.isComposing && !pressesItself) onReturn()
      })
      dialog.addEventListener('cancel', (event) => {
        event.preventDefault()
        onCancel()
      })
      // The browser may close a dialog without asking when Escape is pressed twice.
      dialog.addEventListener('close', onCancel)
      root.append(dialog)
      dialog.showModal()
      return () => {
        release()
        dialog.removeEventListener('close', onCancel)
        dialog.close()
        dialog.remove()
      }
    },
  }
}
