/** The child's job that reads an HTML file that is large, or stands in a mail. What it finds goes into files, so that nobody has to parse it. */
import { readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { wholePageText } from '../../../../../html/whole-page-text'
import { isMail } from '../../../../documents/magic'
import { partWithPage } from '../../../../documents/office/inserted-page'
import { htmlPictureRefs } from '../../../../readers/html-picture-refs'
import { attachedText } from '../../../../texts/attached-text'
import { likeliestEncoding } from './guess-encoding'

/** `place` is where the page really lies; `path` is a copy, and the files are put beside it. Null for a file that is no text. */
export async function readPage({ path, place }: { readonly path: string; readonly place: string }) {
  const bytes = readFileSync(path)
  const page = isMail(bytes) ? partWithPage(bytes).page : bytes
  const html = await attachedText(page, async (sample) => likeliestEncoding(sample))
  if (html === null) return null
  const put = (name: string, content: string | Uint8Array) => {
    const target = join(dirname(path), name)
    writeFileSync(target, content, { mode: 0o600 })
    return target
  }
  const { refs, ...counts } = await htmlPictureRefs(html.text, place)
  return {
    notes: html.notes,
    textPath: put('text', wholePageText(html.text).trim()),
    counts,
    refs: refs.map((ref, at) =>
      ref.kind === 'local' ? ref : { kind: ref.kind, name: ref.name, path: put(`picture-${at}`, ref.bytes) },
    ),
  }
}
