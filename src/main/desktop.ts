/**
 * The shell this process runs on. The main script provides it before anything else runs; every module of
 * the frame asks for it here, so that a test can provide a stand-in.
 */
import type { Shell } from '../shell/shell'

let provided: Shell | null = null

export function provideDesktop(shell: Shell): void {
  provided = shell
}

export function desktop(): Shell {
  if (provided === null) throw new Error('The desktop shell was not provided yet')
  return provided
}
