/** The smallest Office and OpenDocument packages that pass their checks, around content that a test gives. */
import { ooxmlVariant } from '../../../src/core/materials/office-variants'
import { zipOf } from './zip'

type Parts = Record<string, string | Uint8Array>

const SCHEMAS = 'http://schemas.openxmlformats.org'
const MAIN_PARTS = {
  docx: ['word/document.xml', 'document', 'wordprocessingml'],
  xlsx: ['xl/workbook.xml', 'workbook', 'spreadsheetml'],
  pptx: ['ppt/presentation.xml', 'presentation', 'presentationml'],
} as const

/** `main` stands inside the root element of the main part; `parts` are added, or replace what is there. */
export function officePackage(format: string, main: string, parts: Parts = {}): Buffer {
  const variant = ooxmlVariant(format)
  if (!variant) throw new Error(`no Office format: ${format}`)
  const [part, root, language] = MAIN_PARTS[variant.family]
  const override = `<Override PartName="/${part}" ContentType="${variant.contentType}"/>`
  return zipOf({
    '[Content_Types].xml': `<Types xmlns="${SCHEMAS}/package/2006/content-types">${override}</Types>`,
    [part]: `<${root} xmlns="${SCHEMAS}/${language}/2006/main">${main}</${root}>`,
    ...parts,
  })
}

/** The sheets, each given as its cells, are named S1, S2 and so on. */
export function workbookPackage(sheets: readonly string[], parts: Parts = {}): Buffer {
  const listed = sheets.map((_, index) => `<sheet name="S${index + 1}" sheetId="${index + 1}"/>`)
  const stored = sheets.map((cells, index) => [`xl/worksheets/sheet${index + 1}.xml`, cells])
  return officePackage('xlsx', listed.join(''), { ...Object.fromEntries(stored), ...parts })
}

export function odfPackage(kind: string, content: string, parts: Parts = {}): Buffer {
  return zipOf({ mimetype: `application/vnd.oasis.opendocument.${kind}`, 'content.xml': content, ...parts })
}
