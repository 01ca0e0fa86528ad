/** The picture tools of macOS: sips measures and converts, Vision reads text. */
import type { ExifOrientation } from '../../pictures/exif-orientation'
import { ExtractionError } from '../../read-errors'
import type { PictureConversion, PictureSize, PictureTools } from '../picture-tools'
import { askChild } from '../portable/ask-child'
import type { BoundedRunner } from '../runners/bounded-run'
import { runTool } from '../runners/run-tool'
import { macosPreviews } from './previews'
import { MACOS_PROGRAMS } from './programs'
import { HOST_OCR_ENGINE, visionRecognizer } from './vision'

const OUTPUT_BYTES = Object.freeze({ usual: 65_536, decode: 16_384, formats: 262_144 })

/**
 * Orientation 1 is already upright, so its empty list adds no option to the command.
 */
const UPRIGHT_SIPS_ARGS: Readonly<Record<ExifOrientation, readonly string[]>> = Object.freeze({
  1: [],
  2: ['--flip', 'horizontal'],
  3: ['--rotate', '180'],
  4: ['--flip', 'vertical'],
  5: ['--rotate', '270', '--flip', 'horizontal'],
  6: ['--rotate', '90'],
  7: ['--rotate', '90', '--flip', 'horizontal'],
  8: ['--rotate', '270'],
})

const SVG_WORDS = Object.freeze({
  tool: 'svg-text+macos-sips',
  rendered:
    'The picture was rendered by macOS from a copy with scripts, external references and DOCTYPE removed.',
  notRendered: 'This Mac could not render the SVG as a picture; only its text is used.',
})

export function macosPictureTools(runner: BoundedRunner): PictureTools {
  const sips = (args: readonly string[], deadline: number, maxOutputBytes: number = OUTPUT_BYTES.usual) =>
    runTool({ executable: MACOS_PROGRAMS.sips, args, deadline, maxOutputBytes, runner })
  // Shared by all callers of one set of tools. It holds the promise, not the text, so callers that
  // arrive while sips is still running wait for the same run.
  let formats: Promise<string> | undefined

  return {
    pictureSize: async (path, deadline) =>
      sizeIn(await sips(['-g', 'pixelWidth', '-g', 'pixelHeight', path], deadline)),

    async convertPictures(conversions, deadline) {
      // One after the other, because a conversion may read what an earlier one wrote, as when
      // `seat.png` is made from `ocr.png`. The first failure ends the loop.
      for (const conversion of conversions) await sips(conversionArgs(conversion), deadline)
    },

    async decodePicture(source, output, deadline) {
      await sips(conversionArgs({ source, output, format: 'png' }), deadline, OUTPUT_BYTES.decode)
    },

    // sips is sure to crop around the middle of a picture only.
    cutPicture: (source, deadline) => askChild(runner, 'cutPicture', { source }, deadline),

    // Compares whole words without regard to case, so `AVIF` in the list answers `avif`, but
    // `jpeg` does not answer `jpe`. The shared run has the deadline of the caller that started it.
    async systemDecodes(extension, deadline) {
      formats ??= sips(['--formats'], deadline, OUTPUT_BYTES.formats).catch(() => {
        // Only an answer is remembered: the next caller asks again.
        formats = undefined
        // An empty list contains no extension, so a failed query reads as "not decodable" for the
        // callers waiting on it.
        return ''
      })
      return (await formats).toLowerCase().split(/\s+/).includes(extension.toLowerCase())
    },

    recognizeText: visionRecognizer(runner),
    previews: macosPreviews(runner),
    ocrTool: HOST_OCR_ENGINE,
    previewPdfTool: 'macos-quicklook-pdf',
    svgWords: SVG_WORDS,
  }
}

/**
 * Options left undefined are omitted from the command. A PNG copy with a long edge of 4096 gives
 * `-s format png --resampleHeightWidthMax 4096 input.gif --out ocr.png`. sips enlarges as well as
 * shrinks to that edge, so the caller must not ask for more than the picture has.
 */
function conversionArgs(conversion: PictureConversion): readonly string[] {
  const { source, output, format, quality, longEdge, orientation = 1 } = conversion
  return [
    ...UPRIGHT_SIPS_ARGS[orientation],
    ...['-s', 'format', format],
    ...(quality === undefined ? [] : ['-s', 'formatOptions', String(quality)]),
    ...(longEdge === undefined ? [] : ['--resampleHeightWidthMax', String(longEdge)]),
    ...[source, '--out', output],
  ]
}

/**
 * A side that is missing from the output becomes NaN and fails the check just as 0 does, so
 * callers get two positive whole numbers or an error.
 */
function sizeIn(stdout: string): PictureSize {
  const side = (pattern: RegExp) => {
    const pixels = Number(pattern.exec(stdout)?.[1])
    if (!Number.isSafeInteger(pixels) || pixels < 1) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
    return pixels
  }
  return { width: side(/pixelWidth:\s*(\d+)/), height: side(/pixelHeight:\s*(\d+)/) }
}
