/** What the readers ask of the picture tools: sizes, conversions, text recognition and the system's previews. */
import type { ExifOrientation } from '../pictures/exif-orientation'

export type PictureSize = { readonly width: number; readonly height: number }

export type PictureConversion = {
  /** Any picture that the tools decode, or an SVG that was sanitised. */
  readonly source: string
  readonly output: string
  readonly format: 'png' | 'jpeg'
  /** Of a JPEG, from 1 to 100. */
  readonly quality?: number
  /** The long edge of the output, in pixels. */
  readonly longEdge?: number
  /** How a source that no longer carries its orientation lies; the output is upright. */
  readonly orientation?: ExifOrientation
}

/** The paths of a copy whose text is to be recognised, and of a smaller one for the seats. */
export type PictureCopies = { readonly ocr: string; readonly seat: string }

export type OcrFailure =
  | 'file_missing'
  | 'timeout'
  | 'spawn_failed'
  | 'unreadable_output'
  /** Also for a picture in which there is nothing to read. */
  | 'recognition_failed'

export type OcrOutcome = { readonly engine: string; readonly durationMs: number } & (
  | {
      readonly status: 'complete'
      readonly lines: readonly string[]
      /** Never empty. */
      readonly text: string
    }
  | { readonly status: 'unavailable'; readonly reason: OcrFailure; readonly detail?: string }
)

/** Those in the second never keep the usual ones waiting. */
export type OcrQueue = 'usual' | 'aside'

/** What macOS can tell of a document that no reader of ours understands. */
export interface SystemPreviews {
  /** The folder that Quick Look wrote into `outputFolder`; null when it wrote none. */
  quickLookPreview(path: string, outputFolder: string, deadline: number): Promise<string | null>
  /** The text that Spotlight indexes; empty when there is none. */
  spotlightText(path: string, deadline: number, maxBytes: number): Promise<string>
}

export interface PictureTools {
  /** Does not decode the picture. */
  pictureSize(path: string, deadline: number): Promise<PictureSize>
  /** One after the other, so that one may start from the output of another; the first failure ends all. */
  convertPictures(conversions: readonly PictureConversion[], deadline: number): Promise<void>
  /** Writes every pixel of the source as a PNG, neither turned nor scaled. */
  decodePicture(source: string, output: string, deadline: number): Promise<void>
  /** Copies of the parts of a tall picture, from the top, beside the source. It is cut between lines of text. */
  cutPicture(source: string, deadline: number): Promise<readonly PictureCopies[]>
  /** Whether pictures of that extension can be decoded; false too when the answer cannot be had. */
  systemDecodes(extension: string, deadline: number): Promise<boolean>
  /** Never rejects. */
  recognizeText(path: string, timeoutMs?: number, queue?: OcrQueue): Promise<OcrOutcome>
  /** Null on a system that has none. */
  readonly previews: SystemPreviews | null

  /** The tool word of recognised text. */
  readonly ocrTool: string
  /** The tool word of an iWork file that was read from a PDF of its pages. */
  readonly previewPdfTool: string
  /** The tool word of an SVG that was rendered, and the line for one that was and one that was not. */
  readonly svgWords: { readonly tool: string; readonly rendered: string; readonly notRendered: string }
}
