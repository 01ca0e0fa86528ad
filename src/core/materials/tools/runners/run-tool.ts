/** Runs a reader's tool, and turns every way in which that can go wrong into one extraction code. */
import { accessSync, constants } from 'node:fs'
import { isAbsolute } from 'node:path'
import { toolEnvironment } from '../../../processes/tool-environment'
import { ExtractionError } from '../../read-errors'
import type { BoundedRunner } from './bounded-run'
import { runBounded } from './run-bounded'

type ToolRequest = {
  readonly executable: string | null
  readonly args: readonly string[]
  readonly deadline: number
  /** An output of this size counts as cut, and so as over the limit. */
  readonly maxOutputBytes: number
  /** Added to the tool environment. */
  readonly env?: Readonly<Record<string, string>>
  readonly runner?: BoundedRunner
  /** For a tool that prints its result on the standard error stream, or on either of the two. */
  readonly readsBothStreams?: boolean
}

/** Gives what the tool printed. */
export async function runTool(request: ToolRequest): Promise<string> {
  const { args, maxOutputBytes, runner = runBounded } = request
  // Only the real runner needs the program on this disk.
  const executable = (runner !== runBounded && request.executable) || assertExecutable(request.executable)
  const timeoutMs = request.deadline - Date.now()
  if (timeoutMs <= 0) throw new ExtractionError('ATTACHMENT_EXTRACTION_TIMEOUT')

  const run = await runner({ executable, args, timeoutMs, maxOutputBytes, env: toolEnvironment(request.env) })
  if (run.timedOut) throw new ExtractionError('ATTACHMENT_EXTRACTION_TIMEOUT')
  if (run.spawnError !== undefined) {
    throw new ExtractionError('ATTACHMENT_EXTRACTOR_UNAVAILABLE', { cause: run.spawnError })
  }
  if (run.exitCode !== 0) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED', { cause: run.stderr })
  // The streams share the cap, so a warning on the one lets the other be cut short of it.
  if (Buffer.byteLength(run.stdout) + Buffer.byteLength(run.stderr) >= maxOutputBytes) {
    throw new ExtractionError('ATTACHMENT_EXTRACTION_LIMIT')
  }
  return request.readsBothStreams === true ? `${run.stdout}\n${run.stderr}` : run.stdout
}

export function assertExecutable(path: string | null): string {
  try {
    if (path === null || !isAbsolute(path)) throw new Error('not an absolute path')
    accessSync(path, constants.X_OK)
    return path
  } catch (cause) {
    throw new ExtractionError('ATTACHMENT_EXTRACTOR_UNAVAILABLE', { cause })
  }
}
