/** Takes the files of one send into a question's folder, and makes the view of each. */
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { MaterialView } from '../../../shared/question/materials'
import type { SnapshotMaterial } from '../../../shared/question/snapshot'
import { ChatMaterialsRefusedError } from '../attachment-errors'
import { completeMaterialSeatText } from '../seat-text'
import { inspectMaterials } from './inspect-materials'
import {
  MATERIALS_DIRECTORY,
  materialImagePath,
  materialPicturePath,
  materialSnapshotPath,
} from './material-files'
import type { MaterialInput, MaterialInspection, MaterialReadOptions, ReadFile } from './reading'

export type MaterialBatch = {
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
  { directory, nextIndex, allOrNothing, questionVersion }: MaterialReadOptions,
): Promise<MaterialBatch> {
  if (allOrNothing && inspections.some(({ status }) => status === 'rejected')) {
    const viewOf = (each: MaterialInspection) =>
      each.status === 'rejected' ? each.view : unwrittenView(each, questionVersion)
    return { views: inspections.map(viewOf), accepted: [] }
  }

  await mkdir(join(directory, MATERIALS_DIRECTORY), { recursive: true })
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
  const { text, tool, sourceChars, partial } = file.reading
  return {
    id: null,
    title: file.fileName,
    fileName: file.fileName,
    extension: file.extension,
    bytes: file.bytes,
    chars: codePoints(text),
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

export function codePoints(text: string): number {
  let count = 0
  for (let index = 0; index < text.length; index += 1) {
    if ((text.charCodeAt(index) & 0xfc00) !== 0xdc00) count += 1
  }
  return count
}

function writtenView(id: string, file: ReadFile, questionVersion: number): MaterialView {
  const { limitations, pictures = [] } = file.reading
  return {
    ...unwrittenView(file, questionVersion),
    id,
    truncated: completeMaterialSeatText(storedText(file)) === null,
    ...(limitations !== undefined && { extractionLimitations: [...limitations] }),
    ...(pictures.length > 0 && { pictures: pictures.map(({ label }) => label) }),
  }
}

async function writeMaterial(directory: string, id: string, file: ReadFile): Promise<void> {
  const { image, pictures = [] } = file.reading
  await writeFile(materialSnapshotPath(directory, id), storedText(file))
  if (image !== undefined) await writeFile(materialImagePath(directory, id), image)
  for (const [index, { png }] of pictures.entries()) {
    await writeFile(materialPicturePath(directory, id, index + 1), png)
  }
}

/** A file without text still gets one, so that a seat knows what it is not shown. */
function storedText({ fileName, reading }: ReadFile): string {
  if (reading.text.trim() !== '') return reading.text
  const noText = `${fileName}: no readable text was recognized. A seat that reads pictures receives`
  return reading.image === undefined
    ? `DOCUMENT ${noText} its pictures.`
    : `IMAGE ${noText} the picture itself.`
}
