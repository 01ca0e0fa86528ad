/*
 * Fills a temporary folder with hand-made files of earlier runs and checks which ones the merge
 * reports, renames, deletes or leaves. `leave` writes one heartbeat whose age is counted back from
 * `NOW`, and the merge gets the same `NOW` as its clock, so the freshness limit of 15 s does not
 * depend on the real time.
 */
import { mkdtempSync, readdirSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { setSignalRefusalReporter } from '../../../core/processes/signal-reports'
import { mergePreviousLastBreaths } from './previous-runs'

const NOW = 1_800_000_100_000
/** The process that runs the tests lives as long as they do. */
const LIVING = process.ppid

let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'previous-runs-'))
})

function leave(name: string, beatAgoMs: number): string {
  const file = join(folder, name)
  writeFileSync(file, `${JSON.stringify({ event: 'heartbeat', ts: NOW - beatAgoMs })}\n`)
  return file
}

test('dead runs are reported in order and set aside; a living one and what is no run stay', () => {
  const own = leave('last-breath.1800000000009.9.jsonl', 0)
  leave(`last-breath.1800000000003.${LIVING}.jsonl`, 4_000)
  // The process id exists, but a heartbeat 20 s old is past the limit, so the run counts as dead.
  leave(`last-breath.1800000000002.${LIVING}.jsonl`, 20_000)
  // An earlier run may have had the id that this process has now.
  leave(`last-breath.1800000000001.${process.pid}.jsonl`, 4_000)
  leave('last-breath.abc.12.jsonl', 20_000)
  setSignalRefusalReporter(() => {})

  const reported: number[] = []
  const report = ({ startedAt }: { startedAt: number }): void => {
    reported.push(startedAt)
    // A failing report must stop neither the renaming of its file nor the runs after it.
    throw new Error('the log is gone')
  }
  const runs = mergePreviousLastBreaths(folder, report, own, () => NOW)
  expect(reported).toEqual([1_800_000_000_001, 1_800_000_000_002])
  expect(runs.map(({ startedAt }) => startedAt)).toEqual(reported)
  expect(readdirSync(folder).sort()).toEqual([
    `last-breath.1800000000001.${process.pid}.merged.jsonl`,
    `last-breath.1800000000002.${LIVING}.merged.jsonl`,
    `last-breath.1800000000003.${LIVING}.jsonl`,
    'last-breath.1800000000009.9.jsonl',
    'last-breath.abc.12.jsonl',
  ])
})

test('the five newest merged files are kept', () => {
  for (const start of [1, 2, 3, 4, 5, 6]) leave(`last-breath.180000000000${start}.9.merged.jsonl`, 0)
  // This run is merged before the pruning, which then finds seven merged files and removes the two
  // oldest, 1 and 2.
  leave(`last-breath.1800000000007.${process.pid}.jsonl`, 60_000)
  mergePreviousLastBreaths(
    folder,
    () => {},
    '',
    () => NOW,
  )
  expect(readdirSync(folder).map((name) => name.split('.')[1]?.slice(-1))).toEqual(['3', '4', '5', '6', '7'])
  expect(mergePreviousLastBreaths(join(folder, 'missing'), () => {}, '')).toEqual([])
})
