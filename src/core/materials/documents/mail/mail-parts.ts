/** The parts of a mail, in which Office and browsers save a page together with all that belongs to it. */
import { ExtractionError } from '../../read-errors'

export type MailPart = {
  /** The value of a field of its header; null for a field that it lacks. */
  field(name: string): string | null
  /** As they were before they were packed into the mail. */
  bytes(): Buffer
}

const BLANK_LINE = /(?:^|\n)\r?\n/
const FOLD = /\r?\n[ \t]+/g
const BOUNDARY = /^Content-Type:[ \t]*multipart\/.*?\bboundary="?([^"\r\n;]+)/im
/** Parts may have parts of their own. */
const MAX_DEPTH = 4
/** Of all depths together; a page with its pictures has hundreds. */
const MAX_PARTS = 10_000
/** A byte that is written as text, or the end of a line that goes on. */
const QUOTED = /=(?:([\da-f]{2})|[ \t]*\r?\n)/gi

/** `mail`: each byte as one character. */
export function mailParts(mail: string): readonly MailPart[] {
  const found: MailPart[] = []
  addParts(mail, 0, found)
  return found
}

function addParts(mail: string, depth: number, found: MailPart[]): void {
  const { index = mail.length, 0: gap = '' } = BLANK_LINE.exec(mail) ?? {}
  const head = mail.slice(0, index).replace(FOLD, ' ')
  const body = mail.slice(index + gap.length)
  const boundary = depth < MAX_DEPTH ? BOUNDARY.exec(head)?.[1]?.trim() : undefined
  if (!boundary) {
    const field = (name: string) => new RegExp(`^${name}:[ \\t]*(.*)`, 'im').exec(head)?.[1]?.trim() ?? null
    const count = found.push({ field, bytes: () => unpacked(body, field('Content-Transfer-Encoding')) })
    if (count > MAX_PARTS) throw new ExtractionError('ATTACHMENT_EXTRACTION_LIMIT')
    return
  }
  const [, ...parts] = `\n${body}`.split(`\n--${boundary}`, MAX_PARTS + 2)
  // The rest of the boundary's line is blank, or "--" behind the last part.
  for (const part of parts)
    if (!part.startsWith('--')) addParts(part.slice(part.indexOf('\n') + 1), depth + 1, found)
}

function unpacked(body: string, encoding: string | null): Buffer {
  switch (encoding?.toLowerCase()) {
    case 'base64':
      return Buffer.from(body, 'base64')
    case 'quoted-printable': {
      const byteOf = (_: string, code?: string) =>
        code ? String.fromCharCode(Number.parseInt(code, 16)) : ''
      return Buffer.from(body.replace(QUOTED, byteOf), 'latin1')
    }
    default:
      return Buffer.from(body, 'latin1')
  }
}
