/** How the bytes of an attached file become its reading, and the key under which that reading is remembered. */
import { createHash } from 'node:crypto'
import type { ChatMaterialKind } from '../../../shared/material-limits'
import { ownTurn, runInSlices, type Steps } from '../../tasks/steps'
import type { DocumentReader, MaterialReading } from '../material-reading'
import { hygienePictures } from '../pictures/fit-picture'
import { extractChatBinary } from '../readers/dispatch'
import { readHtmlPage } from '../readers/html-page'
import { readHtmlPictures, stateOfFiles } from '../readers/html-pictures'
import { htmlReading } from '../readers/html-reading'
import { isNotebook, readNotebook } from '../readers/notebook-reading'
import { chatReaderTools } from '../tools'
import type { ReaderTools } from '../tools/reader-tools'
import type { MaterialInspectOptions } from './reading'
import { capped, plainTextReading } from './snapshot-cut'

const BYTES_PER_STEP = 512 * 1024

export type AttachedFile = {
  /** It ends as what the file is, whatever the ending that it was given. */
  readonly name: string
  readonly kind: ChatMaterialKind
  /** Its path with every link resolved. */
  readonly canonical: string
  readonly modifiedAt: number
  readonly bytes: Buffer
}

/** The reading, cut to what is kept and with its pictures fit to be sent; null for what is no text. */
export async function readAttachedFile(
  file: AttachedFile,
  deadline: number,
  { extract, ...options }: Pick<MaterialInspectOptions, 'extract' | 'tools'>,
): Promise<MaterialReading | null> {
  const tools = (await options.tools?.()) ?? chatReaderTools()
  if (file.kind === 'text') {
    const notebook = isNotebook(file.name) ? await readNotebook(file.bytes, deadline, tools) : null
    return notebook ? await capped(notebook) : await plainTextReading(file.bytes, tools.guessEncoding)
  }
  const reading =
    file.kind === 'html'
      ? await readPageWithPictures(file, deadline, extract, tools)
      : await extractChatBinary(file.bytes, file.name, deadline, extract, tools)
  return reading && (await hygienePictures(await capped(reading), tools, deadline))
}

async function readPageWithPictures(
  { bytes, canonical }: AttachedFile,
  deadline: number,
  extract: DocumentReader | undefined,
  tools: ReaderTools,
): Promise<MaterialReading | null> {
  const page = await readHtmlPage(bytes, canonical, deadline, tools)
  if (page === null) return null
  const paths = page.found.refs.flatMap((ref) => (ref.kind === 'local' ? [ref.path] : []))
  const state = await stateOfFiles(paths)
  const pictures = await readHtmlPictures(page.found, canonical, deadline, (picture, name, until) =>
    extractChatBinary(picture, name, until, extract, tools, { pictures: false }),
  )
  return { ...htmlReading(await page.text(), pictures, page.notes), otherFiles: { paths, state } }
}

/** Changes with the file. */
export async function keyOfFile(file: AttachedFile): Promise<string> {
  // Other files may have been read in this turn too.
  await ownTurn()
  return await runInSlices(contentKey(file))
}

function* contentKey({ canonical, bytes, modifiedAt }: AttachedFile): Steps<string> {
  const hash = createHash('sha256')
  for (let start = 0; start < bytes.length; start += BYTES_PER_STEP) {
    hash.update(bytes.subarray(start, start + BYTES_PER_STEP))
    yield
  }
  return [canonical, bytes.length, modifiedAt, hash.digest('hex')].join('\n')
}
