/**
 * The user's acceptances on disk, "consent.json". The file is read once and then served from memory. What it
 * holds beside the acceptances that count is written back as it was.
 */
import { existsSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { asideNameOf } from '../../../core/files/aside-name'
import { writeFileAtomicSync } from '../../../core/files/atomic-write'
import { readTextIfExistsSync } from '../../../core/files/read-text'
import { errorCode } from '../../../shared/basics/error-code'
import { isRecord } from '../../../shared/basics/is-record'
import { ownValue } from '../../../shared/basics/own-value'
import { parseJson } from '../../../shared/basics/parse-json'
import { CONSENT_NOT_SAVED, CONSENT_PROVIDER_IDS } from '../../../shared/consent'
import type { SeatVendor } from '../../../shared/seats/seat-providers'
import { type ConsentLog, unfailingLog } from './consent-log'

const CONSENT_FILE_NAME = 'consent.json'

/** The wording that the user is asked with; an acceptance of any other one is outdated. */
export const CONSENT_COPY_VERSION = '3'

export type ConsentRecord = { readonly version: string; readonly acceptedAtMs: number }
type ConsentRecords = Readonly<Partial<Record<SeatVendor, ConsentRecord>>>

export interface ConsentStore {
  /** Touches the disk only until the file could be read. */
  load(): { readonly storage: 'ok' | 'unreadable'; readonly records: ConsentRecords }
  /** Records an acceptance of the current wording. Throws `CONSENT_NOT_SAVED`, and has changed nothing then. */
  put(provider: SeatVendor): ConsentRecord
  /** Forgets an acceptance. When it throws `CONSENT_NOT_SAVED`, it is forgotten for this run only. */
  drop(provider: SeatVendor): void
  /** From now on nothing is written or moved. */
  freeze(): void
  /** Forgets every acceptance in memory and leaves the file alone. */
  reset(): void
}

type ConsentFs = {
  /** Null when there is no such file. */
  readonly read: (path: string) => string | null
  readonly write: (path: string, text: string) => void
  readonly rename: (from: string, to: string) => void
  readonly exists: (path: string) => boolean
}

export const defaultConsentFs: ConsentFs = Object.freeze({
  read: readTextIfExistsSync,
  write: (path: string, text: string) => writeFileAtomicSync(path, text),
  rename: renameSync,
  exists: existsSync,
})

export type ConsentStoreOptions = {
  readonly userData: string
  readonly log?: ConsentLog
  readonly fs?: Partial<ConsentFs>
  readonly now?: () => number
}

type Fields = Readonly<Record<string, unknown>>

/** The file's content: the acceptance entries by vendor, and every other key. */
type ConsentDocument = { readonly top: Fields; readonly entries: Fields }

const EMPTY: ConsentDocument = Object.freeze({ top: { schemaVersion: 1 }, entries: {} })

export function createConsentStore(options: ConsentStoreOptions): ConsentStore {
  const { userData, now = Date.now } = options
  const path = join(userData, CONSENT_FILE_NAME)
  const fs = { ...defaultConsentFs, ...options.fs }
  const log = unfailingLog(options.log)

  let held: ConsentDocument | null = null
  let frozen = false
  /** A withdrawal is in memory and not on disk. */
  let diskStale = false

  const document = (): ConsentDocument | null => {
    held ??= read()
    return held
  }

  function read(): ConsentDocument | null {
    let text: string | null
    try {
      text = fs.read(path)
    } catch (error) {
      log({ event: 'consent.store.unreadable', reason: readFailureWord(error) })
      return null
    }
    if (text === null) return EMPTY
    return parse(text) ?? (setAside() ? EMPTY : null)
  }

  function setAside(): boolean {
    if (frozen) return false
    try {
      fs.rename(path, asideNameOf(path, new Date(now()), fs.exists))
    } catch {
      log({ event: 'consent.store.unreadable', reason: 'set_aside' })
      return false
    }
    log({ event: 'consent.store.set_aside' })
    return true
  }

  function persist({ top, entries }: ConsentDocument): void {
    if (frozen) throw new Error(CONSENT_NOT_SAVED)
    try {
      fs.write(path, `${JSON.stringify({ ...top, aiDataAcceptances: entries }, null, 2)}\n`)
    } catch {
      log({ event: 'consent.store.write_failed' })
      throw new Error(CONSENT_NOT_SAVED)
    }
    diskStale = false
  }

  return {
    load() {
      const current = document()
      return current === null
        ? { storage: 'unreadable', records: {} }
        : { storage: 'ok', records: validRecords(current.entries) }
    },
    put(provider) {
      const current = frozen ? null : document()
      if (current === null) throw new Error(CONSENT_NOT_SAVED)
      const record = { version: CONSENT_COPY_VERSION, acceptedAtMs: Math.floor(now()) }
      const next = { top: current.top, entries: { ...current.entries, [provider]: record } }
      persist(next)
      held = next
      return record
    },
    drop(provider) {
      const current = document()
      if (current === null) throw new Error(CONSENT_NOT_SAVED)
      const { [provider]: dropped, ...entries } = current.entries
      // Before the write, so that what was withdrawn is not granted again when the write fails.
      const next = { top: current.top, entries }
      held = next
      if (dropped === undefined && !diskStale) return
      diskStale = true
      persist(next)
    },
    freeze() {
      frozen = true
    },
    reset() {
      held = EMPTY
      diskStale = false
    },
  }
}

/** The document of a file text; null for a text of any other form or format version. */
function parse(text: string): ConsentDocument | null {
  const content = parseJson(text)
  if (!isRecord(content)) return null
  const { aiDataAcceptances: entries = {}, ...top } = content
  return top['schemaVersion'] === 1 && isRecord(entries) ? { top, entries } : null
}

/** The entries that count: those of known vendors whose fields are sound. */
function validRecords(entries: Fields): ConsentRecords {
  const records: Partial<Record<SeatVendor, ConsentRecord>> = {}
  for (const provider of CONSENT_PROVIDER_IDS) {
    const entry = ownValue(entries, provider)
    if (!isRecord(entry)) continue
    const { version, acceptedAtMs } = entry
    if (typeof version !== 'string' || version === '') continue
    if (typeof acceptedAtMs !== 'number' || !Number.isSafeInteger(acceptedAtMs) || acceptedAtMs < 0) continue
    records[provider] = { version, acceptedAtMs }
  }
  return records
}

function readFailureWord(error: unknown): string {
  const code = errorCode(error) ?? ''
  return /^[A-Z0-9_]{1,32}$/.test(code) ? code : 'read'
}

/** What the clearing of all data removes: the file, its set-aside copies and what a crash left of a write. */
export function consentClearEntry(userData: string) {
  return { id: 'consent', kind: 'file-prefix', path: userData, prefix: CONSENT_FILE_NAME } as const
}
