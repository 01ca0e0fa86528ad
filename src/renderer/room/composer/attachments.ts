/** The files attached to a draft. Each is read as soon as it is added, so the user learns early what became of it. */
import { createStore } from 'zustand'
import { CHAT_MATERIAL_LIMITS, chatMaterialKind } from '../../../shared/material-limits'
import type { MaterialView } from '../../../shared/question/materials'
import { invoke } from '../../state/bridge'
import { type DroppedFile, fileName, type RefusedFile, screenDrop } from './screening'

export type MaterialPreview =
  | { readonly state: 'reading' }
  | { readonly state: 'rejected'; readonly reason: string | null; readonly bytes: number }
  /** Without `chars` when the reading told nothing; the send judges the file then. */
  | { readonly state: 'ready'; readonly chars?: number; readonly partial?: true; readonly image?: boolean }

/** By path, in the order attached. */
export type MaterialPreviews = ReadonlyMap<string, MaterialPreview>

export type DropNote =
  | { readonly notFile: true }
  /** `notSent` when the main process refused the batch at the send. */
  | { readonly rejected: readonly RefusedFile[]; readonly notSent?: true }

type Attached = { readonly previews: MaterialPreviews; readonly dropNote: DropNote | null }

export function previewOf(view: MaterialView | undefined): MaterialPreview {
  if (view === undefined) return { state: 'ready' }
  if (view.status === 'rejected') return { state: 'rejected', reason: view.reason, bytes: view.bytes }
  const image = chatMaterialKind(view.fileName) === 'image'
  return { state: 'ready', chars: view.chars, image, ...(view.partial && { partial: true }) }
}

export type Attachments = ReturnType<typeof createAttachments>

export function createAttachments() {
  const store = createStore<Attached>(() => ({ previews: new Map(), dropNote: null }))
  const paths = () => [...store.getState().previews.keys()]

  function changePreviews(change: (previews: Map<string, MaterialPreview>) => void): void {
    const previews = new Map(store.getState().previews)
    change(previews)
    store.setState({ previews })
  }

  async function addAndRead(added: readonly string[]): Promise<void> {
    if (added.length === 0) return
    // This very object marks the files that still wait for this reading; one that was removed has lost it.
    const reading: MaterialPreview = { state: 'reading' }
    changePreviews((previews) => {
      for (const path of added) previews.set(path, reading)
    })
    const views = await read(added)
    changePreviews((previews) => {
      for (const [place, path] of added.entries()) {
        if (previews.get(path) === reading) previews.set(path, previewOf(views[place]))
      }
    })
  }

  function remove(...removed: readonly string[]): void {
    changePreviews((previews) => {
      for (const path of removed) previews.delete(path)
    })
  }

  /** A refused file that is added again may have been mended. It is read anew, and gives up its place for that first. */
  function removeRefused(offered: readonly string[]): void {
    const { previews } = store.getState()
    remove(...offered.filter((path) => previews.get(path)?.state === 'rejected'))
  }

  function attach(offered: readonly DroppedFile[]): void {
    removeRefused(offered.map(({ path }) => path))
    const { previews } = store.getState()
    const fresh = offered.filter(({ path }) => !previews.has(path))
    const { accepted, rejected } = screenDrop(fresh, previews.size)
    store.setState({ dropNote: rejected.length > 0 ? { rejected } : null })
    void addAndRead(accepted.map(({ path }) => path))
  }

  return {
    store,
    paths,

    /** To be spread into a request. */
    payload: () => (paths().length === 0 ? {} : { materials: asMaterials(paths()) }),

    /** A drop without files was of text or of a link. */
    drop(files: readonly DroppedFile[]): void {
      if (files.length === 0) store.setState({ dropNote: { notFile: true } })
      else attach(files)
    },

    async pick(): Promise<void> {
      // A picker that could not open has chosen nothing, like one that was cancelled.
      const picked = await invoke('attachments.pick', { kind: 'file', previewSizes: true }).catch(() => null)
      if (picked === null || picked.canceled) return
      if (picked.fileDetails?.length === picked.paths.length) return attach(picked.fileDetails)
      const rejected = picked.paths.map((path) => ({ name: fileName(path), reason: 'unreadable' }))
      store.setState({ dropNote: { rejected } })
    },

    /** Attaches as many of the paths as there are places for, and returns those. */
    add(offered: readonly string[]): readonly string[] {
      removeRefused(offered)
      const { previews } = store.getState()
      const fresh = offered.filter((path) => !previews.has(path))
      const accepted = fresh.slice(0, CHAT_MATERIAL_LIMITS.maxFiles - previews.size)
      void addAndRead(accepted)
      return accepted
    },

    remove,

    dismissNote: () => store.setState({ dropNote: null }),

    /** Shows the verdicts on a batch that was refused at the send; `views` and `sent` are in the same order. */
    refused(views: readonly MaterialView[], sent: readonly string[]): void {
      changePreviews((previews) => {
        for (const [place, path] of sent.entries()) {
          if (previews.has(path)) previews.set(path, previewOf(views[place]))
        }
      })
      const rejected = views.flatMap(({ status, fileName: name, reason, bytes }) =>
        status === 'rejected' && reason !== null ? [{ name, reason, bytes }] : [],
      )
      store.setState({ dropNote: { rejected, notSent: true } })
    },
  }
}

/** A reading that fails must not block the send, which reads the files itself. */
function read(paths: readonly string[]): Promise<readonly MaterialView[]> {
  return invoke('chat.prepareMaterials', { materials: asMaterials(paths) }).then(
    ({ materials }) => materials,
    () => [],
  )
}

function asMaterials(paths: readonly string[]) {
  return paths.map((path) => ({ path }))
}
