/** A zip file as one material: the texts of its members, and a note for each member that was left out. */
import { sumOf } from '../../../shared/basics/sum-of'
import { isDiskFull } from '../../files/disk-full'
import { containerError } from '../containers/container-error'
import { openZip, type ZipArchive } from '../containers/zip'
import type { ZipEntry } from '../containers/zip-format'
import { deadlineOfOne, timeLeft } from '../deadline'
import { nameByContent } from '../documents/magic'
import {
  type DocumentPicture,
  hasText,
  type MaterialReading,
  textPieces,
  withLimitations,
} from '../material-reading'
import { type ExtractionCode, ExtractionError, failedWith } from '../read-errors'
import { decodeAttachedText } from '../texts/attached-text'
import type { EncodingGuess } from '../texts/text-encoding'
import type { ReaderTools } from '../tools/reader-tools'
import {
  inReadingOrder,
  isHtmlMember,
  isTextMember,
  type Taken,
  whyNeverRead,
  whySkipped,
} from './archive-choice'
import { nameCharsetOf } from './archive-names'
import { readHtmlPage } from './html-page'
import { htmlReading } from './html-reading'
import { isNotebook, readNotebook } from './notebook-reading'

const KEPT = Object.freeze({
  pictures: 20,
  /** Lines on members that were left out. */
  notes: 100,
})
/** Kept back for making the pictures fit to be sent. */
const FITTING_MS = 8_000
/** With less time left, no member is read once more. */
const LEAST_AGAIN_MS = 5_000

const NOTHING_LEFT_OUT = 'Only listed, supported archive members were read.'

/** Reads a member that is a document or a picture; `path` is its name inside the archive. */
type MemberReader = (
  bytes: Buffer,
  path: string,
  deadline: number,
  isLast: boolean,
) => Promise<MaterialReading>

/** What one member adds to the archive's reading. The text is in pieces, since a join of long ones holds the event loop. */
type Share = {
  readonly text?: readonly string[]
  readonly picture?: Uint8Array
  readonly notes: readonly string[]
  readonly partial: boolean
  /** False where there may be time for more of it. */
  readonly sameNextTime: boolean
  /** Why nothing came of a member that may well be sound. */
  readonly failure?: ExtractionCode
  /** Its printed scans were left for the time that the other members do not need. */
  readonly scansWait?: boolean
}

type ReadShare = (deadline: number, isLast: boolean) => Promise<Share>

export async function archiveText(
  bytes: Buffer,
  deadline: number,
  readMember: MemberReader,
  tools: Pick<ReaderTools, 'guessEncoding' | 'runner'>,
): Promise<MaterialReading> {
  const archive = await openArchive(bytes, tools.guessEncoding).catch((error: unknown) => {
    throw containerError(error)
  })
  const sections: string[] = []
  const pictures: DocumentPicture[] = []
  const shares: Share[] = []
  const again = new Map<number, ReadShare>()
  const taken: Taken = { members: 0, bytes: 0, chars: 0 }
  const members = inReadingOrder(archive.entries)
  const readable = members.filter((entry) => whyNeverRead(entry) === null)
  for (const entry of members) {
    const never = whyNeverRead(entry)
    const skipped = never ?? whySkipped(entry, taken)
    if (skipped !== null) {
      shares.push(leftOut(skipped, never === null ? 'ATTACHMENT_EXTRACTION_LIMIT' : undefined))
      continue
    }
    taken.members += 1
    taken.bytes += entry.size
    const read: ReadShare = (until, isLast) =>
      shareOf(archive, entry, async (data) => {
        const name = await nameByContent(entry.name, data)
        if (!isTextMember(name)) return await readMember(data, name, until, isLast)
        if (name !== entry.name && isHtmlMember(name)) return await exportedPage(data, name, until, tools)
        const notebook = isNotebook(name) ? await readNotebook(data, until, tools) : null
        return notebook ?? (await textReading(data, tools.guessEncoding))
      })
    const isLast = entry === readable.at(-1)
    const share = await read(deadlineOfOne(deadline - FITTING_MS, isLast), isLast)
    if (share.scansWait) again.set(shares.length, read)
    shares.push(share)
    taken.chars += lengthOf(share)
  }
  await readWaiting(again, shares, deadline - FITTING_MS)

  for (const [at, { text, picture }] of shares.entries()) {
    const quoted = JSON.stringify(members[at]?.name)
    if (picture !== undefined)
      pictures.push({ label: `picture ${pictures.length + 1} ${quoted}`, png: picture })
    if (text !== undefined)
      sections.push(`${sections.length > 0 ? '\n\n' : ''}ARCHIVE MEMBER ${quoted}\n`, ...text)
  }
  if (sections.length === 0 && pictures.length === 0) {
    throw new ExtractionError(shares.find(({ failure }) => failure)?.failure ?? 'ATTACHMENT_NO_TEXT')
  }

  const kept = pictures.slice(0, KEPT.pictures)
  const limitations = [
    ...limitationsOf(shares),
    ...(kept.length < pictures.length
      ? [`Only the first ${kept.length} pictures are kept as pictures.`]
      : []),
  ]
  const [text = '', ...further] = sections.length > 0 ? [...sections, withLimitations('', limitations)] : []
  return {
    text,
    further,
    tool: 'zip+bounded-readers',
    limitations,
    partial: shares.some((share) => share.partial),
    sameNextTime: shares.every((share) => share.sameNextTime),
    ...(kept.length > 0 && { pictures: kept }),
  }
}

/** Reads those members once more whose printed scans had to wait for the others. */
async function readWaiting(
  waiting: ReadonlyMap<number, ReadShare>,
  shares: Share[],
  deadline: number,
): Promise<void> {
  let left = waiting.size
  for (const [at, read] of waiting) {
    if (timeLeft(deadline) < LEAST_AGAIN_MS) return
    const share = await read(deadlineOfOne(deadline, --left === 0), true)
    const before = shares[at]
    if (before && lengthOf(share) > lengthOf(before)) shares[at] = share
  }
}

function lengthOf({ text = [] }: Share): number {
  return sumOf(text, (piece) => piece.length)
}

async function openArchive(bytes: Buffer, guess: EncodingGuess): Promise<ZipArchive> {
  const nameCharset = await nameCharsetOf(bytes, guess)
  // The sizes are judged member by member, so that a large one does not cost the others.
  return await openZip(bytes, {
    maxTotalUncompressed: Number.POSITIVE_INFINITY,
    ofUserFiles: true,
    nameCharset,
  })
}

function limitationsOf(shares: readonly Share[]): readonly string[] {
  const notes = shares.flatMap((share) => share.notes)
  if (notes.length === 0) return [NOTHING_LEFT_OUT]
  const more = notes.length - KEPT.notes
  if (more <= 0) return notes
  return [...notes.slice(0, KEPT.notes), `${more} more note(s) on members of the archive are left out.`]
}

/** Damage to the archive itself and a full disk fail the whole; all else costs only the member. */
async function shareOf(
  archive: ZipArchive,
  entry: ZipEntry,
  read: (bytes: Buffer) => Promise<MaterialReading>,
): Promise<Share> {
  const quoted = JSON.stringify(entry.name)
  const bytes = await archive.read(entry).catch((cause: unknown) => {
    throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED', { cause })
  })
  try {
    return shareOfReading(await read(bytes), quoted)
  } catch (error) {
    // The reading is kept, and would lack the member even after the user has made room.
    if (isDiskFull(error)) throw error
    if (failedWith(error, 'ATTACHMENT_EXTRACTION_TIMEOUT')) {
      return leftOut(`There was no time to read member ${quoted}; no content from it was used.`, error.code)
    }
    const code = failedWith(error, 'ATTACHMENT_EXTRACTION_LIMIT') ? error.code : undefined
    return leftOut(`Could not read member ${quoted}; no content from it was used.`, code)
  }
}

/** What was exported as an old Office file is the document of some program. Of a page in a project the markup counts. */
async function exportedPage(
  bytes: Buffer,
  name: string,
  deadline: number,
  tools: Pick<ReaderTools, 'guessEncoding' | 'runner'>,
): Promise<MaterialReading> {
  const page = await readHtmlPage(bytes, name, deadline, tools)
  if (page === null) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
  return htmlReading(await page.text(), { sections: [], pictures: [], notes: [] }, page.notes)
}

async function textReading(bytes: Buffer, guess: EncodingGuess): Promise<MaterialReading> {
  const pieces: string[] = []
  const limitations = await decodeAttachedText(bytes, guess, (piece) => pieces.push(piece))
  if (limitations === null) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
  const [text = '', ...further] = pieces
  return { text, further, tool: '', limitations }
}

function shareOfReading(reading: MaterialReading, quoted: string): Share {
  const { image, limitations = [], partial = false, scansWait = false } = reading
  const state = { partial, sameNextTime: !partial || reading.sameNextTime === true, scansWait }
  if (hasText(reading)) {
    const notes = limitations.map((line) => `${quoted}: ${line}`)
    return { text: textPieces(reading), notes, ...state, ...(image && { picture: image }) }
  }
  if (image === undefined) {
    return { notes: [`Skipped empty member ${quoted}.`], partial: false, sameNextTime: true }
  }
  const why = partial ? limitations.slice(-1) : ['No text was recognised in this picture.']
  return { picture: image, notes: why.map((line) => `${quoted}: ${line}`), ...state }
}

function leftOut(note: string, failure?: ExtractionCode): Share {
  const sameNextTime = failure !== 'ATTACHMENT_EXTRACTION_TIMEOUT'
  return { notes: [note], partial: true, sameNextTime, ...(failure && { failure }) }
}
