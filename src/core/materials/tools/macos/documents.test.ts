/*
 * Checks the document tools of macOS without starting a program. A fake runner either prints a
 * fixed reply or evaluates the PDF script itself in a `node:vm` context, where plain objects take
 * the place of PDFKit and Foundation. The path and the limit thus travel through the environment
 * as in a real run, and the script, the check of its reply and the layout of form fields are
 * exercised together.
 */
import { runInNewContext } from 'node:vm'
import { expect, test, vi } from 'vitest'
import { farDeadline } from '../../../../../test/support/patience'
import type { BoundedRunner, BoundedRunRequest } from '../runners/bounded-run'
import { macosDocumentTools } from './documents'

/**
 * Whatever `print` returns becomes the stdout of a run that ended with exit code 0, so a refusal
 * in these tests comes from the content of the output.
 */
function printing(print: (request: BoundedRunRequest) => string) {
  const ended = { exitCode: 0, signal: null, timedOut: false, stderr: '', durationMs: 1 }
  const runner = vi.fn<BoundedRunner>(async (request) => ({ ...ended, stdout: print(request) }))
  return { runner, tools: macosDocumentTools(runner) }
}

/** Runs the script itself, over as much of the system's bridge as it uses. */
function withPdfKit(pages: readonly (string | object | undefined)[], isLocked = false) {
  const isNil = () => false
  const pdf = {
    isNil,
    isLocked,
    pageCount: String(pages.length),
    // A string or undefined becomes a page without annotations, which the script returns as plain
    // text. An object is spread so that it can bring its own annotations, rotation and character
    // boxes.
    pageAtIndex: (at: number) => {
      const page = pages[at]
      return { isNil, ...(typeof page === 'object' ? page : { string: page }) }
    },
  }
  // The script is the fourth argument, after `-l JavaScript -e`. The value of its last expression,
  // the JSON reply, is what stdout receives.
  return printing(({ args, env }) =>
    runInNewContext(args[3] ?? '', {
      ObjC: { import: () => {}, unwrap: (value: unknown) => value },
      $: {
        NSProcessInfo: { processInfo: { environment: { objectForKey: (name: string) => env?.[name] } } },
        NSFileManager: { defaultManager: { fileExistsAtPath: (path: string) => path === '/a.pdf' } },
        NSURL: { fileURLWithPath: String },
        PDFDocument: { alloc: { initWithURL: () => pdf } },
      },
    }),
  )
}

// With a limit of 3, the first page adds 0 characters and the second adds 3, so the loop stops
// before 'unread' while the count still says 3. The output allowance is 8 × 3 + 1,048,576 =
// 1,048,600 bytes.
test('PDFKit is asked for pages up to the limit, and radicals become ideographs', async () => {
  const { runner, tools } = withPdfKit([undefined, '\u2f00\u2ec5\u2e80', 'unread'])
  expect(await tools.pdfPages('/a.pdf', farDeadline(), 3)).toEqual({
    count: 3,
    pages: ['', '一见\u2e80'],
    filledIn: {},
  })
  expect(runner.mock.lastCall?.[0]).toMatchObject({
    executable: '/usr/bin/osascript',
    args: ['-l', 'JavaScript', '-e', expect.any(String)],
    maxOutputBytes: 1_048_600,
  })
})

test('what is filled into a form stands beside its label, and no password is read', async () => {
  const rectOf = (x: number, y: number, width: number) => ({ origin: { x, y }, size: { width, height: 10 } })
  const field = (widgetFieldType: string, x: number, rest: object) => ({
    type: 'Widget',
    shouldDisplay: true,
    bounds: rectOf(x, 10, 30),
    widgetFieldType,
    ...rest,
  })
  const page = {
    string: 'Rent\nPaid',
    rotation: 0,
    // The line end at index 4 counts with "Rent" at height 10, and "Paid" lies at height 30.
    // Heights grow upwards, so "Paid" is expected first although the page's own text has it
    // second.
    characterBoundsAtIndex: (at: number) => rectOf(6 * (at % 5), at < 5 ? 10 : 30, 6),
    annotations: [
      field('/Tx', 30, { widgetStringValue: '250' }),
      field('/Tx', 60, { widgetStringValue: 'secret', isPasswordField: true }),
      { ...field('/Btn', 30, { widgetControlType: 2, buttonWidgetState: 1 }), bounds: rectOf(30, 30, 10) },
    ],
  }
  const { tools } = withPdfKit([page])
  expect((await tools.pdfPages('/a.pdf', farDeadline(), 3)).pages).toEqual(['Paid [x]\nRent 250'])
})

// Only the reason `encrypted` has a place in the reply's schema. A missing file, a count of 0 and
// a reply that cannot be parsed all end in the general extraction error.
test.each([
  ['a locked file', withPdfKit(['a'], true), '/a.pdf', 'encrypted'],
  ['a missing file', withPdfKit(['a']), '/b.pdf', 'FAILED'],
  ['a file without pages', withPdfKit([]), '/a.pdf', 'FAILED'],
  ['a reply that is no JSON', printing(() => 'execution error'), '/a.pdf', 'FAILED'],
])('%s is not read', async (_, { tools }, path, message) => {
  await expect(tools.pdfPages(path, farDeadline(), 10)).rejects.toThrow(message)
})

// The fake prints its own command line, so the text returned is the command to compare.
test('textutil is told to load nothing that a document points at', async () => {
  const { tools } = printing(({ executable, args }) => [executable, ...args].join(' '))
  expect(await tools.documentText('/a.rtf', 'rtf', farDeadline(), 1_000)).toBe(
    '/usr/bin/textutil -noload -nostore -convert txt -encoding UTF-8 -stdout /a.rtf',
  )
})
