/** Reads the pictures that an attached HTML file refers to. One that cannot be read is counted and left out. */
import { lstat, realpath } from 'node:fs/promises'
import { extname } from 'node:path'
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
}

/** Tells the picture's format by the ending of the name. */
export type PictureReader = (bytes: Buffer, name: string) => Promise<MaterialReading>

/** A text that changes when a file among the references changes, appears or goes. */
export async function htmlPicturesKey(refs: readonly HtmlPictureRef[]): Promise<string> {
  const lineOf = async (ref: HtmlPictureRef) => {
    if (ref.kind === 'data') return 'data'
    const status = await lstat(ref.path).catch(() => null)
    return status === null ? `${ref.path}|missing` : `${ref.path}|${status.size}|${status.mtimeMs}`
  }
  return (await Promise.all(refs.map(lineOf))).join('\n')
}

/** Fails only when the time is up. */
export async function readHtmlPictures(
  found: HtmlPictureRefs,
  page: string,
  readPicture: PictureReader,
): Promise<HtmlPictureReading> {
  const sections: string[] = []
  const pictures: DocumentPicture[] = []
  let unread = 0
  for (const [index, ref] of found.refs.entries()) {
    const reading = await readingOf(ref, page, readPicture)
    if (reading === null) {
      unread += 1
      continue
    }
    const label = `picture ${index + 1} ${JSON.stringify(ref.name)}`
    const text = bodyOf(reading).trim()
    if (reading.image !== undefined) pictures.push({ label, png: reading.image })
    if (text !== '') sections.push(`[${label}; OCR]\n${text}`)
  }
  const notes = [
    ...note(
      pictures.length,
      'picture(s) of the page kept for a seat that reads pictures; every seat gets their OCR text.',
    ),
    ...note(found.remote, 'picture(s) linked from the web were not fetched.'),
    ...note(
      found.outside + unread,
      "picture(s) outside the HTML file's folder, missing or unreadable were not read.",
    ),
    ...note(found.over, `more picture tag(s) past the first ${HTML_PICTURES} pictures were not read.`),
  ]
  return { sections, pictures, notes }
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
  readPicture: PictureReader,
): Promise<MaterialReading | null> {
  const bytes = ref.kind === 'data' ? ref.bytes : await localBytes(ref.path, page)
  if (bytes === null) return null
  try {
    return await readPicture(
      bytes,
      ref.kind === 'data' ? ref.name : `picture${extname(ref.name).toLowerCase()}`,
    )
  } catch (error) {
    if (failedWith(error, 'ATTACHMENT_EXTRACTION_TIMEOUT')) throw error
    return null
  }
}

function note(count: number, what: string): readonly string[] {
  return count > 0 ? [`${count} ${what}`] : []
}
