/** At a start: reports the last-breath files that dead runs left, and keeps a few of them. */
import { readdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { processExists } from '../../../core/processes/signals'
import { attempt } from '../attempt'
import {
  LAST_BREATH_HEARTBEAT_MS,
  LAST_BREATH_PREFIX,
  type LastBreathSummary,
  LIVE_SUFFIX,
  parseLastBreath,
} from './last-breath'

const MERGED_SUFFIX = '.merged.jsonl'
const KEPT_MERGED_FILES = 5

/** A run that beat within this time may still live. */
const FRESH_HEARTBEAT_MS = 3 * LAST_BREATH_HEARTBEAT_MS

/**
 * Reports every run of the folder that is no longer alive, oldest first, and sets its file aside as merged.
 * Returns the runs it reported. Never throws.
 */
export function mergePreviousLastBreaths(
  directory: string,
  report: (run: LastBreathSummary) => void,
  ownFile: string,
  now: () => number = Date.now,
): LastBreathSummary[] {
  const names = listNames(directory)
  if (names === null) return []

  const merged: LastBreathSummary[] = []
  for (const name of names.filter((name) => name.endsWith(LIVE_SUFFIX) && !name.endsWith(MERGED_SUFFIX))) {
    const file = join(directory, name)
    if (file === ownFile) continue
    const run = readRun(file, name)
    if (run === null || mayBeAlive(run, now())) continue
    merged.push(run)
    attempt(() => report(run))
    attempt(() => renameSync(file, `${file.slice(0, -LIVE_SUFFIX.length)}${MERGED_SUFFIX}`))
  }
  pruneMerged(directory)
  return merged
}

/** Removes all but the newest merged files. */
export function pruneMerged(directory: string): void {
  const merged = (listNames(directory) ?? []).filter((name) => name.endsWith(MERGED_SUFFIX))
  for (const name of merged.slice(0, -KEPT_MERGED_FILES)) attempt(() => rmSync(join(directory, name)))
}

/** The last-breath files of a folder in the order of their starts; null when the folder cannot be read. */
function listNames(directory: string): string[] | null {
  try {
    // The start times in the names all have the same number of digits.
    return readdirSync(directory)
      .filter((name) => name.startsWith(LAST_BREATH_PREFIX))
      .sort()
  } catch {
    return null
  }
}

function readRun(file: string, name: string): LastBreathSummary | null {
  try {
    return parseLastBreath(file, name, readFileSync(file, 'utf8'))
  } catch {
    return null
  }
}

function mayBeAlive({ pid, lastHeartbeatAt }: LastBreathSummary, now: number): boolean {
  if (lastHeartbeatAt === undefined || now - lastHeartbeatAt >= FRESH_HEARTBEAT_MS) return false
  try {
    return processExists(pid, 'lastBreath.merge')
  } catch {
    // No clear answer: a later start asks again, when the heartbeat is old.
    return true
  }
}
