/**
 * The settings as both sides know them: keys, defaults, and how a stored value reads. A stored value may have
 * any form (the file can be edited by hand), so every reader decides for itself what a wrong form means.
 */
import { isRecord } from './basics/is-record'
import { ownValue } from './basics/own-value'
import type { InterjectionMode, Language } from './question/vocabulary'

export const APPEARANCE_SETTING_KEY = 'appearance'
export const CHAT_WEB_SOURCES_SETTING_KEY = 'chatWebSources'
export const CHAT_SEAT_WEB_SEARCH_SETTING_KEY = 'chatSeatWebSearch'
export const DEFAULT_INTERJECTION_MODE_SETTING_KEY = 'defaultInterjectionMode'
export const API_SPEND_CAP_SETTING_KEY = 'apiSpendCapUsd'
export const API_SPEND_CAP_BY_VENDOR_SETTING_KEY = 'apiSpendCapUsdByVendor'
export const SYNC_ENABLED_SETTING_KEY = 'syncEnabled'
export const EXPERIMENTAL_VENDORS_SETTING_KEY = 'experimentalVendors'
export const MODEL_CATALOG_AUTO_CHECK_SETTING_KEY = 'modelCatalogAutoCheck'

const DEFAULT_VERIFICATION_COMMAND_TIMEOUT_MS = 600_000
const DEFAULT_WORKTREE_CLEANUP_DAYS = 15
const DEFAULT_PREVENT_SLEEP_DURING_MISSIONS = true
const DEFAULT_GOAL_LOOP_DEFAULT_MAX_ROUNDS = 3
const DEFAULT_HOOKS_ENABLED = true
const DEFAULT_MISSION_SEARCH_INDEXING = true
const DEFAULT_MISSION_SEARCH_INDEX_TOOLS = false
export const DEFAULT_API_SPEND_CAP_USD = 2
const DEFAULT_AUTO_RESUME_AFTER_RESTART = true
const DEFAULT_RECORD_CLEANUP = false

export const MAX_API_SPEND_CAP_USD = 1000

/** What a setting is while it was never stored. A key without an entry has no value then. */
export const DEFAULT_SETTINGS = Object.freeze({
  memoryReadMode: 'fts',
  verbatimEnforcement: 'warn',
  verificationCommandTimeoutMs: DEFAULT_VERIFICATION_COMMAND_TIMEOUT_MS,
  worktreeCleanupDays: DEFAULT_WORKTREE_CLEANUP_DAYS,
  preventSleepDuringMissions: DEFAULT_PREVENT_SLEEP_DURING_MISSIONS,
  goalLoopDefaultMaxRounds: DEFAULT_GOAL_LOOP_DEFAULT_MAX_ROUNDS,
  hooksEnabled: DEFAULT_HOOKS_ENABLED,
  missionSearchIndexing: DEFAULT_MISSION_SEARCH_INDEXING,
  missionSearchIndexTools: DEFAULT_MISSION_SEARCH_INDEX_TOOLS,
  [API_SPEND_CAP_SETTING_KEY]: DEFAULT_API_SPEND_CAP_USD,
  [API_SPEND_CAP_BY_VENDOR_SETTING_KEY]: Object.freeze({}),
  autoResumeAfterRestart: DEFAULT_AUTO_RESUME_AFTER_RESTART,
  recordCleanupAfterArchive: DEFAULT_RECORD_CLEANUP,
})

/** The display language, of the window and of notifications alike, that a stored "appearance" setting asks for. */
export function notificationLanguage(appearance: unknown): Language {
  return isRecord(appearance) && appearance['language'] === 'zh' ? 'zh' : 'en'
}

/** The display language of a first run, from the system's locale such as "en-GB" or "zh_CN". */
export function firstRunLanguage(locale: string): Language {
  return /^zh(?:$|[-_])/i.test(locale.trim()) ? 'zh' : 'en'
}

export function chatWebSourcesEnabled(stored: unknown): boolean {
  return typeof stored === 'boolean' ? stored : true
}

export function chatSeatWebSearchEnabled(stored: unknown): boolean {
  return typeof stored === 'boolean' ? stored : true
}

export function interjectionModeFrom(stored: unknown): InterjectionMode {
  return stored === 'hard' ? 'hard' : 'soft'
}

export function validApiSpendCapUsd(value: unknown): value is number {
  return typeof value === 'number' && value >= 0 && value <= MAX_API_SPEND_CAP_USD
}

/** The spend cap of a vendor that has none of its own. */
export function apiSpendCapUsd(stored: unknown): number {
  return validApiSpendCapUsd(stored) ? stored : DEFAULT_API_SPEND_CAP_USD
}

/** The spend cap of one vendor, from the stored values of both cap settings. */
export function apiSpendCapUsdFor(defaultValue: unknown, byVendor: unknown, vendor: string): number {
  const own = isRecord(byVendor) ? ownValue(byVendor, vendor) : undefined
  return validApiSpendCapUsd(own) ? own : apiSpendCapUsd(defaultValue)
}
