/** What was put onto a page after it was made: the values of its form fields, and text typed over it. */
import { EMPTY_FIELD, NOT_TICKED, TICKED } from '../../../filled-form'
import type { Box, Placed } from '../../../page-layout/places'
import { drawLoneField, FIELD_FLAG, loneFieldText, shownText } from './lone-fields'
import { type Pdfium, readBox, readText } from './pdfium-memory'

const FREE_TEXT = 3
const WIDGET = 20
const HIDDEN = 0x02 | 0x20

/** The engine's numbers for the kinds of field that people fill in. */
const FIELD = Object.freeze({ checkBox: 2, radioButton: 3, comboBox: 4, listBox: 5, text: 6 })
/** What it says of a field that has no name. */
const LONE = -1

/** With a large font, to read what one place of a field shows takes 20 ms. */
const MOST_PLACES = 500

/** `texts`: what the first place of each field shows, by the name of the field. `places`: how many were looked at. */
export type FirstShown = { readonly texts: Map<string, string>; places: number }

export function placedOnPage(
  engine: Pdfium,
  page: number,
  form: number,
  firstShown: FirstShown,
): readonly Placed[] {
  return visibleOnPage(engine, page, (annotation) => {
    const text = textOf(engine, annotation, form, firstShown)
    return text === null ? [] : [{ text, box: boxOf(engine, annotation) }]
  })
}

/** To load the fields of a page with many notes takes long, even where there are none. */
export function hasFields(engine: Pdfium, page: number): boolean {
  return visibleOnPage(engine, page, (annotation) => [engine.FPDFAnnot_GetSubtype(annotation)]).includes(
    WIDGET,
  )
}

/** The engine itself draws only those that the form knows. `scale`: pixels for a point. */
export function drawLoneFields(
  engine: Pdfium,
  page: number,
  form: number,
  bitmap: number,
  scale: number,
): void {
  visibleOnPage(engine, page, (annotation) => {
    const isField = engine.FPDFAnnot_GetSubtype(annotation) === WIDGET
    if (isField && engine.FPDFAnnot_GetFormFieldType(form, annotation) === LONE)
      drawLoneField(engine, annotation, page, bitmap, scale)
    return []
  })
}

function visibleOnPage<Item>(
  engine: Pdfium,
  page: number,
  use: (annotation: number) => readonly Item[],
): readonly Item[] {
  return Array.from({ length: engine.FPDFPage_GetAnnotCount(page) }, (_, at) => {
    const annotation = engine.FPDFPage_GetAnnot(page, at)
    if (annotation === 0) return []
    try {
      return engine.FPDFAnnot_GetFlags(annotation) & HIDDEN ? [] : use(annotation)
    } finally {
      engine.FPDFPage_CloseAnnot(annotation)
    }
  }).flat()
}

/** Null for what holds no text of the user's. */
function textOf(engine: Pdfium, annotation: number, form: number, firstShown: FirstShown): string | null {
  switch (engine.FPDFAnnot_GetSubtype(annotation)) {
    case FREE_TEXT:
      return readText(engine, (...room) => engine.FPDFAnnot_GetStringValue(annotation, 'Contents', ...room))
    case WIDGET:
      return fieldText(engine, annotation, form, firstShown)
    default:
      return null
  }
}

function fieldText(engine: Pdfium, field: number, form: number, firstShown: FirstShown): string | null {
  switch (engine.FPDFAnnot_GetFormFieldType(form, field)) {
    case FIELD.checkBox:
    case FIELD.radioButton:
      return engine.FPDFAnnot_IsChecked(form, field) ? TICKED : NOT_TICKED
    case FIELD.comboBox:
    case FIELD.listBox:
    case FIELD.text:
      if (engine.FPDFAnnot_GetFormFieldFlags(form, field) & FIELD_FLAG.password) return null
      return fieldValue(engine, field, form, firstShown)
    case LONE:
      return loneFieldText(engine, field)
    default:
      return null
  }
}

function fieldValue(engine: Pdfium, field: number, form: number, firstShown: FirstShown): string | null {
  const value = readText(engine, (...room) => engine.FPDFAnnot_GetFormFieldValue(form, field, ...room))
  if (engine.FPDFAnnot_HasKey(field, 'T')) {
    if (isNamesake(engine, field, form, value)) return loneFieldText(engine, field)
  } else if (firstShown.places++ < MOST_PLACES) {
    // Name and value stand apart from the places of the field. Those of one field all show the same.
    const name = readText(engine, (...room) => engine.FPDFAnnot_GetFormFieldName(form, field, ...room))
    const shown = shownText(engine, field)
    const first = firstShown.texts.get(name) ?? shown
    firstShown.texts.set(name, first)
    if (lettersOf(shown) !== lettersOf(first)) return shown || EMPTY_FIELD
  }
  return chosenLabels(engine, field, form) || value.trim() || EMPTY_FIELD
}

/** Merged files may have two fields of one name, and the engine gives the value of the first for both. */
function isNamesake(engine: Pdfium, field: number, form: number, value: string): boolean {
  return (
    engine.FPDFAnnot_GetFormControlCount(form, field) > 1 &&
    readText(engine, (...room) => engine.FPDFAnnot_GetStringValue(field, 'V', ...room)) !== value
  )
}

/** The places may break their lines differently. */
function lettersOf(text: string): string {
  return text.replace(/\s/g, '')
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
