import { runInNewContext } from 'node:vm'
import { expect, test, vi } from 'vitest'
import { farDeadline } from '../../../../../test/support/patience'
import type { BoundedRunner, BoundedRunRequest } from '../runners/bounded-run'
import { macosDocumentTools } from './documents'

function printing(print: (request: BoundedRunRequest) => string) {
  const ended = { exitCode: 0, signal: null, timedOut: false, stderr: '', durationMs: 1 }
  const runner = vi.fn<BoundedRunner>(async (request) => ({ ...ended, stdout: print(request) }))
  return { runner, tools: macosDocumentTools(runner) }
}

/** Runs the script itself, over as much of the system's bridge as it uses. */
function withPdfKit(pages: readonly (string | undefined)[], isLocked = false) {
  const isNil = () => false
  const pdf = {
    isNil,
    isLocked,
    pageCount: String(pages.length),
    pageAtIndex: (at: number) => ({ isNil, string: pages[at] }),
  }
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

test('PDFKit is asked for pages up to the limit, and radicals become ideographs', async () => {
  const { runner, tools } = withPdfKit([undefined, '\u2f00\u2ec5\u2e80', 'unread'])
  expect(await tools.pdfPages('/a.pdf', farDeadline(), 3)).toEqual({ count: 3, pages: ['', '一见\u2e80'] })
  expect(runner.mock.lastCall?.[0]).toMatchObject({
    executable: '/usr/bin/osascript',
    args: ['-l', 'JavaScript', '-e', expect.any(String)],
    maxOutputBytes: 1_048_600,
  })
})

test.each([
  ['a locked file', withPdfKit(['a'], true), '/a.pdf', 'encrypted'],
  ['a missing file', withPdfKit(['a']), '/b.pdf', 'FAILED'],
  ['a file without pages', withPdfKit([]), '/a.pdf', 'FAILED'],
  ['a reply that is no JSON', printing(() => 'execution error'), '/a.pdf', 'FAILED'],
])('%s is not read', async (_, { tools }, path, message) => {
  await expect(tools.pdfPages(path, farDeadline(), 10)).rejects.toThrow(message)
})

test('textutil is told to load nothing that a document points at', async () => {
  const { tools } = printing(({ executable, args }) => [executable, ...args].join(' '))
  expect(await tools.documentText('/a.rtf', 'rtf', farDeadline(), 1_000)).toBe(
    '/usr/bin/textutil -noload -nostore -convert txt -encoding UTF-8 -stdout /a.rtf',
  )
})
