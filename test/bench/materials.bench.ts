/** How long attached files take to read, and for how long a full batch holds the event loop. */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { openZip } from '../../src/core/materials/containers/zip'
import { readXlsxWorkbook } from '../../src/core/materials/documents/office/workbook'
import { inspectMaterial } from '../../src/core/materials/intake/inspect-material'
import { writeBatch } from '../../src/core/materials/intake/read-materials'
import { annotateMaterials } from '../../src/core/materials/intake/seat-materials'
import { CHAT_READ_LIMITS } from '../../src/core/materials/read-limits'
import { chatReaderTools } from '../../src/core/materials/tools'
import type { ReaderTools } from '../../src/core/materials/tools/reader-tools'
import { TaskSlots } from '../../src/core/tasks/task-slots'
import { DEFAULT_CHAT_SEATS } from '../../src/shared/chat-seats'
import { CHAT_MATERIAL_LIMITS } from '../../src/shared/material-limits'
import { pdfOf } from '../support/pdf-maker'
import { SAMPLE_WORDS, sampleBytes } from '../support/sample-files'
import { zipOf } from '../support/zip'
import { measured } from './measured'
import type { Row } from './rows'

const { maxFiles, maxFileBytes, maxSnapshotChars } = CHAT_MATERIAL_LIMITS
const CELLS = 200_000
const LOOP_LIMIT_MS = 50

type File = readonly [name: string, content: string | Buffer]

export async function run(): Promise<Row[]> {
  const pdf: File = ['a.pdf', pdfOf(Array(100).fill({ text: `${SAMPLE_WORDS.en}\n`.repeat(50) }))]
  const workbook = await largeWorkbook()
  const photo: File = ['a.jpg', await largePhoto()]
  const wholeWorkbook = await measured(async () =>
    readXlsxWorkbook(await openZip(workbook), { maxCells: CELLS }),
  )
  const withoutRecognition: ReaderTools = {
    ...chatReaderTools(),
    recognizeText: async () => ({
      status: 'unavailable',
      engine: '',
      reason: 'recognition_failed',
      durationMs: 0,
    }),
  }
  const batchOf = (file: File) => Array<File>(maxFiles).fill(file)
  const markup = `<p>${SAMPLE_WORDS.en}&nbsp;<a href="/a">${SAMPLE_WORDS.zh}</a></p>\n`
  return [
    ...(await rowsOf('PDF of 100 pages, with page pictures', [pdf], 5_000)),
    ...(await rowsOf('12 megapixels, before recognition', [photo], 1_000, withoutRecognition)),
    ...(await rowsOf('workbook of 200,000 cells', [['a.xlsx', workbook]], 1_000)),
    { name: '  every cell of it', value: wholeWorkbook.took, unit: 'ms', limit: 1_000 },
    ...(await rowsOf('15 English texts of 4,000,000', batchOf(['a.txt', textOf(SAMPLE_WORDS.en)]))),
    ...(await rowsOf('15 Chinese texts of 4,000,000', batchOf(['a.txt', textOf(SAMPLE_WORDS.zh)]))),
    ...(await rowsOf('text of 30 MB', [['a.txt', Buffer.alloc(maxFileBytes, SAMPLE_WORDS.en)]])),
    ...(await rowsOf('page of 27 MB', [['a.html', markup.repeat(350_000)]])),
  ]
}

/** Takes the files into a question as a send does, with nothing remembered from an earlier reading. */
async function rowsOf(name: string, files: readonly File[], limit?: number, tools = chatReaderTools()) {
  const directory = mkdtempSync(join(tmpdir(), 'materials-bench-'))
  try {
    const inputs = files.map(([fileName, content], position) => {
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
    const { took, held } = await measured(async () => {
      // What `inspectMaterials` does, whose late import the loader of these files cannot serve.
      const slots = new TaskSlots(CHAT_READ_LIMITS.concurrency)
      const deadline = Date.now() + CHAT_READ_LIMITS.batchMs
      const read = inputs.map((input, at) => slots.run(() => inspectMaterial(input, at, deadline, options)))
      const { views, accepted } = await writeBatch(await Promise.all(read), options)
      if (accepted.length === 0) throw new Error(`${name}: ${views.map(({ reason }) => reason).join()}`)
      await annotateMaterials(views, directory, DEFAULT_CHAT_SEATS.quick, false)
    })
    return [
      { name, value: took, unit: 'ms', ...(limit !== undefined && { limit }) },
      { name: '  longest hold of the loop', value: held, unit: 'ms', limit: LOOP_LIMIT_MS },
    ]
  } finally {
    rmSync(directory, { recursive: true })
  }
}

function textOf(words: string): Buffer {
  return Buffer.from(''.padEnd(maxSnapshotChars, `${words}\n`))
}

/** Grainy, so that its copy for the seats is too large and has to be fitted. */
function largePhoto(): Promise<Buffer> {
  const noise = { type: 'gaussian', mean: 128, sigma: 20 } as const
  return sharp({ create: { width: 4_000, height: 3_000, channels: 3, background: '#000', noise } })
    .withMetadata({ orientation: 6 })
    .jpeg()
    .toBuffer()
}

/** The sample workbook with another sheet in it. */
async function largeWorkbook(): Promise<Buffer> {
  const columns = [...'ABCDEFGHIJ']
  const rows = Array.from({ length: CELLS / columns.length }, (_, at) => {
    const cells = columns.map((column) => `<c r="${column}${at + 1}" s="0" t="n"><v>${at * 7}</v></c>`)
    return `<row r="${at + 1}">${cells.join('')}</row>`
  })
  const sample = await openZip(sampleBytes('lease.xlsx'))
  const parts: Record<string, string | Buffer> = {}
  for (const entry of sample.entries) parts[entry.name] = await sample.read(entry)
  parts['xl/worksheets/sheet1.xml'] = `<worksheet><sheetData>${rows.join('')}</sheetData></worksheet>`
  return zipOf(parts)
}
