/**
 * Owns the sidecar file: loads it once, and writes it whole and atomically. A damaged file is set aside and one
 * of a newer format is left alone; after either, nothing is saved for the rest of the run.
 */
import { randomUUID } from 'node:crypto'
import { readdirSync, renameSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { writeFileAtomicSync } from '../../../core/files/atomic-write'
import { readTextIfExistsSync } from '../../../core/files/read-text'
import type { Conversation } from '../../records/state'
import { appendDeletion, takeUpDeletions } from './deletion-log'
import { machineName } from './machine'
import { freshMeta, metaText, readMeta, type SyncMetaData, settleOn } from './meta-format'

export const SYNC_META_FILE = 'chat-sync-meta.json'

const SET_ASIDE = '.corrupt-'

/** In UTF-16 code units. */
const MAX_TEXT_LENGTH = 64 * 1024 * 1024

export type SyncMetaDamage = 'corrupt' | 'newer'

type SyncMetaOptions = {
  readonly newDeviceId?: () => string
  readonly nowMs?: () => number
  readonly machine?: () => string | null
}

export class SyncMetaStore {
  readonly file: string
  readonly data: SyncMetaData
  readonly degraded: SyncMetaDamage | null
  private onDisk: boolean
  private readonly deletionsFile: string
  private readonly machine: () => string | null

  constructor(
    userData: string,
    { newDeviceId = randomUUID, nowMs = Date.now, machine = machineName }: SyncMetaOptions = {},
  ) {
    this.file = join(userData, SYNC_META_FILE)
    this.machine = machine
    const loaded = load(this.file, nowMs)
    const data = typeof loaded === 'string' ? null : loaded
    this.degraded = typeof loaded === 'string' ? loaded : null
    this.onDisk = data !== null
    this.data = data === null ? freshMeta(newDeviceId()) : settleOn(machine(), data, newDeviceId)
    this.deletionsFile = `${this.file}.deleted`
    if (this.degraded === null) this.takeUpDeletions()
  }

  /** Whether the file was read at the start or written since. */
  get exists(): boolean {
    return this.onDisk
  }

  /** Whether sync was ever in use here: a damaged sidecar leaves its copy behind. */
  get wasInUse(): boolean {
    return this.onDisk || this.degraded !== null || hasSetAsideCopy(this.file)
  }

  /** Outlasts a damage of the sidecar, and goes without one. */
  rememberDeletion(tombstone: Conversation): void {
    appendDeletion(this.deletionsFile, tombstone)
  }

  /** A failure leaves the data in memory as it is. */
  save(): void {
    if (this.degraded !== null) throw new Error('sync_meta_unavailable')
    if (!this.onDisk) this.data.machine = this.machine() ?? undefined
    writeFileAtomicSync(this.file, metaText(this.data), 0o600, { folderFlushRequired: true })
    this.onDisk = true
  }

  /** A failure leaves the marker as it was. */
  saveLanding(questionIds: readonly string[]): void {
    const before = this.data.landing
    this.data.landing = questionIds.length > 0 ? [...questionIds] : undefined
    try {
      this.save()
    } catch (error) {
      this.data.landing = before
      throw error
    }
  }

  /** Comes before the files of these questions are written, so that no crash makes them pass as our own. */
  markLanding(questionIds: readonly string[]): void {
    if (questionIds.length > 0) this.saveLanding([...new Set([...(this.data.landing ?? []), ...questionIds])])
  }

  /** A question whose body came before its conversation stays marked. */
  saveSettled(): void {
    const { landing = [], conversations } = this.data
    this.saveLanding(landing.filter((questionId) => conversations[questionId] === undefined))
  }

  private takeUpDeletions(): void {
    try {
      const text = readTextIfExistsSync(this.deletionsFile)
      if (text !== null) takeUpDeletions(this.data, text)
    } catch {
      // The file stays for the next start.
    }
  }
}

function hasSetAsideCopy(file: string): boolean {
  try {
    return readdirSync(dirname(file)).some((name) => name.startsWith(`${SYNC_META_FILE}${SET_ASIDE}`))
  } catch {
    return false
  }
}

/** Null when there is no file. */
function load(file: string, nowMs: () => number): SyncMetaData | SyncMetaDamage | null {
  let text: string | null
  try {
    text = readTextIfExistsSync(file)
  } catch {
    // The content may be sound, so the file stays for the next start.
    return 'corrupt'
  }
  if (text === null) return null
  const meta = text.length > MAX_TEXT_LENGTH ? 'invalid' : readMeta(text)
  if (meta !== 'invalid') return meta
  try {
    renameSync(file, `${file}${SET_ASIDE}${nowMs()}`)
  } catch {
    // Nothing is saved in this run, so it is not overwritten; the next start tries again.
  }
  return 'corrupt'
}
