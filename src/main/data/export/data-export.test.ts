/*
 * Runs exports against files on disk and compares the written text, the answer and the names that
 * are left afterwards. Each test builds a profile through one helper, saves questions into it and
 * starts the export with the dependencies that it wants to change. Failures come from a file port
 * that refuses one operation, or from a read that never ends, which stands for a killed process.
 * After such a kill the tests run the cleanup of the next start and check which files it takes.
 */
import { randomUUID } from 'node:crypto'
import { mkdirSync, readFileSync, renameSync, symlinkSync } from 'node:fs'
import { describe, expect, it, test, vi } from 'vitest'
import { dataProfile, failingPort } from '../../../../test/support/data-profile'
import { bareView } from '../../../../test/support/questions/question-view'
import { ChatQuestionStore } from '../../../core/chat/store/question-store'
import { createExportLabels } from '../labels'
import { createDataExport, type DataExportDeps, idHash } from './data-export'
import { checkedSavePath } from './save-path'
import { removeUnfinishedExports } from './unfinished'

/**
 * Month 2 is March. Half past midnight is still 8 March in UTC wherever the local zone is more
 * than half an hour ahead, so a proposed name built from the UTC date would differ there.
 */
const NOW = new Date(2026, 2, 9, 0, 30).getTime()
const HEAD = `{"schemaVersion":1,"exportedAtMs":${NOW},"conversations":[\n`
const idOf = (character: string) => character.repeat(36)
const listed = (name: string, reason: string) => ({ idHash: idHash(name), reason })

function library() {
  const profile = dataProfile([])
  const { userData, fs, at, put } = profile
  return {
    ...profile,
    // The fixed fields are written in the reverse of their exported order and with an `eventSeq`,
    // so that both the ordering and the dropping of keys show in the result. They come after
    // `more` and win over it.
    save: (questionId: string, more = {}) =>
      put(
        `chat/${questionId}/question.json`,
        JSON.stringify({ eventSeq: 3, ...more, versions: [], run: {}, snapshot: {}, title: 'T', questionId }),
      ),
    exported: () => readFileSync(at('out.json'), 'utf8'),
    exportAll: (changes: Partial<DataExportDeps> = {}) =>
      createDataExport({
        userData,
        fs,
        store: new ChatQuestionStore(userData),
        pickSavePath: async () => at('out.json'),
        isClearPending: () => false,
        isQuitting: () => false,
        labels: createExportLabels(() => 'en'),
        now: () => NOW,
        randomId: randomUUID,
        yieldToLoop: async () => {},
        ...changes,
      }).exportAll({ window: null }),
  }
}

test('the file holds a line for each question, by name, with the kept keys in their order', async () => {
  const { save, put, exportAll, exported } = library()
  // One entry with a stale text, one without an id, one whose id would climb out of its folder,
  // and one that is no object. The last three are no reading failures, so the export still ends as
  // "done".
  const materials = [{ id: 'M1', text: 'old', title: 'a' }, { id: null }, { id: '../M1' }, null]
  save(idOf('a'), { origin: 'x', failure: null, materials })
  save(idOf('9'), { materials: [] })
  put(`chat/${idOf('a')}/materials/M1.txt`, '租约\n"2"')
  // The folder store's file, a damaged copy and a temporary one. Taken for questions, they would
  // be listed as skipped and the status would be "partial".
  for (const name of ['', '.corrupt-5-1', '.12.00000000-0000-4000-8000-000000000000.tmp'])
    put(`chat/folders.json${name}`)

  expect(await exportAll()).toEqual({ status: 'done', conversations: 2 })
  const start = (id: string) => `{"questionId":"${id}","title":"T","snapshot":{},"run":{},"versions":[]`
  expect(exported()).toBe(
    `${HEAD}${start(idOf('9'))},"materials":[]},\n${start(idOf('a'))},"failure":null,"materials":[` +
      '{"id":"M1","text":"租约\\n\\"2\\"","title":"a"},{"id":null,"text":null},{"id":"../M1","text":null},null],' +
      '"origin":"x"}\n]}\n',
  )
})

test('all that a question shows is in the file', async () => {
  const { put, exportAll, exported } = library()
  const view = bareView({ questionId: idOf('a'), materials: [], seatSwitches: [] })
  put(`chat/${idOf('a')}/question.json`, JSON.stringify({ ...view, eventSeq: 3 }))
  await exportAll()
  expect(JSON.parse(exported()).conversations).toEqual([view])
})

test('a text that is written in many pieces comes out as if it were written in one', async () => {
  const { save, put, exportAll, exported } = library()
  // The leading "x" puts the first half of each emoji at an odd index. The first cut, after 131072
  // units, then falls between two halves, and that piece must take one unit more.
  const text = `x${'😀'.repeat(200_000)}"\n`
  save(idOf('a'), { materials: [{ id: 'M1' }] })
  put(`chat/${idOf('a')}/materials/M1.txt`, text)
  await exportAll()
  expect(exported().endsWith(`"materials":[{"id":"M1","text":${JSON.stringify(text)}}]}\n]}\n`)).toBe(true)
})

test('without questions the file is whole and empty; its proposed name has the local day', async () => {
  const { exportAll, exported, at } = library()
  const pickSavePath = vi.fn<DataExportDeps['pickSavePath']>(async () => at('out.json'))
  expect(await exportAll({ pickSavePath })).toEqual({ status: 'done', conversations: 0 })
  expect(pickSavePath.mock.lastCall?.[0].defaultPath).toBe('my-data-export-2026-03-09.json')
  expect(exported()).toBe(`${HEAD}]}\n`)
})

test('what cannot be read is listed by a hash, and no link brings another file in', async () => {
  const { save, put, at, exportAll, exported } = library()
  put('private/question.json', 'a secret')
  put('chat/.DS_Store')
  symlinkSync(at('private'), at(`chat/${idOf('1')}`))
  for (const character of '23') mkdirSync(at(`chat/${idOf(character)}`))
  symlinkSync(at('private/question.json'), at(`chat/${idOf('3')}/question.json`))
  put(`chat/${idOf('4')}/question.json`, '{"cut')
  // Neither text can be read, M1 being a link and M2 absent. The question is still written, with
  // null texts, so it counts as a conversation and is listed once as unreadable.
  save(idOf('5'), { materials: [{ id: 'M1' }, { id: 'M2' }] })
  mkdirSync(at(`chat/${idOf('5')}/materials`))
  symlinkSync(at('private/question.json'), at(`chat/${idOf('5')}/materials/M1.txt`))

  expect(await exportAll()).toEqual({
    status: 'partial',
    conversations: 1,
    skipped: [
      listed('.DS_Store', 'bad_name'),
      listed(idOf('1'), 'not_a_directory'),
      listed(idOf('2'), 'missing_file'),
      listed(idOf('3'), 'not_regular_file'),
    ],
    unreadable: [listed(idOf('4'), 'unclassified'), listed(idOf('5'), 'material_unreadable')],
  })
  expect(JSON.parse(exported()).conversations[0].materials).toEqual([
    { id: 'M1', text: null },
    { id: 'M2', text: null },
  ])
})

// A refused "lstat" does not stop the run but makes each question unreadable, so the reason is
// that none could be written. The steps from "write" to "rename" share one reason.
test.each([
  ['create', 'create_temp'],
  ['readdir', 'readdir'],
  ['lstat', 'all_unreadable'],
  ['write', 'write'],
  ['sync', 'write'],
  ['close', 'write'],
  ['rename', 'write'],
])('when "%s" fails, the old file stays and nothing is left beside it', async (refused, reason) => {
  const { save, put, fs, left, exportAll, exported } = library()
  save(idOf('a'))
  put('out.json', 'the old export')
  const before = left()
  const result = await exportAll({ fs: failingPort(fs, (operation) => operation === refused) })
  expect(result).toMatchObject({ status: 'failed', phase: 'export', reason })
  expect([exported(), left()]).toEqual(['the old export', before])
})

test('a quit ends an export in the middle, and leaves nothing of it', async () => {
  const { save, left, exportAll } = library()
  for (const character of 'abc') save(idOf(character))
  const before = left()
  let read = 0
  const onProgress = () => {
    read += 1
  }
  // Each write first asks whether the application is quitting. After two questions the comma
  // before the third is refused, so the progress count stays at 2.
  expect(await exportAll({ onProgress, isQuitting: () => read === 2 })).toMatchObject({ reason: 'quitting' })
  expect([read, left()]).toEqual([2, before])
})

describe('the next start after an export that was killed', () => {
  /** Runs an export that never ends, and names the file that it has begun. */
  async function killed() {
    const profile = library()
    const { save, put, at, left, exportAll } = profile
    save(idOf('a'))
    save(idOf('b'))
    put('disk/other')
    const before = left()
    await new Promise<void>((reached) => {
      // Reading the second question hangs for good, when the first is already in the partial file.
      // The export reaches neither its own cleanup nor its answer, as after a kill.
      const lstat = (path: string) => {
        if (!path.includes(idOf('b'))) return profile.fs.lstat(path)
        reached()
        return new Promise<never>(() => {})
      }
      void exportAll({ fs: { ...profile.fs, lstat }, pickSavePath: async () => at('disk/out.json') })
    })
    const partial = left().find((name) => name.endsWith('.partial')) ?? ''
    return { ...profile, before, partial }
  }

  it('removes what it has written', async () => {
    const { at, fs, userData, left, before, partial } = await killed()
    expect(readFileSync(at(partial), 'utf8')).toContain(idOf('a'))
    await removeUnfinishedExports(fs, userData)
    expect(left()).toEqual(before)
  })

  it('waits for a disk that is not there', async () => {
    const { at, fs, userData, left, before } = await killed()
    // With the folder away nothing tells whether the file still exists, so the note must outlast
    // the first cleanup for the second to find the file.
    renameSync(at('disk'), at('away'))
    await removeUnfinishedExports(fs, userData)
    renameSync(at('away'), at('disk'))
    await removeUnfinishedExports(fs, userData)
    expect(left()).toEqual(before)
  })

  it('removes nothing else, whatever its note says', async () => {
    const { at, fs, put, userData, left, partial } = await killed()
    const [id] = /[\da-f-]{36}/.exec(partial) ?? []
    // Content that does not begin like an export is left alone, though the file's name and its
    // note match.
    put(partial, 'not an export')
    // The cleanup joins the note's target with the note's own id, so this one leads to a partial
    // file beside "disk/other" that does not exist, and "disk/other" itself stays.
    put(`unfinished-export.${randomUUID()}.json`, JSON.stringify({ target: at('disk/other') }))
    put(
      `unfinished-export.${randomUUID()}.json`,
      JSON.stringify({ target: at(partial.replace(`.${id}.partial`, '')) }),
    )
    put(`unfinished-export.${randomUUID()}.json`, 'null')
    const kept = left().filter((name) => !name.startsWith('unfinished-export.'))
    await removeUnfinishedExports(fs, userData)
    expect(left()).toEqual(kept)
  })
})

test.each(['link', 'linked/out.json', 'folder', 'missing/out.json'])(
  '"%s" is no place to save to',
  async (name) => {
    const { fs, at, put, exportAll } = library()
    put('folder/file')
    symlinkSync(at('folder/file'), at('link'))
    symlinkSync(at('folder'), at('linked'))
    // The check throws for each name: a link, a parent that is a link, a folder, and a parent that
    // does not exist. The export answers a throw while the path is picked with this reason.
    expect(await exportAll({ pickSavePath: () => checkedSavePath(fs, at(name)) })).toMatchObject({
      reason: 'dialog_unavailable',
    })
  },
)
