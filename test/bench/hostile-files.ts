/** For how long documents that were made to be slow hold the event loop. */
import { parseUntil } from '../../src/core/materials/containers/parse-until'
import { sanitizeSvg } from '../../src/core/materials/documents/svg/sanitize-svg'
import { ExtractionError } from '../../src/core/materials/read-errors'
import { extractChatBinary } from '../../src/core/materials/readers/dispatch'
import { odfPackage, officePackage, workbookPackage } from '../support/materials/packages'
import { zipOf } from '../support/materials/zip'
import { farDeadline } from '../support/patience'
import { measuredOnce } from './measured'
import { holdRow, type Row } from './rows'

/**
 * Builds documents in which one small unit repeats for megabytes, hands them to the chat reader or
 * the SVG sanitizer, and gives a row per document with the longest hold of the event loop. The
 * helpers make the bytes at once and return a function that only reads, so the making stays
 * outside the measurement, which starts when `rowOf` calls that function. Each row is awaited
 * before the next document is made, so no two compete for the loop.
 */
export async function hostileRows(): Promise<Row[]> {
  // The size counts bytes, not characters, and a last unit that does not fit is cut: `汉` takes
  // three bytes in UTF-8, so 16 MB hold 5,333,333 of them and one byte over.
  const filled = (unit: string, megabytes: number) => Buffer.alloc(megabytes * 1_000_000, unit).toString()
  const word = (body: string) => {
    const bytes = officePackage('docx', body)
    return () => extractChatBinary(bytes, 'a.docx', farDeadline())
  }
  const sheet = (content: string) => {
    const bytes = odfPackage('spreadsheet', content)
    return () => extractChatBinary(bytes, 'a.ods', farDeadline())
  }
  const svg = (xml: string) => {
    // A text that was put together is copied at its first use, which is no part of what is measured.
    const flat = Buffer.from(xml).toString()
    return () => parseUntil(farDeadline(), sanitizeSvg(flat))
  }
  /** A small package inside an archive is read without a process of its own. */
  const archived = (name: string, bytes: Buffer) => {
    const archive = zipOf({ [name]: bytes })
    return () => extractChatBinary(archive, 'a.zip', farDeadline())
  }
  // Goes through `archived` so that the parsing happens in this process; work in another process
  // would not hold the loop that the timer watches.
  const xmlWorkbook = (cell: string) =>
    archived(
      'a.xls',
      Buffer.from(
        `<Workbook xmlns="urn:schemas-microsoft-com:office:spreadsheet"><Worksheet>${cell}</Worksheet></Workbook>`,
      ),
    )
  return [
    await rowOf('runs that never end', word(`<p>${filled('<t>', 3)}</p>`)),
    await rowOf('one run of references', word(`<p><t>${filled('&lt;', 16)}</t></p>`)),
    await rowOf('one run in Chinese', word(`<p><t>${filled('汉', 16)}</t></p>`)),
    await rowOf('one tag of attributes', word(`<p${filled(' a=""', 5)}>`)),
    await rowOf('one cell in Chinese', sheet(`<table:table-cell>${filled('汉', 30)}</table:table-cell>`)),
    await rowOf('one tag of quotes', sheet(`<a ${filled('"', 30)}>`)),
    await rowOf('one formula', xmlWorkbook(`<Cell ss:Formula="${filled('RC ', 1)}"/>`)),
    await rowOf('one raised text', xmlWorkbook(`<Cell><Data><Sup>${filled('1 ', 1)}</Sup></Data></Cell>`)),
    await rowOf(
      'one cell of escapes',
      archived('a.xlsx', workbookPackage([`<c t="str"><v>${filled('_x0041_', 1)}</v></c>`])),
    ),
    await rowOf(
      'one endless mail',
      archived(
        'a.docx',
        officePackage('docx', '<w:altChunk r:id="a"/>', {
          'word/_rels/document.xml.rels': '<Relationship Id="a" Type="aFChunk" Target="a.bin"/>',
          'word/a.bin': `Content-Type: multipart/mixed; boundary=x\n\n${filled('\n--x', 1)}`,
        }),
      ),
    ),
    await rowOf('an SVG of one picture', svg(`<image href="data:image/png;base64,${filled('uQ9/', 29)}"/>`)),
  ]
}

/**
 * The refusal is caught inside the measured work, because `measuredOnce` gives no figures once its
 * work throws. Any other error ends the whole benchmark.
 */
async function rowOf(name: string, work: () => Promise<unknown>): Promise<Row> {
  // One round is enough here, and only the hold is kept, not the time taken.
  const { held } = await measuredOnce(() =>
    work().catch((error: unknown) => {
      // Most of these files are rightly refused.
      if (!(error instanceof ExtractionError)) throw error
    }),
  )
  return holdRow(`hostile, ${name}`, held)
}
