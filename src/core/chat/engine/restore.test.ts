/*
 * Checks that a question cut off midway goes on after a restart without paying again for work
 * already saved. Most cases hold one scripted call or page load open, start a run, restart, and
 * compare the view with what the code in `restore` should have made of it. Then the question is
 * continued, and `run.calls` shows which seat calls the continued run still made. The last case
 * calls `normalizeRestored` directly, to test copying and refusals.
 */
import { expect, test, vi } from 'vitest'
import { QuestionRun } from '../../../../test/support/questions/question-run'
import { storyIn } from '../../../../test/support/scripted/story'
import type { RestoredQuestion } from './engine-options'
import { normalizeRestored } from './restore'

test('a version that was cut in its checks is stopped there, and goes on with what is missing', async () => {
  const run = new QuestionRun({ staging: { pages: true } })
  run.script.hold({ slot: 'A', phase: 'cross_check' })
  await run.start()
  run.restart()

  // The timing row of A's held check was still running, so `stoppedIn` takes its phase. The
  // notices stand in the order in which `stopAtRestart` adds them; the second one is there because
  // `checked` was still null.
  const { versions, timing } = run.view()
  expect(versions).toMatchObject([
    {
      closedAs: 'stopped_at_boundary',
      stoppedIn: 'cross_check',
      notices: ['app_restarted', 'cross_check_incomplete'],
    },
  ])
  expect(timing.phases.filter((row) => row.endedBy === 'app_restarted')).toMatchObject([
    { slot: 'A', outcome: 'aborted', consumedAfterAbortMs: null },
  ])

  // Steps do only what the version lacks, so the answers and B's check are not bought again.
  // `openWindow` marks the first window after a restore and then clears the flag, hence undefined
  // for the old window and true for the new.
  await run.engine.continueCheck()
  expect(run.calls).toEqual(['A cross_check'])
  expect(run.sources.asked).toHaveLength(2)
  expect(run.view().versions[0]).toMatchObject({ committed: true, notices: [] })
  expect(run.view().timing.windows.map((window) => window.resumedAfterRestart)).toEqual([undefined, true])
})

test('pages whose loading the end of the application cut are fetched when the question goes on', async () => {
  const run = new QuestionRun({ staging: { pages: true } })
  run.sources.hold()
  await run.start()
  run.restart()
  run.sources.hold().open()
  await run.engine.continueCheck()
  expect(run.calls).not.toContain('A initial')
  expect(run.view().sources).toHaveLength(2)
})

test('a synthesis that was paid for is kept, although the pages are fenced anew', async () => {
  const question = `Is ${storyIn('en').pages[1].url} right?`
  const run = new QuestionRun({
    tier: 'deep',
    question,
    staging: { pages: true, disagreement: true, statement: true },
  })
  // With the last review held, the synthesis already exists and only B's review is missing. No
  // `cross_check_incomplete` is expected after the restart, because `checked` was set by then.
  run.script.hold({ phase: 'incremental_review' })
  await run.start()
  run.restart()
  expect(run.version.notices).toEqual(['final_review_missing', 'app_restarted'])

  await run.engine.run()
  expect(run.calls).toEqual(['B incremental_review'])
  expect(run.view().versions[0]?.supersededSynthesis).toBeUndefined()
})

test('a synthesis is kept when the register on disk has another order, and an unread page more', async () => {
  const run = new QuestionRun({ tier: 'deep', staging: { pages: true } })
  run.script.hold({ phase: 'incremental_review' })
  await run.start()
  const records = run.engine.sourceRecords.reverse()
  // Copies one record under a new id, as a page that timed out. Placed first in a reversed
  // register, it shifts every position, so a synthesis matched by position would be made again.
  const unread = records.slice(0, 1).map((page) => ({
    ...page,
    sourceId: 'S9',
    status: 'timeout' as const,
    requestUrl: 'https://slow.example/',
    finalUrl: null,
  }))
  run.restart({ records: [...unread, ...records] })

  await run.engine.run()
  expect(run.calls).toEqual(['B incremental_review'])
})

test('quotes whose test the end of the application cut are tested when the question goes on', async () => {
  const question = `Is ${storyIn('en').pages[0].url} right?`
  const run = new QuestionRun({ question, staging: { pages: true } })
  // A promise that never settles keeps the quote test open, which at first holds back B's check.
  vi.spyOn(run.sources, 'locateQuote').mockReturnValue(new Promise(() => {}))
  await run.start()
  expect(run.calls).not.toContain('B cross_check')
  // The checks wait no longer for a test that hangs.
  await run.pass(2_000)
  // The real `locateQuote` must be back before the question goes on, or the repeated quote test
  // would hang too. No seat is called then, since the replies are already saved.
  vi.restoreAllMocks()
  run.restart()

  await run.engine.continueCheck()
  expect(run.calls).toEqual([])
  expect(run.version.quoteChecks).toContainEqual(expect.objectContaining({ status: 'verbatim' }))
})

test('a message whose version never opened is answered first, and the messages count on', async () => {
  const run = new QuestionRun()
  run.script.hold({ slot: 'B', phase: 'initial' })
  await run.start()
  run.engine.interject('Never opened.')
  run.restart()
  // The saved snapshot already holds message u1 while the version's own does not, so the version
  // counts as overtaken and is closed as superseded, not as stopped.
  expect(run.version.closedAs).toBe('superseded')

  await run.engine.run()
  expect(run.view().versions.map(({ closedAs }) => closedAs)).toEqual(['superseded', 'committed'])
  // `openVersion` clears the restart flag before it opens a window for the new version, so that
  // window is not marked as resumed.
  expect(run.view().timing.windows.some((window) => window.resumedAfterRestart)).toBe(false)
  expect(run.engine.interject('Next.').id).toBe('u2')
})

test('a committed version stays as it is; what is lost is told on every later one', async () => {
  const run = new QuestionRun({ staging: { pages: true } })
  await run.engine.run()
  const { versions } = run.view()
  // Even with a run status of running, a committed version gets neither a stop nor loss notices.
  // The losses are kept aside and noted when `newVersion` makes the next one.
  run.restart({ webNow: 'off', missingSources: ['S1'], runStatus: 'running' })
  expect(run.view().versions).toEqual(versions)

  run.script.staging = { pages: ['https://new.example/'] }
  run.engine.interject('Again.')
  await run.engine.run()
  expect(run.view().versions[1]?.notices).toEqual(['web_off_on_resume', 'restart_sources_missing'])
  expect(run.sources.asked).not.toContain('https://new.example/')
})

test('a hold at the dollar line outlives a restart', async () => {
  const run = new QuestionRun({ tier: 'single', options: { spendCapUsdFor: () => 0 } })
  await run.engine.run()
  run.restart()
  // This version was already closed at the line, not cut while running, so `stopAtRestart` is
  // skipped; it would have deleted `stoppedBy` and dropped the notice.
  expect(run.version).toMatchObject({ stoppedBy: 'spend', notices: ['not_auto_upgraded'] })
  await run.engine.continueCheck()
  expect(run.view().versions).toMatchObject([{ committed: true, spendRaises: 1 }])
})

test('what is saved is not changed, and a broken question is refused', async () => {
  const run = new QuestionRun()
  run.script.hold({})
  await run.start()
  const { snapshot, versions, timing } = run.view()
  const restored: RestoredQuestion = {
    versions,
    timing,
    interruptedAt: 0,
    records: [],
    webNow: 'off',
    missingSources: [],
    runStatus: 'running',
  }
  expect(normalizeRestored(snapshot, restored).current.notices).toContain('web_off_on_resume')
  expect(versions).toEqual(run.view().versions)

  // Ids must be u1, u2 and so on without a gap: u3 at index 1 fails, because u2 is expected there.
  const additions = ['u1', 'u3'].map((id) => ({ id, text: 'More.', at: 1 }))
  expect(() => normalizeRestored({ ...snapshot, additions }, restored)).toThrow(
    'chat_restore_message_sequence',
  )
  expect(() => normalizeRestored(snapshot, { ...restored, versions: [] })).toThrow(
    'chat_restore_version_missing',
  )
})
