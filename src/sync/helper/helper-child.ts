/** Where the helper's executable is, and how it is started. */
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { errorCode } from '../../shared/basics/error-code'

export const HELPER_PATH_VARIABLE = 'KESTRANE_CLOUDHELPER_PATH'

export type Environment = Readonly<Record<string, string | undefined>>

export type HelperStreams = { readonly stdin: Writable; readonly stdout: Readable; readonly stderr: Readable }

/** As much of a child process as its supervisor needs. */
export interface HelperChild extends HelperStreams {
  /** Absent when it never started. */
  readonly pid?: number | undefined
  kill(signal: NodeJS.Signals): boolean
  on(event: 'error', listener: (error: Error) => void): unknown
  /** Comes after its output has been read to the end. */
  on(event: 'close', listener: (code: number | null, signal: NodeJS.Signals | null) => void): unknown
}

export type SpawnHelper = (
  path: string,
  args: readonly string[],
  options: { readonly env: Environment; readonly stdio: 'pipe' },
) => HelperChild

export const spawnProcess: SpawnHelper = (path, args, options) => {
  const child = spawn(path, args, options)
  if (child.stdin) return child
  // Out of descriptors, the child has no streams and tells its error later, when it must find a listener.
  child.on('error', () => {})
  throw new Error('spawnFailed')
}

export function resolveHelperPath(env: Environment, resourcesPath: string | undefined): string | null {
  const given = env[HELPER_PATH_VARIABLE]
  if (given) return given
  if (!resourcesPath) return null
  return join(resourcesPath, '..', 'Helpers', 'CloudHelper.app', 'Contents', 'MacOS', 'CloudHelper')
}

/** Nothing else of the application's environment reaches the helper. */
export function minimalHelperEnv(): Environment {
  return { PATH: '/usr/bin:/bin', HOME: process.env.HOME || '/tmp', LANG: 'en_US.UTF-8' }
}

export function startFailure(error: unknown): 'notInstalled' | 'spawnFailed' {
  const code = errorCode(error)
  return code === 'ENOENT' || code === 'EACCES' || code === 'ENOTDIR' ? 'notInstalled' : 'spawnFailed'
}
