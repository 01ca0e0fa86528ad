/** Reads notebooks, whose files are mostly the letters of their pictures. The child takes them, since they may be large. */
import { type MaterialReading, withLimitations } from '../material-reading'
import { textPiecesOf, withChatFile } from '../tools/extraction-file'
import { askChild } from '../tools/portable/ask-child'
import type { ReaderTools } from '../tools/reader-tools'

const NOTE = 'Notebook read as its text, its code and those of its results that are text.'

export function isNotebook(name: string): boolean {
  return /\.ipynb$/i.test(name)
}

/** Null for a file that is no notebook whatever its name says. It may still be a text. */
export function readNotebook(
  bytes: Buffer,
  deadline: number,
  { runner }: Pick<ReaderTools, 'runner'>,
): Promise<MaterialReading | null> {
  return withChatFile(bytes, 'ipynb', async (path) => {
    const notebook = await askChild(runner, 'readNotebook', { path }, deadline)
    if (notebook === null) return null
    const { pictures, textPath } = notebook
    const limitations = [NOTE, ...(pictures > 0 ? [`${pictures} picture(s) in it were not read.`] : [])]
    const [text = '', ...further] = await textPiecesOf(textPath)
    if (text === '') return { text, tool: 'notebook-text', limitations }
    return {
      text,
      further: [...further, withLimitations('', limitations)],
      tool: 'notebook-text',
      limitations,
    }
  })
}
