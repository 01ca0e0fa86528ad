/** What the sidecar file holds: everything that sync knows here besides the question files and the folder file. */
import { isRecord } from '../../../shared/basics/is-record'
import { parseJson } from '../../../shared/basics/parse-json'
import { LOWER_CASE_UUID } from '../../../shared/library'
import { Stamp } from '../../../shared/stamps'

const SYNC_META_VERSION = 1

/** The owner of every question that came from the cloud. */
export const REMOTE_OWNER = 'remote'

export type SyncMetaEntry = {
  /** This device's id, or `REMOTE_OWNER`. */
  readonly owner: string
  /** Of the body as last recorded; 0 while none was. */
  readonly revision: number
  readonly bodyHash: string
  /** The conversation in its wire form, which may turn out not to read. */
  readonly wire: object
}

/** Changed in place by the host, and then saved. */
export type SyncMetaData = {
  readonly version: typeof SYNC_META_VERSION
  readonly deviceId: string
  enabled: boolean
  clock: string
  readonly conversations: Record<string, SyncMetaEntry>
  readonly folders: Record<string, unknown>
  /** The engine's; it checks the inside itself. */
  snapshot: object | null
  /** Questions that changed while no engine ran. */
  offlineDirty: string[]
  localWriteSeq?: number
  /** Questions that a page from the cloud is about to write, or has written, and that have no entry yet. */
  landing?: string[]
  /** Whether a pull has ever reached its end. Until then the cloud may hold questions that have no entry here. */
  pulledAll?: boolean
  /** The computer that the device id belongs to. */
  machine?: string
}

export function freshMeta(deviceId: string): SyncMetaData {
  return {
    version: SYNC_META_VERSION,
    deviceId,
    enabled: false,
    clock: Stamp.zero.encode(),
    conversations: Object.create(null),
    folders: Object.create(null),
    snapshot: null,
    offlineDirty: [],
  }
}

/**
 * A profile that was copied to another computer needs a device id of its own: two devices with one id write equal
 * stamps. The old id's questions become the new one's, or nobody could go on with them here.
 */
export function settleOn(
  machine: string | null,
  data: SyncMetaData,
  newDeviceId: () => string,
): SyncMetaData {
  if (machine === null || data.machine === machine) return data
  if (data.machine === undefined) return { ...data, machine }
  const deviceId = newDeviceId()
  for (const [questionId, entry] of Object.entries(data.conversations)) {
    if (entry.owner === data.deviceId) data.conversations[questionId] = { ...entry, owner: deviceId }
  }
  return { ...data, deviceId, machine }
}

/** The tables of the answer have no prototype, so that an id such as "__proto__" is a key like any other. */
export function readMeta(text: string): SyncMetaData | 'newer' | 'invalid' {
  const value = parseJson(text)
  if (isRecord(value) && typeof value.version === 'number' && value.version > SYNC_META_VERSION)
    return 'newer'
  if (!isMeta(value)) return 'invalid'
  Object.setPrototypeOf(value.conversations, null)
  Object.setPrototypeOf(value.folders, null)
  return value
}

const ENTRIES_IN_A_PIECE = 25

/** The file's text, in pieces: the memory for one text of so many entries takes longer to get than to fill. */
export function metaText({ conversations, ...data }: SyncMetaData): readonly string[] {
  const entries = Object.entries(conversations)
  const pieces = [`${JSON.stringify(data).slice(0, -1)},"conversations":{`]
  for (let from = 0; from < entries.length; from += ENTRIES_IN_A_PIECE) {
    const piece = JSON.stringify(Object.fromEntries(entries.slice(from, from + ENTRIES_IN_A_PIECE)))
    pieces.push((from === 0 ? '' : ',') + piece.slice(1, -1))
  }
  return [...pieces, '}}']
}

function isMeta(value: unknown): value is SyncMetaData {
  return (
    isRecord(value) &&
    value.version === SYNC_META_VERSION &&
    typeof value.deviceId === 'string' &&
    LOWER_CASE_UUID.test(value.deviceId) &&
    typeof value.enabled === 'boolean' &&
    typeof value.clock === 'string' &&
    isRecord(value.conversations) &&
    Object.values(value.conversations).every(isEntry) &&
    isRecord(value.folders) &&
    (value.snapshot === null || isRecord(value.snapshot)) &&
    isTexts(value.offlineDirty) &&
    (value.localWriteSeq === undefined || isCount(value.localWriteSeq)) &&
    (value.landing === undefined || isTexts(value.landing)) &&
    (value.pulledAll === undefined || typeof value.pulledAll === 'boolean') &&
    (value.machine === undefined || typeof value.machine === 'string')
  )
}

function isEntry(value: unknown): boolean {
  return (
    isRecord(value) &&
    typeof value.owner === 'string' &&
    isCount(value.revision) &&
    typeof value.bodyHash === 'string' &&
    isRecord(value.wire)
  )
}

function isTexts(value: unknown): boolean {
  return Array.isArray(value) && value.every((item) => typeof item === 'string')
}

function isCount(value: unknown): boolean {
  return typeof value === 'number' && Number.isSafeInteger(value) && value >= 0
}
