/// <reference lib="dom" />
/** The application menu: a button at the window's corner, F10, and the shortcuts of its items. */
import type { ItemPlace, Shortcut, ShownItem, ShownMenu } from './overlay-messages'
import type { Surface } from './surface'

/**
 * Draws the application menu in the overlay and reports a choice as a place, the pair of menu and
 * item positions, without acting on it. `show` stores the menus and the other two methods read
 * that list, so keys and context menus find nothing until it has run. The bar and the context menu
 * open through one helper that keeps a single `close`, so opening either closes the other.
 * Separators and absent items hold their index, which keeps places equal to positions in the
 * received list.
 */
export type MenuView = {
  show(menus: readonly ShownMenu[]): void
  /** Chooses the item with these keys; false when there is none. */
  press(event: KeyboardEvent): boolean
  /** Offers the editing items at a point of the page. What changes a text is offered in a field only. */
  openContext(x: number, y: number, inField: boolean): void
}

export function createMenuView(surface: Surface, choose: (place: ItemPlace) => void): MenuView {
  const { element, root } = surface
  let menus: readonly ShownMenu[] = []
  // `openPopup` replaces this for each popup. The empty start lets `show` and the first opening
  // call it freely.
  let close = () => {}

  // By the time of the click, the press beside the open menu has closed it.
  let wasOpen = false
  const opener = element('button', {
    type: 'button',
    className: 'opener',
    ariaHasPopup: 'menu',
    onpointerdown: () => {
      wasOpen = opener.ariaExpanded === 'true'
    },
    // As in the menu itself, the page keeps the focus.
    onmousedown: (event) => event.preventDefault(),
    onclick: () => {
      if (wasOpen) close()
      else openBar()
      // A click made by keyboard has no pointer press before it, so a true left here would make it
      // close instead of open.
      wasOpen = false
    },
  })
  opener.append(surface.icon('M2 4.5h12M2 8h12M2 11.5h12'))
  // Called by `show`, and by the observer when the `lang` attribute of the root element changes.
  const nameOpener = () => {
    opener.ariaLabel = surface.texts.menu
  }
  const pageLanguage = new MutationObserver(nameOpener)

  // An absent item gives null but still uses up its index, so the places of its neighbours hold.
  const item = (shown: ShownItem, place: ItemPlace): HTMLElement | null => {
    if (shown.kind === 'absent') return null
    if (shown.kind === 'separator') return element('hr', {})
    const button = element(
      'button',
      {
        type: 'button',
        role: 'menuitem',
        className: 'item',
        onclick: () => {
          // Closing first gives the focus back to the page, so an editing item acts on the field
          // the user was in.
          close()
          choose(place)
        },
      },
      shown.label,
    )
    if (shown.shortcutText !== undefined) {
      button.append(element('span', { textContent: shown.shortcutText, ariaHidden: 'true' }))
      button.ariaKeyShortcuts = shown.shortcutText
    }
    return button
  }

  // Closes the previous popup, notes the focus, takes the keys and then shows the new one. Callers
  // set the position afterwards, because sizes can be measured only once it is shown.
  const openPopup = (popup: HTMLElement, onKey: (event: KeyboardEvent) => void) => {
    close()
    surface.attach()
    // For the document, whatever has the focus in the overlay is the overlay itself, which takes none.
    const before = opener.matches(':focus') ? opener : document.activeElement
    const release = surface.takeKeys((event) => {
      if (event.key === 'Tab') event.preventDefault()
      if (event.key === 'Escape' || event.key === 'F10') {
        event.preventDefault()
        close()
      } else {
        onKey(event)
      }
    })
    // A key, a chosen item, a toggle or the next opening may each ask to close; this flag lets the
    // work happen once per popup.
    let isOpen = true
    close = () => {
      if (!isOpen) return
      isOpen = false
      release()
      // After a click beside the menu, the focus is where the user clicked.
      const hadFocus = popup.matches(':focus-within')
      // Removing a focused element drops its focus, so `hadFocus` is read before this and the old
      // focus is restored after it.
      popup.remove()
      opener.ariaExpanded = 'false'
      if (hadFocus && before instanceof HTMLElement) before.focus({ preventScroll: true })
    }
    popup.popover = 'auto'
    // The page's selection and focus stay where they are, for the editing items to work on.
    popup.addEventListener('mousedown', (event) => event.preventDefault())
    // A click beside it closes a popover.
    popup.addEventListener('toggle', () => {
      // The event also follows opening, so the state decides.
      if (!popup.matches(':popover-open')) close()
    })
    root.append(popup)
    popup.showPopover()
  }

  // With nothing focused, as in a fresh menu, `at` is -1: down goes to 0 and up to the last
  // button. With three buttons and the last focused, down wraps from 2 to 0.
  const moveFocus = (buttons: readonly HTMLElement[], event: KeyboardEvent) => {
    const at = buttons.findIndex((button) => button.matches(':focus'))
    const last = buttons.length - 1
    const targets: Record<string, number> = {
      ArrowDown: at === last ? 0 : at + 1,
      ArrowUp: at <= 0 ? last : at - 1,
      Home: 0,
      End: last,
    }
    const target = Object.hasOwn(targets, event.key) ? targets[event.key] : undefined
    if (target === undefined) return
    event.preventDefault()
    buttons[target]?.focus()
  }

  // Builds the titles and lists from the current menus; both share the menus' index. There must be
  // at least one menu, which `press` checks and `show` ensures by removing the button when there
  // is none.
  const openBar = () => {
    const lists = menus.map(({ label, items }, menu) => {
      const buttons = items.map((shown, at) => item(shown, { menu, item: at }))
      return element('div', { role: 'menu', className: 'menu', ariaLabel: label }, ...buttons)
    })
    const titles = menus.map(({ label }, menu) =>
      element('button', {
        type: 'button',
        role: 'menuitem',
        ariaHasPopup: 'menu',
        textContent: label,
        onclick: () => unfold(menu),
        onpointerenter: () => unfold(menu),
      }),
    )
    const bar = element(
      'div',
      { role: 'menubar', className: 'bar', ariaLabel: surface.texts.menu },
      ...titles,
    )
    const popup = element('div', { className: 'popup' }, bar)
    let unfolded = 0
    const unfold = (menu: number) => {
      // Wraps both ways: with three menus, -1 becomes 2 and 3 becomes 0.
      unfolded = (menu + menus.length) % menus.length
      for (const [at, title] of titles.entries()) title.ariaExpanded = String(at === unfolded)
      popup.replaceChildren(bar, lists[unfolded] ?? '')
      // The list has 4 pixels of padding, so a title at 84 puts the list at 80 and its items line
      // up with the title.
      const left = (titles[unfolded]?.offsetLeft ?? 0) - 4
      lists[unfolded]?.style.setProperty('left', `${left}px`)
    }

    openPopup(popup, (event) => {
      const step = event.key === 'ArrowRight' ? 1 : event.key === 'ArrowLeft' ? -1 : 0
      if (step !== 0) {
        event.preventDefault()
        unfold(unfolded + step)
      }
      // Taken from the list unfolded just now, so after a step left or right the focus lands in
      // the new menu.
      const buttons = [...(lists[unfolded]?.querySelectorAll('button') ?? [])]
      if (step === 0) moveFocus(buttons, event)
      else buttons[0]?.focus()
    })
    // This must follow `openPopup`, whose closing of an earlier popup sets it to false.
    opener.ariaExpanded = 'true'
    const corner = opener.getBoundingClientRect()
    popup.style.left = `${corner.left}px`
    popup.style.top = `${corner.bottom + 4}px`
    unfold(0)
  }

  // Modifiers must match exactly: on Linux, `s` with `command` matches Control+S but not
  // Control+Shift+S.
  const pressed = (shortcut: Shortcut, event: KeyboardEvent, isMac: boolean): boolean =>
    // The physical key serves keyboards that write no Latin letters.
    (event.key.toLowerCase() === shortcut.key || event.code === `Key${shortcut.key.toUpperCase()}`) &&
    event.shiftKey === shortcut.shift &&
    event.altKey === shortcut.alt &&
    event.ctrlKey === (shortcut.control || (shortcut.command && !isMac)) &&
    event.metaKey === (shortcut.command && isMac)

  return {
    show(shown) {
      close()
      menus = shown
      nameOpener()
      // Observing the same element again replaces the earlier registration, so repeated calls do
      // not add up.
      pageLanguage.observe(document.documentElement, { attributeFilter: ['lang'] })
      if (shown.length === 0) opener.remove()
      else root.prepend(opener)
      surface.attach()
    },
    press(event) {
      if (event.key === 'F10' && menus.length > 0) {
        openBar()
        return true
      }
      const isMac = navigator.platform.startsWith('Mac')
      // The first match in menu order wins. Items with native keys are passed over, which leaves
      // those keys to the browser.
      for (const [menu, { items }] of menus.entries()) {
        const at = items.findIndex(
          (shown) =>
            shown.kind === 'command' &&
            !shown.nativeKeys &&
            shown.shortcut !== undefined &&
            pressed(shown.shortcut, event, isMac),
        )
        if (at < 0) continue
        choose({ menu, item: at })
        return true
      }
      return false
    },
    openContext(x, y, inField) {
      const isOffered = (shown: ShownItem) =>
        shown.kind === 'command' && (inField ? shown.edits !== undefined : shown.edits === 'text')
      // The indexes are taken before filtering, so a place still points into the full menu.
      const edits = menus.flatMap(({ items }, menu) =>
        items.flatMap((shown, at) => (isOffered(shown) && item(shown, { menu, item: at })) || []),
      )
      if (edits.length === 0) return
      const popup = element('div', { role: 'menu', className: 'popup menu' }, ...edits)
      openPopup(popup, (event) => moveFocus(edits, event))
      // Stays 4 pixels inside the window: at x 990 in a width of 1000, a popup 238 wide starts at
      // 758.
      popup.style.left = `${Math.min(x, innerWidth - popup.offsetWidth - 4)}px`
      popup.style.top = `${Math.min(y, innerHeight - popup.offsetHeight - 4)}px`
    },
  }
}
