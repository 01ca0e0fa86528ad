/** Message boxes and panels over a window. */
import { basename, dirname, join } from 'node:path'
import type {
  MessageBoxAnswer,
  MessageBoxOptions,
  OpenPanelOptions,
  SavePanelOptions,
  ShellDialogs,
  ShellWindow,
} from '../../shell'
import type { FromOverlay, Listing, PanelProblem, ShownPanel } from '../page/overlay-messages'
import { createFolder, isFileName, kindOf, listFolder, nearestListing, writtenPath } from './folder-listing'
import type { OverlayEnd, Presented } from './overlay-end'

type DialogPorts = {
  /** Null when the window is gone. */
  overlayOf(window: ShellWindow): OverlayEnd | null
  showErrorBox(title: string, body: string): void
}

/**
 * A window without an overlay is answered at once as if the user had cancelled: the box with its
 * cancel answer, both panels with `canceled: true`.
 */
export function createDialogs(ports: DialogPorts): ShellDialogs {
  return {
    showErrorBox: ports.showErrorBox,
    showMessageBox: (parent, options) => showMessageBox(ports.overlayOf(parent), options),
    async showOpenPanel(parent, options) {
      const overlay = ports.overlayOf(parent)
      const choosesFolders = options.properties.includes('openDirectory')
      const choose = choosesFolders ? chooseFolders : chooseFiles
      const filePaths = overlay === null ? [] : await choose(overlay, options)
      // Both choosers resolve with an empty list when the user backs out, so the length alone
      // decides `canceled`.
      return { canceled: filePaths.length === 0, filePaths }
    },
    async showSavePanel(parent, options) {
      const overlay = ports.overlayOf(parent)
      const filePath = overlay === null ? null : await chooseSavePath(overlay, options)
      return filePath === null ? { canceled: true } : { canceled: false, filePath }
    },
  }
}

function showMessageBox(
  overlay: OverlayEnd | null,
  { signal, ...box }: MessageBoxOptions,
): Promise<MessageBoxAnswer> {
  // With `cancelId` 2 the cancelled answer is 2, without one it is 0. The checkbox is reported as
  // the box was opened with it, whatever the user ticked meanwhile.
  const canceled = { response: box.cancelId ?? 0, checkboxChecked: box.checkboxChecked === true }
  if (overlay === null || signal?.aborted === true) return Promise.resolve(canceled)
  return new Promise((resolve) => {
    const abort = () => finish(canceled)
    // `finish` needs `presented`, which is assigned only when `present` returns, so the abort
    // listener is added after that. Once `end` has run, the overlay passes no later message on to
    // this box, and a second `resolve` would change nothing.
    const finish = (answer: MessageBoxAnswer) => {
      signal?.removeEventListener('abort', abort)
      presented.end()
      resolve(answer)
    }
    const presented = overlay.present({
      show: (id) => ({ kind: 'box', id, box }),
      receive(message) {
        if (message.kind === 'canceled') finish(canceled)
        if (message.kind !== 'answer') return
        finish({ response: message.response, checkboxChecked: message.checkboxChecked })
      },
    })
    signal?.addEventListener('abort', abort)
  })
}

/** The browser's own file chooser. A page that loads again meanwhile shows it afresh. */
function chooseFiles(overlay: OverlayEnd, options: OpenPanelOptions): Promise<readonly string[]> {
  const endings = (options.filters ?? []).flatMap(({ extensions }) => extensions)
  // The extensions "png" and "jpg" become ".png,.jpg". A single "*" in one filter lifts the
  // restriction for all of them, and so does having no filters.
  const accept = endings.includes('*') ? '' : endings.map((ending) => `.${ending}`).join(',')
  const several = options.properties.includes('multiSelections')
  return new Promise((resolve) => {
    overlay.present({
      show: (id) => ({ kind: 'chooser', id, several, accept }),
      async receive(message, presented) {
        // When the paths cannot be had, or the message is not "files", the list stays empty and
        // the caller reports a cancelled panel.
        const paths = message.kind === 'files' ? await presented.chosenPaths().catch(() => []) : []
        presented.end()
        resolve(paths.filter((path) => path !== ''))
      },
    })
  })
}

async function chooseFolders(overlay: OverlayEnd, options: OpenPanelOptions): Promise<readonly string[]> {
  const panel: ShownPanel = {
    purpose: 'folders',
    several: options.properties.includes('multiSelections'),
    name: '',
    canCreateFolder: false,
    ...(options.title === undefined ? {} : { title: options.title }),
  }
  const chosen = await runPanel(overlay, panel, await nearestListing(writtenPath('~')), async (message) => {
    if (message.kind !== 'folders') return null
    const folders = message.folders.map((folder) => writtenPath(folder))
    const kinds = await Promise.all(folders.map(kindOf))
    // One folder that is gone turns the whole choice down, and the panel stays open with the
    // problem. An empty choice passes `every` and ends the panel with an empty list, which
    // `showOpenPanel` reports as cancelled.
    return kinds.every((kind) => kind === 'folder') ? { chosen: folders } : { problem: 'folder-missing' }
  })
  return chosen ?? []
}

async function chooseSavePath(overlay: OverlayEnd, options: SavePanelOptions): Promise<string | null> {
  const { title, message, defaultPath = '', properties = [] } = options
  const suggested = writtenPath(defaultPath)
  // With the home folder /home/me, "~/notes/a.txt" starts in /home/me/notes with the name "a.txt"
  // filled in. If that path is itself a folder, the panel starts inside it and the name stays
  // empty. An empty default path means the home folder.
  const isFolder = defaultPath === '' || (await kindOf(suggested)) === 'folder'
  const panel: ShownPanel = {
    purpose: 'save',
    several: false,
    name: isFolder ? '' : basename(suggested),
    canCreateFolder: properties.includes('createDirectory'),
    ...(title === undefined ? {} : { title }),
    ...(message === undefined ? {} : { message }),
  }
  const asksToReplace = properties.includes('showOverwriteConfirmation')
  const listing = await nearestListing(isFolder ? suggested : dirname(suggested))
  const judge = async (asked: FromOverlay): Promise<Verdict | null> => {
    if (asked.kind !== 'save') return null
    // This has to come before `join`: a name such as "../x" would lead out of the folder that the
    // panel shows.
    if (!isFileName(asked.name)) return { problem: 'name-invalid' }
    const folder = writtenPath(asked.folder)
    const path = join(folder, asked.name)
    const [placeKind, pathKind] = await Promise.all([kindOf(folder), kindOf(path)])
    // The folder is judged first, because below a missing folder the path is "nothing" too and
    // would pass for a free name.
    if (placeKind !== 'folder') return { problem: 'folder-missing' }
    if (pathKind === 'folder') return { problem: 'folder-exists' }
    // The panel stays open and asks; the same request passes once it comes with `replace` set.
    // Without "showOverwriteConfirmation" an existing file is accepted unasked.
    if (pathKind === 'file' && asksToReplace && !asked.replace) return { taken: asked.name }
    return { chosen: [path] }
  }
  const chosen = await runPanel(overlay, panel, listing, judge, options.signal)
  return chosen?.[0] ?? null
}

type Verdict =
  | { readonly chosen: readonly string[] }
  | { readonly problem: PanelProblem }
  /** A file of that name exists, and the user has to say what happens to it. */
  | { readonly taken: string }

/** Runs a panel until the user has cancelled it, or chosen something that `judge` accepts. */
function runPanel(
  overlay: OverlayEnd,
  panel: ShownPanel,
  first: Listing,
  judge: (message: FromOverlay) => Promise<Verdict | null>,
  signal?: AbortSignal,
): Promise<readonly string[] | null> {
  // `chooseSavePath` reads the disk before it gets here, and the signal may abort meanwhile. An
  // aborted signal fires no second event, so the listener below would never close the panel.
  if (signal?.aborted === true) return Promise.resolve(null)
  return new Promise((resolve) => {
    const finish = (presented: Presented, chosen: readonly string[] | null) => {
      presented.end()
      resolve(chosen)
    }
    const list = async (presented: Presented, id: number, folder: string) => {
      const listing = await listFolder(folder)
      presented.send(
        typeof listing === 'string'
          ? { kind: 'problem', id, problem: listing }
          : { kind: 'listing', id, listing },
      )
    }
    const shown = overlay.present({
      // `first` stays the same for as long as the panel is open, so a page that loads again shows
      // the starting folder, not the one the user had browsed to.
      show: (id) => ({ kind: 'panel', id, panel, listing: first }),
      async receive(message, presented) {
        switch (message.kind) {
          case 'canceled':
            return finish(presented, null)
          case 'look':
            return list(presented, message.id, writtenPath(message.folder))
          case 'create': {
            const { id, folder, name } = message
            const problem = await createFolder(folder, name)
            if (problem === null) return list(presented, id, join(folder, name))
            return presented.send({ kind: 'problem', id, problem })
          }
          case 'save':
          case 'folders': {
            const { id } = message
            const verdict = await judge(message)
            if (verdict === null) return
            if ('chosen' in verdict) return finish(presented, verdict.chosen)
            if ('taken' in verdict) return presented.send({ kind: 'exists', id, name: verdict.taken })
            return presented.send({ kind: 'problem', id, problem: verdict.problem })
          }
        }
      },
    })
    // An abort after the panel has ended changes nothing: `end` no longer finds the id, and the
    // promise is settled.
    signal?.addEventListener('abort', () => finish(shown, null))
  })
}
