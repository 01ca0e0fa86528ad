/** Reads a workbook in the XML of Excel 2003, which many programs export under the ending of the old format. */
import { parseUntil } from '../../containers/parse-until'
import { type MaterialReading, withLimitations } from '../../material-reading'
import { ExtractionError } from '../../read-errors'
import { attachedText } from '../../texts/attached-text'
import { sheetsText } from '../sheets/sheets-text'
import { storedSheets } from './stored-sheets'

const NOTE =
  'Read from the XML of the workbook: stored cell values and formulas only; formulas are never calculated and charts/images are not interpreted.'

export async function readXmlWorkbook(
  bytes: Buffer,
  _format: string,
  deadline: number,
): Promise<MaterialReading> {
  // XML names its encoding, or is in the usual one.
  const file = await attachedText(bytes, async () => null)
  if (file === null) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
  const stored = await parseUntil(deadline, storedSheets(file.text))
  const { body, notes, truncated } = await parseUntil(deadline, sheetsText(stored, 'cells'))
  if (!body) throw new ExtractionError('ATTACHMENT_NO_TEXT')
  const limitations = [NOTE, ...notes, ...file.notes]
  return {
    text: withLimitations(body, limitations),
    tool: 'bundled-xml-workbook',
    limitations,
    partial: truncated,
    sameNextTime: truncated,
  }
}
