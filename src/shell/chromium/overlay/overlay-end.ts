/**
 * What the shell draws over one window's page. The list of open things is kept here, so that they come back when
 * the page loads again, and can be asked for before the browser has started.
 */
import type { Session } from '../browser/protocol'
import type { FromOverlay, ShownMenu, ToOverlay } from '../page/overlay-messages'
import { overlayScript } from '../window/page-scripts'
import { openScriptWorld, type ScriptWorld, type WorldCopy } from '../window/script-world'

export type Presented = {
  send(message: ToOverlay): void
  /** The paths of the files that the user has just chosen. */
  chosenPaths(): Promise<readonly string[]>
  /** Takes it off the page; what it says afterwards reaches nobody. */
  end(): void
}

type Presentation = {
  show(id: number): ToOverlay
  /** Also hears "canceled" when the window closes. */
  receive(message: FromOverlay, presented: Presented): void
}

type OverlayEvents = Extract<FromOverlay, { kind: 'menu' | 'resized' | 'visibility' | 'tab-click' }>

export type OverlayEnd = {
  /** Settles once the overlay comes with every document. */
  connect(page: Session, isMainFrame: (frameId: string | undefined) => boolean): Promise<unknown>
  showMenu(menus: readonly ShownMenu[]): void
  present(presentation: Presentation): Presented
  /** The window is closed: whatever is open ends as cancelled. */
  close(): void
}

export function createOverlayEnd(
  title: string,
  onEvent: (event: OverlayEvents) => void,
  warn: (line: string) => void,
): OverlayEnd {
  const open = new Map<number, { presentation: Presentation; presented: Presented }>()
  let menus: readonly ShownMenu[] = []
  let world: ScriptWorld<ToOverlay> | null = null
  let copy: WorldCopy | null = null
  let lastId = 0

  const send = (message: ToOverlay) => {
    if (world === null || copy === null) return
    // The browser's file chooser opens for a user's click only.
    if (message.kind === 'chooser') world.sendAsUser(copy, message)
    else world.send(copy, message)
  }

  const receive = (message: FromOverlay, from: WorldCopy) => {
    switch (message.kind) {
      case 'ready':
        copy = from
        send({ kind: 'menu', menus })
        for (const [id, { presentation }] of open) send(presentation.show(id))
        return
      case 'menu':
      case 'resized':
      case 'visibility':
      case 'tab-click':
        return onEvent(message)
      default: {
        const item = open.get(message.id)
        item?.presentation.receive(message, item.presented)
      }
    }
  }

  return {
    connect(page, isMainFrame) {
      world = openScriptWorld<FromOverlay, ToOverlay>(page, {
        name: 'shell overlay',
        script: overlayScript(title),
        // Also over the empty page that stands there until the first load, or when that fails.
        atOnce: true,
        isMainFrame,
        receive,
        warn,
      })
      return world.installed
    },
    showMenu(shown) {
      menus = shown
      send({ kind: 'menu', menus })
    },
    present(presentation) {
      const id = ++lastId
      const presented: Presented = {
        send,
        chosenPaths: async () =>
          world === null || copy === null ? [] : world.filePaths(copy, 'shellChosenFiles'),
        end() {
          if (open.delete(id)) send({ kind: 'end', id })
        },
      }
      open.set(id, { presentation, presented })
      send(presentation.show(id))
      return presented
    },
    close() {
      copy = null
      for (const [id, { presentation, presented }] of open) {
        presentation.receive({ kind: 'canceled', id }, presented)
      }
      open.clear()
    },
  }
}
