/** Which members of an attached zip file are read, and the note for each that is not. */
import { posix } from 'node:path'
import { CHAT_MATERIAL_LIMITS, chatMaterialKind } from '../../../shared/material-limits'
import type { ZipEntry } from '../containers/zip-format'
import { PHOTO } from './html-pictures'

const ARCHIVE_LIMITS = Object.freeze({
  members: 100,
  memberBytes: CHAT_MATERIAL_LIMITS.maxFileBytes,
  totalBytes: 4 * CHAT_MATERIAL_LIMITS.maxFileBytes,
})

// biome-ignore format: one list, read as a whole
const CREDENTIAL_NAMES: ReadonlySet<string> = new Set([
  '.env', '.netrc', '.npmrc', 'auth.json', 'credentials', 'credentials.json', 'id_ed25519', 'id_rsa',
  'known_hosts',
])

/** Folders and files that tools fill, with far more than the project around them has. */
const FILLED_BY_TOOLS = [
  'node_modules',
  'package-lock.json',
  'pnpm-lock.yaml',
  'site-packages',
  '__pycache__',
]

/** What a Mac adds to the user's files. */
const ADDED_BY_MAC = ['__MACOSX', '.DS_Store']

/**
 * The user's files as they stand in the archive, but for those that must not take the time or the room of the others:
 * photos come behind the documents, and what tools have put there comes last. Nobody misses an entry that only names a
 * folder, nor what the packing program has added.
 */
export function inReadingOrder(entries: readonly ZipEntry[]): readonly ZipEntry[] {
  const members = entries.filter(
    ({ name }) => !name.endsWith('/') && !name.split('/').some((part) => ADDED_BY_MAC.includes(part)),
  )
  const place = ({ name }: ZipEntry) => {
    if (name.split('/').some((part) => FILLED_BY_TOOLS.includes(part))) return 2
    return PHOTO.test(name) ? 1 : 0
  }
  return members.toSorted((a, b) => place(a) - place(b))
}

/** What the members read so far come to. */
export type Taken = { members: number; bytes: number; chars: number }

/** Nothing hidden, and nothing named like a store of secrets. */
function safeArchiveName(name: string): boolean {
  const isPrivate = (part: string) => part.startsWith('.') || CREDENTIAL_NAMES.has(part.toLowerCase())
  return !name.split('/').some(isPrivate)
}

/** Null for a member that can be read, if there is room for it. */
export function whyNeverRead({ name, isLink }: ZipEntry): string | null {
  const quoted = JSON.stringify(name)
  if (!safeArchiveName(name)) return `Skipped unsafe or private member ${quoted}.`
  const kind = kindOf(name)
  return isLink || kind === null || kind === 'archive' ? `Skipped unsupported member ${quoted}.` : null
}

/** Null for a member that still has room beside what was taken before it. */
export function whySkipped({ name, size }: ZipEntry, taken: Taken): string | null {
  const skipped = (why: string) => `Skipped member ${JSON.stringify(name)}: ${why}.`
  if (taken.chars >= CHAT_MATERIAL_LIMITS.maxSnapshotChars) return skipped('text limit reached')
  if (taken.members >= ARCHIVE_LIMITS.members)
    return skipped(`only ${ARCHIVE_LIMITS.members} members are read`)
  if (size > ARCHIVE_LIMITS.memberBytes) return skipped('too large')
  return taken.bytes + size > ARCHIVE_LIMITS.totalBytes ? skipped('size limit of the archive reached') : null
}

export function isTextMember(name: string): boolean {
  const kind = kindOf(name)
  return kind === 'text' || kind === 'html'
}

export function isHtmlMember(name: string): boolean {
  return kindOf(name) === 'html'
}

function kindOf(name: string) {
  return chatMaterialKind(posix.basename(name))
}
