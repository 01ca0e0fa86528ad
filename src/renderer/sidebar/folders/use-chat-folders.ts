/** The folders as the question list sees them. The state of record stays in the main process. */
import { useMemo, useState, useSyncExternalStore } from 'react'
import { type FolderActions, FolderClient } from './folder-client'
import { countByFolder, type FolderState } from './folder-state'

export type ChatFolders = Omit<FolderState, 'wrote'> & {
  readonly counts: ReadonlyMap<string, number>
  /** What the user is to be told of the folders file. */
  readonly notice: FolderState['degraded']
  readonly actions: FolderActions
}

export function useChatFolders(): ChatFolders {
  const [client] = useState(() => new FolderClient())
  const { wrote, ...state } = useSyncExternalStore(client.follow, client.current)
  const { folders, assignments, degraded } = state
  const counts = useMemo(() => countByFolder({ folders, assignments }), [folders, assignments])
  const notice = degraded === 'corrupt' && wrote ? null : degraded
  return { ...state, counts, notice, actions: client.actions }
}
