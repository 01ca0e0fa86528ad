/** Kills the main process of an application, and tells what it had started. */
import { errorCode } from '../../src/shared/basics/error-code'
import { livingProcesses, type Process } from '../support/processes'

function descendantsOf(pid: number, all: readonly Process[]): readonly Process[] {
  return all
    .filter(({ parent }) => parent === pid)
    .flatMap((child) => [child, ...descendantsOf(child.pid, all)])
}

/** Answers what the process had started. It is halted first, so that it does and starts nothing while that is listed. */
export function killAlone(pid: number): readonly Process[] {
  signal(pid, 'SIGSTOP')
  try {
    return descendantsOf(pid, livingProcesses())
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
