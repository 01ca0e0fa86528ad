import { expect, test } from 'vitest'
import { correctedQuestion } from '../../../../../test/support/questions/corrected-question'
import type { QuestionRun, RunSetup } from '../../../../../test/support/questions/question-run'
import type { QuestionTier } from '../../../../shared/question/vocabulary'
import { SeatFailure } from '../../../seats/seat-failure'

const TIERS = ['quick', 'deep'] as const satisfies readonly QuestionTier[]

function dosage(setup: RunSetup = {}): QuestionRun {
  const edits = [{ passage: '4', text: '6', claimIds: ['A.c1.v1'] }]
  return correctedQuestion(
    { says: 'Give it every 4 hours.' },
    { says: 'Every 6 hours.', calls: { 'A.c1.v1': 'incorrect' }, reason: 'At most every 6 hours.', edits },
    { web: 'off', ...setup },
  )
}

const checksOf = (run: QuestionRun, version = 1) =>
  run
    .view()
    .timing.phases.flatMap(({ questionVersion, phase, slot, outcome }) =>
      questionVersion === version && phase === 'cross_check' ? `${slot} ${outcome}` : [],
    )

/** What the seats are told of an unchecked draft when they answer that version. */
const warningOf = (run: QuestionRun, version = 2) => {
  const call = run.script.calls.find(
    ({ phase, questionVersion }) => phase === 'respond' && questionVersion === version,
  )
  return /What the user has read as the answer to (.+?) is a draft that no other model has checked/.exec(
    call?.prompt ?? '',
  )?.[1]
}

type Ending = (run: QuestionRun) => Promise<void> | void

const stopAndWrite: Ending = async (run) => {
  run.engine.stop()
  await run.pass(0)
  run.engine.interject('And for a baby?')
}
const writeAndInterrupt: Ending = (run) => {
  run.engine.interject('And for a baby?')
  run.engine.interruptNow()
}

test.each(
  TIERS.flatMap(
    (tier) =>
      [
        [tier, 'stopped while the other one was written', { slot: 'B' }, stopAndWrite],
        [tier, 'stopped while it was checked', { phase: 'cross_check' }, stopAndWrite],
        [tier, 'left with no other answer by an interruption', { slot: 'B' }, writeAndInterrupt],
      ] as const,
  ),
)('a %s draft that was %s is not checked, and the next prompts say so', async (tier, _, cue, end) => {
  const run = dosage({ tier })
  run.script.hold({ questionVersion: 1, ...cue })
  await run.start()
  await end(run)
  await run.start()
  expect(checksOf(run).filter((check) => check.endsWith('completed'))).toEqual([])
  expect(warningOf(run)).toBe('the question')

  // An answer that was finished since has put it right.
  run.engine.interject('Thanks.')
  await run.start()
  expect(run.version.committed).toBe(true)
  expect(warningOf(run, 3)).toBeUndefined()
})

test('a stopped draft that the other AI has checked is not called unchecked', async () => {
  const run = dosage()
  run.script.hold({ questionVersion: 1, slot: 'A', phase: 'cross_check' })
  await run.start()
  await stopAndWrite(run)
  await run.start()
  expect(checksOf(run)).toEqual(['B completed', 'A aborted'])
  expect(warningOf(run)).toBeUndefined()
  const told = run.script.calls.find(({ phase }) => phase === 'respond')?.shownToUser?.join('\n')
  expect(told).toContain('GPT would write "Give it every 6 hours" for "Give it every 4 hours"')
})

test.each(TIERS)(
  'the check of a %s draft delays neither the new answer nor the end of the question',
  async (tier) => {
    const run = dosage({ tier })
    const other = run.script.hold({ questionVersion: 1, slot: 'B', phase: 'initial' })
    const checks = run.script.hold({ questionVersion: 1, phase: 'cross_check' })
    await run.start()
    run.engine.interject('And for a baby?')
    other.open()
    await run.pass(0)
    expect(run.view().run.status).toBe('committed')
    // They may still fail.
    expect(warningOf(run)).toBe('the question')
    expect(run.view().versions[0]?.checked).toBeNull()
    checks.open()
    await run.pass(0)
    expect(run.view().versions[0]?.checked).not.toBeNull()
  },
)

test('a draft whose other answer reached the spend cap is not checked either', async () => {
  const run = dosage({
    staging: { usage: { input: 0, output: 200_000 } },
    options: { spendCapUsdFor: () => 2 },
  })
  const other = run.script.hold({ questionVersion: 1, slot: 'B', phase: 'initial' })
  await run.start()
  run.engine.interject('And for a baby?')
  other.open()
  await run.pass(0)
  expect(checksOf(run)).toEqual([])
  expect(warningOf(run)).toBe('the question')
})

test('a draft that the other AI declines to check is not sent there again for each message', async () => {
  const run = dosage()
  run.script.rewrite({ slot: 'B', phase: 'cross_check' }, () => {
    throw new SeatFailure('refused', 'model_declined', { retryable: false })
  })
  await run.start()
  const before = checksOf(run)
  expect(before).toContain('B failed')
  run.engine.interject('And for a baby?')
  await run.start()
  expect(checksOf(run)).toEqual(before)
  expect(warningOf(run)).toBe('the question')
})

test.each(TIERS)('each of several %s drafts in a row is checked once', async (tier) => {
  const run = dosage({ tier })
  const others = [1, 2].map((questionVersion) => run.script.hold({ questionVersion, slot: 'B' }))
  await run.start()
  for (const other of others) {
    run.engine.interject('And for a baby?')
    other.open()
    await run.pass(0)
  }
  expect(run.view().versions.map(({ committed }) => committed)).toEqual([false, false, true])
  for (const version of [1, 2]) expect(checksOf(run, version).sort()).toEqual(['A completed', 'B completed'])
})

test('a draft whose checks ended with the application is checked once its reader writes on', async () => {
  const run = dosage()
  run.script.hold({ phase: 'cross_check' })
  await run.start()
  run.restart()
  run.engine.interject('And for a baby?')
  await run.start()
  expect(checksOf(run).sort()).toEqual(['A aborted', 'A completed', 'B aborted', 'B completed'])
})

test('a draft is checked by an AI that had declined to answer at first', async () => {
  const run = dosage()
  run.script.rewrite({ slot: 'B', phase: 'initial', times: 1 }, () => {
    throw new SeatFailure('refused', 'model_declined', { retryable: false })
  })
  await run.start()
  expect(run.view().run.status).toBe('failed')
  const answer = run.script.hold({ slot: 'B', phase: 'initial' })
  void run.engine.continueCheck()
  await run.pass(0)
  run.engine.interject('And for a baby?')
  answer.open()
  await run.pass(0)
  expect(checksOf(run).sort()).toEqual(['A completed', 'B completed'])
})

test('checks that were cut after the next answer was finished are made up for beside the one after that', async () => {
  const run = dosage()
  run.script.hold({ questionVersion: 1, phase: 'cross_check' })
  await run.start()
  for (const message of ['And for a baby?', 'And for me?']) {
    run.engine.interject(message)
    await run.start()
    expect(run.version.committed).toBe(true)
    if (message === 'And for a baby?') run.restart()
  }
  expect(checksOf(run).sort()).toEqual(['A aborted', 'A completed', 'B aborted', 'B completed'])
})

test('the author of a draft whose last word fails is asked for it once beside each answer', async () => {
  const run = dosage()
  run.script.fail({ slot: 'A', phase: 'source_confirm' })
  const checks = run.script.hold({ questionVersion: 1, phase: 'cross_check' })
  run.script.hold({ phase: 'respond' })
  const words = () => run.calls.filter((call) => call === 'A source_confirm').length
  await run.start()
  run.engine.interject('And for a baby?')
  checks.open()
  await run.pass(0)
  expect(words()).toBe(1)
  run.engine.interject('And for me?', 'hard')
  await run.pass(0)
  expect(words()).toBe(2)
})
