/** The table of everything that a clear removes, and the checks that keep it inside the application's own folders. */
import { isAbsolute, join, relative, sep } from 'node:path'
import { AUTO_RESUME_FILE } from '../../../core/chat/service/upkeep/auto-revive'
import { CHAT_DIRECTORY } from '../../../core/chat/store/question-file'
import { SEATS_DIRECTORY } from '../../../core/chat/store/question-folders'
import { KEYS_FILE } from '../../stores/credentials'
import { SETTINGS_FILE } from '../../stores/settings'
import { FOLDERS_FILE_NAME } from '../folders/folders-file'
import { type ClearItemResult, failed, isClearItemId } from './items'

/** Data that another service names. No marker lists it, so it goes with every whole clear. */
export type ExtraTarget = { readonly id: string; readonly path: string } & (
  | { readonly kind: 'file-prefix'; readonly prefix: string }
  | { readonly kind: 'dir-rename' | 'file' | 'dir-children' }
)

export type DataControlConfig = {
  readonly userData: string
  readonly logDir: string
  readonly crashDumpsDir: string
  readonly homeDir: string
  /** Null when there is no list index. */
  readonly chatDbFileName: string | null
  /** Null when the file of the sidebar's folders lies in the chat folder and goes with it. */
  readonly foldersRoot: string | null
  readonly logFilePrefix: string
  readonly lastBreathPrefix: string
  readonly extraTargets: readonly ExtraTarget[]
  readonly stopChatDeadlineMs?: number
}

type Place = {
  readonly id: string
  /**
   * - "dir-rename": a folder that is renamed aside first and removed whole last;
   * - "file-prefix": the files of a folder whose names begin with the prefix;
   * - "dir-children": everything in a folder, which itself stays;
   * - "keys": a file and those beside it that begin with the prefix, when the user chose so.
   */
  readonly kind: ExtraTarget['kind'] | 'keys' | 'web-storage'
  readonly path: string | null
  readonly prefix?: string | null
}

export type ClearTarget = Required<Place> & {
  readonly notConfigured: boolean
  readonly allowed: boolean
  readonly reason?: 'config_rejected'
}

export function buildClearTargets(config: DataControlConfig): ClearTarget[] {
  const sane = clearConfigIsSane(config)
  const roots = [config.userData, config.logDir, config.crashDumpsDir, config.foldersRoot ?? []].flat()
  return placesOf(config).map((place) => ({
    prefix: null,
    ...place,
    notConfigured: place.path === null && place.kind !== 'web-storage',
    allowed: sane && staysWithin(roots, place),
    ...(!sane && { reason: 'config_rejected' }),
  }))
}

function placesOf(config: DataControlConfig): readonly Place[] {
  const { userData, logDir, chatDbFileName, foldersRoot } = config
  const own = (name: string) => join(userData, name)
  return [
    { id: 'chat', kind: 'dir-rename', path: own(CHAT_DIRECTORY) },
    { id: 'chat-seats', kind: 'dir-rename', path: own(SEATS_DIRECTORY) },
    { id: 'auto-resume', kind: 'file', path: own(AUTO_RESUME_FILE) },
    {
      id: 'chat-db',
      kind: 'file-prefix',
      path: chatDbFileName === null ? null : userData,
      prefix: chatDbFileName,
    },
    { id: 'folders', kind: 'file', path: foldersRoot === null ? null : join(foldersRoot, FOLDERS_FILE_NAME) },
    { id: 'settings', kind: 'file', path: own(SETTINGS_FILE) },
    { id: 'keys', kind: 'keys', path: own(KEYS_FILE), prefix: `${KEYS_FILE}.` },
    { id: 'logs', kind: 'file-prefix', path: logDir, prefix: config.logFilePrefix },
    { id: 'last-breath', kind: 'file-prefix', path: logDir, prefix: config.lastBreathPrefix },
    { id: 'crash-dumps', kind: 'dir-children', path: config.crashDumpsDir },
    { id: 'web-storage', kind: 'web-storage', path: null },
    { id: 'settings-leftovers', kind: 'file-prefix', path: userData, prefix: `${SETTINGS_FILE}.` },
    ...config.extraTargets,
  ]
}

/** False when a folder is so wide that clearing it could reach what is not the application's. */
export function clearConfigIsSane(config: DataControlConfig): boolean {
  const { userData, crashDumpsDir, homeDir } = config
  const beside = [config.logDir, config.foldersRoot ?? []].flat()
  return (
    [userData, crashDumpsDir, homeDir, ...beside].every((path) => isAbsolute(path)) &&
    // This refuses the root of the file system too.
    !isAtOrAbove(userData, homeDir) &&
    pathRelation(crashDumpsDir, userData) === 'inside' &&
    beside.every((folder) => !isAtOrAbove(folder, userData) && !isAtOrAbove(folder, homeDir))
  )
}

/** Where `a` stands to `b`, by their texts alone: links are not resolved. */
export function pathRelation(a: string, b: string): 'same' | 'inside' | 'contains' | 'disjoint' {
  const leadsUp = (from: string, to: string) => relative(from, to).split(sep)[0] === '..'
  if (relative(b, a) === '') return 'same'
  if (!leadsUp(b, a)) return 'inside'
  return leadsUp(a, b) ? 'disjoint' : 'contains'
}

function isAtOrAbove(a: string, b: string): boolean {
  const relation = pathRelation(a, b)
  return relation === 'same' || relation === 'contains'
}

function staysWithin(roots: readonly string[], { kind, path, prefix }: Place): boolean {
  if (path === null) return true
  if (!isAbsolute(path)) return false
  if (typeof prefix === 'string' && (prefix === '' || prefix.includes('/') || prefix.includes(sep)))
    return false
  const leavesTheFolder = kind === 'file-prefix' || kind === 'dir-children'
  return roots.some((root) => {
    const relation = pathRelation(path, root)
    return relation === 'inside' || (relation === 'same' && leavesTheFolder)
  })
}

/** Whether the target is one of the large folders, which vanish by a rename. */
export function isAsideDirectory(target: ClearTarget): target is ClearTarget & { readonly path: string } {
  return target.kind === 'dir-rename' && isClearItemId(target.id) && target.allowed && target.path !== null
}

export function isRejected(targets: readonly ClearTarget[]): boolean {
  return targets.some(({ reason }) => reason === 'config_rejected')
}

export function rejectedItems(targets: readonly ClearTarget[]): ClearItemResult[] {
  return targets.map(({ id, reason }) => failed(id, reason ?? 'not_allowed_path'))
}
