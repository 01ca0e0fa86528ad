/** The child's job that reads an HTML file that is large, or stands in a mail. What it finds goes into files, so that nobody has to parse it. */
import { isUtf8 } from 'node:buffer'
import { readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { charsetParameter, decodeText, supportedCharset } from '../../../../../html/charset'
import { wholePageText } from '../../../../../html/whole-page-text'
import { isMail } from '../../../../documents/magic'
import { type SavedPage, savedPages } from '../../../../documents/mail/saved-pages'
import { joinedSheets } from '../../../../documents/sheets/sheet-names'
import { htmlPictureRefs } from '../../../../readers/html-picture-refs'
import { attachedText } from '../../../../texts/attached-text'
import { likeliestEncoding } from './guess-encoding'

/** `place` is where the page really lies; `path` is a copy, and the files are put beside it. Null for a file that is no text. */
export async function readPage({ path, place }: { readonly path: string; readonly place: string }) {
  const bytes = readFileSync(path)
  const pages = isMail(bytes) ? savedPages(bytes) : [{ sheet: null, contentType: null, bytes }]
  const sheets: { name: string | null; text: string }[] = []
  const textNotes = new Set<string>()
  let main = ''
  for (const page of pages) {
    const html = await markupOf(page)
    if (html === null) return null
    main ||= html.text
    for (const note of html.notes) textNotes.add(note)
    sheets.push({ name: page.sheet, text: wholePageText(html.text).trim() })
  }
  const { body, notes } = joinedSheets(sheets)
  const put = (name: string, content: string | Uint8Array) => {
    const target = join(dirname(path), name)
    writeFileSync(target, content, { mode: 0o600 })
    return target
  }
  const { refs, ...counts } = await htmlPictureRefs(main, place)
  return {
    notes: [...notes, ...textNotes],
    textPath: put('text', body),
    counts,
    refs: refs.map((ref, at) =>
      ref.kind === 'local' ? ref : { kind: ref.kind, name: ref.name, path: put(`picture-${at}`, ref.bytes) },
    ),
  }
}

/** In the encoding that the mail names, but for the usual one, which is told by its bytes. */
async function markupOf({ contentType, bytes }: SavedPage) {
  const charset = supportedCharset(charsetParameter(contentType ?? ''))
  return charset === null || charset === 'utf-8' || isUtf8(bytes)
    ? await attachedText(bytes, async (sample) => likeliestEncoding(sample))
    : { text: decodeText(bytes, charset), notes: [] }
}
