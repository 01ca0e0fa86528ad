/*
 * Plays whole questions through a scripted run and checks what the organiser's plan may and may
 * not do to a reply: how long a finished reply waits for it, what a late, lost or failed plan
 * leaves behind, and when none is asked for. Gates hold calls or page reads open and the run's
 * time is moved by hand, so each test fixes the order of events itself. The tests of a late plan
 * start from a shared state in which the reply is committed with the host's order while the
 * organiser's call is still open.
 */
import { expect, test } from 'vitest'
import { Gate } from '../../../../../test/support/gate'
import { QuestionRun, type RunSetup } from '../../../../../test/support/questions/question-run'

/** The organiser has not answered by the time the reply is there. */
async function withoutPlan(setup: RunSetup = {}) {
  const run = new QuestionRun(setup)
  const plan = run.script.hold({ phase: 'organize', questionVersion: 1 })
  await run.start()
  // The reply has settled at the start, so the wait of 3,000 ms in planInTime runs from there: at
  // 2,999 ms the run still waits, and one more millisecond commits the version.
  await run.pass(2_999)
  expect(run.view().run.status).toBe('running')
  await run.pass(1)
  // A function, because the tests compare the version before and after a later event and need a
  // fresh view each time.
  const first = () => run.view().versions[0]
  expect(first()).toMatchObject({ committed: true, notices: [], answer: { planUsed: 'host_default' } })
  return { run, plan, first }
}

const planRow = (run: QuestionRun) => run.view().timing.phases.find(({ phase }) => phase === 'organize')

test.each<[string, RunSetup]>([
  ['alone', {}],
  ['beside statements that are confirmed', { staging: { pages: true, statement: true } }],
])(
  'a plan that is awaited %s holds a finished reply up for 3 s only; it changes nothing, and its cost is known',
  async (_, setup) => {
    const { run, plan, first } = await withoutPlan(setup)
    const before = first()
    await run.pass(600_000)
    // Ten minutes later the call is still open: the end of the wait only lets the reply go on, it
    // does not cut the call.
    expect(planRow(run)).toMatchObject({ outcome: 'running' })
    plan.open()
    await run.pass(0)
    expect(planRow(run)).toMatchObject({ outcome: 'completed', usage: [{ output: 500 }] })
    expect(first()).toEqual(before)
  },
)

test.each<[string, string, (run: QuestionRun) => void]>([
  ['a message leaves', 'completed', (run) => void run.engine.interject('More.')],
  ['a message that cuts the calls ends', 'aborted', (run) => void run.engine.interject('More.', 'hard')],
  ['a restart ends', 'aborted', (run) => run.restart()],
  ['the end of the application ends', 'aborted', (run) => void run.engine.stop('host')],
])('%s the call for a late plan', async (_, outcome, act) => {
  // The reply is already committed here, so the event can only touch the open organiser call.
  const { run, plan, first } = await withoutPlan()
  const before = first()?.answer
  act(run)
  await run.pass(0)
  // The gate opens after the event, so a call that was cut must stay aborted even though its reply
  // could come now.
  plan.open()
  void run.engine.run()
  await run.pass(0)
  expect(planRow(run)?.outcome).toBe(outcome)
  expect(first()?.answer).toEqual(before)
  expect(run.view().run.status).toBe('committed')
})

test('a stop that comes while only the plan is missing leaves the reply finished, and nobody is asked again', async () => {
  const run = new QuestionRun()
  run.script.hold({ phase: 'organize' })
  await run.start()
  run.engine.stop()
  await run.pass(0)
  expect(run.view().versions[0]).toMatchObject({ stoppedBy: 'user', answer: { planUsed: 'host_default' } })
  run.script.reset()
  // A call made by continuing would show up in the list below, which has to be empty.
  await run.engine.continueCheck()
  expect([run.calls, run.version.committed]).toEqual([[], true])
})

test.each<[string, (run: QuestionRun) => unknown]>([
  ['a restart has lost', (run) => run.restart()],
  ['a stop has cut', (run) => run.engine.stop()],
])('a plan that %s is not paid for again, and holds nothing up', async (_, lose) => {
  const run = new QuestionRun()
  // The checks are held as well, so the version has no finished reply yet when the plan is lost,
  // and continuing has real work to do.
  const gates = [run.script.hold({ phase: 'cross_check' }), run.script.hold({ phase: 'organize' })]
  await run.start()
  expect(run.calls).toContain('A organize')
  lose(run)
  await run.pass(0)
  for (const gate of gates) gate.open()
  await run.engine.continueCheck()
  // The single row is the call from before the loss; a second one would mean that the plan was
  // bought again.
  const plans = run.view().timing.phases.filter(({ phase }) => phase === 'organize')
  expect(plans).toHaveLength(1)
  expect(run.version).toMatchObject({ committed: true, answer: { planUsed: 'host_default' } })
})

test('a plan that fails is asked for only once', async () => {
  const run = new QuestionRun()
  // The failure becomes null in askForPlan, and the reply then falls back to the host's order.
  run.script.fail({ phase: 'organize' })
  await run.engine.run()
  expect(run.calls.filter((call) => call.endsWith('organize'))).toHaveLength(1)
  expect(run.version.answer).toMatchObject({ planUsed: 'host_default' })
})

test('a version that gives way to a message while it waits for pages still gets its reply', async () => {
  const run = new QuestionRun({ staging: { pages: true } })
  run.sources.hold()
  await run.start()
  await run.pass(20_000)
  // The checks are in, and only the held pages keep the answer from being written. The plan has
  // had time to arrive, which is why the answer below uses it.
  expect(run.version).toMatchObject({ checked: expect.any(Array), answer: null })
  run.engine.interject('More.')
  await run.pass(0)
  expect(run.view().versions[0]?.answer).toMatchObject({ tier: 'quick', planUsed: 'organizer' })
})

test('no plan is bought for a version that has given way to a message', async () => {
  const run = new QuestionRun({ staging: { pages: true } })
  const { sourceText } = run.sources
  const slow = new Gate()
  let reads = 0
  run.sources.sourceText = async (...asked) => {
    reads += 1
    // The second of the two pages for the second of the two checks.
    if (reads === 4) await slow.pass()
    // The method was taken off its object above, so it needs the object back as its receiver.
    return sourceText.apply(run.sources, asked)
  }
  await run.start()
  // One check has been sent while the other still waits for its page text, so the message arrives
  // between the two.
  expect(run.calls.filter((call) => call.endsWith('cross_check'))).toHaveLength(1)
  run.engine.interject('More.')
  // With the second version's calls held, it cannot get as far as a plan of its own, so an
  // organiser call in the list would belong to the first.
  run.script.hold({ questionVersion: 2 })
  await run.pass(0)
  slow.open()
  await run.pass(0)
  expect(run.calls.filter((call) => call.endsWith('organize'))).toEqual([])
})
