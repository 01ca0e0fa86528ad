/** Reads the binary Office formats through whatever the system can make of them; the first text wins. */
import { CHAT_MATERIAL_LEGACY_EXTENSIONS } from '../../../../shared/material-limits'
import { type MaterialReading, withLimitations } from '../../material-reading'
import { ChatReadRefusal, ExtractionError } from '../../read-errors'
import { READER_OUTPUT_BYTES } from '../../read-limits'
import { withChatFile } from '../../tools/extraction-file'
import type { SystemPreviews } from '../../tools/picture-tools'
import type { ReaderTools, ToolWords } from '../../tools/reader-tools'
import { assertMagic } from '../magic'
import { Attempts } from './attempts'
import { quickLookSections, quickLookText } from './quick-look'

const QUICKLOOK_NOTE =
  "Legacy format read through macOS Quick Look's Office converter: cell values as displayed, slide and document text; formulas, charts, images, comments and notes are not interpreted."
const SPOTLIGHT_NOTE =
  'Legacy format read through the macOS Spotlight importer: only the text it indexes, without sheet cells, formulas or slide structure. Save as xlsx/pptx/PDF for a full reading.'

/**
 * One way to get text from the file. What it holds beside "read" and "limitation" goes into the
 * finished reading as it is.
 */
type WayOfReading = ToolWords & {
  readonly partial?: true
  read(path: string, deadline: number): Promise<Found>
}
type Found = { readonly body: string; readonly notes?: readonly string[] }

export async function readLegacyOffice(
  bytes: Buffer,
  format: string,
  deadline: number,
  tools: ReaderTools,
): Promise<MaterialReading> {
  // Bytes that do not fit the format are refused before a file is written or a program started.
  assertMagic(bytes, format)
  return await withChatFile(bytes, format, async (path) => {
    const attempts = new Attempts()
    for (const { read, limitation, ...reading } of waysOfReading(format, tools)) {
      // A way that failed and one that found no text look the same from here: both give an empty
      // body, and the loop goes on. Only a lack of time leaves the loop with an error.
      const { body, notes = [] } = (await attempts.run(() => read(path, deadline))) ?? { body: '' }
      const limitations = [limitation, ...notes]
      if (body.trim()) return { ...reading, text: withLimitations(body.trim(), limitations), limitations }
    }
    // Says that the tools are missing only if each way tried lacked its own. One that ran without
    // result, or an empty list of ways, puts it down to the file.
    throw attempts.allMissing ? new ExtractionError('ATTACHMENT_EXTRACTOR_UNAVAILABLE') : unreadable(format)
  })
}

/** The best first. */
function waysOfReading(format: string, tools: ReaderTools): readonly WayOfReading[] {
  const { previews } = tools
  // The order decides the result, since the loop stops at the first text. A doc on macOS has three
  // ways, an xls two and an xlsb Spotlight alone; without previews only doc has any.
  return [
    ...(format === 'doc' ? [asWordText(tools)] : []),
    ...(previews !== null && format !== 'xlsb' ? [byQuickLook(previews)] : []),
    ...(previews !== null ? [bySpotlight(previews)] : []),
  ]
}

function asWordText(tools: ReaderTools): WayOfReading {
  return {
    ...tools.documentTextWords,
    // The format can be fixed, as this way is offered for doc alone.
    read: async (path, deadline) => ({
      body: await tools.documentText(path, 'doc', deadline, READER_OUTPUT_BYTES),
    }),
  }
}

function byQuickLook(previews: SystemPreviews): WayOfReading {
  return {
    tool: 'macos-quicklook',
    limitation: QUICKLOOK_NOTE,
    async read(path, deadline) {
      const preview = await quickLookSections(previews, path, deadline)
      // No preview means no sections and so no text, which sends the caller on to Spotlight.
      return await quickLookText(preview?.sections ?? [], deadline)
    },
  }
}

function bySpotlight(previews: SystemPreviews): WayOfReading {
  return {
    tool: 'macos-spotlight-importer',
    limitation: SPOTLIGHT_NOTE,
    partial: true,
    // Marked as partial even when it succeeds, because the index leaves out cells and structure.
    read: async (path, deadline) => ({
      body: await previews.spotlightText(path, deadline, READER_OUTPUT_BYTES),
    }),
  }
}

/** Old workbooks and slides have a refusal of their own, which the inspection makes of "no text". */
function unreadable(format: string): Error {
  // Of the formats tested, xls ends in the first error, doc and xlsb in the second.
  return CHAT_MATERIAL_LEGACY_EXTENSIONS.includes(format)
    ? new ExtractionError('ATTACHMENT_NO_TEXT')
    : new ChatReadRefusal('resave_needed')
}
