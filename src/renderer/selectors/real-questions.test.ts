/** The selectors on what the engine really saves. */
import { expect, it } from 'vitest'
import { QuestionRun, sampleView } from '../../../test/support/questions/question-run'
import type { VersionState } from '../../shared/question/version-state'
import type { QuestionView } from '../../shared/question/view'
import { findingRows, keyClaimRelation, stopItems } from './findings'
import { changeRows, interjectionState, newMessagesOf } from './follow-ups'
import { seatRows } from './seat-rows'
import { linkResolver } from './sources/links'
import { lampOf, stageOf, stopKindOf } from './stages'
import { versionTimeMs } from './timing'
import { currentVersion } from './version'

/**
 * Runs the stage, lamp and seat selectors on the current version, so that a test can compare them
 * in one object. It throws when there is no version, since the selectors need one.
 */
function shown(view: QuestionView) {
  const version = currentVersion(view)
  if (version === undefined) throw new Error('The question has no version')
  const stage = stageOf(view, version)
  return {
    view,
    version,
    stage,
    lamp: lampOf(stage, version),
    seats: seatRows(view, version).map((row) => row.state),
  }
}

it.each([
  ['single', ['answered']],
  ['quick', ['organized', 'checked']],
  ['deep', ['organized', 'reviewed']],
] as const)('shows a finished %s question as done', async (tier, seats) => {
  // The view and version in the result are ignored by this match, but the arrays must agree in
  // length: a single question has to give exactly one seat row.
  expect(shown(await sampleView({ tier }))).toMatchObject({ stage: 'final', lamp: 'done', seats })
})

it('follows a question from its check to a stop by the user', async () => {
  const run = new QuestionRun({ tier: 'deep' })
  // Holding only B's check lets A finish its own, which gives the two seats different states at
  // the same moment.
  run.script.hold({ slot: 'B', phase: 'cross_check' })
  await run.start()
  await run.pass(4000)
  expect(shown(run.view())).toMatchObject({ stage: 'checking', seats: ['checked', 'checking'] })
  expect(versionTimeMs(run.view(), 0, run.clock.now())).toBe(4000)

  run.engine.stop()
  await run.pass(1000)
  const { view, version, stage, seats } = shown(run.view())
  // A's last call had completed, so it stays "checked"; only the call that was still running is
  // shown as stopped.
  expect([stage, seats, stopKindOf(view, null)]).toEqual(['stopped', ['checked', 'stopped'], 'user'])
  expect(stopItems(version).pending).toContainEqual({
    kind: 'check',
    reviewer: 'B',
    target: 'A',
    found: null,
  })
})

it('shows a disagreement, and nothing of the kind without one', async () => {
  // Gives a pair: how the key claims relate, and whether some finding calls a claim incorrect.
  const told = async (disagreement: boolean | 'in_reply') => {
    const { view, version } = shown(await sampleView({ staging: { disagreement } }))
    return [
      keyClaimRelation(version),
      findingRows(view, version).some((row) => row.finding?.verdict === 'incorrect'),
    ]
  }
  expect([await told('in_reply'), await told(true), await told(false)]).toEqual([
    ['differ', true],
    // Whoever was corrected has nothing against the answer that is read.
    [null, false],
    ['agree', false],
  ])
})

/** A question in which seat B answers first, and a page then corrects one of its claims. */
async function corrected(tier: 'quick' | 'deep') {
  const saved = await sampleView({
    tier,
    staging: { pages: true, disagreement: 'in_reply', statement: true },
  })
  // The saved view is copied, not changed. Only B's phase rows are left and B is put before A in
  // the first answers, so neither the times nor the order of keys can point to A as the earlier
  // seat.
  return shown({
    ...saved,
    timing: { ...saved.timing, phases: saved.timing.phases.filter((row) => row.slot === 'B') },
    versions: saved.versions.map((version) => ({
      ...version,
      summaryStreams: {},
      initial: { B: version.initial.B, A: version.initial.A } as VersionState['initial'],
    })),
  })
}

it.each(['quick', 'deep'] as const)(
  'links what both confirmed in place of a claim of a %s answer',
  async (tier) => {
    const { view } = await corrected(tier)
    // Without any source the expected value would be undefined while the resolver gives null, so
    // the test cannot pass on an empty list.
    expect(linkResolver(view)('S1')).toBe(view.sources[0]?.record.finalUrl)
  },
)

it('counts no change when both seats answer an added message with the same claims', async () => {
  // The added message leads to a second version, which is why the selectors below are asked about
  // index 1.
  const view = await sampleView({}, ['It is for two people.'])
  expect(newMessagesOf(view, 1)).toMatchObject([{ text: 'It is for two people.' }])
  // Two entries are recorded, so the empty rows below mean that nothing in them counts as a
  // change, not that there was nothing to compare.
  expect(view.versions[1]?.changes).toHaveLength(2)
  expect(changeRows(view, 1)).toEqual({ detailed: true, rows: [] })
  expect(interjectionState(view, 1)).toEqual({ kind: 'unchanged', changed: 0, missing: [] })
})
