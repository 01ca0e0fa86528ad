/** The processes of this machine. A slim Linux has no `ps`, so there the kernel is asked. */
import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'

export type Process = { readonly pid: number; readonly parent: number; readonly command: string }

/** Without those that have ended and only wait to be reaped. */
export function livingProcesses(): readonly Process[] {
  if (process.platform !== 'linux') return listedByPs()
  return readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .flatMap((pid) => inProcFiles(pid) ?? [])
}

/** Those that have these words in their command line. */
export function processesWith(words: string): readonly Process[] {
  return livingProcesses().filter(({ command }) => command.includes(words))
}

function inProcFiles(pid: string): Process | null {
  try {
    const status = readFileSync(`/proc/${pid}/stat`, 'utf8')
    // The program's name stands before them, and may itself hold blanks and brackets.
    const [state, parent] = status.slice(status.lastIndexOf(')') + 2).split(' ')
    if (state === 'Z') return null
    const command = readFileSync(`/proc/${pid}/cmdline`, 'utf8').replaceAll('\0', ' ').trimEnd()
    return { pid: Number(pid), parent: Number(parent), command }
  } catch {
    // It has ended since the listing.
    return null
  }
}

function listedByPs(): readonly Process[] {
  const columns = ['pid=', 'ppid=', 'stat=', 'args='].flatMap((column) => ['-o', column])
  const listing = execFileSync('ps', ['-axww', ...columns], { encoding: 'utf8', maxBuffer: 2 ** 26 })
  return [...listing.matchAll(/^ *(\d+) +(\d+) +[^Z\s]\S* +(.*)$/gm)].map(
    ([, pid, parent, command = '']) => ({
      pid: Number(pid),
      parent: Number(parent),
      command,
    }),
  )
}
