/** The processes of this machine. A slim Linux has no `ps`, so there the kernel is asked. */
import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'

export type Process = { readonly pid: number; readonly parent: number; readonly command: string }

const FLAGS = Object.freeze({ exiting: 0x4, kernelThread: 0x200000 })
const LONGEST_EXEC_MS = 1_000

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

/** While a process turns into another program it has no command line, and would pass for nobody's. */
function inProcFiles(pid: string): Process | null {
  try {
    for (const giveUpAt = Date.now() + LONGEST_EXEC_MS; ; ) {
      const status = readFileSync(`/proc/${pid}/stat`, 'utf8')
      // The program's name stands before them, and may itself hold blanks and brackets.
      const [state, parent, , , , , flags] = status.slice(status.lastIndexOf(')') + 2).split(' ')
      if (state === 'Z' || Number(flags) & (FLAGS.exiting | FLAGS.kernelThread)) return null
      const command = readFileSync(`/proc/${pid}/cmdline`, 'utf8')
      if (command === '' && Date.now() < giveUpAt) continue
      return { pid: Number(pid), parent: Number(parent), command: command.replaceAll('\0', ' ').trimEnd() }
    }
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
