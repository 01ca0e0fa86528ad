/**
 * What the reader child can be asked. A job takes and gives plain JSON, and loads its library only when run. Its
 * second argument is a private folder that is removed after it.
 */
import type { ChatReadRefusal, ExtractionCode } from '../../../read-errors'

export const JOBS = Object.freeze({
  pdfText: async () => (await import('./pdf/text')).pdfText,
  scansAmong: async () => (await import('./pdf/scans')).scansAmong,
  drawScans: async () => (await import('./pdf/scans')).drawScans,
  documentText: async () => (await import('./documents/document-text')).documentText,
  readPackage: async () => (await import('./documents/package-text')).readPackage,
  readPage: async () => (await import('./texts/read-page')).readPage,
  readNotebook: async () => (await import('./texts/notebook')).readNotebook,
  guessEncoding: async () => (await import('./texts/guess-encoding')).guessEncoding,
  pictureSize: async () => (await import('./pictures/convert')).pictureSize,
  convertPictures: async () => (await import('./pictures/convert')).convertPictures,
  decodePicture: async () => (await import('./pictures/convert')).decodePicture,
  cutPicture: async () => (await import('./pictures/cut')).cutPicture,
  recognizeText: async () => (await import('./pictures/recognize')).recognizeText,
})

export type JobName = keyof typeof JOBS
type Job<Name extends JobName> = Awaited<ReturnType<(typeof JOBS)[Name]>>
export type JobInput<Name extends JobName> = Parameters<Job<Name>>[0]
export type JobResult<Name extends JobName> = Awaited<ReturnType<Job<Name>>>

export type JobAnswer<Result> =
  | { readonly result: Result }
  | { readonly refusal: ChatReadRefusal['reason'] }
  | { readonly failure: ExtractionCode; readonly detail: string }
