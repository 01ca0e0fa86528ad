/**
 * The reader child, a program of its own:
 *   reader.js <job> <input file> <answer file>
 *   reader.js pdfrender <pdf> <folder> <dpi> …
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { ChatReadRefusal, ExtractionError } from '../../../read-errors'
import { endWithParent } from './end-with-parent'
import { JOBS, type JobAnswer } from './jobs'

endWithParent()

const [name = '', ...args] = process.argv.slice(2)

if (name === 'pdfrender') {
  const { pdfrender } = await import('./pdf/pdfrender')
  process.stdout.write(JSON.stringify(await pdfrender(args)))
} else {
  const [inputPath = '', answerPath = ''] = args
  writeFileSync(answerPath, JSON.stringify(await answer(inputPath)))
  // A library may have left a worker running, and an ordinary exit hangs now and then while that one still compiles.
  process.kill(process.pid, 'SIGKILL')
}

async function answer(inputPath: string): Promise<JobAnswer<unknown>> {
  let job: (input: never, workFolder: string) => unknown
  try {
    const load = Object.entries(JOBS).find(([jobName]) => jobName === name)?.[1]
    if (load === undefined) throw new Error(`no job "${name}"`)
    job = await load()
  } catch (error) {
    return { failure: 'ATTACHMENT_EXTRACTOR_UNAVAILABLE', detail: String(error) }
  }
  try {
    // The asking side is built from the same table, and has checked the input's type against it.
    return {
      result: (await job(JSON.parse(readFileSync(inputPath, 'utf8')) as never, dirname(inputPath))) ?? null,
    }
  } catch (error) {
    if (error instanceof ChatReadRefusal) return { refusal: error.reason }
    const failure = error instanceof ExtractionError ? error.code : 'ATTACHMENT_EXTRACTION_FAILED'
    return { failure, detail: String(error) }
  }
}
