/*
 * Checks when private folders disappear: at an exit in the middle of a reading, at the first
 * reading after a killed run, and on an explicit clearing. Each test loads the module afresh over
 * an empty temporary folder, because the module sweeps for leftovers once only and remembers the
 * folders in use.
 */
import { spawnSync } from 'node:child_process'
import { mkdirSync, readdirSync, utimesSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { scratchFolder } from '../../../../test/support/scratch-folder'

afterEach(() => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

/** The module as a new process has it, over a temporary folder of its own. */
async function newRun() {
  const temporary = scratchFolder()
  vi.stubEnv('TMPDIR', temporary)
  vi.resetModules()
  const { withPrivateFolder, removeAbandonedFolders } = await import('./private-folder')
  // Keeps the exit handler off the real test process; `exit` then finds it among the recorded
  // calls and runs it by hand.
  const once = vi.spyOn(process, 'once').mockReturnValue(process)
  const exit = () => once.mock.calls.find(([event]) => event === 'exit')?.[1]()
  return { temporary, withPrivateFolder, removeAbandonedFolders, exit }
}

test('an exit in the middle of a reading leaves no copy of the file', async () => {
  const { temporary, withPrivateFolder, exit } = await newRun()
  await withPrivateFolder('extraction', async (folder) => {
    writeFileSync(join(folder, 'input.pdf'), 'private')
    exit()
    expect(readdirSync(temporary)).toEqual([])
  })
})

test('the first reading removes what a killed run left, but nothing recent and nothing of others', async () => {
  const { temporary, withPrivateFolder } = await newRun()
  // These names hold no process id, so age alone decides: two hours are past the limit of one,
  // zero hours are not.
  const hoursOld = { another: 2, 'kestrane-extract-live': 0, 'kestrane-extract-left': 2 }
  for (const [name, hours] of Object.entries(hoursOld)) {
    const [folder, changed] = [join(temporary, name), new Date(Date.now() - hours * 3_600_000)]
    mkdirSync(folder)
    writeFileSync(join(folder, 'input.pdf'), 'private')
    // Comes after the write, which would set the folder's time to now again.
    utimesSync(folder, changed, changed)
  }
  await withPrivateFolder('validation', async () => {})
  // Polls, since the reading does not wait for the sweep it started.
  await expect.poll(() => readdirSync(temporary).sort()).toEqual(['another', 'kestrane-extract-live'])
})

test('a folder whose process has ended is removed at once, and that of another instance stays', async () => {
  const { temporary, withPrivateFolder, removeAbandonedFolders } = await newRun()
  // `spawnSync` returns once the program has ended, so its id belongs to no running process, while
  // the parent's id does.
  const { pid: ended } = spawnSync(process.execPath, ['--version'])
  for (const owner of [ended, process.ppid]) mkdirSync(join(temporary, `kestrane-extract-${owner}-a1`))
  await withPrivateFolder('extraction', async (folder) => {
    await removeAbandonedFolders()
    expect(readdirSync(temporary).sort()).toEqual(
      [`kestrane-extract-${process.ppid}-a1`, basename(folder)].sort(),
    )
  })
})
