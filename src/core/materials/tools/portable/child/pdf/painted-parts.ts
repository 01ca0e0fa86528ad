/** The pictures and letters that a page is painted with, also those in the groups that other programs put a page into. */
import { sumOf } from '../../../../../../shared/basics/sum-of'
import { around, type Box } from '../../../page-layout/places'
import { memoryOf, type Pdfium, readBox, withMemory } from './pdfium-memory'

/** The engine's numbers for the kinds of part. */
const KIND = Object.freeze({ letters: 1, picture: 3, group: 5 })
const MATRIX_BYTES = 24

/** The share of the page that its pictures take. A scan may be stored in strips. */
export function pictureShare(engine: Pdfium, page: number): number {
  const sheet = readBox(engine, (address) => engine.FPDF_GetPageBoundingBox(page, address))
  const pictures = picturesAmong(engine, partsOfPage(engine, page))
  return sumOf(pictures, (box) => areaOf(within(sheet, box))) / areaOf(sheet)
}

export function hideLetters(engine: Pdfium, page: number): void {
  function hideAmong(parts: readonly number[]): void {
    for (const part of parts) {
      const kind = engine.FPDFPageObj_GetType(part)
      if (kind === KIND.letters) engine.FPDFPageObj_SetIsActive(part, false)
      if (kind === KIND.group) hideAmong(partsOfGroup(engine, part))
    }
  }
  hideAmong(partsOfPage(engine, page))
}

function partsOfPage(engine: Pdfium, page: number): readonly number[] {
  const length = engine.FPDFPage_CountObjects(page)
  return Array.from({ length }, (_, at) => engine.FPDFPage_GetObject(page, at))
}

function partsOfGroup(engine: Pdfium, group: number): readonly number[] {
  const length = engine.FPDFFormObj_CountObjects(group)
  return Array.from({ length }, (_, at) => engine.FPDFFormObj_GetObject(group, at))
}

function picturesAmong(engine: Pdfium, parts: readonly number[]): readonly Box[] {
  return parts.flatMap((part) => {
    const kind = engine.FPDFPageObj_GetType(part)
    if (kind === KIND.picture) return [boxOf(engine, part)]
    if (kind !== KIND.group) return []
    return picturesAmong(engine, partsOfGroup(engine, part)).map(placing(engine, part))
  })
}

function boxOf(engine: Pdfium, part: number): Box {
  return readBox(engine, (address) =>
    engine.FPDFPageObj_GetBounds(part, address, address + 12, address + 8, address + 4),
  )
}

/** Tells where a box of the group stands outside of it. */
function placing(engine: Pdfium, group: number): (box: Box) => Box {
  const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0] = withMemory(engine, MATRIX_BYTES, (address) => {
    engine.FPDFPageObj_GetMatrix(group, address)
    const bytes = memoryOf(engine).subarray(address, address + MATRIX_BYTES)
    return new Float32Array(Uint8Array.from(bytes).buffer)
  })
  const corner = (x: number, y: number): Box => {
    const [left, bottom] = [a * x + c * y + e, b * x + d * y + f]
    return [left, bottom, left, bottom]
  }
  return ([left, bottom, right, top]) => around(corner(left, bottom), corner(right, top))
}

function within(sheet: Box, [left, bottom, right, top]: Box): Box {
  return [
    Math.max(sheet[0], left),
    Math.max(sheet[1], bottom),
    Math.min(sheet[2], right),
    Math.min(sheet[3], top),
  ]
}

function areaOf([left, bottom, right, top]: Box): number {
  return Math.max(0, right - left) * Math.max(0, top - bottom)
}
