/** What was put onto a page after it was made: the values of its form fields, and text typed over it. */
import { EMPTY_FIELD, NOT_TICKED, TICKED } from '../../../filled-form'
import type { Box, Placed } from '../../../page-layout/places'
import { type Pdfium, readBox, readText } from './pdfium-memory'

const FREE_TEXT = 3
const WIDGET = 20
const HIDDEN = 0x02 | 0x20
const PASSWORD = 1 << 13

/** The engine's numbers for the kinds of field that people fill in. */
const FIELD = Object.freeze({ checkBox: 2, radioButton: 3, comboBox: 4, listBox: 5, text: 6 })

export function placedOnPage(engine: Pdfium, page: number, form: number): readonly Placed[] {
  return Array.from({ length: engine.FPDFPage_GetAnnotCount(page) }, (_, at) => {
    const annotation = engine.FPDFPage_GetAnnot(page, at)
    if (annotation === 0) return []
    try {
      const text = engine.FPDFAnnot_GetFlags(annotation) & HIDDEN ? null : textOf(engine, annotation, form)
      return text === null ? [] : [{ text, box: boxOf(engine, annotation) }]
    } finally {
      engine.FPDFPage_CloseAnnot(annotation)
    }
  }).flat()
}

/** Null for what holds no text of the user's. */
function textOf(engine: Pdfium, annotation: number, form: number): string | null {
  switch (engine.FPDFAnnot_GetSubtype(annotation)) {
    case FREE_TEXT:
      return readText(engine, (...room) => engine.FPDFAnnot_GetStringValue(annotation, 'Contents', ...room))
    case WIDGET:
      return form === 0 ? null : fieldText(engine, annotation, form)
    default:
      return null
  }
}

function fieldText(engine: Pdfium, field: number, form: number): string | null {
  switch (engine.FPDFAnnot_GetFormFieldType(form, field)) {
    case FIELD.checkBox:
    case FIELD.radioButton:
      return engine.FPDFAnnot_IsChecked(form, field) ? TICKED : NOT_TICKED
    case FIELD.comboBox:
    case FIELD.listBox:
      return chosenLabels(engine, field, form) || fieldValue(engine, field, form)
    case FIELD.text: {
      const isSecret = (engine.FPDFAnnot_GetFormFieldFlags(form, field) & PASSWORD) !== 0
      return isSecret ? null : fieldValue(engine, field, form)
    }
    default:
      return null
  }
}

function fieldValue(engine: Pdfium, field: number, form: number): string {
  const value = readText(engine, (...room) => engine.FPDFAnnot_GetFormFieldValue(form, field, ...room))
  return value.trim() || EMPTY_FIELD
}

/** What the form shows; the stored value may be a code. */
function chosenLabels(engine: Pdfium, field: number, form: number): string {
  return Array.from({ length: Math.max(0, engine.FPDFAnnot_GetOptionCount(form, field)) }, (_, at) => at)
    .filter((at) => engine.FPDFAnnot_IsOptionSelected(form, field, at))
    .map((at) => readText(engine, (...room) => engine.FPDFAnnot_GetOptionLabel(form, field, at, ...room)))
    .join(', ')
}

function boxOf(engine: Pdfium, annotation: number): Box {
  return readBox(engine, (address) => engine.FPDFAnnot_GetRect(annotation, address))
}
