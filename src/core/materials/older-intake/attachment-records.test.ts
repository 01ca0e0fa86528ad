/*
 * Tests the folder manifest and the two schemas that embed it, an attachment record and a turn
 * item. The manifests come from `manifestOf`, which measures its own rendered text, so each one
 * starts with a matching size and a test breaks only what it means to. Failures are compared as
 * full lists of path and message, so an additional issue fails a test too.
 */
import { expect, test } from 'vitest'
import type { z } from 'zod'
import { attachmentRecordSchema, attachmentTurnItemSchema } from './attachment-records'
import {
  type FolderManifest,
  folderManifestSchema,
  folderPathIsSafe,
  renderFolderManifestText,
  utf8ByteLength,
} from './folder-manifest'

/**
 * In the text the listing appears under `files`, and the keys have a fixed order without spaces.
 */
const EMPTY_TEXT =
  '{"type":"folder_manifest","name":"D","files":[],"summaries":[],"omitted":{"credential":0,"ignored":0,"hidden":0,"symlink":0,"unsupported":0,"error":{"permission":0,"vanished":0,"typeChanged":0,"io":0},"limit":{"depth":0,"fileCount":0,"folderPayloadBytes":0,"entryBudget":0,"deadline":0}},"cutoff":{"fileCount":false,"entryBudget":false,"deadline":false,"fsError":{"permission":false,"vanished":false,"typeChanged":false,"io":false}}}'

/** Every key stands in another place than in the canonical text. */
function manifestOf(listing: string[], summaries: Record<string, string> = {}): FolderManifest {
  const limit = { deadline: 0, entryBudget: 0, folderPayloadBytes: 0, fileCount: 0, depth: 0 }
  const error = { io: 0, typeChanged: 0, vanished: 0, permission: 0 }
  const fsError = { io: false, typeChanged: false, vanished: false, permission: false }
  const content = {
    cutoff: { fsError, deadline: false, entryBudget: false, fileCount: false },
    omitted: { limit, error, unsupported: 0, symlink: 0, hidden: 0, ignored: 0, credential: 0 },
    summaries,
    listing,
  }
  // The size is measured with the name `D`, so the manifest fits only an owner displayed under
  // that name.
  const payloadUtf8Bytes = utf8ByteLength(renderFolderManifestText('D', content))
  return { ...content, manifestVersion: 'v1', payloadUtf8Bytes }
}

const issuesOf = (schema: z.ZodType, value: unknown) =>
  schema.safeParse(value).error?.issues.map(({ path, message }) => `${path.join('.')}: ${message}`) ?? []

test('the canonical text follows the schema and the listing, not the order of keys', () => {
  expect(renderFolderManifestText('D', manifestOf([]))).toBe(EMPTY_TEXT)
  // The summaries are given in reverse and must come out in listing order. `constructor` has none
  // of its own, and must not pick up the property that every plain object inherits.
  expect(renderFolderManifestText('D', manifestOf(['a', 'constructor', 'é'], { é: '2', a: '1' }))).toContain(
    '"summaries":[{"path":"a","summary":"1"},{"path":"é","summary":"2"}]',
  )
})

test('only relative paths in their one spelling are safe', () => {
  const safe = ['a/b', 'a b/c.txt', 'é/x']
  const unsafe = ['', '/a', 'a/', 'a//b', './a', 'a/../b', 'C:x', 'a\\b', 'a\0']
  // The filter keeps order, so equality means that every safe path passed and no unsafe one did.
  expect([...safe, ...unsafe].filter(folderPathIsSafe)).toEqual(safe)
})

const OUT_OF_ORDER = 'listing.1: folder manifest paths must use strict UTF-8 byte order'

// The first row tells byte order from JavaScript's string order: U+FFFF starts with byte EF and
// the emoji with F0, but in UTF-16 the emoji's first unit, D83D, sorts before FFFF. A repeated
// path breaks both uniqueness and strict order.
test.each<[string[], Record<string, string>, string[]]>([
  [['B', 'a', 'ab', 'é', '\uffff', '😀'], { a: 'x' }, []],
  [['c', 'b', 'a'], {}, [OUT_OF_ORDER]],
  [['a', 'a'], {}, ['listing: folder manifest paths must be unique', OUT_OF_ORDER]],
  [['a'], { b: 'x' }, ['summaries.b: folder summary path must be listed']],
  [['a'], { '../a': 'x' }, ['summaries.../a: folder manifest path must be normalized and relative']],
])('a manifest of %j with summaries %j', (listing, summaries, issues) => {
  expect(issuesOf(folderManifestSchema, manifestOf(listing, summaries))).toEqual(issues)
})

test('a record and a turn item must agree with their manifest', () => {
  const manifest = manifestOf(['é'])
  const record = {
    id: crypto.randomUUID(),
    kind: 'folder',
    displayName: 'D',
    sourcePath: '/D',
    sizeBytes: 1,
    fileCount: 1,
    copiedFileCount: 0,
    folderManifest: manifest,
  }
  expect(issuesOf(attachmentRecordSchema, record)).toEqual([])
  // `É` takes two bytes where `D` takes one, so the new name alone makes the stored size wrong.
  expect(
    issuesOf(attachmentRecordSchema, { ...record, kind: 'file', displayName: 'É', fileCount: undefined }),
  ).toEqual([
    'folderManifest: only folder attachments may carry a folder manifest',
    'copiedFileCount: only folder attachments may carry a copied file count',
    'fileCount: folder fileCount must equal the frozen manifest listing length',
    'folderManifest.payloadUtf8Bytes: folder payloadUtf8Bytes must equal the rendered UTF-8 size',
  ])

  const item = { kind: 'folder', displayName: 'Renamed' }
  expect(issuesOf(attachmentTurnItemSchema, { ...item, manifest: null })).toEqual([])
  // The key itself is required: null says that there is no manifest, but leaving it out is an
  // issue.
  expect(issuesOf(attachmentTurnItemSchema, item)).toHaveLength(1)
  expect(issuesOf(attachmentTurnItemSchema, { ...item, manifest })).toEqual([
    'manifest.payloadUtf8Bytes: folder payloadUtf8Bytes must match displayName and manifest',
  ])
})
