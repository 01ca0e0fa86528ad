/** The child's job that reads a notebook: what its author wrote, the code, and those of its results that are text. */
import { readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { stripVTControlCharacters } from 'node:util'
import { z } from 'zod'
import { wholePageText } from '../../../../../html/whole-page-text'

/** A long text may be stored as the list of its lines. */
const lines = z.union([z.string(), z.array(z.string()).transform((parts) => parts.join(''))]).catch('')
/** One thing in several forms, by media type. */
const forms = z.record(z.string(), z.unknown()).catch({})
const output = z.object({
  text: lines,
  data: forms,
  traceback: z.array(z.string()).catch([]),
  // Before 2015 a picture stood beside the text.
  png: lines,
  jpeg: lines,
  svg: lines,
})
const cell = z.object({
  cell_type: z.string(),
  source: lines,
  input: lines,
  outputs: z.array(output).catch([]),
  attachments: z.record(z.string(), forms).catch({}),
})
const sheet = z.object({ cells: z.array(cell) })
/** Before 2015 the cells stood in a worksheet, of which there was only one. */
const notebook = sheet.or(
  z.object({ worksheets: z.tuple([sheet]) }).transform(({ worksheets }) => worksheets[0]),
)

/** How a program writes of an object that it shows in another form, as in "<Figure size 640x480 with 1 Axes>". */
const STAND_IN = /^<.*>$/
const PICTURE_ADDRESS = /data:image\/[\w.+-]+;base64,[\w+/=%-]*/g
// biome-ignore lint/suspicious/noControlCharactersInRegex: no text holds these
const CONTROL = /[\0-\x08\x0b\x0c\x0e-\x1f\x7f]/g

/** The text is put beside the file. Null for a file that is no notebook. */
export function readNotebook({ path }: { readonly path: string }) {
  const read = notebookText(readFileSync(path, 'utf8'))
  if (read === null) return null
  const textPath = join(dirname(path), 'text')
  writeFileSync(textPath, read.text, { mode: 0o600 })
  return { textPath, pictures: read.pictures }
}

export function notebookText(json: string): { readonly text: string; readonly pictures: number } | null {
  const stored = notebook.safeParse(parsed(json))
  if (!stored.success) return null
  let pictures = 0
  const pictureNote = () => `[picture ${++pictures}: not read]`

  const resultOf = ({ text, data, traceback, png, jpeg, svg }: z.infer<typeof output>) => {
    const types = Object.keys(data)
    const shown = [text, textOf(data), traceback.join('\n')].filter((each) => each !== '')
    // A chart that draws itself in a page has no text either.
    const isPicture =
      types.some((type) => type.startsWith('image/')) || (types.length > 0 && shown.length === 0)
    return isPicture || png || jpeg || svg ? [...shown, pictureNote()] : shown
  }
  const blocks = stored.data.cells.flatMap(({ cell_type: type, source, input, outputs, attachments }) => {
    const written = (source || input).replace(PICTURE_ADDRESS, pictureNote)
    const attached = Object.keys(attachments).map(pictureNote)
    const results = outputs.flatMap(resultOf).map((result) => result.trimEnd())
    return [
      type === 'code' && written !== '' ? `[code]\n${written}` : written,
      ...attached,
      results.length > 0 ? `[result]\n${results.join('\n')}` : '',
    ]
  })
  const text = blocks.filter((block) => block.trim() !== '').join('\n\n')
  return { text: stripVTControlCharacters(text).replace(CONTROL, ''), pictures }
}

function textOf(data: z.infer<typeof forms>): string {
  const form = (type: string) => lines.parse(data[type])
  const plain = form('text/plain')
  const isStandIn = STAND_IN.test(plain)
  return form('text/markdown') || (isStandIn && wholePageText(form('text/html')).trim()) || plain
}

function parsed(json: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    return null
  }
}
