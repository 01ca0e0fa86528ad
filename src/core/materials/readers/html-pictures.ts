/** Reads the pictures that an attached HTML file refers to. One that cannot be read, or not in time, is left out alone. */
import { lstat, realpath } from 'node:fs/promises'
import { extname } from 'node:path'
import { TaskSlots } from '../../../shared/basics/task-slots'
import { isDiskFull } from '../../files/disk-full'
import { deadlineOfOne } from '../deadline'
import { bodyOf, type DocumentPicture, type MaterialReading } from '../material-reading'
import { failedWith } from '../read-errors'
import { readAuthorizedAttachment } from '../tools/authorized-read'
import {
  HTML_PICTURES,
  type HtmlPictureRef,
  type HtmlPictureRefs,
  PICTURE_BYTES,
  wasSavedWith,
} from './html-picture-refs'

export type HtmlPictureReading = {
  /** The recognised text of each picture that has some. */
  readonly sections: readonly string[]
  readonly pictures: readonly DocumentPicture[]
  readonly notes: readonly string[]
  /** Whether some picture was not read whole, mostly for lack of time. */
  readonly partial?: boolean
}

/** Tells the picture's format by the ending of the name. */
export type PictureReader = (bytes: Buffer, name: string, deadline: number) => Promise<MaterialReading>

/** Each is read by programs of its own. One by one, twenty photos would take longer than a file may. */
const PICTURES_AT_ONCE = 3
/** They seldom hold text, and take the longest. */
export const PHOTO = /\.(?:jpe?g|hei[cf])$/i

/** A text that changes when one of the files changes, appears or goes. */
export async function stateOfFiles(paths: readonly string[]): Promise<string> {
  const lineOf = async (path: string) => {
    const status = await lstat(path).catch(() => null)
    return status === null ? 'missing' : `${status.size}|${status.mtimeMs}`
  }
  return (await Promise.all(paths.map(lineOf))).join('\n')
}

export async function readHtmlPictures(
  found: HtmlPictureRefs,
  page: string,
  deadline: number,
  readPicture: PictureReader,
): Promise<HtmlPictureReading> {
  const isPhoto = ({ name }: HtmlPictureRef) => PHOTO.test(name)
  const inTurn = [...found.refs.filter((ref) => !isPhoto(ref)), ...found.refs.filter(isPhoto)]
  const readings = new Map<HtmlPictureRef, MaterialReading | 'late' | 'unread'>()
  const slots = new TaskSlots(PICTURES_AT_ONCE)
  const read = async (ref: HtmlPictureRef) => {
    const until = deadlineOfOne(deadline, ref === inTurn.at(-1))
    readings.set(ref, await readingOf(ref, page, until, readPicture))
  }
  await Promise.all(inTurn.map((ref) => slots.run(() => read(ref))))

  const sections: string[] = []
  const pictures: DocumentPicture[] = []
  const partly: string[] = []
  const counts = { late: 0, unread: 0 }
  for (const [index, ref] of found.refs.entries()) {
    const reading = readings.get(ref) ?? 'unread'
    if (typeof reading === 'string') {
      counts[reading] += 1
      continue
    }
    const label = `picture ${index + 1} ${JSON.stringify(ref.name)}`
    const text = bodyOf(reading).trim()
    if (reading.image !== undefined) pictures.push({ label, png: reading.image })
    if (text !== '') sections.push(`[${label}; OCR]\n${text}`)
    if (reading.partial === true) partly.push(`${label}: ${reading.limitations?.at(-1)}`)
  }
  const notes = [
    ...note(
      pictures.length,
      'picture(s) of the page kept for a seat that reads pictures; every seat gets their OCR text.',
    ),
    ...note(found.remote, 'picture(s) linked from the web were not fetched.'),
    ...note(
      found.outside + counts.unread,
      'picture(s) outside the folder saved with the page, missing or unreadable were not read.',
    ),
    ...note(counts.late, 'picture(s) were not read, since there was no time left.'),
    ...partly,
    ...note(found.over, `more picture tag(s) past the first ${HTML_PICTURES} pictures were not read.`),
  ]
  return { sections, pictures, notes, partial: counts.late + partly.length > 0 }
}

/** Null unless the path is a plain file that really lies with the page's pictures, whatever links lead to it. */
export async function localBytes(path: string, page: string): Promise<Buffer | null> {
  try {
    const status = await lstat(path)
    if (!status.isFile() || status.size > PICTURE_BYTES) return null
    const canonical = await realpath(path)
    if (!wasSavedWith(await realpath(page), canonical)) return null
    return await readAuthorizedAttachment(path, canonical, status, PICTURE_BYTES)
  } catch {
    return null
  }
}

async function readingOf(
  ref: HtmlPictureRef,
  page: string,
  deadline: number,
  readPicture: PictureReader,
): Promise<MaterialReading | 'late' | 'unread'> {
  const bytes = ref.kind === 'data' ? ref.bytes : await localBytes(ref.path, page)
  if (bytes === null) return 'unread'
  const name = ref.kind === 'data' ? ref.name : `picture${extname(ref.name).toLowerCase()}`
  try {
    return await readPicture(bytes, name, deadline)
  } catch (error) {
    // The page's reading is kept, and would lack the picture even after the user has made room.
    if (isDiskFull(error)) throw error
    return failedWith(error, 'ATTACHMENT_EXTRACTION_TIMEOUT') ? 'late' : 'unread'
  }
}

function note(count: number, what: string): readonly string[] {
  return count > 0 ? [`${count} ${what}`] : []
}
