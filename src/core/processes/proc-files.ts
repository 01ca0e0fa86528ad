/** What `ps` and `pgrep` would tell, from the kernel's own files: a slim Linux has neither program. */
import { readdirSync, readFileSync } from 'node:fs'
import { errorCode } from '../../shared/basics/error-code'

/** Whether a program failed only because it is not installed, on a system that can do without it. */
export function procFilesCanStandIn(error: unknown): boolean {
  return process.platform === 'linux' && errorCode(error) === 'ENOENT'
}

export function ownGroupInProcFiles(): string {
  return relationsIn(readFileSync('/proc/self/stat', 'utf8')).group
}

/** These files lie in memory: read one by one through the thread pool, they would take far longer. */
export function childrenInProcFiles(parent: number): readonly string[] {
  return readdirSync('/proc').filter((name) => /^\d+$/.test(name) && parentOf(name) === String(parent))
}

function parentOf(pid: string): string | null {
  try {
    return relationsIn(readFileSync(`/proc/${pid}/stat`, 'utf8')).parent
  } catch {
    // It has ended since the listing.
    return null
  }
}

/** The fields follow the program's name, which stands in brackets and may itself hold blanks and brackets. */
function relationsIn(status: string): { readonly parent: string; readonly group: string } {
  const [, parent = '', group = ''] = status.slice(status.lastIndexOf(')') + 2).split(' ')
  return { parent, group }
}
