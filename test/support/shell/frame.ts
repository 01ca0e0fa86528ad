/** Loads the main process's frame afresh over a stand-in shell: its modules keep state for a whole process. */
import { vi } from 'vitest'
// The first load takes seconds on a busy machine; here it does not count as a test's time.
import '../../../src/main/opening'
import '../../../src/main/startup'
import { createStandInShell, type StandInOptions } from './stand-in-shell'

export async function loadFrame<Module>(load: () => Promise<Module>, options: StandInOptions = {}) {
  vi.resetModules()
  /** The lines that went to the standard error stream for want of a log. */
  const stderr: string[] = []
  vi.doMock('../../../src/core/processes/log-fallback', () => ({
    writeLogFallback: (line: string) => void stderr.push(line),
  }))
  const stand = createStandInShell(options)
  const { provideDesktop } = await import('../../../src/main/desktop')
  provideDesktop(stand.shell)
  return { stand, stderr, ...(await load()) }
}

/** Lets everything that is due now, and what follows from it, run to its end. */
export async function settle(turns = 20): Promise<void> {
  for (let turn = 0; turn < turns; turn += 1) await new Promise((resolve) => setImmediate(resolve))
}
