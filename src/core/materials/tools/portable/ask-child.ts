/**
 * The main process's side of the reader child. Each job gets a process of its own, so a library that hangs,
 * crashes or eats memory over a hostile file costs that one reading and nothing else.
 */
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { ChatReadRefusal, ExtractionError } from '../../read-errors'
import { withExtractionFile } from '../extraction-file'
import type { Command } from '../reader-tools'
import type { BoundedRunner } from '../runners/bounded-run'
import { runTool } from '../runners/run-tool'
import type { JobAnswer, JobInput, JobName, JobResult } from './child/jobs'

/** The child answers in a file; on its streams there is only what its libraries chatter. */
const CHATTER_BYTES = 1_048_576
const NODE_OPTIONS = [
  // Now and then Node hangs at its exit, when another of its threads is still compiling a function. The child's work
  // would be done, and yet be waited for until its deadline.
  '--no-concurrent-recompilation',
  // 512 MiB each for its own objects and for a library such as PDFium.
  '--max-old-space-size=512',
  '--wasm-max-mem-pages=8192',
]

export async function askChild<Name extends JobName>(
  runner: BoundedRunner,
  name: Name,
  input: JobInput<Name>,
  deadline: number,
): Promise<JobResult<Name>> {
  const script = childScript()
  if (script === null) throw new ExtractionError('ATTACHMENT_EXTRACTOR_UNAVAILABLE')
  return withExtractionFile(Buffer.from(JSON.stringify(input ?? null)), 'json', async (inputPath) => {
    const answerPath = join(dirname(inputPath), 'answer.json')
    const args = [...NODE_OPTIONS, script, name, inputPath, answerPath]
    const run = runTool({
      executable: process.execPath,
      args,
      deadline,
      maxOutputBytes: CHATTER_BYTES,
      runner,
    })
    // The child kills itself once it has answered. Without an answer it has failed.
    await run.catch((error: unknown) => {
      if (!existsSync(answerPath)) throw error
    })
    const answer = await readAnswer<JobResult<Name>>(answerPath)
    if ('refusal' in answer) throw new ChatReadRefusal(answer.refusal)
    if ('failure' in answer) throw new ExtractionError(answer.failure, { cause: answer.detail })
    return answer.result
  })
}

/** On every system the same child also renders the pages of a PDF. */
export function pdfrenderCommand(): Command | null {
  const script = childScript()
  return script === null ? null : [process.execPath, ...NODE_OPTIONS, script, 'pdfrender']
}

async function readAnswer<Result>(path: string): Promise<JobAnswer<Result>> {
  try {
    return JSON.parse(await readFile(path, 'utf8'))
  } catch (cause) {
    throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED', { cause })
  }
}

/** Node runs the child only in its built form, also for code that itself runs from the sources. */
function childScript(): string | null {
  const here = fileURLToPath(import.meta.url)
  const folder = here.endsWith('.ts')
    ? (process.env['KESTRANE_E2E_READER_BUILD'] ?? join(dirname(here), '../../../../../dist/reader'))
    : join(dirname(here), '../reader')
  const script = join(folder, 'reader.js')
  return existsSync(script) ? script : null
}
