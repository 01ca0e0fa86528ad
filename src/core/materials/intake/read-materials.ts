/** Takes the files of one send into a question's folder, and makes the view of each. */
import { mkdir, readdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { CHAT_MATERIAL_LIMITS } from '../../../shared/material-limits'
import type { MaterialView } from '../../../shared/question/materials'
import type { SnapshotMaterial } from '../../../shared/question/snapshot'
import { ChatMaterialsRefusedError } from '../attachment-errors'
import { hasText, NOTHING_RECOGNISED, textLength, textPieces } from '../material-reading'
import { completeMaterialSeatText } from '../seat-text'
import { inspectMaterials } from './inspect-materials'
import {
  MATERIALS_DIRECTORY,
  materialImagePath,
  materialPicturePath,
  materialSnapshotPath,
} from './material-files'
import type { MaterialInput, MaterialInspection, MaterialReadOptions, ReadFile } from './reading'

const MATERIAL_FILE = /^M(\d+)\.(?:txt|png|p\d+\.png)$/
const UNITS_PER_WRITE = 256 * 1024
/** The question's file is flushed; one that outlasts a loss of power without its materials cannot go on. */
const DURABLY = Object.freeze({ flush: true })

type MaterialBatch = {
  /** One for each input, in their order. */
  readonly views: readonly MaterialView[]
  /** Those that were written. */
  readonly accepted: readonly SnapshotMaterial[]
}

export async function readMaterials(
  inputs: readonly MaterialInput[],
  options: MaterialReadOptions,
): Promise<MaterialBatch> {
  return await writeBatch(await inspectMaterials(inputs, options), options)
}

export async function writeBatch(
  inspections: readonly MaterialInspection[],
  options: MaterialReadOptions,
): Promise<MaterialBatch> {
  const { directory, nextIndex, allOrNothing, questionVersion } = options
  if (allOrNothing && inspections.some(({ status }) => status === 'rejected')) {
    const viewOf = (each: MaterialInspection) =>
      each.status === 'rejected' ? each.view : unwrittenView(each, questionVersion)
    return { views: inspections.map(viewOf), accepted: [] }
  }

  const folder = join(directory, MATERIALS_DIRECTORY)
  await mkdir(folder, { recursive: true })
  const clearPlaces = () => removeMaterials(folder, nextIndex + 1, nextIndex + inspections.length)
  // A send that was never saved may have left files. Its pictures would pass for those of the new materials.
  await clearPlaces()
  try {
    return await writeAll(inspections, options)
  } catch (error) {
    // The failed write is what the caller must hear of, and the next send clears up what stays.
    await clearPlaces().catch(() => {})
    throw error
  }
}

async function removeMaterials(folder: string, first: number, last: number): Promise<void> {
  for (const name of await readdir(folder)) {
    const number = Number(MATERIAL_FILE.exec(name)?.[1])
    if (number >= first && number <= last) await rm(join(folder, name), { force: true })
  }
}

async function writeAll(
  inspections: readonly MaterialInspection[],
  { directory, nextIndex, questionVersion }: MaterialReadOptions,
): Promise<MaterialBatch> {
  const views: MaterialView[] = []
  const accepted: SnapshotMaterial[] = []
  for (const each of inspections) {
    if (each.status === 'rejected') {
      views.push(each.view)
      continue
    }
    const id = `M${nextIndex + accepted.length + 1}`
    await writeMaterial(directory, id, each)
    views.push(writtenView(id, each, questionVersion))
    accepted.push({ id, title: each.fileName })
  }
  return { views, accepted }
}

/** The refusal of a batch that holds a rejected file; null for one that holds none. */
export function materialsRefused(views: readonly MaterialView[]): ChatMaterialsRefusedError | null {
  return views.some(({ status }) => status === 'rejected') ? new ChatMaterialsRefusedError(views) : null
}

export async function discardQuestionDirectory(directory: string): Promise<void> {
  await rm(directory, { recursive: true, force: true })
}

/** The view of a readable file that has no place in a question. */
export function unwrittenView(file: ReadFile, questionVersion: number): MaterialView {
  const { tool, sourceChars, partial } = file.reading
  return {
    id: null,
    title: file.fileName,
    fileName: file.fileName,
    extension: file.extension,
    bytes: file.bytes,
    chars: file.chars,
    ...(sourceChars !== undefined && { sourceChars }),
    status: 'accepted',
    reason: null,
    questionVersion,
    addedAt: file.addedAt,
    truncated: false,
    extraction: tool === '' ? null : tool,
    ...(partial === true && { partial }),
  }
}

function writtenView(id: string, file: ReadFile, questionVersion: number): MaterialView {
  const { limitations, pictures = [] } = file.reading
  return {
    ...unwrittenView(file, questionVersion),
    id,
    truncated:
      textLength(file.reading) > CHAT_MATERIAL_LIMITS.maxSeatCharsWithBlanks ||
      completeMaterialSeatText(storedText(file).join('')) === null,
    ...(limitations !== undefined && { extractionLimitations: [...limitations] }),
    ...(pictures.length > 0 && { pictures: pictures.map(({ label }) => label) }),
  }
}

async function writeMaterial(directory: string, id: string, file: ReadFile): Promise<void> {
  const { image, pictures = [] } = file.reading
  await writeFile(materialSnapshotPath(directory, id), slicesOf(storedText(file)), DURABLY)
  if (image !== undefined) await writeFile(materialImagePath(directory, id), image, DURABLY)
  for (const [index, { png }] of pictures.entries()) {
    await writeFile(materialPicturePath(directory, id, index + 1), png, DURABLY)
  }
}

/** Encoding millions of characters at once would hold the event loop. No surrogate pair is cut in two. */
function* slicesOf(pieces: readonly string[]): Generator<string> {
  for (const piece of pieces) {
    for (let from = 0, to = 0; from < piece.length; from = to) {
      to = from + UNITS_PER_WRITE
      if ((piece.codePointAt(to - 1) ?? 0) > 0xffff) to += 1
      yield piece.slice(from, to)
    }
  }
}

/** A file without text still gets one, so that a seat knows what it is not shown. */
function storedText({ fileName, reading }: ReadFile): readonly string[] {
  if (hasText(reading)) return textPieces(reading)
  const noText = `${fileName}: ${NOTHING_RECOGNISED}. A seat that reads pictures receives`
  return [
    reading.image === undefined ? `DOCUMENT ${noText} its pictures.` : `IMAGE ${noText} the picture itself.`,
  ]
}
