/** How long a PDF takes to read, and how long the event loop is held meanwhile. */
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { readPdf } from '../../src/core/materials/documents/pdf/read-pdf'
import { chatReaderTools } from '../../src/core/materials/tools'
import { pdfOf } from '../support/pdf-maker'
import { median, type Row } from './rows'

/**
 * Reads one generated PDF of 100 pages three times in a row. The time is the median of the rounds,
 * but the loop monitor runs across all of them, so its figure is the worst hold of the three.
 */
const FULL_PAGE =
  'The tenant pays the rent on the first day of each month and keeps the rooms in order\n'.repeat(50)

export async function run(): Promise<readonly Row[]> {
  const pdf = pdfOf(Array.from({ length: 100 }, () => ({ text: FULL_PAGE })))
  const loop = monitorEventLoopDelay({ resolution: 1 })
  const times: number[] = []
  loop.enable()
  for (let round = 0; round < 3; round++) {
    const start = performance.now()
    const { pictures } = await readPdf(pdf, Date.now() + 60_000, chatReaderTools())
    // A reading that drew fewer pages would look faster than it is, so it fails.
    if (pictures?.length !== 20) throw new Error('the page pictures are missing')
    times.push(performance.now() - start)
  }
  loop.disable()
  return [
    { name: '100 pages with 20 page pictures', value: median(times), unit: 'ms', limit: 5_000 },
    { name: 'longest hold of the event loop', value: loop.max / 1e6, unit: 'ms', limit: 50 },
  ]
}
