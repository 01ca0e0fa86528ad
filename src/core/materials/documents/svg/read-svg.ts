/** An SVG is read twice: for its own text, and as a picture that is rendered from a sanitised copy. */
import { isUtf8 } from 'node:buffer'
import { readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { isDiskFull } from '../../../files/disk-full'
import type { Steps } from '../../../tasks/steps'
import { find, mapPieces } from '../../containers/long-text'
import { parseUntil } from '../../containers/parse-until'
import { lenientText } from '../../containers/xml-text'
import { bodyOf, type MaterialReading, withLimitations } from '../../material-reading'
import { IMAGE_LIMITS } from '../../pictures/image-limits'
import { readChatImage } from '../../pictures/read-image'
import { ChatReadRefusal, ExtractionError, failedWith } from '../../read-errors'
import { withChatFile } from '../../tools/extraction-file'
import type { ReaderTools } from '../../tools/reader-tools'
import { withNotedWords } from './noted-words'
import { sanitizeSvg, withoutDeclarations } from './sanitize-svg'
import { svgText } from './svg-text'

/**
 * The prefix is optional, so "<svg:svg " counts as well as "<svg>". The character behind the name
 * keeps out longer names such as "<svgs>".
 */
const SVG_START = /<(?:\w{1,64}:)?svg[\s>]/
/** Anything but the second half of a surrogate pair. */
const CHARACTER_START = /[^\udc00-\udfff]/
const NOTES = Object.freeze({
  ownText: 'SVG read as its own text (text, title and desc elements).',
  noted: 'SVG of a plot: the text below is what it notes beside its words, which may be drawn as outlines.',
  recognised: 'SVG with no text elements: the text below is OCR of the rendered picture.',
})

/**
 * Parsing comes first, since both the fallback for a failed picture and the choice of text depend
 * on `ownText`. One deadline covers parsing, rendering and reading the picture.
 */
export async function readSvg(
  bytes: Uint8Array,
  deadline: number,
  tools: ReaderTools,
): Promise<MaterialReading> {
  const { ownText, origin, safeCopy } = await parseUntil(deadline, parseSvg(bytes))
  // A timeout or a full disk ends the reading even where there is text. Any other failure is
  // dropped if the drawing has text of its own.
  const picture = await renderedPicture(safeCopy, deadline, tools).catch((error: unknown) => {
    if (failedWith(error, 'ATTACHMENT_EXTRACTION_TIMEOUT') || isDiskFull(error)) throw error
    // The text is worth having alone, and a limitation line says that the picture is missing.
    if (ownText) return undefined
    // Without text, a missing extractor keeps its own error, and every other failure is told as a
    // picture that cannot be decoded.
    throw failedWith(error, 'ATTACHMENT_EXTRACTOR_UNAVAILABLE')
      ? error
      : new ChatReadRefusal('image_undecodable')
  })

  const { tool, rendered, notRendered } = tools.svgWords
  const limitations = [origin, picture ? rendered : notRendered]
  // The drawing's own text wins over what was recognised in the picture; the two are never mixed.
  const body = ownText || (picture ? bodyOf(picture) : '')
  // A blank body stays empty, so that limitation lines alone do not pass for text. They are still
  // returned in `limitations`.
  const text = body.trim() ? withLimitations(body, limitations) : ''
  return picture ? { text, tool, limitations, image: picture.image } : { text, tool: 'svg-text', limitations }
}

/** `origin`: the note on where its text comes from. */
type ParsedSvg = { readonly ownText: string; readonly origin: string; readonly safeCopy: Buffer }

/**
 * Checks the bytes before the lenient decoding, so a file with a lone Latin-1 "é" (byte E9) is
 * refused and not read with replaced letters.
 */
function* parseSvg(bytes: Uint8Array): Steps<ParsedSvg> {
  if (!isUtf8(bytes)) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
  const decoded = yield* lenientText(bytes)
  const xml = decoded.startsWith('\ufeff') ? decoded.slice(1) : decoded
  if (!(yield* find(xml, SVG_START))) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
  const noted = yield* withNotedWords(xml)
  const ownText = yield* svgText(yield* withoutDeclarations(noted))
  // `withNotedWords` gives the text back unchanged where it finds no labels, so equality tells
  // whether notes were used.
  const origin = !ownText ? NOTES.recognised : noted === xml ? NOTES.ownText : NOTES.noted
  // The copy is made from `xml`, not from `noted`, so the picture shows the words as they were
  // drawn. Pieces must not begin inside a surrogate pair: each half would be encoded alone as a
  // replacement character, and an emoji would be lost.
  const encoded = yield* mapPieces(yield* sanitizeSvg(xml), CHARACTER_START, (piece) => Buffer.from(piece))
  return { ownText, origin, safeCopy: Buffer.concat(encoded) }
}

/**
 * The raster is written beside the source and read inside the callback, so the caller gets a
 * finished reading and no path to a working file.
 */
function renderedPicture(svg: Buffer, deadline: number, tools: ReaderTools): Promise<MaterialReading> {
  return withChatFile(svg, 'svg', async (source) => {
    const output = join(dirname(source), 'raster.png')
    await tools.convertPictures(
      [{ source, output, format: 'png', longEdge: IMAGE_LIMITS.seatEdge }],
      deadline,
    )
    return readChatImage(await readFile(output), 'png', deadline, tools)
  })
}
