/** The embedded text of a PDF's first pages, from a pdftotext that has just read a known PDF right. */
import { dirname, join } from 'node:path'
import { ExtractionError } from '../read-errors'
import { EXTRACTION_LIMITS } from '../read-limits'
import { withExtractionFile } from '../tools/extraction-file'
import { runExtractor } from '../tools/runners/run-extractor'
import { type ExtractorAnswer, type ExtractorSetting, firstUsable } from './extractor'

/**
 * The order matters: the first program that passes the probe is used, and later ones are not
 * tried.
 */
const PDF_CANDIDATES = ['/opt/homebrew/bin/pdftotext', '/usr/local/bin/pdftotext', '/usr/bin/pdftotext']
const PROBE_TEXT = 'T16_PDF_PROBE_83'
const BLANK_PAGE = '[NO EXTRACTABLE TEXT: page content unread]'
const TEXT_ONLY =
  'Partial: embedded text only; images, scans and complex table/layout structure are not interpreted. No OCR or page-image renderer is enabled.'

export async function extractPdf(
  path: string,
  deadline: number,
  { run = runExtractor }: ExtractorSetting = {},
): Promise<ExtractorAnswer> {
  // The tool is probed again for each document, under the same deadline as the reading itself.
  const tool = await verifiedPdfTool(deadline, { run })
  const count = pageCount((await run(pdfInfoBeside(tool.executable), [path], { deadline })).stdout)
  if (count === null) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
  // With a limit of 20, a file of 25 pages is read to page 20 and one of 3 pages to page 3.
  const last = Math.min(count, EXTRACTION_LIMITS.pdfPages)
  const { stdout } = await run(
    tool.executable,
    ['-f', '1', '-l', `${last}`, '-layout', '-enc', 'UTF-8', path, '-'],
    {
      deadline,
      maxBytes: EXTRACTION_LIMITS.readBytes,
    },
  )
  // The output has a form feed after each page, so a plain split would add an empty piece at the
  // end. The limit of `last` drops it, and it would otherwise be reported as a blank page.
  const pages = stdout.split('\f', last).map((page) => page.trim())
  if (pages.every((page) => page === '')) throw new ExtractionError('ATTACHMENT_NO_TEXT')
  // Blank pages keep their number and get a marker, so the page labels still match the source.
  // Each of them is also named in the limitations.
  return {
    ...tool,
    text: pages.map((page, at) => `[page ${at + 1}]\n${page || BLANK_PAGE}`).join('\n\n'),
    limitations: [
      TEXT_ONLY,
      ...(count > last
        ? [`Truncated: pages ${last + 1}-${count} unread (first ${last} pages extracted).`]
        : []),
      ...pages.flatMap((page, at) =>
        page ? [] : `Page ${at + 1}: no extractable text; visual content unread.`,
      ),
    ],
  }
}

export function verifiedPdfTool(
  deadline: number,
  { run = runExtractor }: ExtractorSetting = {},
): Promise<Pick<ExtractorAnswer, 'executable' | 'version'>> {
  return firstUsable(PDF_CANDIDATES, async (executable) => {
    const { stdout, stderr } = await run(executable, ['-v'], { deadline })
    // The version is the first line of whichever stream the program wrote to, with stderr
    // preferred.
    const [version = ''] = (stderr || stdout).split('\n', 1)
    return withExtractionFile(pdfProbeFixture(), 'pdf', async (probe) => {
      const info = await run(pdfInfoBeside(executable), [probe], { deadline })
      // `pdfinfo` is tested along with `pdftotext`, because the page count of the real document
      // will come from it. Null sends `firstUsable` on to the next candidate.
      if (pageCount(info.stdout) !== 1) return null
      const read = await run(executable, ['-f', '1', '-l', '1', '-enc', 'UTF-8', probe, '-'], { deadline })
      return read.stdout.trim() === PROBE_TEXT ? { executable, version } : null
    })
  })
}

/** One page that shows the probe's text. All of it is ASCII, so lengths are byte offsets. */
export function pdfProbeFixture(): Buffer {
  const content = `BT /F1 12 Tf 36 100 Td (${PROBE_TEXT}) Tj ET`
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 200 200] /Resources << /Font << /F1 4 0 R >> >> /Contents 5 0 R >>',
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
    `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
  ]
  // The table also counts the free entry 0, so five objects give a size of 6.
  const size = objects.length + 1
  let body = '%PDF-1.4\n'
  let table = `xref\n0 ${size}\n0000000000 65535 f \n`
  for (const [at, object] of objects.entries()) {
    // The offset is taken before the object is appended, so it points at the object's first byte.
    // The first is 9, the length of the header line. The space before the line feed brings each
    // entry to the 20 bytes that the PDF format requires.
    table += `${String(body.length).padStart(10, '0')} 00000 n \n`
    body += `${at + 1} 0 obj\n${object}\nendobj\n`
  }
  return Buffer.from(
    `${body}${table}trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${body.length}\n%%EOF\n`,
  )
}

/**
 * Both programs are taken from one folder, so the pair that passed the probe is the pair that
 * reads the document.
 */
function pdfInfoBeside(executable: string): string {
  return join(dirname(executable), 'pdfinfo')
}

/**
 * Null for an encrypted file, or one without pages. The last count holds, since the file's own title is printed
 * before it and can imitate one.
 */
function pageCount(info: string): number | null {
  // Without a matching line this is `Number(undefined)`, which is NaN. NaN fails the comparison
  // below just as 0 does, so both cases give null.
  const count = Number([...info.matchAll(/^Pages:[ \t]+(\d+)[ \t]*$/gm)].at(-1)?.[1])
  return count >= 1 && !/^Encrypted:[ \t]+yes/m.test(info) ? count : null
}
