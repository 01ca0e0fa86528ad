/** Scanners and fax programs put many pages into one TIFF file, of which a converter takes only the first. */
import { asBuffer } from './picture-bytes'

const SIGNATURES = ['II*\0', 'MM\0*']
const ENTRY_BYTES = 12
const SUBFILE_TYPE_TAG = 254
const REDUCED_COPY = 1
/** The directories are a chain, which a file may lead in a circle. */
const MOST_DIRECTORIES = 16

/** False for anything but a TIFF. A thumbnail is no page. */
export function hasSeveralTiffPages(picture: Uint8Array): boolean {
  const tiff = asBuffer(picture)
  if (tiff.length < 8 || !SIGNATURES.includes(tiff.toString('latin1', 0, 4))) return false
  const isLittleEndian = tiff.toString('latin1', 0, 2) === 'II'
  const number = (at: number, bytes: 2 | 4) =>
    isLittleEndian ? tiff.readUIntLE(at, bytes) : tiff.readUIntBE(at, bytes)

  let pages = 0
  let directory = number(4, 4)
  for (let met = 0; met < MOST_DIRECTORIES && directory !== 0 && directory + 2 <= tiff.length; met += 1) {
    const first = directory + 2
    const end = first + number(directory, 2) * ENTRY_BYTES
    if (end === first || end + 4 > tiff.length) break
    // Entries go by tag, and no tag is lower than this one.
    const isThumbnail = number(first, 2) === SUBFILE_TYPE_TAG && (number(first + 8, 4) & REDUCED_COPY) !== 0
    if (!isThumbnail) pages += 1
    directory = number(end, 4)
  }
  return pages > 1
}
