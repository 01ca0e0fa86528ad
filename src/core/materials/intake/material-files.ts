/** Where a question keeps its materials: a text for each, and the pictures that may be sent with it. */
import { createReadStream, lstatSync, realpathSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { CHAT_MATERIAL_LIMITS, MATERIAL_ID_PATTERN } from '../../../shared/material-limits'
import type { MaterialView } from '../../../shared/question/materials'
import type { PictureCandidate } from '../picture-plan-types'
import { NOTES_WITHIN, type ShownText } from '../seat-text'

export const MATERIALS_DIRECTORY = 'materials'
const MAX_PICTURE_NUMBER = 99
const BYTES_PER_READ = 512 * 1024
const ID_INVALID = 'chat_material_id_invalid'

export function materialSnapshotPath(directory: string, id: string): string {
  return materialPath(directory, id, '.txt')
}

export function materialImagePath(directory: string, id: string): string {
  return materialPath(directory, id, '.png')
}

/** `k` counts the pictures of a document from 1. */
export function materialPicturePath(directory: string, id: string, k: number): string {
  if (!Number.isInteger(k) || k < 1 || k > MAX_PICTURE_NUMBER) throw new Error(ID_INVALID)
  return materialPath(directory, id, `.p${k}.png`)
}

function materialPath(directory: string, id: string, ending: string): string {
  if (!MATERIAL_ID_PATTERN.test(id)) throw new Error(ID_INVALID)
  return join(directory, MATERIALS_DIRECTORY, id + ending)
}

/** The whole text, to be searched. Null when it cannot be read or the id is none. */
export async function readMaterialSnapshot(directory: string, id: string): Promise<string | null> {
  try {
    // `readFile` would give a chain of fragments, and leave the copying of all materials to their first use.
    return (await snapshotStream(directory, id).toArray()).join('')
  } catch {
    return null
  }
}

/** What a seat can be shown of the text, which never holds all of a long one. Null as above. */
export async function readShownMaterial(directory: string, id: string): Promise<ShownText | null> {
  try {
    const pieces: string[] = []
    let [end, length] = ['', 0]
    for await (const piece of snapshotStream(directory, id)) {
      if (length < CHAT_MATERIAL_LIMITS.maxSeatCharsWithBlanks) pieces.push(piece)
      length += piece.length
      end = (end + piece).slice(-NOTES_WITHIN)
    }
    // Added up piece by piece, the texts of all materials would be copied at once, when they are first looked at.
    const start = pieces.join('')
    return length === start.length
      ? start
      : { length, slice: (from, to) => (from < 0 ? end : start).slice(from, to) }
  } catch {
    return null
  }
}

function snapshotStream(directory: string, id: string) {
  return createReadStream(materialSnapshotPath(directory, id), {
    encoding: 'utf8',
    highWaterMark: BYTES_PER_READ,
  })
}

/** The path, if it is a plain file in a folder of the question's own: no link may lead a vendor to another file. */
export function checkedPicture(directory: string, path: string): string | null {
  try {
    const isOwn = lstatSync(path).isFile() && dirname(realpathSync(dirname(path))) === realpathSync(directory)
    return isOwn ? path : null
  } catch {
    return null
  }
}

export function seatPicture(directory: string, id: string): string | null {
  return checkedPicture(directory, materialImagePath(directory, id))
}

/** The pictures inside a document that are there and may be sent, in order. */
export function documentPictures(
  directory: string,
  { id, title, pictures = [] }: MaterialView,
): readonly (PictureCandidate & { readonly label: string })[] {
  if (id === null) return []
  return pictures.flatMap((label, index) => {
    const path = checkedPicture(directory, materialPicturePath(directory, id, index + 1))
    return path === null ? [] : [{ id, title, label, path }]
  })
}
