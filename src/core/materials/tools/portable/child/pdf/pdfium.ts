/** A PDF opened by PDFium, which runs as WebAssembly. The process ends with its job, and that frees the document. */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { init } from '@embedpdf/pdfium'
import { ChatReadRefusal } from '../../../../read-errors'
import type { PageText } from '../../../filled-form'
import { drawLoneFields, type FirstShown, hasFields, placedOnPage } from './form-fields'
import { pageText } from './page-text'
import { hideLetters, pictureShare } from './painted-parts'
import { allocate, memoryOf, type Pdfium, withMemory } from './pdfium-memory'

export type Size = { readonly width: number; readonly height: number }
/** Rows of red, green and blue bytes, each `stride` long. */
export type Pixels = Size & { readonly stride: number; readonly data: Uint8Array }

const ERROR_PASSWORD = 4
const ERROR_SECURITY_SCHEME = 5
const BITMAP_THREE_BYTES = 2
const RENDER_ANNOTATIONS = 0x01
const RENDER_RED_FIRST = 0x10
const WHITE = 0xffffffff

export async function startPdfium(): Promise<Pdfium> {
  const wasmBinary = readFileSync(createRequire(import.meta.url).resolve('@embedpdf/pdfium/pdfium.wasm'))
  const engine = await init({ wasmBinary })
  engine.PDFiumExt_Init()
  return engine
}

/** Pages are counted from 1. */
export class PdfDocument {
  readonly pageCount: number
  readonly #engine: Pdfium
  readonly #handle: number
  /** The engine's state of the document's form, made for the first page that is rendered. */
  #form: number | undefined
  readonly #firstShown: FirstShown = { texts: new Map(), places: 0 }

  constructor(engine: Pdfium, path: string) {
    const bytes = readFileSync(path)
    const address = allocate(engine, bytes.length)
    memoryOf(engine).set(bytes, address)
    this.#engine = engine
    this.#handle = engine.FPDF_LoadMemDocument(address, bytes.length, '')
    if (this.#handle === 0) {
      const error = engine.FPDF_GetLastError()
      if (error === ERROR_PASSWORD || error === ERROR_SECURITY_SCHEME) throw new ChatReadRefusal('encrypted')
      throw new Error(`the PDF cannot be opened (${error})`)
    }
    this.pageCount = engine.FPDF_GetPageCount(this.#handle)
  }

  /** In points, as the page is shown. Does not parse the page. */
  pageSize(number: number): Size {
    return withMemory(this.#engine, 8, (address) => {
      if (!this.#engine.FPDF_GetPageSizeByIndexF(this.#handle, number - 1, address)) {
        throw new Error(`page ${number} cannot be found`)
      }
      const memory = memoryOf(this.#engine)
      return { width: memory.readFloatLE(address), height: memory.readFloatLE(address + 4) }
    })
  }

  /** Null for a page that is broken. */
  withPage<Result>(number: number, use: (page: PdfPage) => Result): Result | null {
    const engine = this.#engine
    const page = engine.FPDF_LoadPage(this.#handle, number - 1)
    if (page === 0) return null
    const placed = () => this.#withFields(page, (form) => placedOnPage(engine, page, form, this.#firstShown))
    try {
      const text = () => pageText(engine, page, placed())
      return use({
        text,
        pictureShare: () => pictureShare(engine, page),
        render: (size) => this.#render(page, size),
        renderWithoutText: (size) => {
          hideLetters(engine, page)
          return this.#render(page, size)
        },
      })
    } finally {
      engine.FPDF_ClosePage(page)
    }
  }

  #render(page: number, { width, height }: Size): Pixels {
    const engine = this.#engine
    const bitmap = engine.FPDFBitmap_CreateEx(width, height, BITMAP_THREE_BYTES, 0, 0)
    if (bitmap === 0) throw new Error('out of memory')
    engine.FPDFBitmap_FillRect(bitmap, 0, 0, width, height, WHITE)
    const placing = [0, 0, width, height, 0, RENDER_ANNOTATIONS | RENDER_RED_FIRST] as const
    engine.FPDF_RenderPageBitmap(bitmap, page, ...placing)
    // Without this a form that was filled in would look empty.
    this.#withFields(page, (form) => {
      if (form === 0) return
      engine.FPDF_FFLDraw(form, bitmap, page, ...placing)
      drawLoneFields(engine, page, form, bitmap, width / engine.FPDF_GetPageWidthF(page))
    })
    const stride = engine.FPDFBitmap_GetStride(bitmap)
    const start = engine.FPDFBitmap_GetBuffer(bitmap)
    const data = Buffer.from(memoryOf(engine).subarray(start, start + stride * height))
    engine.FPDFBitmap_Destroy(bitmap)
    return { width, height, stride, data }
  }

  /**
   * Hands over the state of the document's form while the page's fields are loaded. The engine finds them also where the
   * document has lost the record of its form, as merging and splitting leave it.
   */
  #withFields<Result>(page: number, use: (form: number) => Result): Result {
    const engine = this.#engine
    if (!hasFields(engine, page)) return use(0)
    this.#form ??= engine.PDFiumExt_InitFormFillEnvironment(this.#handle, engine.PDFiumExt_OpenFormFillInfo())
    engine.FORM_OnAfterLoadPage(page, this.#form)
    const result = use(this.#form)
    engine.FORM_OnBeforeClosePage(page, this.#form)
    return result
  }
}

type PdfPage = {
  text(): PageText
  /** The part of the page that its pictures take. */
  pictureShare(): number
  render(size: Size): Pixels
  renderWithoutText(size: Size): Pixels
}
