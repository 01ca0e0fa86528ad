/** Handing values to the engine and back. It runs as WebAssembly and shares nothing with us but its memory. */
import type { WrappedPdfiumModule } from '@embedpdf/pdfium'
import type { Box } from '../../../page-layout/places'

export type Pdfium = WrappedPdfiumModule

/** The engine's memory. It moves when it grows, so a view of it is good only until the next call. */
export function memoryOf(engine: Pdfium): Buffer {
  const heap: Uint8Array = Reflect.get(engine.pdfium, 'HEAPU8')
  return Buffer.from(heap.buffer)
}

/**
 * The engine's functions without what the package wraps around them, which takes most of the time where each letter needs a
 * call. They answer with a number where the wrapped ones give a boolean.
 */
export function bareFunctions(engine: Pdfium): Omit<Pdfium, 'pdfium'> {
  // The package has types for two of them only.
  return Reflect.get<object, string>(engine.pdfium, 'wasmExports')
}

export function allocate(engine: Pdfium, bytes: number): number {
  const address = engine.pdfium.wasmExports.malloc(bytes)
  if (address === 0) throw new Error('out of memory')
  return address
}

export function withMemory<Result>(engine: Pdfium, bytes: number, use: (address: number) => Result): Result {
  const address = allocate(engine, bytes)
  try {
    return use(address)
  } finally {
    engine.pdfium.wasmExports.free(address)
  }
}

/** `write` answers how many bytes the text takes with its closing zero, and writes them where they fit. */
export function readText(engine: Pdfium, write: (address: number, room: number) => number): string {
  const bytes = write(0, 0)
  if (bytes <= 2) return ''
  return withMemory(engine, bytes, (address) => {
    write(address, bytes)
    return memoryOf(engine).toString('utf16le', address, address + bytes - 2)
  })
}

export function readBox(engine: Pdfium, write: (address: number) => boolean): Box {
  return withMemory(engine, 16, (address) =>
    write(address) ? boxAt(memoryOf(engine), address) : [0, 0, 0, 0],
  )
}

/** The engine's order is left, top, right, bottom. */
export function boxAt(memory: Buffer, address: number): Box {
  const side = (offset: number) => memory.readFloatLE(address + offset)
  return [side(0), side(12), side(8), side(4)]
}
