/** A PDF opened by PDFium, which runs as WebAssembly. The process ends with its job, and that frees the document. */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { init, type WrappedPdfiumModule } from '@embedpdf/pdfium'
import { ChatReadRefusal } from '../../../../read-errors'

export type Pdfium = WrappedPdfiumModule
export type Size = { readonly width: number; readonly height: number }
/** Rows of red, green and blue bytes, each `stride` long. */
export type Pixels = Size & { readonly stride: number; readonly data: Uint8Array }

const ERROR_PASSWORD = 4
const ERROR_SECURITY_SCHEME = 5
const BITMAP_THREE_BYTES = 2
const RENDER_ANNOTATIONS = 0x01
const RENDER_RED_FIRST = 0x10
const NO_FORM = 0
const WHITE = 0xffffffff

export async function startPdfium(): Promise<Pdfium> {
  const wasmBinary = readFileSync(createRequire(import.meta.url).resolve('@embedpdf/pdfium/pdfium.wasm'))
  const engine = await init({ wasmBinary })
  engine.PDFiumExt_Init()
  return engine
}

/** The engine's memory. It moves when it grows, so a view of it is good only until the next call. */
export function memoryOf(engine: Pdfium): Buffer {
  const heap: Uint8Array = Reflect.get(engine.pdfium, 'HEAPU8')
  return Buffer.from(heap.buffer)
}

export function allocate(engine: Pdfium, bytes: number): number {
  const address = engine.pdfium.wasmExports.malloc(bytes)
  if (address === 0) throw new Error('out of memory')
  return address
}

/** Pages are counted from 1. */
export class PdfDocument {
  readonly pageCount: number
  readonly #engine: Pdfium
  readonly #handle: number
  /** The engine's state of the document's form, made for the first page that is rendered. */
  #form: number | undefined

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
    return this.#withMemory(8, (address) => {
      if (!this.#engine.FPDF_GetPageSizeByIndexF(this.#handle, number - 1, address)) {
        throw new Error(`page ${number} cannot be found`)
      }
      const memory = memoryOf(this.#engine)
      return { width: memory.readFloatLE(address), height: memory.readFloatLE(address + 4) }
    })
  }

  /** Null for a page that is broken. */
  withPage<Result>(number: number, use: (page: PdfPage) => Result): Result | null {
    const page = this.#engine.FPDF_LoadPage(this.#handle, number - 1)
    if (page === 0) return null
    try {
      return use({ text: () => this.#text(page), render: (size) => this.#render(page, size) })
    } finally {
      this.#engine.FPDF_ClosePage(page)
    }
  }

  #text(page: number): string {
    const engine = this.#engine
    const layer = engine.FPDFText_LoadPage(page)
    const count = Math.max(0, engine.FPDFText_CountChars(layer))
    // Room for two UTF-16 units a character, and for the closing zero.
    const raw = this.#withMemory(4 * count + 2, (address) => {
      const units = engine.FPDFText_GetText(layer, 0, count, address)
      return memoryOf(engine).toString('utf16le', address, address + 2 * Math.max(0, units - 1))
    })
    engine.FPDFText_ClosePage(layer)
    // U+FFFE stands for a hyphen with the line end after it. Other control characters are glyphs without a meaning.
    return raw
      .replaceAll('\ufffe', '-\n')
      .replace(/\r\n?/g, '\n')
      .replace(/[^\P{Cc}\n\t]/gu, '')
  }

  #render(page: number, { width, height }: Size): Pixels {
    const engine = this.#engine
    const bitmap = engine.FPDFBitmap_CreateEx(width, height, BITMAP_THREE_BYTES, 0, 0)
    if (bitmap === 0) throw new Error('out of memory')
    engine.FPDFBitmap_FillRect(bitmap, 0, 0, width, height, WHITE)
    const placing = [0, 0, width, height, 0, RENDER_ANNOTATIONS | RENDER_RED_FIRST] as const
    engine.FPDF_RenderPageBitmap(bitmap, page, ...placing)
    // Without this a form that was filled in would look empty.
    this.#withFields(page, (form) => engine.FPDF_FFLDraw(form, bitmap, page, ...placing))
    const stride = engine.FPDFBitmap_GetStride(bitmap)
    const start = engine.FPDFBitmap_GetBuffer(bitmap)
    const data = Buffer.from(memoryOf(engine).subarray(start, start + stride * height))
    engine.FPDFBitmap_Destroy(bitmap)
    return { width, height, stride, data }
  }

  #withFields(page: number, use: (form: number) => void): void {
    const engine = this.#engine
    if (engine.FPDF_GetFormType(this.#handle) === NO_FORM) return
    this.#form ??= engine.PDFiumExt_InitFormFillEnvironment(this.#handle, engine.PDFiumExt_OpenFormFillInfo())
    engine.FORM_OnAfterLoadPage(page, this.#form)
    use(this.#form)
    engine.FORM_OnBeforeClosePage(page, this.#form)
  }

  #withMemory<Result>(bytes: number, use: (address: number) => Result): Result {
    const address = allocate(this.#engine, bytes)
    try {
      return use(address)
    } finally {
      this.#engine.pdfium.wasmExports.free(address)
    }
  }
}

type PdfPage = { text(): string; render(size: Size): Pixels }
