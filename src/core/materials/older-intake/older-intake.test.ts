import { mkdirSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { sampleBytes } from '../../../../test/support/materials/sample-files'
import { farDeadline } from '../../../../test/support/patience'
import { scratchFolder } from '../../../../test/support/scratch-folder'
import { sha256Hex } from '../../files/sha256'
import { withLimitations } from '../material-reading'
import { type ExtractionCode, ExtractionError } from '../read-errors'
import { processAttachmentBytes } from '.'
import { boundExtraction, extractDocument } from './documents'
import type { ExtractorSetting } from './extractor'
import { extractPdf, pdfProbeFixture } from './pdf-text'
import { extractDocx } from './python/run-script'

const ZIP = Buffer.from('PK\x03\x04')
const failing = (code: ExtractionCode) => Promise.reject(new ExtractionError(code))

describe('the intake', () => {
  test('takes a picture by its content, and text as it is', async () => {
    // The text has a byte order mark, a tab and a CRLF, all of which must come back untouched.
    // Each name disagrees with its content or has no extension, which shows that the name does not
    // decide.
    const [picture, text] = [sampleBytes('lease.png'), Buffer.from('\ufeffa\tb\r\n')]
    expect(await processAttachmentBytes(picture, 'notes.txt')).toMatchObject({
      kind: 'image',
      extension: 'png',
    })
    expect(await processAttachmentBytes(text, 'pdf')).toMatchObject({ mime: 'text/plain', bytes: text })
  })

  // The rows cover different stages. Words named as a picture or a document fail on the name, the
  // form feed fails strict decoding, and the HEIC bytes are recognised in spite of their `.txt`
  // name.
  test.each([
    ['photo.PNG', Buffer.from('words'), 'ATTACHMENT_INVALID_CONTENT'],
    ['cut.png', sampleBytes('lease.png').subarray(0, 99), 'ATTACHMENT_INVALID_CONTENT'],
    ['report.docx', Buffer.from('words'), 'ATTACHMENT_UNSUPPORTED_FORMAT'],
    ['feed.txt', Buffer.from('a\fb'), 'ATTACHMENT_UNSUPPORTED_FORMAT'],
    ['heic.txt', Buffer.from('\0\0\0\x18ftypisom\0\0\0\0mif1'), 'ATTACHMENT_EXTRACTOR_UNAVAILABLE'],
    ['large.txt', Buffer.alloc(30_000_001, 'a'), 'ATTACHMENT_SIZE_LIMIT'],
  ])('refuses %s', async (name, bytes, code) => {
    await expect(processAttachmentBytes(bytes, name)).rejects.toThrow(`${code}: ${name}`)
  })

  test('checks the time and the magic before it runs anything', async () => {
    await expect(processAttachmentBytes(ZIP, 'a', { deadline: 0 })).rejects.toThrow(
      'ATTACHMENT_EXTRACTION_TIMEOUT: a',
    )
    // This stub would surface as an unavailable extractor. Getting the failed code instead shows
    // that the signature check refused the ZIP before `run` was reached.
    const run = () => failing('ATTACHMENT_EXTRACTOR_UNAVAILABLE')
    await expect(extractDocument(ZIP, 'pdf', { run })).rejects.toThrow('ATTACHMENT_EXTRACTION_FAILED')
  })
})

describe('an Office package', () => {
  /** A shipped runtime that passes every probe, identifies a ZIP as `format`, and reads a document by `script`. */
  function shippedPython(format: string, script = ''): ExtractorSetting {
    const resourcesFolder = scratchFolder()
    mkdirSync(join(resourcesFolder, 'python/bin'), { recursive: true })
    // The script tells its calls apart by the third and fourth arguments. Identification reads
    // `input.zip` and is answered with the format; the document is then read as `input.xlsx` or
    // the like and is answered by `script`. An argument pair that matches no branch prints
    // nothing.
    const program = `#!/bin/sh
      answer() { printf '{"text":"%s","limitations":["Partial."],"version":"1.2"}' "$1"; }
      case "$3 $4" in
        probe*) echo T16_EXTRACTION_PROBE_OK ;;
        extract*/input.zip) answer ${format} ;;
        extract*/input.${format}) ${script} ;;
      esac`
    // The execute permission is needed because the file is started as a program.
    writeFileSync(join(resourcesFolder, 'python/bin/python3'), program, { mode: 0o755 })
    return { resourcesFolder }
  }

  test('is read as what it is identified to be, whatever its name', async () => {
    const { bytes, ...facts } = await processAttachmentBytes(
      ZIP,
      'a.docx',
      shippedPython('xlsx', 'answer 租金'),
    )
    // The limitations are part of the returned bytes, after a blank line and a heading, as well as
    // in the extraction record.
    expect(bytes.toString()).toBe('租金\n\nEXTRACTION LIMITATIONS\nPartial.')
    expect(facts).toMatchObject({
      detectedMime: expect.stringMatching(/spreadsheetml.sheet$/),
      extension: 'txt',
      extraction: { tool: 'openpyxl', version: '1.2', limitations: ['Partial.'], sourceHash: sha256Hex(ZIP) },
    })
  })

  // The first two rows fail at identification and the others at reading. `odt` differs from
  // `unsupported` because it is no answer the identifier knows. The last row shows that a code
  // printed on stderr by a failing script reaches the caller.
  test.each([
    ['unsupported', '', 'ATTACHMENT_UNSUPPORTED_FORMAT'],
    ['odt', '', 'ATTACHMENT_EXTRACTION_FAILED'],
    ['docx', 'answer " "', 'ATTACHMENT_NO_TEXT'],
    ['docx', 'echo {', 'ATTACHMENT_EXTRACTION_FAILED'],
    ['docx', `echo '{"text":"a","version":"1","limitations":[1]}'`, 'ATTACHMENT_EXTRACTION_FAILED'],
    ['pptx', 'echo ATTACHMENT_EXTRACTION_LIMIT >&2; exit 1', 'ATTACHMENT_EXTRACTION_LIMIT'],
  ])('identified as %s and read by `%s` is refused', async (format, script, code) => {
    await expect(processAttachmentBytes(ZIP, 'a', shippedPython(format, script))).rejects.toThrow(
      `${code}: a`,
    )
  })

  // An ordinary failure rules out one candidate, so all three are tried and the result is that no
  // extractor is available. A timeout ends the search after the first, since the deadline is
  // shared by all of them.
  test.each([
    ['ATTACHMENT_EXTRACTION_FAILED', 'ATTACHMENT_EXTRACTOR_UNAVAILABLE', 3],
    ['ATTACHMENT_EXTRACTION_TIMEOUT', 'ATTACHMENT_EXTRACTION_TIMEOUT', 1],
  ] as const)('probes that end in %s give %s', async (probeCode, code, runs) => {
    const tried: string[] = []
    const run = (executable: string) => {
      tried.push(executable)
      return failing(probeCode)
    }
    // The scratch folder is empty, so no shipped runtime joins the list and only the three system
    // paths are tried.
    await expect(extractDocx('/a', farDeadline(), { run, resourcesFolder: scratchFolder() })).rejects.toThrow(
      code,
    )
    expect(tried).toEqual(
      ['/usr/bin/python3', '/opt/homebrew/bin/python3', '/usr/local/bin/python3'].slice(0, runs),
    )
  })
})

describe('a PDF', () => {
  /** The first tool is missing, the second misreads the probe, the third works. */
  function pdfTools(info: string, pages: readonly string[]): ExtractorSetting {
    return {
      run: async (executable, args) => {
        if (executable.startsWith('/opt')) return failing('ATTACHMENT_EXTRACTOR_UNAVAILABLE')
        const said = (stdout: string) => ({ stdout, stderr: '' })
        // The probe is written to a file of its own, so a call without `/a.pdf` must be a probe
        // call.
        const isProbe = !args.includes('/a.pdf')
        if (args[0] === '-v') return { stdout: '', stderr: 'version 24\nCopyright' }
        if (basename(executable) === 'pdfinfo') return said(isProbe ? 'Pages:   1\n' : info)
        // `/usr/local` answers with the wrong words and is passed over, which leaves `/usr/bin` as
        // the tool in use.
        if (isProbe) return said(executable.includes('local') ? 'noise' : 'T16_PDF_PROBE_83\n\f')
        // `args[3]` is the value after `-l`, the last page wanted. Every page ends with a form
        // feed, the last one too.
        return said(`${pages.slice(0, Number(args[3])).join('\f')}\f`)
      },
    }
  }

  test('is read up to page 20, and says what it left out', async () => {
    // The second of the 25 pages holds only a newline, so it is blank once trimmed.
    const pages = Array.from({ length: 25 }, (_, at) => (at === 1 ? '\n' : ` p${at + 1}\n`))
    // The title contains a line break and a false `Pages: 1`; the count of 25 must come from the
    // later line.
    const read = await extractPdf(
      '/a.pdf',
      farDeadline(),
      pdfTools('Title: x\nPages: 1\nPages:  25\nEncrypted: no\n', pages),
    )
    expect(read).toMatchObject({ executable: '/usr/bin/pdftotext', version: 'version 24' })
    expect(read.text).toMatch(
      /^\[page 1]\np1\n\n\[page 2]\n\[NO EXTRACTABLE TEXT: page content unread]\n.*\[page 20]\np20$/s,
    )
    // The first limitation is the fixed note about embedded text, so the comparison starts after
    // it.
    expect(read.limitations.slice(1)).toEqual([
      'Truncated: pages 21-25 unread (first 20 pages extracted).',
      'Page 2: no extractable text; visual content unread.',
    ])
  })

  test.each([
    ['Pages: 1\nEncrypted:  yes (print:no)', 'ATTACHMENT_EXTRACTION_FAILED'],
    ['Pages: 0', 'ATTACHMENT_EXTRACTION_FAILED'],
    ['Pages: 1', 'ATTACHMENT_NO_TEXT'],
  ])('of blank pages with %j is refused', async (info, code) => {
    await expect(extractPdf('/a.pdf', farDeadline(), pdfTools(info, [' ']))).rejects.toThrow(code)
  })

  test("the probe's table points at its objects", () => {
    const pdf = pdfProbeFixture().toString()
    // The pattern picks up the five entries marked `n` and the number after `startxref`; the free
    // entry is marked `f` and does not match. Each offset must land on the start of its object,
    // and the last one on the table.
    const offsets = [...pdf.matchAll(/(\d{10}) 00000 n \n|startxref\n(\d+)/g)].map(([, object, table]) =>
      Number(object ?? table),
    )
    expect(offsets.map((at) => pdf.slice(at, at + 4))).toEqual([
      '1 0 ',
      '2 0 ',
      '3 0 ',
      '4 0 ',
      '5 0 ',
      'xref',
    ])
  })
})

test('a text is cut only when it must be, at a line or a whole character', () => {
  // Together with its limitations block this text fills the cap of 262,144 bytes exactly, so one
  // more character forces a cut.
  const fitting = 'a'.repeat(262_144 - withLimitations('', ['L']).length)
  expect(boundExtraction(fitting, ['L']).limitations).toEqual(['L'])
  expect(boundExtraction(`${fitting}a`, ['L']).limitations[1]).toBe(
    'Truncated: only the first 256 KiB of 256 KiB of extracted text were pre-read (limit 256 KiB); the rest is unread.',
  )
  // Each 租 takes three bytes. Leads of one, two and three bytes shift the characters so that the
  // cut meets each possible position within one. The early line break must also be ignored, or
  // almost no text would be left.
  for (const lead of ['\n', 'a\n', 'aa\n']) {
    expect(boundExtraction(lead + '租'.repeat(99_999), []).text.at(-1)).toBe('租')
  }
  // The break at 200,000 lies past the middle of what fits, so the text ends there and the second
  // line is dropped whole.
  const line = 'a'.repeat(200_000)
  expect(boundExtraction(`${line}\n${line}`, []).text).toHaveLength(line.length)
})
