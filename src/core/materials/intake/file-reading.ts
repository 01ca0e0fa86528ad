/** How the bytes of an attached file become its reading, and the key under which that reading is remembered. */
import { createHash } from 'node:crypto'
import type { ChatMaterialKind } from '../../../shared/material-limits'
import { ownTurn, runInSlices, type Steps } from '../../tasks/steps'
import type { MaterialReading } from '../material-reading'
import { hygienePictures } from '../pictures/fit-picture'
import { extractChatBinary } from '../readers/dispatch'
import { readHtmlPage } from '../readers/html-page'
import { readHtmlPictures, stateOfFiles } from '../readers/html-pictures'
import { htmlReading } from '../readers/html-reading'
import { isNotebook, readNotebook } from '../readers/notebook-reading'
import { chatReaderTools } from '../tools'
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

type ReadingPlan = {
  /** Changes with the file. */
  readonly key: string
  /** The reading, cut to what is kept and with its pictures fit to be sent; null for what is no text. */
  read(deadline: number): Promise<MaterialReading | null>
}

export async function planReading(
  file: AttachedFile,
  options: Pick<MaterialInspectOptions, 'extract' | 'tools'>,
): Promise<ReadingPlan> {
  // Other files may have been read in this turn too.
  await ownTurn()
  const key = await runInSlices(contentKey(file))
  const tools = (await options.tools?.()) ?? chatReaderTools()
  if (file.kind === 'text') {
    return {
      key,
      read: async (deadline) => {
        const notebook = isNotebook(file.name) ? await readNotebook(file.bytes, deadline, tools) : null
        return notebook ? await capped(notebook) : await plainTextReading(file.bytes, tools.guessEncoding)
      },
    }
  }

  const finished = async (reading: MaterialReading, deadline: number) =>
    await hygienePictures(await capped(reading), tools, deadline)

  if (file.kind !== 'html') {
    return {
      key,
      read: async (deadline) =>
        finished(await extractChatBinary(file.bytes, file.name, deadline, options.extract, tools), deadline),
    }
  }

  return {
    key,
    read: async (deadline) => {
      const page = await readHtmlPage(file.bytes, file.canonical, deadline, tools)
      if (page === null) return null
      const paths = page.found.refs.flatMap((ref) => (ref.kind === 'local' ? [ref.path] : []))
      const state = await stateOfFiles(paths)
      const pictures = await readHtmlPictures(page.found, file.canonical, deadline, (bytes, name, until) =>
        extractChatBinary(bytes, name, until, options.extract, tools, { pictures: false }),
      )
      const reading = htmlReading(await page.text(), pictures, page.notes)
      return { ...(await finished(reading, deadline)), otherFiles: { paths, state } }
    },
  }
}

function* contentKey({ canonical, bytes, modifiedAt }: AttachedFile): Steps<string> {
  const hash = createHash('sha256')
  for (let start = 0; start < bytes.length; start += BYTES_PER_STEP) {
    hash.update(bytes.subarray(start, start + BYTES_PER_STEP))
    yield
  }
  return [canonical, bytes.length, modifiedAt, hash.digest('hex')].join('\n')
}
