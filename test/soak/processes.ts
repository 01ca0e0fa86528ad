/** The processes of one application, as the system lists them. */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { errorCode } from '../../src/core/files/error-code'

export type Process = { readonly pid: number; readonly parent: number; readonly command: string }

/** Without those that have ended and only wait to be reaped. */
export async function livingProcesses(): Promise<readonly Process[]> {
  const columns = ['pid=', 'ppid=', 'stat=', 'args='].flatMap((column) => ['-o', column])
  const { stdout } = await promisify(execFile)('ps', ['-axww', ...columns], { maxBuffer: 2 ** 26 })
  return [...stdout.matchAll(/^ *(\d+) +(\d+) +[^Z\s]\S* +(.*)$/gm)].map(([, pid, parent, command = '']) => ({
    pid: Number(pid),
    parent: Number(parent),
    command,
  }))
}

function descendantsOf(pid: number, all: readonly Process[]): readonly Process[] {
  return all
    .filter(({ parent }) => parent === pid)
    .flatMap((child) => [child, ...descendantsOf(child.pid, all)])
}

/** Answers what the process had started. It is halted first, so that it does and starts nothing while that is listed. */
export async function killAlone(pid: number): Promise<Process[]> {
  signal(pid, 'SIGSTOP')
  try {
    return [...descendantsOf(pid, await livingProcesses())]
  } finally {
    signal(pid, 'SIGKILL')
  }
}

export function signal(pid: number, name: NodeJS.Signals): void {
  try {
    process.kill(pid, name)
  } catch (error) {
    if (errorCode(error) !== 'ESRCH') throw error
  }
}
