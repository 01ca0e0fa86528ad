/** How long attached files take to read, and for how long a full batch holds the event loop. */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { annotateMaterials } from '../../src/core/chat/service/seat-materials'
import { openZip } from '../../src/core/materials/containers/zip'
import { readXlsxWorkbook } from '../../src/core/materials/documents/office/workbook'
import { inspectMaterial } from '../../src/core/materials/intake/inspect-material'
import { writeBatch } from '../../src/core/materials/intake/read-materials'
import { CHAT_READ_LIMITS } from '../../src/core/materials/read-limits'
import { chatReaderTools } from '../../src/core/materials/tools'
import type { ReaderTools } from '../../src/core/materials/tools/reader-tools'
import { TaskSlots } from '../../src/shared/basics/task-slots'
import { CHAT_MATERIAL_LIMITS } from '../../src/shared/material-limits'
import { DEFAULT_CHAT_SEATS } from '../../src/shared/seats/chat-seats'
import { workbookPackage } from '../support/materials/packages'
import { pdfOf } from '../support/materials/pdf-maker'
import { SAMPLE_WORDS, sampleBytes } from '../support/materials/sample-files'
import { zipOf } from '../support/materials/zip'
import { hostileRows } from './hostile-files'
import { measured } from './measured'
import { holdRow, type Row } from './rows'

/**
 * Times the reading of attached files from disk to the annotated batch, with files that are made
 * on the spot. `rowsOf` writes them to a temporary directory, inspects them side by side within
 * the chat's limits, writes the batch and annotates it, and returns one row for the time and one
 * for the hold. Two rows skip that path: the workbook with every cell read, and a bare join of
 * strings to compare the text rows with. The groups run one after another, so none slows another
 * down.
 */
const { maxFiles, maxFileBytes, maxSnapshotChars } = CHAT_MATERIAL_LIMITS
const CELLS = 200_000

type File = readonly [name: string, content: string | Buffer]

export async function run(): Promise<Row[]> {
  const pdf: File = ['a.pdf', pdfOf(Array(100).fill({ text: `${SAMPLE_WORDS.en}\n`.repeat(50) }))]
  const workbook = largeWorkbook()
  const photo: File = ['a.jpg', await cameraPhoto()]
  // Calls the workbook reader directly with a limit as large as the sheet, so that no cell is left
  // out because of the limit.
  const wholeWorkbook = await measured(async () =>
    readXlsxWorkbook(await openZip(workbook), { maxCells: CELLS }),
  )
  // Only recognition is replaced, by an answer that comes at once. The photo's row therefore holds
  // the work up to that point and no engine's time.
  const withoutRecognition: ReaderTools = {
    ...chatReaderTools(),
    recognizeText: async () => ({
      status: 'unavailable',
      engine: '',
      reason: 'recognition_failed',
      durationMs: 0,
    }),
  }
  const longText = Buffer.alloc(maxFileBytes, SAMPLE_WORDS.en)
  // Every place holds the same pair, so the content is in memory once, however many files are
  // written from it.
  const batchOf = (file: File) => Array<File>(maxFiles).fill(file)
  const markup = `<p>${SAMPLE_WORDS.en}&nbsp;<a href="/a">${SAMPLE_WORDS.zh}</a></p>\n`
  return [
    ...(await rowsOf('PDF of 100 pages, with page pictures', [pdf], 5_000)),
    ...(await rowsOf('12 megapixels, before recognition', [photo], 1_000, withoutRecognition)),
    ...(await rowsOf('workbook of 200,000 cells', [['a.xlsx', workbook]], 1_000)),
    {
      name: 'workbook of 200,000 cells, every one read',
      value: wholeWorkbook.took,
      unit: 'ms',
      limit: 1_000,
    },
    ...(await rowsOf('15 English texts of 4,000,000', batchOf(['a.txt', textOf(SAMPLE_WORDS.en)]))),
    ...(await rowsOf('15 Chinese texts of 4,000,000', batchOf(['a.txt', textOf(SAMPLE_WORDS.zh)]))),
    ...(await rowsOf('text of 30 MB', [['a.txt', longText]])),
    ...(await rowsOf('zip of a text of 30 MB', [['a.zip', zipOf({ 'a.txt': longText })]])),
    await bareJoinRow(),
    ...(await rowsOf('page of 27 MB', [['a.html', markup.repeat(350_000)]])),
    ...(await hostileRows()),
  ]
}

/** Takes the files into a question as a send does, with nothing remembered from an earlier reading. */
async function rowsOf(name: string, files: readonly File[], limit?: number, tools = chatReaderTools()) {
  const directory = mkdtempSync(join(tmpdir(), 'materials-bench-'))
  try {
    const inputs = files.map(([fileName, content], position) => {
      // The position keeps equal names apart: files that are all called `a.txt` become `0a.txt`,
      // `1a.txt` and so on, instead of overwriting each other.
      const path = join(directory, position + fileName)
      writeFileSync(path, content)
      return { path }
    })
    const options = {
      directory,
      questionVersion: 1,
      nextIndex: 0,
      allOrNothing: true,
      seesImages: true,
      now: Date.now,
      tools: async () => tools,
    }
    // The files are already on disk here, so their writing is not counted. The work runs three
    // times, and the slots and the deadline are made anew in each round, so a slow round takes
    // nothing from the next.
    const { took, held } = await measured(async () => {
      // What `inspectMaterials` does, whose late import the loader of these files cannot serve.
      const slots = new TaskSlots(CHAT_READ_LIMITS.concurrency)
      const deadline = Date.now() + CHAT_READ_LIMITS.batchMs
      // All files of the batch share one deadline, so those that wait for a slot have less of it
      // left. `Promise.all` keeps the order of the inputs, whichever file is done first.
      const read = inputs.map((input, at) => slots.run(() => inspectMaterial(input, at, deadline, options)))
      const { views, accepted } = await writeBatch(await Promise.all(read), options)
      // A batch that was refused would be over quickly and pass for a good time, so it fails with
      // the reasons instead.
      if (accepted.length === 0) throw new Error(`${name}: ${views.map(({ reason }) => reason).join()}`)
      // Drawing the pages is part of what the PDF's row measures; without the pictures its time
      // would be too low.
      if (views.some(({ extension, pictures }) => extension === 'pdf' && !pictures?.length)) {
        throw new Error('The page pictures are missing')
      }
      await annotateMaterials(views, directory, DEFAULT_CHAT_SEATS.quick, false)
    })
    // The given limit applies to the time alone. Without one the key is left out, and the time is
    // only reported.
    return [{ name, value: took, unit: 'ms', ...(limit !== undefined && { limit }) }, holdRow(name, held)]
  } finally {
    rmSync(directory, { recursive: true })
  }
}

/** A text is joined in one step, so this is the least for which a reader of so much text holds the loop. */
async function bareJoinRow(): Promise<Row> {
  // The division must give a whole number, since `Array` throws for a fractional length. For 30 MB
  // it is 30,000 pieces of 1,000 characters.
  const pieces = Array<string>(maxFileBytes / 1_000).fill('a'.repeat(1_000))
  const { took } = await measured(() => pieces.join(''))
  return { name: 'a bare join of 30 MB of text', value: took, unit: 'ms' }
}

function textOf(words: string): Buffer {
  // `padEnd` repeats the line and cuts the last one, so the length is exact: seven characters of
  // `ab` lines end in a lone `a`. It counts characters, so the Chinese file has more bytes than
  // the English one.
  return Buffer.from(''.padEnd(maxSnapshotChars, `${words}\n`))
}

/** On its side and with a sensor's grain, as a camera writes it. */
async function cameraPhoto(): Promise<Buffer> {
  // The photo and the noise share this size, because sharp refuses an overlay that is larger than
  // its base. Orientation 6 asks for a quarter turn, so the upright picture is 3,000 wide and
  // 4,000 high.
  const size = { width: 4_000, height: 3_000 }
  const noise = { type: 'gaussian', mean: 128, sigma: 12 } as const
  return await sharp(sampleBytes('photo.jpg'))
    .resize(size)
    .composite([{ input: { create: { ...size, channels: 3, background: 'grey', noise } }, blend: 'overlay' }])
    .withMetadata({ orientation: 6 })
    .jpeg({ quality: 90 })
    .toBuffer()
}

/** Half of its cells are formulas, the others shared strings. */
function largeWorkbook(): Buffer {
  // Even positions point into the shared strings at half their number: 4 becomes `A4` with string
  // 2, and 5 becomes `B5` with a formula and its stored value.
  const cells = Array.from({ length: CELLS }, (_, at) =>
    at % 2
      ? `<c r="B${at}" s="1"><f>A${at}*2</f><v>${at}</v></c>`
      : `<c r="A${at}" s="1" t="s"><v>${at / 2}</v></c>`,
  )
  // The last even position, 199,998, needs string 99,999, which is the last one made here. Each
  // string is used exactly once, so no lookup repeats.
  const strings = Array.from({ length: CELLS / 2 }, (_, at) => `<si><t>第 ${at} 项</t></si>`)
  return workbookPackage([cells.join('')], { 'xl/sharedStrings.xml': strings.join('') })
}
