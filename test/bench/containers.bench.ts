/** Reading containers and SVG in this process: a large workbook, and how long hostile files hold the event loop. */
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as sleep } from 'node:timers/promises'
import { parseUntil } from '../../src/core/materials/containers/parse-until'
import { openZip } from '../../src/core/materials/containers/zip'
import { syncDeadline } from '../../src/core/materials/deadline'
import { officeText } from '../../src/core/materials/documents/office/office-text'
import { readXlsxWorkbook } from '../../src/core/materials/documents/office/workbook'
import { readOdf } from '../../src/core/materials/documents/open-document/open-document'
import { sanitizeSvg } from '../../src/core/materials/documents/svg/sanitize-svg'
import { ExtractionError } from '../../src/core/materials/read-errors'
import { odfPackage, officePackage, workbookPackage } from '../support/packages'
import { median, type Row } from './rows'

/**
 * It must be even, since half as many shared strings are built and each even cell points to one of
 * them. The row names spell the number out, so they change with it.
 */
const CELLS = 200_000
/**
 * A deadline that no clock reaches, so that a reader is timed to its own end and not to a time
 * limit.
 */
const NEVER = Number.POSITIVE_INFINITY

export async function run(): Promise<Row[]> {
  return [...(await workbookRows()), ...(await hostileRows())]
}

async function workbookRows(): Promise<Row[]> {
  // Even places give a text cell that points into the shared strings, odd ones a formula with its
  // stored value: 6 gives A6 with string 3, 7 gives B7 with the formula A7*2. The last text cell,
  // 199,998, points to string 99,999, the last one there is.
  const cells = Array.from({ length: CELLS }, (_, at) =>
    at % 2
      ? `<c r="B${at}" s="1"><f>A${at}*2</f><v>${at}</v></c>`
      : `<c r="A${at}" s="1" t="s"><v>${at / 2}</v></c>`,
  )
  const strings = Array.from({ length: CELLS / 2 }, (_, at) => `<si><t>第 ${at} 项</t></si>`)
  const bytes = workbookPackage([cells.join('')], { 'xl/sharedStrings.xml': strings.join('') })
  const asMaterial = await timeOf(() => officeText(bytes, 'xlsx', NEVER))
  const everyCell = await timeOf(async () => readXlsxWorkbook(await openZip(bytes)))
  return [
    { name: '200,000 cells, as a material', value: asMaterial, unit: 'ms', limit: 1_000 },
    { name: '200,000 cells, every one read', value: everyCell, unit: 'ms', limit: 1_000 },
  ]
}

/**
 * The median of three rounds, so one slow round does not move the figure. Whatever `work` needs is
 * built beforehand and not counted.
 */
async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < 3; round++) {
    const start = performance.now()
    await work()
    times.push(performance.now() - start)
  }
  return median(times)
}

async function hostileRows(): Promise<Row[]> {
  // The size counts bytes, not characters: 30 megabytes of a Chinese character of three bytes are
  // 10,000,000 characters. A size that is no multiple of the unit would cut the last one short.
  const filled = (unit: string, megabytes: number) => Buffer.alloc(megabytes * 1_000_000, unit).toString()
  // The package is built here, before the measuring starts; only the returned function is
  // measured.
  const word = (body: string) => {
    const bytes = officePackage('docx', body)
    return () => officeText(bytes, 'docx', NEVER)
  }
  const sheet = (content: string) => {
    const bytes = odfPackage('spreadsheet', content)
    return () => readOdf(bytes, 'ods', NEVER)
  }
  const svg = (xml: string) => {
    // A text that was put together is copied at its first use, which is no part of what is measured.
    const flat = Buffer.from(xml).toString()
    return () => parseUntil(syncDeadline(NEVER), sanitizeSvg(flat))
  }
  return [
    await holdRow('runs that never end', word(`<p>${filled('<t>', 3)}</p>`)),
    await holdRow('one run of references', word(`<p><t>${filled('&lt;', 16)}</t></p>`)),
    await holdRow('one tag of attributes', word(`<p${filled(' a=""', 5)}>`)),
    await holdRow('one cell in Chinese', sheet(`<table:table-cell>${filled('汉', 30)}</table:table-cell>`)),
    await holdRow('one tag of quotes', sheet(`<a ${filled('"', 30)}>`)),
    await holdRow(
      'an SVG of one picture',
      svg(`<image href="data:image/png;base64,${filled('uQ9/', 29)}"/>`),
    ),
  ]
}

/**
 * The rows are awaited one after another, as the monitor sees the loop of the whole process and
 * would blame one file for another's hold.
 */
async function holdRow(name: string, work: () => Promise<unknown>): Promise<Row> {
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  // Lets the monitor's timer start before the work blocks the loop.
  await sleep(10)
  await work().catch((error: unknown) => {
    // Most of these files are rightly refused.
    if (!(error instanceof ExtractionError)) throw error
  })
  // The monitor notes a delay only when its timer gets to run again. Without this turn, a hold
  // that lasts to the end of the work would be missed.
  await sleep(10)
  delay.disable()
  // The histogram counts in nanoseconds, so 50,000,000 become 50 ms.
  return { name: `loop held, ${name}`, value: delay.max / 1e6, unit: 'ms', limit: 50 }
}
