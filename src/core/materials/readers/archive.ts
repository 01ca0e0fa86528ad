/** A zip file as one material: the texts of its members, and a note for each member that was left out. */
import { posix } from 'node:path'
import { CHAT_MATERIAL_LIMITS, chatMaterialKind } from '../../../shared/material-limits'
import { containerError } from '../containers/container-error'
import { openZip, type ZipArchive } from '../containers/zip'
import type { ZipEntry } from '../containers/zip-format'
import { assertBefore } from '../deadline'
import { type MaterialReading, withLimitations } from '../material-reading'
import { ExtractionError, failedWith } from '../read-errors'
import { attachedText } from '../texts/attached-text'
import type { EncodingGuess } from '../texts/text-encoding'

const ARCHIVE_LIMITS = Object.freeze({
  maxEntries: 100,
  maxTotalUncompressed: 8 * 1024 * 1024,
  maxEntryBytes: 8 * 1024 * 1024,
})

// biome-ignore format: one list, read as a whole
const CREDENTIAL_NAMES: ReadonlySet<string> = new Set([
  '.env', '.netrc', '.npmrc', 'auth.json', 'credentials', 'credentials.json', 'id_ed25519', 'id_rsa',
  'known_hosts',
])

const NOTHING_LEFT_OUT = 'Only listed, supported archive members were read.'

/** Reads a member that is a document or a picture; `path` is its name inside the archive. */
type MemberReader = (bytes: Buffer, path: string) => Promise<MaterialReading>

/** What one member adds to the archive's reading. */
type Share = { readonly text?: string; readonly notes: readonly string[]; readonly partial: boolean }

export async function archiveText(
  bytes: Buffer,
  deadline: number,
  readMember: MemberReader,
  guess: EncodingGuess,
): Promise<MaterialReading> {
  const archive = await openZip(bytes, ARCHIVE_LIMITS).catch((error: unknown) => {
    throw containerError(error)
  })
  const sections: string[] = []
  const shares: Share[] = []
  let taken = 0
  for (const entry of archive.entries) {
    assertBefore(deadline)
    const skipped = whySkipped(entry.name, taken)
    const share = skipped === null ? await shareOf(archive, entry, readMember, guess) : leftOut(skipped)
    shares.push(share)
    if (share.text === undefined) continue
    sections.push(`ARCHIVE MEMBER ${JSON.stringify(entry.name)}\n${share.text}`)
    taken += share.text.length
  }
  if (sections.length === 0) throw new ExtractionError('ATTACHMENT_NO_TEXT')

  const notes = shares.flatMap((share) => share.notes)
  const limitations = notes.length > 0 ? notes : [NOTHING_LEFT_OUT]
  return {
    text: withLimitations(sections.join('\n\n'), limitations),
    tool: 'zip+bounded-readers',
    limitations,
    partial: shares.some((share) => share.partial),
  }
}

/** No folder, nothing hidden, and nothing named like a store of secrets. */
export function safeArchiveName(name: string): boolean {
  const isPrivate = (part: string) => part.startsWith('.') || CREDENTIAL_NAMES.has(part.toLowerCase())
  return !name.endsWith('/') && !name.split('/').some(isPrivate)
}

function whySkipped(name: string, taken: number): string | null {
  const quoted = JSON.stringify(name)
  if (!safeArchiveName(name)) return `Skipped unsafe or private member ${quoted}.`
  const kind = kindOf(name)
  if (kind === null || kind === 'archive') return `Skipped unsupported member ${quoted}.`
  return taken >= CHAT_MATERIAL_LIMITS.maxSnapshotChars
    ? `Skipped member ${quoted}: text limit reached.`
    : null
}

/** Damage to the archive itself, a lack of time and a limit fail the whole; all else costs only the member. */
async function shareOf(
  archive: ZipArchive,
  entry: ZipEntry,
  readMember: MemberReader,
  guess: EncodingGuess,
): Promise<Share> {
  const quoted = JSON.stringify(entry.name)
  const bytes = await archive.read(entry).catch((cause: unknown) => {
    throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED', { cause })
  })
  const kind = kindOf(entry.name)
  try {
    const reading =
      kind === 'text' || kind === 'html'
        ? await textReading(bytes, guess)
        : await readMember(bytes, entry.name)
    return shareOfReading(reading, quoted)
  } catch (error) {
    if (failedWith(error, 'ATTACHMENT_EXTRACTION_TIMEOUT', 'ATTACHMENT_EXTRACTION_LIMIT')) throw error
    return leftOut(`Could not read member ${quoted}; no content from it was used.`)
  }
}

async function textReading(bytes: Buffer, guess: EncodingGuess): Promise<MaterialReading> {
  const decoded = await attachedText(bytes, guess)
  if (decoded === null) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
  return { text: decoded.text, tool: '', limitations: decoded.notes }
}

function shareOfReading({ text, image, limitations = [], partial }: MaterialReading, quoted: string): Share {
  const isPicture = image !== undefined
  const notes = isPicture
    ? [`${quoted}: a picture inside an archive reaches the seats as its OCR text only.`]
    : []
  if (text.trim() === '') return { notes: [...notes, `Skipped empty member ${quoted}.`], partial: isPicture }
  return {
    text,
    notes: [...notes, ...limitations.map((line) => `${quoted}: ${line}`)],
    partial: partial === true,
  }
}

function leftOut(note: string): Share {
  return { notes: [note], partial: true }
}

function kindOf(name: string) {
  return chatMaterialKind(posix.basename(name))
}
