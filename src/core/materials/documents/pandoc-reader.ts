/** Word and PowerPoint files through pandoc, where it has been put into the resources folder. */
import type { ZipArchive } from '../containers/zip'
import { type MaterialReading, withLimitations } from '../material-reading'
import { MACRO_NOTE, ooxmlVariant } from '../office-variants'
import { ExtractionError } from '../read-errors'
import { READER_OUTPUT_BYTES } from '../read-limits'
import { withChatFile } from '../tools/extraction-file'
import type { ReaderTools } from '../tools/reader-tools'
import { assertExecutable, runTool } from '../tools/runners/run-tool'
import { assertMagic } from './magic'
import { frameOf } from './office/headers'
import { BUILDING_BLOCKS, changesNote, wordGlossaryText } from './office/word-text'
import { withinFrame } from './page-frame'

type Pandoc = Pick<ReaderTools, 'pandoc' | 'runner'>
type ContainerCheck = (bytes: Buffer, format: string, deadline: number) => Promise<ZipArchive>

/**
 * Looked up by family, so each family that gets past the first check in `readWithPandoc` needs an
 * entry.
 */
const OOXML_NOTES = Object.freeze({
  docx: 'Read with the bundled pandoc: body text, headings, lists and tables, with each header and footer once; comments, text boxes and images are not interpreted.',
  pptx: 'Read with the bundled pandoc: slide text and tables in slide order; speaker notes, images, charts, SmartArt and animations are not interpreted.',
})

const MAIN_PART = 'word/document.xml'

/**
 * Pandoc supplies the body from a file made of `bytes`, while headers, footers, tracked changes
 * and building blocks come from the checked archive. Both have to succeed, within the same
 * deadline.
 */
export async function readWithPandoc(
  bytes: Buffer,
  format: string,
  deadline: number,
  tools: Pandoc,
  checkContainer: ContainerCheck,
): Promise<MaterialReading> {
  const variant = ooxmlVariant(format)
  // Also narrows the family to "docx" or "pptx", the two that `OOXML_NOTES` and `pandocText`
  // accept.
  if (variant === null || variant.family === 'xlsx') throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
  const { family } = variant
  assertMagic(bytes, format)
  // Asked this early, since the reader that takes over without pandoc checks the container again.
  assertExecutable(tools.pandoc)
  const archive = await checkContainer(bytes, format, deadline)

  const text = (await withChatFile(bytes, family, (path) => pandocText(tools, path, family, deadline))).trim()
  // Done before the check for emptiness, so a Word file whose only text is a letterhead still
  // counts as having text. Slides have no such frame.
  const body = family === 'docx' ? withinFrame(text, await frameOf(archive, MAIN_PART, deadline)) : text
  const isWordTemplate = family === 'docx' && variant.template
  const blocks = isWordTemplate ? await wordGlossaryText(archive, deadline) : ''
  // A template may have an empty body and still be worth reading for its building blocks.
  if (body === '' && blocks === '') throw new ExtractionError('ATTACHMENT_NO_TEXT')

  const limitations = [
    OOXML_NOTES[family],
    ...(family === 'docx' ? await changesNote(archive, MAIN_PART, deadline) : []),
    ...(blocks === '' ? [] : [BUILDING_BLOCKS.note]),
    ...(variant.macros ? [MACRO_NOTE] : []),
  ]
  // Empty blocks stay an empty string without their heading, and the filter drops them. A template
  // with blocks alone thus begins with the heading and not with blank lines.
  const pieces = [body, blocks && `${BUILDING_BLOCKS.heading}\n${blocks}`].filter((piece) => piece !== '')
  return { text: withLimitations(pieces.join('\n\n'), limitations), tool: 'bundled-pandoc', limitations }
}

function pandocText({ pandoc, runner }: Pandoc, path: string, format: 'docx' | 'pptx', deadline: number) {
  // `--sandbox` keeps pandoc from reading files other than the one named here, whatever the
  // document refers to. `--wrap=none` keeps a paragraph on one line, without breaks that the
  // document does not have.
  const args = ['--sandbox', '-f', format, '-t', 'gfm', '--wrap=none', path]
  return runTool({ executable: pandoc, args, deadline, maxOutputBytes: READER_OUTPUT_BYTES, runner })
}
