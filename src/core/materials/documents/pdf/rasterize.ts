/** One run of the renderer of PDF pages, and the check that its report answers what was asked. */
import { sumOf } from '../../../../shared/basics/sum-of'
import { searchEnvironment } from '../../../processes/tool-environment'
import { parseRasterOutput, type RasterOutput } from '../../tools/raster-report'
import type { Command } from '../../tools/reader-tools'
import type { BoundedRunner, BoundedRunResult, StopDeadline } from '../../tools/runners/bounded-run'

/**
 * What is asked here is used twice: to build the command line, and to judge the report that comes
 * back.
 */
export type RasterRequest = {
  readonly rasterizer: Command
  readonly pdf: string
  /** A folder that does not exist yet. */
  readonly outdir: string
  readonly dpi: number
  /**
   * Also caps `pageIndices`: with 5 here, a list of six pages is refused although RASTER_LIMITS
   * would allow it.
   */
  readonly maxPages: number
  /** Counted from 1; without them, the first pages. */
  readonly pageIndices?: readonly number[]
  /**
   * Cannot be combined with `pageIndices`. The report must then list no pages.
   */
  readonly countOnly?: boolean
  /**
   * Passed to the renderer and checked again on the sizes it reports. Without it no budget is
   * checked here.
   */
  readonly maxTotalPixels?: number
  readonly timeoutMs: number
  readonly signal?: AbortSignal
  /**
   * Once this is set, a run counts as ended only if its result says so.
   */
  readonly stopDeadline?: StopDeadline
}

/**
 * The command and stderr come with both outcomes, so a caller can tell what was run without
 * knowing how it ended.
 */
export type RasterResult = { readonly argv: Command; readonly stderr: string } & (
  | { readonly ok: true; readonly output: RasterOutput }
  | { readonly ok: false; readonly reason: `raster:${string}` }
)

/** How many pages one run can be asked for by number, and the highest such number. */
export const RASTER_LIMITS = Object.freeze({ chosenPages: 12, pageNumber: 10_000 })

/** Throws only for a request that must not be made. */
export async function rasterizePdf(run: BoundedRunner, request: RasterRequest): Promise<RasterResult> {
  // Comes first, so that nothing is started for a request that is refused.
  assertRequest(request)
  const { timeoutMs, signal, stopDeadline } = request
  const argv = commandLine(request)
  const [executable, ...args] = argv
  const result = await run({ executable, args, timeoutMs, env: searchEnvironment(), signal, stopDeadline })
  const { stderr } = result
  const failed = (fault: string): RasterResult => ({ ok: false, reason: `raster:${fault}`, argv, stderr })

  // Judged before stdout is read, since a run that was stopped or failed may have left its report
  // half written.
  const ending = runFault(result, request)
  if (ending !== null) return failed(ending)
  const output = parseRasterOutput(result.stdout)
  if (output === null) return failed('unparsable_output')
  const mismatch = reportFault(output, request)
  return mismatch === null ? { ok: true, argv, output, stderr } : failed(mismatch)
}

/**
 * A list of pages must be non-empty, without duplicates, and within both limits. A signal that is
 * already aborted throws its own reason here, while one that aborts during the run gives the
 * result `raster:cancelled`.
 */
function assertRequest({ pageIndices, maxPages, countOnly, signal }: RasterRequest): void {
  if (pageIndices !== undefined) {
    const { length } = pageIndices
    const valid =
      length >= 1 &&
      length <= Math.min(RASTER_LIMITS.chosenPages, maxPages) &&
      new Set(pageIndices).size === length &&
      pageIndices.every((page) => Number.isInteger(page) && page >= 1 && page <= RASTER_LIMITS.pageNumber)
    if (!valid) throw new Error('OfficePageIndicesInvalid')
    if (countOnly) throw new Error('OfficePageModeInvalid')
  }
  signal?.throwIfAborted()
}

/**
 * A budget of 0 is still passed on, because it is compared with undefined. An empty list of pages
 * would add the option with an empty value, but assertRequest has refused it by then.
 */
function commandLine(request: RasterRequest): Command {
  const { rasterizer, pdf, outdir, dpi, maxPages, pageIndices, countOnly, maxTotalPixels } = request
  return [
    ...rasterizer,
    ...[pdf, outdir, String(dpi), '--max-pages', String(maxPages)],
    ...(pageIndices ? ['--page-indices', pageIndices.join(',')] : []),
    ...(countOnly ? ['--count-only'] : []),
    ...(maxTotalPixels === undefined ? [] : ['--max-total-pixels', String(maxTotalPixels)]),
  ]
}

/**
 * The order decides which reason is told when several hold. An unconfirmed end comes first, as the
 * program may still be at work; a cancelled run that also timed out counts as cancelled.
 */
function runFault(run: BoundedRunResult, { signal, stopDeadline }: RasterRequest): string | null {
  // Without word from the runner, the run counts as ended only if no stop deadline was set.
  const ended = run.terminationConfirmed ?? stopDeadline === undefined
  if (!ended) return 'termination_unconfirmed'
  if (run.cancelled || signal?.aborted) return 'cancelled'
  if (run.timedOut) return 'timeout'
  if (run.spawnError !== undefined) return `spawn_failed: ${run.spawnError}`
  // A run without an exit code becomes `exit_signal`.
  return run.exitCode === 0 ? null : `exit_${run.exitCode ?? 'signal'}`
}

/**
 * Coverage means that the stated number of pages matches the list, no page comes twice, and none
 * lies past the end of the document. Only then is the list compared with what was asked.
 */
function reportFault(report: RasterOutput, request: RasterRequest): string | null {
  const numbers = report.pages.map((page) => page.index)
  const covered =
    report.rendered_pages === numbers.length &&
    new Set(numbers).size === numbers.length &&
    numbers.every((number) => number <= report.page_count)
  if (!covered) return 'invalid_coverage'
  const asked = request.countOnly ? [] : request.pageIndices
  // Compares order as well: 2,1 does not answer 1,2. Without chosen pages any selection passes.
  if (asked !== undefined && asked.join() !== numbers.join()) return 'page_selection_mismatch'
  const pixels = sumOf(report.pages, (page) => page.width * page.height)
  // Without a budget the sum is compared with itself and so never exceeds it.
  return pixels > (request.maxTotalPixels ?? pixels) ? 'pixel_budget' : null
}
