/** A web page as programs write it that leave the rest to Word: by itself, or in a mail. A Word file may hold one whole. */
import { decodeTextSteps, detectCharset } from '../../../html/charset'
import { wholePageTextSteps } from '../../../html/whole-page-text'
import type { Steps } from '../../../tasks/steps'

const MARKUP = /^\s*</
const PAGE_HEAD = /^Content-Type:\s*text\/html\b/im
const HEAD_END = /\r?\n\r?\n/
const BOUNDARY = /\bboundary="?([^"\r\n;]+)/i

export function* insertedPageText(bytes: Buffer): Steps<string> {
  const { contentType, page } = partWithPage(bytes)
  const html = yield* decodeTextSteps(page, detectCharset(contentType, page))
  return (yield* wholePageTextSteps(html)).trim()
}

export function partWithPage(bytes: Buffer): { readonly contentType: string | null; readonly page: Buffer } {
  const mail = bytes.toString('latin1')
  const start = MARKUP.test(mail) ? -1 : mail.search(PAGE_HEAD)
  if (start === -1) return { contentType: null, page: bytes }
  const [head = ''] = mail.slice(start).split(HEAD_END, 1)
  const boundary = BOUNDARY.exec(mail.slice(0, start))?.[1]
  const [body = ''] = mail.slice(start + head.length).split(boundary ? `\n--${boundary}` : /$/, 1)
  return { contentType: head, page: decoded(body, head) }
}

function decoded(body: string, head: string): Buffer {
  if (/^Content-Transfer-Encoding:\s*base64/im.test(head)) return Buffer.from(body, 'base64')
  if (!/^Content-Transfer-Encoding:\s*quoted-printable/im.test(head)) return Buffer.from(body, 'latin1')
  const text = body
    .replace(/=\r?\n/g, '')
    .replace(/=([\da-f]{2})/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))
  return Buffer.from(text, 'latin1')
}
