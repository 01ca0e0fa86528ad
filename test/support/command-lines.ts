/** The command lines of all running processes. A slim Linux has no `ps`, so there the kernel is asked. */
import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'

export function commandLines(): string[] {
  if (process.platform !== 'linux') {
    return execFileSync('ps', ['-axww', '-o', 'args='], { encoding: 'utf8' }).split('\n')
  }
  return readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .flatMap((pid) => {
      try {
        return readFileSync(`/proc/${pid}/cmdline`, 'utf8').replaceAll('\0', ' ')
      } catch {
        // It has ended since the listing.
        return []
      }
    })
}
