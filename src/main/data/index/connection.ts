/** Opens one database file as the list index, or throws. */
import { createRequire } from 'node:module'
import type { ChatListIndex } from '../../../core/chat/store/list-index'
import { closeToOthers } from './index-files'
import { openChatListIndex } from './sqlite-list-index'

export type ChatIndexHandle = {
  readonly index: ChatListIndex
  readonly filePath: string
  /** Every later call of the index throws. Closing twice is no error. */
  readonly close: () => void
}

export type Connect = (filePath: string, options: { readonly fileMustExist: boolean }) => ChatIndexHandle

export const connect: Connect = (filePath, { fileMustExist }) => {
  // Native code, which may be missing or built for another Node: loaded here, that only costs the index.
  const Database: typeof import('better-sqlite3') = createRequire(import.meta.url)('better-sqlite3')
  // Waiting for another process's lock would hold the event loop.
  const db = new Database(filePath, { fileMustExist, timeout: 0 })
  const close = () => {
    if (db.open) db.close()
  }
  try {
    if (db.pragma('quick_check', { simple: true }) !== 'ok') throw new Error('integrity-check')
    db.pragma('synchronous = FULL')
    // A deleted question's title is overwritten, not only given free.
    db.pragma('secure_delete = ON')
    const index = db.transaction(() => openChatListIndex(db)).immediate()
    if (!db.memory) closeToOthers(filePath)
    if (!db.memory && db.pragma('journal_mode = WAL', { simple: true }) !== 'wal')
      throw new Error('wal-mode-rejected')
    return { index, filePath, close }
  } catch (error) {
    close()
    throw error
  }
}

/**
 * An empty index for a run whose file cannot be used: lists made from the question files would hold the event loop
 * for seconds. Null when the database library itself fails.
 */
export function connectInMemory(): ChatIndexHandle | null {
  try {
    return connect(':memory:', { fileMustExist: false })
  } catch {
    // The log already tells that there is no index.
    return null
  }
}
