/// <reference lib="dom" />
/** The panel that names a file to save, or chooses folders. This process reads the disk for it. */
import type { ShowMessageBox } from './message-box'
import type { FromOverlay, Listing, PanelProblem, ShownPanel } from './overlay-messages'
import type { Surface } from './surface'

/**
 * Shows a panel for saving a file or choosing folders, and asks the process for all that touches
 * the disk. A click or a typed path sends `look`, and the answer comes back through `list`, which
 * redraws the entries. Confirming only sends the wish: the panel stays open, so that `tell` can
 * show a problem or `askToReplace` can put a question, until `close` is called. Cancelling closes
 * it at once and reports that.
 */
export type PathPanel = {
  list(listing: Listing): void
  tell(problem: PanelProblem): void
  askToReplace(name: string): void
  close(): void
}

type OpenPathPanel = (id: number, panel: ShownPanel, listing: Listing) => PathPanel

export function createPathPanels(
  surface: Surface,
  showMessageBox: ShowMessageBox,
  send: (message: FromOverlay) => void,
): OpenPathPanel {
  const { element, button } = surface
  const folderIcon = 'M1.8 12.5v-9h4l1.6 1.8h6.8v7.2z'
  const fileIcon = 'M3.8 1.8h5.4l3 3v9.4H3.8z'

  return (id, panel, first) => {
    const texts = surface.texts
    const saves = panel.purpose === 'save'
    // The folder last listed. The place field can differ from it while the user types.
    let listing = first

    const name = element('input', {
      id: `name-${id}`,
      className: 'text',
      value: panel.name,
      spellcheck: false,
    })
    const place = element('input', { id: `place-${id}`, className: 'text', spellcheck: false })
    const list = element('div', {
      className: 'list',
      role: 'listbox',
      ariaMultiSelectable: String(panel.several),
    })
    const problem = element('p', { className: 'problem', role: 'alert' })

    const look = (folder: string) => send({ kind: 'look', id, folder })
    // The root already ends in a slash: `/` and `tmp` give `/tmp`, while `/home` and `a` give
    // `/home/a`.
    const inside = (entry: string) => `${listing.folder === '/' ? '' : listing.folder}/${entry}`
    const selected = () => [...list.querySelectorAll<HTMLElement>('[aria-selected=true]')]

    // Reads both fields at the time of the call, so a confirmed replacement sends what they hold
    // then.
    const save = (replace: boolean) => {
      problem.textContent = ''
      send({ kind: 'save', id, folder: place.value, name: name.value, replace })
    }
    const confirm = () => {
      if (saves) return save(false)
      // Entries carry their name in `title`. With none selected, the folder in the place field is
      // the choice.
      const chosen = selected().map((entry) => inside(entry.title))
      send({ kind: 'folders', id, folders: chosen.length === 0 ? [place.value] : chosen })
    }
    const cancel = () => {
      panelView.close()
      send({ kind: 'canceled', id })
    }

    /** Saving goes into a folder at once; choosing selects it first, and goes into the selected one. */
    const pick = (entry: HTMLElement, isFolder: boolean, event: MouseEvent) => {
      const wasSelected = entry.ariaSelected === 'true'
      const adds = panel.several && (event.ctrlKey || event.metaKey)
      if (!isFolder) {
        // Clicking a file takes over its name when saving; when choosing folders it does nothing.
        if (saves) name.value = entry.title
      } else if (saves) {
        // The second click of a double click would fall on the next folder's list.
        if (event.detail < 2) look(inside(entry.title))
      } else if (wasSelected && !adds) {
        look(inside(entry.title))
      } else {
        if (!adds) for (const other of selected()) other.ariaSelected = 'false'
        // Without a modifier key only an unselected entry gets here and becomes selected. With
        // one, a selected entry is switched off and the others stay.
        entry.ariaSelected = String(!wasSelected)
      }
    }
    // Runs for the first listing and each later one. It overwrites the place field, clears the
    // problem and drops the selection along with the old entries.
    const show = (next: Listing) => {
      listing = next
      problem.textContent = ''
      place.value = next.folder
      up.disabled = next.parent === null
      const entries = next.entries.map(({ name: title, isFolder }) => {
        const entry: HTMLButtonElement = element(
          'button',
          {
            type: 'button',
            role: 'option',
            title,
            className: isFolder ? 'entry' : 'entry file',
            onclick: (event) => pick(entry, isFolder, event),
          },
          surface.icon(isFolder ? folderIcon : fileIcon),
          title,
        )
        return entry
      })
      const empty = element('p', { className: 'empty', textContent: texts.emptyFolder })
      list.replaceChildren(...(entries.length === 0 ? [empty] : entries))
    }

    const up = element('button', {
      type: 'button',
      className: 'button up',
      textContent: '↑',
      title: texts.enclosingFolder,
      ariaLabel: texts.enclosingFolder,
      onclick: () => {
        if (listing.parent !== null) look(listing.parent)
      },
    })
    // Asks for a name in a second dialog over the panel. The new folder goes into the listed
    // folder, whatever is typed in the place field.
    const createFolder = () => {
      const field = element('input', { className: 'text', ariaLabel: texts.newFolderName, spellcheck: false })
      const make = () => {
        // Only the question closes; the panel stays to show the outcome.
        close()
        send({ kind: 'create', id, folder: listing.folder, name: field.value })
      }
      const stop = () => close()
      const question = element(
        'dialog',
        { ariaLabel: texts.newFolder },
        element('p', { className: 'message', textContent: texts.newFolder }),
        element('div', { className: 'check' }, field),
        element(
          'div',
          { className: 'buttons' },
          button(texts.create, make, 'default'),
          button(texts.cancel, stop),
        ),
      )
      const close = surface.openDialog(question, make, stop)
      field.focus()
    }

    const label = (htmlFor: string, textContent: string) => element('label', { htmlFor, textContent })
    const dialog = element(
      'dialog',
      { className: 'panel', ariaLabel: panel.title ?? (saves ? texts.save : texts.choose) },
      panel.title ? element('p', { className: 'message', textContent: panel.title }) : null,
      panel.message ? element('p', { className: 'detail', textContent: panel.message }) : null,
      element(
        'div',
        { className: 'row' },
        ...(saves ? [label(name.id, texts.saveAs), name] : []),
        label(place.id, texts.where),
        element('div', { className: 'place' }, place, up),
      ),
      list,
      problem,
      element(
        'div',
        { className: 'buttons' },
        button(saves ? texts.save : texts.choose, confirm, 'default'),
        button(texts.cancel, cancel),
        panel.canCreateFolder ? button(texts.newFolder, createFolder, 'apart') : null,
      ),
    )

    // Return in the field of the place goes there first.
    const onReturn = () => (place.value === listing.folder ? confirm() : look(place.value))
    const panelView: PathPanel = {
      list: show,
      tell(found) {
        problem.textContent = texts.problems[found]
      },
      askToReplace(taken) {
        const box = {
          type: 'warning',
          message: texts.replaceQuestion.replace('{name}', () => taken),
          detail: texts.replaceDetail,
          buttons: [texts.replace, texts.cancel],
          defaultId: 1,
          cancelId: 1,
        } as const
        showMessageBox(box, ({ response }) => {
          if (response === 0) save(true)
        })
      },
      close: surface.openDialog(dialog, onReturn, cancel),
    }
    // Needs `up` and the list, so it comes after they are made.
    show(first)
    if (saves) {
      name.focus()
      // The ending stays when the user types a name.
      const dot = name.value.lastIndexOf('.')
      // `report.pdf` has its dot at 6, so `report` is selected. `.env` has it at 0 and `notes` has
      // none, so each is selected whole.
      name.setSelectionRange(0, dot > 0 ? dot : name.value.length)
    }
    return panelView
  }
}
