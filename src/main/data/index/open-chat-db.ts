/**
 * Opens the list index at the start. A damaged, foreign or linked file is never used, and a file that is moved
 * aside is never lost. A run without a usable file keeps its index in memory (`connectInMemory`).
 */
import { lstatSync, realpathSync } from 'node:fs'
import { basename, join } from 'node:path'
import { attempt } from '../../observe/attempt'
import { type ChatIndexHandle, type Connect, connect as connectSqlite } from './connection'
import {
  CHAT_INDEX_FILE,
  closeToOthers,
  failedNewName,
  isNonDatabase,
  isSafeSet,
  type Move,
  move,
  movesOfSet,
  presentSuffixes,
  quarantineName,
  tryMoves,
} from './index-files'
import { preflight, sweepStaleChecks } from './trial-open'

export type { ChatIndexHandle } from './connection'

type FailureReason =
  'invalid-directory' | 'unsafe-file' | 'orphan-sidecar' | 'restore-incomplete' | 'open-failed'

export type ChatDbOpenResult =
  | { readonly state: 'ok' | 'absent'; readonly handle: ChatIndexHandle }
  | { readonly state: 'quarantined'; readonly handle: ChatIndexHandle; readonly quarantinedPath: string }
  | { readonly state: 'failed'; readonly handle: null; readonly reason: FailureReason }

type Warn = (fields: Readonly<Record<string, unknown>>, message: string) => void

type ChatDbDeps = {
  readonly userData: string
  readonly logger: { readonly warn: Warn }
  readonly connect?: Connect
}

/** Never throws. */
export function openChatDb({ userData, logger, connect = connectSqlite }: ChatDbDeps): ChatDbOpenResult {
  const warn: Warn = (fields, message) => attempt(() => logger.warn(fields, message))
  let result: ChatDbOpenResult
  try {
    result = open(userData, connect, warn)
  } catch {
    // The error's text may hold the user's paths, and the log keeps code words only.
    result = failed('open-failed')
  }
  if (result.state === 'failed') warn({ reason: result.reason }, 'chat index unavailable')
  return result
}

function open(userData: string, connect: Connect, warn: Warn): ChatDbOpenResult {
  if (!lstatSync(userData).isDirectory()) return failed('invalid-directory')
  const root = realpathSync(userData)
  sweepStaleChecks(root)

  const path = join(root, CHAT_INDEX_FILE)
  if (!isSafeSet(path)) return failed('unsafe-file')
  closeToOthers(path)
  const present = presentSuffixes(path)
  if (present.length === 0) return { state: 'absent', handle: connect(path, { fileMustExist: false }) }
  if (!present.includes('')) return failed('orphan-sidecar')
  if (isNonDatabase(path)) return replaceForeignFile(path, connect, warn)

  // A real database that fails its trial stays where it is: the cause may pass, or lie with the library.
  preflight(path, connect)
  return { state: 'ok', handle: connect(path, { fileMustExist: true }) }
}

/** Moves the set aside and makes a new database; when that fails, puts everything back. */
function replaceForeignFile(path: string, connect: Connect, warn: Warn): ChatDbOpenResult {
  const quarantinedPath = quarantineName(path)
  const moves = movesOfSet(path, quarantinedPath)
  const made: Move[] = []
  try {
    for (const each of moves) {
      move(each)
      made.push(each)
    }
    const handle = connect(path, { fileMustExist: false })
    warn({ files: made.length, file: basename(quarantinedPath) }, 'chat index quarantined')
    return { state: 'quarantined', handle, quarantinedPath }
  } catch {
    // Only when the whole set had gone can what stands under its names be the failed open's own.
    const cleared = made.length < moves.length || tryMoves(movesOfSet(path, failedNewName(path)))
    const restored = tryMoves(made.toReversed().map(({ from, to }) => ({ from: to, to: from })))
    return failed(cleared && restored ? 'open-failed' : 'restore-incomplete')
  }
}

function failed(reason: FailureReason): ChatDbOpenResult {
  return { state: 'failed', handle: null, reason }
}
