/** What a file is by its bytes, before any tool is started on it. */
import { extname } from 'node:path'
import { decodeText, looksLikeHtml, markedCharset } from '../../html/charset'
import { openZip } from '../containers/zip'
import { CFB, isEncryptedOoxml, ooxmlVariant } from '../office-variants'
import { ChatReadRefusal, ExtractionError } from '../read-errors'

const COMPOUND_FORMATS = ['doc', 'xls', 'ppt', 'dot', 'xlt', 'pot', 'pps']
const RTF = Buffer.from('{\\rtf')
const ZIP = Buffer.from('PK\x03\x04')
/** By the folder of its main part. */
const PACKAGES = Object.entries({ 'xl/': 'xlsx', 'word/': 'docx', 'ppt/': 'pptx' })

const SAMPLE_BYTES = 4_096
const TABLE = /^\s*<table\b/i
const XML_WORKBOOK = /^\s*<[\s\S]*?\bWorkbook\s[^>]*urn:schemas-microsoft-com:office:spreadsheet/
/** The head of a mail, in which Word and others save a page with its pictures. */
const MAIL = /^(?:[\w-]+: [\s\S]*\n)?MIME-Version: /i
// biome-ignore lint/suspicious/noControlCharactersInRegex: no text holds these
const BINARY = /[\0-\x08\x0e-\x1a\x1c-\x1f]/

export function assertMagic(bytes: Buffer, format: string): void {
  if (ooxmlVariant(format) !== null && isEncryptedOoxml(bytes)) throw new ChatReadRefusal('encrypted')
  if (!startsWith(bytes, signatureOf(format))) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
}

function signatureOf(format: string): Uint8Array {
  if (format === 'rtf') return RTF
  return COMPOUND_FORMATS.includes(format) ? CFB : ZIP
}

/**
 * Many programs export pages, tables of plain text, RTF and newer packages under the ending of an old Office file, and
 * Office opens them. Such a name gets the ending of what the file is; every other name stays.
 */
export async function nameByContent(name: string, bytes: Buffer): Promise<string> {
  if (!COMPOUND_FORMATS.includes(extname(name).slice(1).toLowerCase()) || startsWith(bytes, CFB)) return name
  const format = startsWith(bytes, ZIP) ? await packageFormat(bytes) : textFormat(bytes)
  return format === null ? name : `${name}.${format}`
}

export function isMail(bytes: Buffer): boolean {
  return MAIL.test(bytes.toString('latin1', 0, SAMPLE_BYTES))
}

/** In the XML of Excel 2003. */
export function isXmlWorkbook(bytes: Buffer): boolean {
  return XML_WORKBOOK.test(startOf(bytes))
}

async function packageFormat(bytes: Buffer): Promise<string | null> {
  // Of a damaged one nothing can be told.
  const archive = await openZip(bytes, { maxTotalUncompressed: Number.POSITIVE_INFINITY }).catch(() => null)
  const names = [...(archive?.names() ?? [])]
  return PACKAGES.find(([folder]) => names.some((name) => name.startsWith(folder)))?.[1] ?? null
}

function textFormat(bytes: Buffer): string | null {
  if (startsWith(bytes, RTF)) return 'rtf'
  const start = startOf(bytes)
  if (BINARY.test(start)) return null
  if (isXmlWorkbook(bytes)) return 'xls'
  const isPage = /^\s*</.test(start) && (looksLikeHtml(start) || TABLE.test(start))
  return isPage || isMail(bytes) ? 'html' : 'txt'
}

function startOf(bytes: Buffer): string {
  return decodeText(bytes.subarray(0, SAMPLE_BYTES), markedCharset(bytes) ?? 'windows-1252')
}

function startsWith(bytes: Buffer, signature: Uint8Array): boolean {
  return bytes.subarray(0, signature.length).equals(signature)
}
