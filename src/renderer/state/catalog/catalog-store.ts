/** The window's copy of the model catalogue: asked for once in the life of the page, then kept fresh by pushes. */
import { useEffect, useEffectEvent, useMemo } from 'react'
import { create } from 'zustand'
import type { ModelCatalogView } from '../../../shared/seats/model-catalog-view'
import { invoke, onPush } from '../bridge'
import { catalogListsKey, freshModelIds, isCatalogView } from './catalog-view'

const useCatalogStore = create<{ readonly snapshot?: ModelCatalogView }>(() => ({}))

/** A request is under way or has succeeded. */
let loading = false
let subscribed = false

export function ensureModelCatalogLoaded(): void {
  if (loading) return
  loading = true
  if (!subscribed) onPush('modelCatalog.updated', setModelCatalogSnapshot)
  subscribed = true
  invoke('modelCatalog.state', {}).then(setModelCatalogSnapshot, () => {
    // The built-in lists serve meanwhile. The next caller asks again, unless a push has come first.
    loading = modelCatalogSnapshot() !== undefined
  })
}

export function setModelCatalogSnapshot(value: unknown): void {
  if (isCatalogView(value)) useCatalogStore.setState({ snapshot: value })
}

export function modelCatalogSnapshot(): ModelCatalogView | undefined {
  return useCatalogStore.getState().snapshot
}

/** Follows the catalogue without asking for it. */
export function useModelCatalogSnapshot(): ModelCatalogView | undefined {
  return useCatalogStore(({ snapshot }) => snapshot)
}

export function useModelCatalog(): ModelCatalogView | undefined {
  useEffect(ensureModelCatalogLoaded, [])
  return useModelCatalogSnapshot()
}

const NO_IDS: ReadonlySet<string> = new Set()

export function useFreshModelIds(seat?: {
  readonly vendor: string
  readonly access: string
}): ReadonlySet<string> {
  const view = useModelCatalogSnapshot()
  return useMemo(
    () => (seat === undefined ? NO_IDS : freshModelIds(view, seat.vendor, seat.access)),
    [view, seat],
  )
}

/** Calls `reload` whenever the lists of models change, until the returned function is called. */
export function followCatalogLists(reload: () => void): () => void {
  ensureModelCatalogLoaded()
  return useCatalogStore.subscribe((now, before) => {
    if (catalogListsKey(now.snapshot) !== catalogListsKey(before.snapshot)) reload()
  })
}

/** The same for as long as a component is drawn. No caller at present: who follows the lists has an effect anyway. */
export function useReloadOnCatalogLists(reload: () => void): void {
  const latestReload = useEffectEvent(reload)
  useEffect(() => followCatalogLists(() => latestReload()), [])
}
