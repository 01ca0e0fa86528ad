import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ownProcessGroupId } from './own-group'
import { strictPgrepChildren } from './process-tree'
import { signalProcessGroup } from './signals'

vi.mock('node:child_process', async (original) => {
  const missing = () => {
    throw Object.assign(new Error('not installed'), { code: 'ENOENT' })
  }
  return { ...(await original<object>()), execFile: missing, execFileSync: missing }
})

test.runIf(process.platform === 'linux')(
  'children and the own group are known without ps and pgrep',
  async () => {
    const script = `process.title = 'a) b 1 2'; console.log(); setInterval(() => {}, 1000)`
    const child = spawn(process.execPath, ['-e', script], { detached: true })
    onTestFinished(() => void child.kill())
    await once(child.stdout, 'data')

    expect(await strictPgrepChildren(process.pid)).toContain(child.pid)
    expect(await strictPgrepChildren(Number(child.pid))).toEqual([])
    expect(signalProcessGroup(child.pid, 0)).toBe('delivered')
    expect(() => process.kill(-Number(ownProcessGroupId()), 0)).not.toThrow()
  },
)
