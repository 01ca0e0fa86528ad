/*
 * Drives the picture tools of macOS, and the reading and fitting built on them, against scripted
 * programs that replay prepared answers and record each run. Several scripts hand out their
 * answers in turn, so the order of calls in the tested code decides which step gets which output.
 * Reading goes from measuring through the copies to recognition, and fitting goes down a ladder of
 * JPEG conversions. The last tests cover the remembered list of formats and the parsing of
 * Spotlight's output.
 */
import { writeFileSync } from 'node:fs'
import { describe, expect, test } from 'vitest'
import {
  exifBlock,
  exifSegment,
  JPEG_FRAME,
  JPEG_SCAN,
  jpegOf,
  plainPng,
} from '../../../../../test/support/materials/pictures'
import { sampleFile } from '../../../../../test/support/materials/sample-files'
import { type ScriptedProgram, scriptedMac } from '../../../../../test/support/materials/scripted-mac'
import { farDeadline } from '../../../../../test/support/patience'
import { fitPicture, hygienePictures } from '../../pictures/fit-picture'
import { OCR_NOTE, readChatImage } from '../../pictures/read-image'

const SMALL = plainPng()
/**
 * Too large to be used as it is: with no time left, `fitPicture` returns `SMALL` unchanged but
 * gives null for this one.
 */
const LARGE = plainPng({ bytes: 1_050_001 })
const SIZE_QUERY = '/usr/bin/sips -g pixelWidth -g pixelHeight'

/** Tells that size, and writes the outputs in turn; null is a conversion that fails. */
function sips(width: number, height: number, ...outputs: (Buffer | null)[]): ScriptedProgram {
  // A size query is answered before the queue is touched, so it uses up no output. Once the queue
  // is empty, each further conversion writes `SMALL`.
  return (args) => {
    if (args[0] === '-g') return { stdout: `/a.png\n  pixelWidth: ${width}\n  pixelHeight: ${height}\n` }
    // The default replaces only undefined, so a null in the queue survives and becomes the failure
    // with exit code 13.
    const [output = SMALL] = outputs.splice(0, 1)
    if (output === null) return { exitCode: 13 }
    writeFileSync(args.at(-1) ?? '', output)
    return {}
  }
}

const replying = (reply: unknown) => () => ({ stdout: `${JSON.stringify(reply)}\n` })

describe('reading a picture', () => {
  // The picture is larger than both limits, so the copy for recognition is asked for at 4096 and
  // the small one at 1568. Blank lines vanish from the text and the rest are trimmed.
  test('measures, makes both copies, checks the small one and has the large one read', async () => {
    const mac = scriptedMac({
      sips: sips(6000, 3000),
      osascript: replying({ ok: true, lines: [' Rent ', '', '租金'] }),
    })
    const limitations = [OCR_NOTE, 'Animated images: only the first frame is read.']
    expect(await readChatImage(SMALL, 'gif', farDeadline(), mac.tools)).toEqual({
      text: ['Rent\n租金\n\nEXTRACTION LIMITATIONS', ...limitations].join('\n'),
      tool: 'macos-vision',
      limitations,
      image: SMALL,
    })
    // The small copy is made from `ocr.png`, not from the input, so the conversions must run in
    // this order. The small copy is then decoded once more before recognition starts.
    expect(mac.commands()).toEqual([
      `${SIZE_QUERY} input.gif`,
      '/usr/bin/sips -s format png --resampleHeightWidthMax 4096 input.gif --out ocr.png',
      '/usr/bin/sips -s format png --resampleHeightWidthMax 1568 ocr.png --out seat.png',
      '/usr/bin/sips -s format png source.png --out decoded.png',
      '/usr/bin/osascript -l JavaScript -e <script>',
    ])
    // `toEqual` allows no further key, so this also shows that no other variable of the parent
    // process reaches the script.
    const [PATH, HOME] = [expect.any(String), expect.any(String)]
    expect(mac.runs.at(-1)?.env).toEqual({
      PATH,
      HOME,
      KESTRANE_OCR_PATH: expect.stringMatching(/\/ocr\.png$/),
    })
  })

  // The second case has `ftyp` at byte 4, where HEIF and AVIF files carry it, and the third is
  // UTF-16 with a byte order mark. Both must still be recognised as SVG.
  test.each([
    Buffer.from('<svg><image href="file:///secret.png"/></svg>'),
    Buffer.from('<!--ftyp--><svg/>'),
    Buffer.from('\ufeff<svg/>', 'utf16le'),
  ])('an SVG under the name of another format reaches no converter: case %#', async (svg) => {
    const mac = scriptedMac({ sips: sips(30, 20), osascript: replying({ ok: true, lines: [] }) })
    await expect(readChatImage(svg, 'png', farDeadline(), mac.tools)).rejects.toThrow(
      'ATTACHMENT_EXTRACTION_FAILED',
    )
    // Not even the size query may run, since sips would already open the file for it.
    expect(mac.runs).toEqual([])
  })

  // 8000 × 8000 is 64,000,000 pixels, which is still accepted; the table of failures below has one
  // pixel more. A reply of `ok: false` without a reason also counts as valid.
  test.each([{ ok: true, lines: [' '] }, { ok: false }])('%j is a picture without text', async (reply) => {
    const { tools } = scriptedMac({ sips: sips(8000, 8000), osascript: replying(reply) })
    expect(await readChatImage(SMALL, 'png', farDeadline(), tools)).toMatchObject({ text: '', image: SMALL })
  })

  // The same timeout is an error by default. With `mayLackText` the picture comes back with empty
  // text, marked as partial, and the last limitation tells why.
  test('an engine that is too slow costs a picture its text only where it may lack it', async () => {
    const { tools } = scriptedMac({ sips: sips(2, 1), osascript: () => ({ timedOut: true, exitCode: null }) })
    await expect(readChatImage(SMALL, 'png', farDeadline(), tools)).rejects.toThrow('EXTRACTION_TIMEOUT')
    const { limitations, ...reading } = await readChatImage(SMALL, 'png', farDeadline(), tools, {
      mayLackText: true,
    })
    expect(reading).toMatchObject({ text: '', image: SMALL, partial: true })
    expect(limitations?.at(-1)).toMatch(/^There was no time/)
  })

  test('a tall one is cut by the child, and what there was no time for is named', async () => {
    const parts = ['1', '2', '3'].map((part) => ({ ocr: `/ocr-${part}.png`, seat: sampleFile('lease.png') }))
    // The null stands for a timeout at part 2. Part 3 must still be tried, so the text joins the
    // lines of parts 1 and 3.
    const replies = [{ ok: true, lines: ['Rent'] }, null, { ok: true, lines: ['租金'] }]
    const mac = scriptedMac({
      sips: sips(1000, 6000),
      // The child leaves its reply in the file that its last argument names, under the key
      // `result`.
      node: (args) => {
        writeFileSync(args.at(-1) ?? '', JSON.stringify({ result: parts }))
        return {}
      },
      osascript: () => {
        const reply = replies.shift()
        return reply ? { stdout: JSON.stringify(reply) } : { timedOut: true, exitCode: null }
      },
    })
    const { text, partial, pictures } = await readChatImage(SMALL, 'png', farDeadline(), mac.tools)
    expect(text).toMatch(/^Rent\n租金\n/)
    expect(text).toMatch(/no time to recognise the text in part 2 of 3\.$/)
    expect(partial).toBe(true)
    expect(pictures?.map(({ label }) => label)).toEqual(['part 1 of 3', 'part 2 of 3', 'part 3 of 3'])
    // Runs without this variable add nothing, so the list holds just the recognitions: one for
    // each part, in order.
    expect(mac.runs.flatMap(({ env = {} }) => env['KESTRANE_OCR_PATH'] ?? [])).toEqual(
      parts.map(({ ocr }) => ocr),
    )
  })

  // No `node` program is scripted here, so the cut fails. The picture is then read in one piece
  // and has no list of parts.
  test('a tall one that the child cannot cut is read whole', async () => {
    const { tools } = scriptedMac({
      sips: sips(1000, 6000),
      osascript: replying({ ok: true, lines: ['Rent'] }),
    })
    const { text, image, pictures } = await readChatImage(SMALL, 'png', farDeadline(), tools)
    expect([text.split('\n')[0], image, pictures]).toEqual(['Rent', SMALL, undefined])
  })

  // A program left out of the record cannot be started, which gives the two UNAVAILABLE cases. In
  // the size case the queued output is null, and the expected code is still the limit, not a
  // failed conversion. In the decode case the third output is 3 pixels wide and does not match the
  // copy it was made from.
  test.each<[string, string, Record<string, ScriptedProgram>]>([
    ['a pixel too many', 'EXTRACTION_LIMIT', { sips: sips(64_000_001, 1, null) }],
    ['no height', 'EXTRACTION_FAILED', { sips: () => ({ stdout: 'pixelWidth: 4' }) }],
    ['no converter', 'EXTRACTOR_UNAVAILABLE', {}],
    [
      'a copy that decodes to another size',
      'EXTRACTION_FAILED',
      { sips: sips(2, 1, SMALL, SMALL, plainPng({ width: 3 })) },
    ],
    ['no engine', 'EXTRACTOR_UNAVAILABLE', { sips: sips(2, 1) }],
    [
      'a line that is no text',
      'EXTRACTION_FAILED',
      { sips: sips(2, 1), osascript: replying({ ok: true, lines: [1] }) },
    ],
  ])('%s: %s', async (_, code, programs) => {
    await expect(readChatImage(SMALL, 'png', farDeadline(), scriptedMac(programs).tools)).rejects.toThrow(
      `ATTACHMENT_${code}`,
    )
  })

  // A relative path and one with a line break are turned down before any program starts, hence the
  // duration of 0.
  test.each(['a.png', '/a\n.png'])('the path %j starts nothing', async (path) => {
    const { tools, runs } = scriptedMac({})
    expect(await tools.recognizeText(path)).toMatchObject({ reason: 'file_missing', durationMs: 0 })
    expect(runs).toEqual([])
  })
})

describe('fitting', () => {
  // `edge` names the rung in the output file, while `asked` is the size given to sips. They differ
  // when the picture is smaller than the rung: at a long side of 1400, the rung of 1568 asks for
  // 1400.
  const rung = (edge: number, quality: number, asked = edge) =>
    `/usr/bin/sips -s format jpeg -s formatOptions ${quality} --resampleHeightWidthMax ${asked} input.png --out fit-${edge}-${quality}.jpg`

  // The first output is the upright copy, and the next three answer the rungs. Two are still too
  // large; the third fits but carries an Exif segment, which must be gone from the result.
  test('turns first, then goes down the ladder without enlarging, and cleans what comes out', async () => {
    const lying = jpegOf(exifSegment(exifBlock(7)), JPEG_FRAME, JPEG_SCAN)
    const mac = scriptedMac({ sips: sips(900, 1400, LARGE, LARGE, LARGE, lying) })
    expect(await fitPicture(lying, mac.tools, farDeadline())).toEqual(jpegOf(JPEG_FRAME, JPEG_SCAN))
    expect(mac.commands()).toEqual([
      '/usr/bin/sips --rotate 90 --flip horizontal -s format jpeg -s formatOptions 90 input.png --out upright.jpg',
      `${SIZE_QUERY} input.png`,
      ...[rung(1568, 80, 1400), rung(1568, 65, 1400), rung(1280, 65)],
    ])
  })

  // After the null no lower rung is tried. The middle picture is left out, as is the `image` that
  // is no picture, while the other two keep their labels and order.
  test('a failed conversion ends the ladder, and costs the reading only that picture', async () => {
    const mac = scriptedMac({ sips: sips(2000, 2000, null) })
    const pictures = [SMALL, LARGE, SMALL].map((png, index) => ({ label: `page ${index + 1}`, png }))
    const reading = { text: 'a', tool: 'b' }
    expect(
      await hygienePictures({ ...reading, image: Buffer.from('none'), pictures }, mac.tools, farDeadline()),
    ).toEqual({
      ...reading,
      pictures: [pictures[0], pictures[2]],
    })
    expect(mac.commands()).toEqual([`${SIZE_QUERY} input.png`, rung(1568, 80)])
  })

  test('past the deadline only a picture that fits as it is comes out', async () => {
    const { tools, runs } = scriptedMac({ sips: sips(2, 1) })
    expect([await fitPicture(SMALL, tools, 0), await fitPicture(LARGE, tools, 0), runs]).toEqual([
      SMALL,
      null,
      [],
    ])
  })
})

// The failed first answer is not kept, so the second call asks again; the third is answered from
// memory, which makes two commands. `jpe` is refused although `jpeg` is listed, because whole
// words are compared.
test('the list of formats is asked for until it has been had once', async () => {
  const answers = [{ exitCode: 1 }, { stdout: 'public.avif   AVIF \npublic.jpeg jpeg Writable' }]
  const { tools, commands } = scriptedMac({ sips: () => answers.shift() })
  const decodes = (extension: string) => tools.systemDecodes(extension, farDeadline())
  expect([await decodes('avif'), await decodes('avif'), await decodes('jpe')]).toEqual([false, true, false])
  expect(commands()).toEqual(Array(2).fill('/usr/bin/sips --formats'))
})

// In the first case two escaped surrogates join into one emoji, and `\U12` has too few digits for
// an escape, so only its backslash goes. The 9,000 characters of the second exceed one slice of
// 8,192 pieces. In the third the last quote is escaped, so the text never ends and counts as none.
test.each([
  [String.raw`kMDItemTextContent = "caf\U00e9 \"x\"\n\\\Ud83d\Ude00\U12"; b = "c"`, 'café "x"\n\\😀U12'],
  [`kMDItemTextContent = "${'\\U79df'.repeat(9_000)}"`, '租'.repeat(9_000)],
  [String.raw`kMDItemTextContent = "open\"`, ''],
  ['kMDItemTitle = "a"', ''],
])('the text that Spotlight indexes, on whichever stream it comes, case %#', async (printed, text) => {
  for (const stream of ['stderr', 'stdout']) {
    const { tools } = scriptedMac({ mdimport: () => ({ [stream]: printed }) })
    expect(await tools.previews?.spotlightText('/a.xls', farDeadline(), 1_000_000)).toBe(text)
  }
})
