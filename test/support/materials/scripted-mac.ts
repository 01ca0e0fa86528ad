/** The tools of macOS over a runner that a test scripts, so that what they ask of each program shows on any system. */
import { basename } from 'node:path'
import { chatReaderTools } from '../../../src/core/materials/tools'
import type {
  BoundedRunRequest,
  BoundedRunResult,
} from '../../../src/core/materials/tools/runners/bounded-run'

export type ScriptedProgram = (args: readonly string[]) => Partial<BoundedRunResult> | undefined

/** `programs` by their base name; one that is not among them cannot be started. */
export function scriptedMac(programs: Readonly<Record<string, ScriptedProgram>>) {
  const runs: BoundedRunRequest[] = []
  const runner = async (request: BoundedRunRequest): Promise<BoundedRunResult> => {
    runs.push(request)
    const program = programs[basename(request.executable)]
    const result = program === undefined ? { exitCode: null, spawnError: 'ENOENT' } : program(request.args)
    return { exitCode: 0, signal: null, timedOut: false, stdout: '', stderr: '', durationMs: 7, ...result }
  }
  return {
    tools: chatReaderTools(undefined, undefined, { platform: 'darwin', runner }),
    runs,
    /** Each run as one line, without scripts and without the folders of its files. */
    commands: () =>
      runs.map(({ executable, args }) =>
        [executable, ...args.map((arg) => (arg.includes('\n') ? '<script>' : basename(arg)))].join(' '),
      ),
  }
}
