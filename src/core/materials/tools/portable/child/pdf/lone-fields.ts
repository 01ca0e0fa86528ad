/**
 * Form fields that are read and drawn by themselves. Merging or splitting files can lose their names, and without one the
 * engine takes no notice of a field. It can also leave two fields of one name, which then count as one.
 */
import { EMPTY_FIELD, NOT_TICKED, TICKED } from '../../../filled-form'
import { pageText } from './page-text'
import { memoryOf, type Pdfium, readText, withMemory } from './pdfium-memory'

export const FIELD_FLAG = Object.freeze({ password: 1 << 13, pushButton: 1 << 16, comboBox: 1 << 17 })
const USUAL_APPEARANCE = 0
const RED_FIRST = 0x10
/** In points; no field is larger. */
const WIDE = 10_000

/** Null for what holds no text of the user's. */
export function loneFieldText(engine: Pdfium, field: number): string | null {
  const entry = (name: string) =>
    readText(engine, (...room) => engine.FPDFAnnot_GetStringValue(field, name, ...room)).trim()
  const kind = entry('FT')
  const flags = flagsOf(engine, field)
  if (kind === 'Sig' || flags & (FIELD_FLAG.password | FIELD_FLAG.pushButton)) return null
  const state = entry('AS')
  if (kind === 'Btn' || state !== '') return ['', 'Off'].includes(state || entry('V')) ? NOT_TICKED : TICKED
  // What it belongs to may tell that it is a password.
  if (kind === '' && engine.FPDFAnnot_HasKey(field, 'Parent')) return null
  // It also shows what was not chosen.
  if (kind === 'Ch' && !(flags & FIELD_FLAG.comboBox)) return entry('V') || null
  // The value of a combo box may be a code. The letters that a text field shows may stand in boxes of their own.
  const text = kind === 'Ch' ? shownText(engine, field) || entry('V') : entry('V') || shownText(engine, field)
  return text || EMPTY_FIELD
}

/** `scale`: pixels for a point. */
export function drawLoneField(
  engine: Pdfium,
  field: number,
  page: number,
  bitmap: number,
  scale: number,
): void {
  const matrix = new Uint8Array(Float32Array.of(scale, 0, 0, scale, 0, 0).buffer)
  withMemory(engine, matrix.length, (address) => {
    memoryOf(engine).set(matrix, address)
    engine.EPDF_RenderAnnotBitmap(bitmap, page, field, USUAL_APPEARANCE, address, RED_FIRST)
  })
}

function flagsOf(engine: Pdfium, field: number): number {
  return withMemory(engine, 4, (address) =>
    engine.FPDFAnnot_GetNumberValue(field, 'Ff', address) ? memoryOf(engine).readFloatLE(address) : 0,
  )
}

export function shownText(engine: Pdfium, field: number): string {
  const document = engine.EPDFAnnot_ExportAppearanceAsDocument(field)
  if (document === 0) return ''
  // A field may hold more than it has room for.
  const narrow = engine.FPDF_LoadPage(document, 0)
  engine.FPDFPage_SetMediaBox(narrow, -WIDE, -WIDE, WIDE, WIDE)
  engine.FPDFPage_SetCropBox(narrow, -WIDE, -WIDE, WIDE, WIDE)
  engine.FPDF_ClosePage(narrow)
  const page = engine.FPDF_LoadPage(document, 0)
  try {
    return page === 0 ? '' : pageText(engine, page, []).text.trim()
  } finally {
    engine.FPDF_ClosePage(page)
    engine.FPDF_CloseDocument(document)
  }
}
