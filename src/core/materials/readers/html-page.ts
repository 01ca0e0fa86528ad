/** What is taken from the markup of an attached HTML file: its text, and the pictures that it refers to. */
import { readFile } from 'node:fs/promises'
import { wholePageTextSteps } from '../../html/whole-page-text'
import { runInSlices } from '../../tasks/steps'
import { isMail } from '../documents/magic'
import { attachedText } from '../texts/attached-text'
import { textPiecesOf, withChatFile } from '../tools/extraction-file'
import { askChild } from '../tools/portable/ask-child'
import type { ReaderTools } from '../tools/reader-tools'
import { type HtmlPictureRef, type HtmlPictureRefs, htmlPictureRefs } from './html-picture-refs'

export type HtmlPage = {
  readonly found: HtmlPictureRefs
  /** On the encoding of the file. */
  readonly notes: readonly string[]
  /** Trimmed, and in pieces when it is long. */
  text(): Promise<readonly string[]>
}

/** A page that was saved with its pictures in it is read by the child: one join of so much text holds the event loop. */
const CHILD_ABOVE_BYTES = 2_000_000

/** `place` is the real path of the file. Null for a file that is no text. */
export async function readHtmlPage(
  bytes: Buffer,
  place: string,
  deadline: number,
  tools: Pick<ReaderTools, 'guessEncoding' | 'runner'>,
): Promise<HtmlPage | null> {
  if (bytes.length > CHILD_ABOVE_BYTES || isMail(bytes))
    return await readInChild(bytes, place, deadline, tools)
  const html = await attachedText(bytes, tools.guessEncoding)
  return (
    html && {
      found: await htmlPictureRefs(html.text, place),
      notes: html.notes,
      text: async () => [(await runInSlices(wholePageTextSteps(html.text))).trim()],
    }
  )
}

function readInChild(
  bytes: Buffer,
  place: string,
  deadline: number,
  { runner }: Pick<ReaderTools, 'runner'>,
): Promise<HtmlPage | null> {
  return withChatFile(bytes, 'html', async (path) => {
    const page = await askChild(runner, 'readPage', { path, place }, deadline)
    if (page === null) return null
    const refs: HtmlPictureRef[] = []
    for (const ref of page.refs) {
      const { kind, name, path: copy } = ref
      refs.push(kind === 'local' ? ref : { kind, name, bytes: await readFile(copy) })
    }
    const text = await textPiecesOf(page.textPath)
    return { found: { ...page.counts, refs }, notes: page.notes, text: async () => text }
  })
}
