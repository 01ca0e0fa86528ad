/** The child's job that reads an Office or OpenDocument file, whatever its size. */
import { readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { officeText } from '../../../../documents/office/office-text'
import { readOdf } from '../../../../documents/open-document/open-document'
import { readXmlWorkbook } from '../../../../documents/xml-workbook'
import { ooxmlVariant } from '../../../../office-variants'

/** The text is put beside the file, so that nobody has to parse it. The asking side watches the time. */
export async function readPackage({ path, format }: { readonly path: string; readonly format: string }) {
  const read = format === 'xls' ? readXmlWorkbook : ooxmlVariant(format) === null ? readOdf : officeText
  const { text, ...reading } = await read(readFileSync(path), format, Number.POSITIVE_INFINITY)
  const textPath = join(dirname(path), 'text')
  writeFileSync(textPath, text, { mode: 0o600 })
  return { textPath, ...reading }
}
