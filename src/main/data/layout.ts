/** Where this run keeps the data that an export reads and a clear removes. */
import { modelDiscoveryClearEntry } from '../../core/seats/discovery/state-file'
import { SYNC_META_FILE } from '../../sync/host/sidecar/meta-store'
import { desktop } from '../desktop'
import { LAST_BREATH_PREFIX } from '../observe/exit/last-breath'
import type { DataControlConfig, ExtraTarget } from './clear/targets'
import { consentClearEntry } from './consent/consent-store'
import { unfinishedExportClearEntry } from './export/unfinished'
import { CHAT_INDEX_FILE } from './index/index-files'

/**
 * The first four fields are folders; the other three are bare names or beginnings of names,
 * without a folder.
 */
export type DataLayout = {
  readonly userData: string
  readonly logDir: string
  readonly crashDumpsDir: string
  readonly homeDir: string
  readonly logFilePrefix: string
  readonly lastBreathPrefix: string
  readonly chatDbFileName: string
}

/**
 * The desktop is asked at the call, not when the module loads. The dot belongs to the log prefix:
 * an app named "demo" gives "demo.", which "demo-old.log" does not begin with.
 */
export function dataLayout(logDir: string): DataLayout {
  const { app } = desktop()
  return {
    userData: app.folder('userData'),
    logDir,
    crashDumpsDir: app.folder('crashDumps'),
    homeDir: app.folder('home'),
    logFilePrefix: `${app.name}.`,
    lastBreathPrefix: LAST_BREATH_PREFIX,
    chatDbFileName: CHAT_INDEX_FILE,
  }
}

/** A service that keeps a file of its own in the user-data folder adds its entry here. */
export function dataControlConfig(layout: DataLayout): DataControlConfig {
  // These are functions, not finished entries: each is called below with this layout's user-data
  // folder.
  const entries = [
    consentClearEntry,
    syncMetaClearEntry,
    modelDiscoveryClearEntry,
    unfinishedExportClearEntry,
  ]
  return { ...layout, foldersRoot: null, extraTargets: entries.map((entry) => entry(layout.userData)) }
}

/**
 * The target is a prefix, not one exact name, so a new file in this folder whose name begins with
 * SYNC_META_FILE falls under it too.
 */
export function syncMetaClearEntry(userData: string): ExtraTarget {
  return { id: 'sync-meta', kind: 'file-prefix', path: userData, prefix: SYNC_META_FILE }
}
