/**
 * The settings store: one JSON file, held in memory. Every change is on disk before memory changes and before
 * anybody is told of it.
 */
import { writeFileAtomicSync } from '../../core/files/atomic-write'
import { readTextIfExistsSync } from '../../core/files/read-text'
import { isRecord } from '../../shared/basics/is-record'
import { ownValue } from '../../shared/basics/own-value'
import { parseJson } from '../../shared/basics/parse-json'
import type { Language } from '../../shared/question/vocabulary'
import {
  APPEARANCE_SETTING_KEY,
  DEFAULT_SETTINGS,
  firstRunLanguage,
  notificationLanguage,
} from '../../shared/settings'

export const SETTINGS_FILE = 'settings.json'

type SettingsRecord = Readonly<Record<string, unknown>>

/** `previous` is the value stored before; undefined when there was none, whatever the default. */
type SettingsListener = (key: string, value: unknown, previous: unknown) => void

export class SettingsService {
  private values: SettingsRecord
  private readonly listeners = new Set<SettingsListener>()

  /** Throws an error that begins with "SettingsInvalid" when the file is damaged; the file stays as it is. */
  constructor(private readonly path: string) {
    this.values = this.read()
  }

  /** Every default, overlaid by every stored value. */
  get(): SettingsRecord
  /** The stored value, in whatever form it was stored, else the default. Callers do not change it. */
  get(key: string): unknown
  get(key = ''): unknown {
    if (key === '') return { ...DEFAULT_SETTINGS, ...this.values }
    return ownValue(Object.hasOwn(this.values, key) ? this.values : DEFAULT_SETTINGS, key)
  }

  /**
   * Stores one key and tells every subscriber. Throws the file system's error when nothing was stored, or,
   * once everybody was told, the first error of a subscriber.
   */
  set(key: string, value: unknown): void {
    const next = { ...this.values, [key]: value }
    writeFileAtomicSync(this.path, `${JSON.stringify(next, null, 2)}\n`)
    const previous = ownValue(this.values, key)
    this.values = next

    const errors: unknown[] = []
    for (const listener of [...this.listeners]) {
      try {
        listener(key, value, previous)
      } catch (error) {
        errors.push(error)
      }
    }
    if (errors.length > 0) throw errors[0]
  }

  /** Merges a patch into the record stored under a key, stores the result and returns it. */
  patch(key: string, patch: SettingsRecord): SettingsRecord {
    const merged = mergeRecords(plainRecord(ownValue(this.values, key)), patch)
    this.set(key, merged)
    return merged
  }

  subscribe(listener: SettingsListener): () => void {
    this.listeners.add(listener)
    return () => {
      this.listeners.delete(listener)
    }
  }

  read(): SettingsRecord {
    const text = readTextIfExistsSync(this.path)
    if (text === null) return {}
    const values = parseJson(text)
    if (values === undefined) throw new Error('SettingsInvalid: expected valid JSON')
    if (!isRecord(values)) throw new Error('SettingsInvalid: expected a JSON object')
    return values
  }
}

type FirstRun = {
  /** Whether the settings file existed before the store was opened. */
  readonly settingsFileExisted: boolean
  readonly settings: Pick<SettingsService, 'get' | 'patch'>
  /** The system's locale. */
  readonly locale: string
}

/** The display language by now. */
export function languageOf(settings: { get(key: string): unknown }): Language {
  return notificationLanguage(settings.get(APPEARANCE_SETTING_KEY))
}

/** Stores the display language of a first run and returns it; null when there was nothing to choose. */
export function applyFirstRunLanguage({ settingsFileExisted, settings, locale }: FirstRun): Language | null {
  const appearance = settings.get(APPEARANCE_SETTING_KEY)
  if (settingsFileExisted || (isRecord(appearance) && Object.hasOwn(appearance, 'language'))) return null
  const language = firstRunLanguage(locale)
  settings.patch(APPEARANCE_SETTING_KEY, { language })
  return language
}

/**
 * Puts the fields of `patch` over those of `current`; a field that is a record goes over the record there,
 * one level deep. Absent values change nothing, so a patch cannot remove a field; an empty record replaces.
 */
function mergeRecords(current: SettingsRecord, patch: SettingsRecord): SettingsRecord {
  const merged = new Map(Object.entries(current))
  for (const [name, value] of present(patch)) {
    if (!isRecord(value) || Object.keys(value).length === 0) {
      merged.set(name, value)
      continue
    }
    const fields = present(value)
    if (fields.length === 0) continue
    merged.set(name, Object.fromEntries([...Object.entries(plainRecord(merged.get(name))), ...fields]))
  }
  return Object.fromEntries(merged)
}

function plainRecord(value: unknown): SettingsRecord {
  return isRecord(value) ? value : {}
}

function present(record: SettingsRecord): [string, unknown][] {
  return Object.entries(record).filter(([, value]) => value !== undefined)
}
