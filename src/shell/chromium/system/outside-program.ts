/**
 * How the shell runs the system's own programs: arguments as a list and never through a command shell, a
 * deadline, a cap on the output, and only the part of the environment that a desktop program needs.
 */
import { execFile, spawnSync } from 'node:child_process'
import { accessSync, constants, statSync } from 'node:fs'
import { delimiter, isAbsolute, join } from 'node:path'

export type Environment = Readonly<Record<string, string | undefined>>

const OUTPUT_CAP_BYTES = 64 * 1024

const PASSED_ON = new Set([
  'PATH',
  'HOME',
  'USER',
  'LOGNAME',
  'LANG',
  'LANGUAGE',
  'TZ',
  'TMPDIR',
  'DISPLAY',
  'WAYLAND_DISPLAY',
  'XAUTHORITY',
  'DBUS_SESSION_BUS_ADDRESS',
  'DESKTOP_SESSION',
  'KDE_FULL_SESSION',
  'KDE_SESSION_VERSION',
  'BROWSER',
])

/** The variables that a program of the desktop needs; anything else, such as a key, stays here. */
export function desktopEnvironment(env: Environment): Record<string, string> {
  const passed: Record<string, string> = {}
  for (const [name, value] of Object.entries(env)) {
    if (value === undefined) continue
    if (PASSED_ON.has(name) || name.startsWith('LC_') || name.startsWith('XDG_')) passed[name] = value
  }
  return passed
}

/** Where a program of that name can lie; what is found there may be no program. */
export function placesInPath(name: string, env: Environment): readonly string[] {
  const folders = (env['PATH'] ?? '').split(delimiter).filter(isAbsolute)
  return folders.map((folder) => join(folder, name))
}

export function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false
  }
}

type ProgramRun = { readonly env: Environment; readonly deadlineMs: number }

/** Runs a program to its end and answers what it printed; rejects when it failed or took too long. */
export function runProgram(command: string, args: readonly string[], run: ProgramRun): Promise<string> {
  return new Promise((resolve, reject) => {
    const child = execFile(
      command,
      args,
      {
        env: desktopEnvironment(run.env),
        timeout: run.deadlineMs,
        killSignal: 'SIGKILL',
        maxBuffer: OUTPUT_CAP_BYTES,
        encoding: 'utf8',
      },
      (error, stdout) => (error === null ? resolve(stdout) : reject(error)),
    )
    child.stdin?.end()
  })
}

export type ProgramEnd =
  | { readonly kind: 'ended'; readonly code: number; readonly output: string }
  /** The program is not installed, or could not be started. */
  | { readonly kind: 'not-started' }
  /** Ended by the deadline, the output cap or a signal. */
  | { readonly kind: 'cut-short' }

/** The same for the few questions that need their answer at once. `inherit` are open files, given from 3 on. */
export function runProgramSync(
  command: string,
  args: readonly string[],
  run: ProgramRun & { readonly inherit?: readonly number[] },
): ProgramEnd {
  const { pid, status, stdout } = spawnSync(command, args, {
    env: desktopEnvironment(run.env),
    timeout: run.deadlineMs,
    killSignal: 'SIGKILL',
    maxBuffer: OUTPUT_CAP_BYTES,
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'ignore', ...(run.inherit ?? [])],
  })
  if (pid === 0) return { kind: 'not-started' }
  return status === null ? { kind: 'cut-short' } : { kind: 'ended', code: status, output: stdout }
}
