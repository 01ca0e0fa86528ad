/** The renderer as one reading uses it: on one file, until one deadline, into folders beside that file. */
import { stat } from 'node:fs/promises'
import { dirname, join, resolve, sep } from 'node:path'
import { timeLeft } from '../../deadline'
import { ExtractionError } from '../../read-errors'
import type { Command } from '../../tools/reader-tools'
import type { BoundedRunner } from '../../tools/runners/bounded-run'
import { type RasterResult, rasterizePdf } from './rasterize'

export type PageRenderer = {
  readonly runner: BoundedRunner
  readonly rasterizer: Command
  readonly pdf: string
  readonly deadline: number
}

const PAGE_DPI = 110
const PAGE_PNG_BYTES = 10_485_760
const SURVEY = Object.freeze({ dpi: 18, maxTotalPixels: 12_000_000, timeoutMs: 15_000 })

export async function renderPages(
  { runner, rasterizer, pdf, deadline }: PageRenderer,
  pageIndices: readonly number[],
  folder: string,
  maxTotalPixels: number,
): Promise<RasterResult & { readonly outdir: string }> {
  const outdir = join(dirname(pdf), folder)
  const pages = { pageIndices, maxPages: pageIndices.length, dpi: PAGE_DPI, maxTotalPixels }
  const result = await rasterizePdf(runner, {
    rasterizer,
    pdf,
    outdir,
    ...pages,
    timeoutMs: timeLeft(deadline),
  })
  return { ...result, outdir }
}

/** How much of each page carries ink, from a tiny rendering of all. Empty when that fails. */
export async function surveyInk(
  { runner, rasterizer, pdf, deadline }: PageRenderer,
  count: number,
): Promise<ReadonlyMap<number, number>> {
  const outdir = join(dirname(pdf), 'survey')
  const timeoutMs = Math.min(SURVEY.timeoutMs, timeLeft(deadline))
  const survey = await rasterizePdf(runner, {
    ...SURVEY,
    rasterizer,
    pdf,
    outdir,
    maxPages: count,
    timeoutMs,
  })
  return new Map(survey.ok ? survey.output.pages.map((page) => [page.index, page.ink_fraction]) : [])
}

/** The path of a reported picture. The report is not believed when it names a file outside its folder. */
export async function pagePicture(outdir: string, png: string): Promise<string | 'too_large'> {
  const path = resolve(png)
  if (!path.startsWith(resolve(outdir) + sep)) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
  return (await stat(path)).size > PAGE_PNG_BYTES ? 'too_large' : path
}
