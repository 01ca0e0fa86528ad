/*
 * Builds a sound stored question on disk, damages one thing at a time, and checks what
 * `assessStored` then lets the user do with it. `stored` makes a fresh folder, view and policy on
 * each call, so a case may write, delete or link as it likes. The policy and the host share one
 * `note`, and `noted` reads back what reached its log. The expected outcomes range from going on,
 * through whole but read-only, to plain texts under `degraded`.
 */
import { mkdirSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, it, vi } from 'vitest'
import { bareView } from '../../../../../test/support/questions/question-view'
import { sourceRecord } from '../../../../../test/support/questions/stand-in-sources'
import { scratchFolder } from '../../../../../test/support/scratch-folder'
import type { SourceRecord } from '../../../../shared/question/sources'
import type { QuestionView } from '../../../../shared/question/view'
import { textHash } from '../../answer/synthesis/synthesis-hash'
import { newVersionState } from '../../version/version-state'
import { assessStored, type StoredAssessHost } from './assess-stored'
import { validateLocalSnapshots } from './local-files'
import { refusalNoter } from './refusal-notes'
import { localRestorePolicy } from './restore-policy'

/**
 * The hash is that of the text `stored` writes to `sources/S1.txt`. The two must change together,
 * or the undamaged question would already be refused for `source_snapshot_hash`.
 */
const PAGE = sourceRecord({
  sourceId: 'S1',
  snapshotPath: 'sources/S1.txt',
  snapshotSha256: textHash('页面'),
})

/** A stopped question with one material and one page, and its folder. */
function stored() {
  const directory = scratchFolder()
  const path = (name: string) => join(directory, name)
  // The defaults write a registry that passes; a case passes version 2 to get `registry_shape`.
  const register = (records: readonly unknown[], version = 1) =>
    writeFileSync(path('sources/registry.json'), JSON.stringify({ version, records }))
  for (const folder of ['materials', 'sources']) mkdirSync(path(folder))
  writeFileSync(path('materials/M1.txt'), 'material')
  writeFileSync(path('sources/S1.txt'), '页面')
  register([PAGE])

  const bare = bareView()
  const snapshot = { ...bare.snapshot, materials: [{ id: 'M1', title: 'Notes' }] }
  // `materials: []` makes this a question of this computer, since `isCopy` looks only for
  // `undefined`. The source row is the same `PAGE` that the registry holds, because the two are
  // compared. The run starts as not resumable, so a `resumable: true` in a result was worked out
  // by `assessStored`.
  const view = bareView({
    snapshot,
    versions: [newVersionState(snapshot, 'A')],
    run: { ...bare.run, status: 'interrupted', resumable: false },
    sources: [{ record: PAGE, layers: null }],
    materials: [],
  })
  const log = vi.fn()
  const note = refusalNoter(log)
  const policy = localRestorePolicy(undefined, note)
  return {
    directory,
    view,
    policy,
    path,
    register,
    noted: () => log.mock.calls.map(([, fields]) => `${fields.stage} ${fields.code}`),
    // The content stays intact and can still be read through the link, so a refusal can only come
    // from where the path really leads.
    linkInPlaceOf: (name: string) => {
      renameSync(path(name), path('elsewhere'))
      symlinkSync(path('elsewhere'), path(name))
    },
    // The view is spread at the time of the call, so a case may also change `view` in place
    // beforehand. `more` replaces whole top-level fields: a case that alters `run` has to spread
    // the old one.
    assess: (more: Partial<QuestionView> = {}, host: Partial<StoredAssessHost> = {}) =>
      assessStored(
        { ...view, ...more },
        { directory: () => directory, policy, closed: () => false, note, ...host },
      ),
  }
}
type Stored = ReturnType<typeof stored>

/**
 * Alters the record in the registry alone. The view keeps the plain `PAGE`, which is why a
 * harmless-looking change such as `status: 'timeout'` ends as `view_source_ledger_mismatch`.
 */
const registering = (more: Partial<SourceRecord>) => (question: Stored) =>
  question.register([{ ...PAGE, ...more }])

describe('a stored question', () => {
  it('is offered to go on unless it is committed', () => {
    const { assess, view } = stored()
    // An interrupted run counts as cut, so `asResumable` asks `waitingOffers` with null and not
    // with the last version; these two offers are its answer to that. A committed run skips the
    // call and gets an empty list.
    expect(assess()).toEqual({
      ...view,
      run: { ...view.run, resumable: true, offers: ['view_current', 'continue_check'] },
    })
    expect(assess({ run: { ...view.run, status: 'committed' } }).run).toMatchObject({
      resumable: true,
      offers: [],
    })
  })

  it('may have lost the text of a page', async () => {
    const { policy, view, directory, path } = stored()
    rmSync(path('sources/S1.txt'))

    // A lost page text is no damage to the state: `certify` still resolves with the full record,
    // and `validateLocalSnapshots` only names the source. An edited text, in the table below, is
    // refused.
    expect(await policy.certify(view, directory)).toEqual({ view, records: [PAGE], budget: view.budget })
    expect(validateLocalSnapshots(view, directory, [PAGE])).toEqual(['S1'])
  })

  it.each<[string, (question: Stored) => void]>([
    ['source_snapshot_hash', ({ path }) => writeFileSync(path('sources/S1.txt'), 'edited')],
    ['source_snapshot_path', ({ linkInPlaceOf }) => linkInPlaceOf('sources/S1.txt')],
    ['source_snapshot_path', ({ linkInPlaceOf }) => linkInPlaceOf('sources')],
    ['source_snapshot_fields', registering({ snapshotPath: null })],
    ['source_record_shape', ({ register }) => register([PAGE, PAGE])],
    ['source_record_shape', ({ register }) => register([null])],
    ['source_record_shape', registering({ snapshotPath: '../S1.txt' })],
    ['source_record_shape', registering({ questionId: 'another' })],
    ['source_record_shape', registering({ registeredAtVersion: 2 })],
    ['source_record_shape', registering({ title: { en: 'Page' } as never })],
    [
      'view_source_row',
      ({ view }) => Object.assign(view, { sources: [{ record: { ...PAGE, title: 7 }, layers: null }] }),
    ],
    ['source_url_parse', registering({ aliasUrls: ['ftp://a.example/'] })],
    ['source_url_parse', registering({ requestUrl: 'https://:secret@a.example/' })],
    ['view_source_ledger_mismatch', registering({ status: 'timeout' })],
    ['view_source_ledger_mismatch', ({ path }) => rmSync(path('sources'), { recursive: true })],
    ['registry_shape', ({ register }) => register([PAGE], 2)],
    ['registry_json', ({ path }) => writeFileSync(path('sources/registry.json'), '{')],
    [
      'registry_unreadable',
      ({ path }) => {
        // A folder in the registry's place exists but cannot be read as a file. That is told apart
        // from having no registry at all, which the case without `sources` reports as a ledger
        // mismatch.
        rmSync(path('sources/registry.json'))
        mkdirSync(path('sources/registry.json'))
      },
    ],
  ])('is read-only, and logged once, for %s (%#)', async (check, damage) => {
    const question = stored()
    damage(question)
    question.assess()

    // This is the second call. It must refuse just as the first did, while the log keeps a single
    // line. The stage is `assess`, which the policy writes through `note`; `refusalOf` itself
    // writes `get`.
    expect(question.assess()).toMatchObject({
      run: { resumable: false, offers: [], notResumableReason: 'state_unreadable' },
      degraded: { question: 'A question' },
    })
    expect(question.noted()).toEqual([`assess ${check}`])
    await expect(question.policy.certify(question.view, question.directory)).rejects.toMatchObject({ check })
  })

  // The reasons here leave the state sound, so `assessStored` returns it before it gets to
  // `degradedView`. Two different paths give `dependency_unfrozen`: a policy without a binding is
  // not asked at all, while `closed` counts only after the other checks have passed.
  it.each<[string, (question: Stored) => QuestionView]>([
    [
      'materials_missing',
      ({ assess, path }) => {
        rmSync(path('materials/M1.txt'))
        return assess()
      },
    ],
    [
      'materials_missing',
      ({ assess, linkInPlaceOf }) => {
        linkInPlaceOf('materials/M1.txt')
        return assess()
      },
    ],
    ['format_newer', ({ assess }) => assess({ persistFormat: 2 })],
    ['dependency_unfrozen', ({ assess }) => assess({}, { closed: () => true })],
    [
      'dependency_unfrozen',
      ({ assess, policy }) => assess({}, { policy: { ...policy, binding: undefined } }),
    ],
  ])('is shown whole but cannot go on for %s (%#)', (notResumableReason, assess) => {
    const shown = assess(stored())
    expect(shown.run).toMatchObject({ resumable: false, offers: [], notResumableReason })
    expect(shown).not.toHaveProperty('degraded')
  })

  it('is whole and read-only as the copy of another device, which has none of its files', () => {
    const { assess, view, path, noted } = stored()
    // With both folders gone, a check that looked for local files would fail. A copy is returned
    // as `other_device` before `host.directory` is called.
    for (const folder of ['materials', 'sources']) rmSync(path(folder), { recursive: true })
    const run = { ...view.run, status: 'committed' } as const
    const { materials: _, ...copy } = view
    expect(assess({ run, materials: undefined })).toEqual({
      ...copy,
      run: { ...run, resumable: false, offers: [], notResumableReason: 'other_device' },
    })
    expect(noted()).toEqual([])
  })

  it.each<[string, Partial<QuestionView>]>([
    ['view_collections', { timing: null as never }],
    ['source_record_shape', { sources: [{ record: { ...PAGE, aliasUrls: null as never }, layers: null }] }],
  ])('shows only the texts of a copy that breaks %s', (check, damage) => {
    const { assess, noted } = stored()
    // `materials: undefined` takes the copy path, whose failures are caught in `refusalOf` and
    // noted under `get`. The texts survive because `degradedView` reads only the snapshot and the
    // versions.
    expect(assess({ materials: undefined, ...damage })).toMatchObject({
      run: { resumable: false, notResumableReason: 'state_unreadable' },
      degraded: { question: 'A question' },
    })
    expect(noted()).toEqual([`get ${check}`])
  })

  it('keeps its texts when its seats are no allowed pair', () => {
    const { assess, view } = stored()
    expect(assess({ seats: { A: view.seats.A, B: { ...view.seats.A, slot: 'B' } } })).toMatchObject({
      run: { notResumableReason: 'seat_pair_invalid' },
      degraded: { question: 'A question' },
    })
  })

  it('is logged by code words when its folder is gone, and when not even its text is left', () => {
    const { assess, view, path, noted } = stored()
    // `directory` does not throw here; the failure comes when the path it gives is read. The code
    // carries the error's kind and `ENOENT`, and not the path. One note is enough, as the
    // question's text is still there to show.
    assess({}, { directory: () => path('gone') })
    // Both places the question can be taken from have to be emptied, the snapshot and the first
    // version, before `degradedView` gives null and the extra `degraded` note is written.
    assess({ snapshot: { ...view.snapshot, question: '' }, versions: [] })

    expect(noted()).toEqual([
      'get exception_Error_ENOENT',
      'get view_collections',
      'degraded degraded_unreadable',
    ])
  })
})
