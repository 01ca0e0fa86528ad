/*
 * Plays whole questions through a scripted run and reads the rendered reply as plain text, to
 * settle when a warning about a draft appears, stays or keeps away. Each test sets its holds and
 * rewrites before the run starts, because a hold stops the run at a phase so that the state in
 * between can be read. Opening a hold and passing time moves it on. The reader from replyOf draws
 * into the same container each time, so what the components remember carries over from one reading
 * to the next.
 */
import { randomUUID } from 'node:crypto'
import { cleanup, render } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { correctedQuestion } from '../../../../test/support/questions/corrected-question'
import type { QuestionRun } from '../../../../test/support/questions/question-run'
import { ReplySoFar } from './reply-so-far'

afterEach(cleanup)

/** The reply of the question's first version, as it is read at each call. */
function replyOf(run: QuestionRun) {
  // Mounted once, outside the returned function: a fresh render for each reading would lose the
  // component's state.
  const { container, rerender } = render(null)
  return (live: boolean) => {
    // The view is fetched again at each call, so a reading shows the run as it is at that moment.
    const view = run.view()
    const [version] = view.versions
    if (!version) throw new Error('Nothing to read')
    rerender(<ReplySoFar view={view} version={version} live={live} onCite={() => {}} />)
    // Non-breaking spaces become plain ones and the first 'Copy', a button's label, is cut out, so
    // that the expected sentences can be written as they are read.
    return container.textContent?.replaceAll('\u00a0', ' ').replace('Copy', '') ?? ''
  }
}

const says = 'Watch him at home.'
const CALL = 'Call the poison line now.'
/**
 * The reply follows the closing quote directly, so a match also proves that nothing stands between
 * them, such as a button to show the draft.
 */
const WARNED = `This draft may be wrong, says GPT: “${CALL}”${says}`
const WRONG = { 'A.c1.v1': 'incorrect' } as const
const toCall = {
  passage: 'Watch him at home',
  text: 'Call the poison line',
  news: CALL,
  claimIds: ['A.c1.v1'],
} as const
/**
 * A function and not a constant, so each test gets a new question id and nothing remembered under
 * an id reaches the next test.
 */
const own = () => ({ questionId: randomUUID(), web: 'off' }) as const

it('the only draft of a choice is not called the first one, nor shown again', async () => {
  const run = correctedQuestion(
    { says },
    { says: 'Call them.', calls: WRONG, edits: [toCall] },
    { ...own(), kind: 'choice' },
  )
  run.script.hold({ phase: 'source_confirm' })
  await run.start()
  expect(replyOf(run)(true)).toContain(WARNED)
})

it('nobody is warned of a deep draft that they have not seen', async () => {
  const run = correctedQuestion(
    { says: 'Call them.', calls: { 'B.c1.v1': 'incorrect', 'B.conclusion.v1': 'incorrect' }, news: CALL },
    { says },
    { ...own(), tier: 'deep' },
  )
  // Its text stands there, and its claims are still being written.
  run.script.hold({ slot: 'A', phase: 'initial' })
  await run.start()
  // Makes sure that the check of A has come in; without it, the warning could be absent merely
  // because there was no objection yet.
  expect(run.version.crossChecks.A).toBeDefined()
  expect(replyOf(run)(true)).not.toContain('The first draft')
})

it('a warning that the writer of a deep answer has ended does not come back for another objection', async () => {
  const run = correctedQuestion(
    { says },
    { says: 'Call them.', calls: WRONG, news: CALL },
    { ...own(), tier: 'deep' },
  )
  // The writer returns no news, which ends the warning. The review then brings a new fact, which
  // leads to another revision.
  run.script.rewrite({ phase: 'organize' }, (given) => ({ ...given, news: null }))
  run.script.rewrite({ phase: 'incremental_review' }, (given) => ({ ...given, newFacts: ['The price.'] }))
  const review = run.script.hold({ phase: 'incremental_review' })
  run.script.hold({ phase: 'revise' })
  await run.start()
  const reply = replyOf(run)
  expect(reply(true)).not.toContain(CALL)
  review.open()
  await run.pass(0)
  // Proves that the run has reached the revision. Otherwise the last expectation would only repeat
  // the one before the hold was opened.
  expect(run.calls.at(-1)).toBe('A revise')
  expect(reply(true)).not.toContain(CALL)
})

it('an author who is not sure refutes nothing: the warning stays, also above the answer', async () => {
  const run = correctedQuestion(
    { says, edits: [{ passage: 'them', text: 'the line' }] },
    { says: 'Call them.', calls: WRONG, edits: [{ ...toCall, word: 'unsure' }] },
    own(),
  )
  const other = run.script.hold({ slot: 'B', phase: 'source_confirm' })
  await run.start()
  const reply = replyOf(run)
  // A soft expectation lets the test go on after a failure, so the reading of the finished answer
  // is reported as well.
  expect.soft(reply(true)).toContain(WARNED)
  other.open()
  await run.pass(0)
  expect.soft(reply(false)).toMatch(/^The draft may be wrong, says GPT\. Call the poison line now\./)
})

it('what both AIs say of the same words is told once', async () => {
  // Same passage and same claim as toCall, but other words. WARNED runs from the one instruction
  // straight into the reply, so a second one after it would fail the match.
  const ring = { ...toCall, text: 'Ring a poison centre', news: 'Ring a poison centre at once.' }
  const run = correctedQuestion(
    { says, ownEdits: [ring] },
    { says: 'Call them.', calls: WRONG, edits: [toCall] },
    own(),
  )
  run.script.hold({ phase: 'source_confirm' })
  await run.start()
  expect(replyOf(run)(true)).toContain(WARNED)
})

it('whoever has to act is not told to wait while the last check of a deep answer is made up for', async () => {
  const run = correctedQuestion(
    { says },
    { says: 'Call them.', calls: WRONG, news: CALL },
    { ...own(), tier: 'deep' },
  )
  run.script.rewrite({ phase: 'organize' }, (given) => ({ ...given, news: CALL }))
  run.script.hold({ phase: 'incremental_review' })
  await run.start()
  const reply = replyOf(run)
  // The text is not compared; the reply only has to have been drawn live once before the engine
  // stops.
  reply(true)
  run.engine.stop()
  await run.pass(1_000)
  const told = `The draft may be wrong, says Claude. ${CALL}`
  expect(reply(false)).toContain(told)
  // Not awaited, as the reply is to be read while the check is under way.
  void run.engine.continueCheck()
  await run.pass(0)
  expect(reply(true)).toContain(told)
})
