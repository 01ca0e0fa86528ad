/** Deep questions whose writer tells followers of a draft what to do: who hears of it, and in whose name. */
import { expect, it } from 'vitest'
import { correctedQuestion, type Part } from '../../../../test/support/questions/corrected-question'
import type { QuestionRun, RunSetup } from '../../../../test/support/questions/question-run'
import { shownAnswer } from '../../../core/chat/version/shown-answer'
import type { VersionState } from '../../../shared/question/version-state'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { faultsOfDraft } from '../../../shared/rules/dispute'
import type { Translate } from '../../texts/i18n'
import { revealKey, setReveal } from '../draft/frame-store'
import { faultsAbove, faultsBelow } from './told-of-drafts'
import { draftOf, shownVerdict } from './verdict'

const REBOOK = 'Change your flight home to 4 March.'
const CHECKED = 'Fly home before Easter.'
const FOOLED: Part = { says: 'You can stay 90 days.' }
const DOUBTED: Part = { ...FOOLED, calls: { 'A.c1.v1': 'conditional' }, news: CHECKED }
const RIGHT: Part = { says: 'Give 5 ml.' }
const MISTAKEN: Part = {
  says: 'Give 8 ml.',
  calls: { 'A.c1.v1': 'unsupported', 'A.conclusion.v1': 'incorrect' },
  news: 'Give 3 ml more.',
  corrects: 'Give 8 ml.',
}
const t = ((key: string, given?: object) => key + JSON.stringify(given ?? {})) as unknown as Translate

function asked(a: Part, b: Part, news: unknown, setup?: RunSetup) {
  const run = correctedQuestion(a, b, { tier: 'deep', web: 'off', ...setup })
  run.script.rewrite({ phase: 'organize' }, (reply) => ({ ...reply, news }))
  return run
}

/** As somebody sees it who has had the drafts of those seats before them. */
function seen(run: QuestionRun, slots: readonly SeatSlot[] = ['A', 'B']) {
  const view = run.view()
  setReveal(revealKey(view.questionId, 1), { seen: slots } as never)
  const [version] = view.versions as [VersionState]
  return { view, version, above: () => faultsAbove(t, view, version) }
}

it('the writer knows that another draft, and a box, were read while it wrote', async () => {
  const run = asked(RIGHT, MISTAKEN, 'If you have given 8 ml, call 112.')
  const gate = run.script.hold({ phase: 'organize' })
  await run.start()
  const { view, version, above } = seen(run)
  // This is what stands there for minutes, though the first draft is right.
  expect(draftOf(view, version)?.summary.lead).toBe('Give 8 ml.')
  expect(above().map(({ news }) => news)).toEqual(['Give 3 ml more.'])
  expect(seen(run, ['B']).above()).toEqual([])
  const request = run.script.calls.at(-1)
  expect(request?.analyses).toMatchObject([
    { slot: 'A', wasRead: true },
    { slot: 'B', wasRead: true },
  ])
  gate.open()
  await run.pass(0)
  expect(seen(run, ['B']).above()[0]?.label).toContain('draft.either')
})

const CALL = 'If you have given 8 ml, call 112.'

it.each([
  ['what to do, once', CALL, [{ label: expect.stringContaining('draft.either.wrong'), news: CALL }]],
  ['nothing that a check says of the draft and its writer has weighed', null, []],
])('below a message that follows the second draft, the writer tells %s', async (_, news, told) => {
  const doubting = { ...RIGHT, calls: { 'B.c1.v1': 'conditional' }, news: 'Give no more today.' } as const
  const run = asked(doubting, MISTAKEN, news)
  await run.start()
  run.engine.interject('And tomorrow?', 'soft', [], 'B')
  await run.engine.run()
  const { view, version } = seen(run)
  expect(version.readFrom).toBe('B')
  expect(faultsBelow(t, view, version, false)).toEqual(told)
})

it('a writer silences nobody whose reviewer says that there is something to tell', async () => {
  const run = asked(FOOLED, DOUBTED, null)
  // The reply says the doubted claim no more.
  run.script.rewrite({ phase: 'organize' }, (reply) => ({
    ...JSON.parse(JSON.stringify(reply).replaceAll('A.c1.v1', 'B.c1.v1')),
    news: null,
  }))
  run.script.rewrite({ phase: 'incremental_review' }, (reply) => ({
    ...reply,
    newFacts: ['Whoever has booked must rebook.'],
  }))
  run.script.fail({ phase: 'revise' })
  await run.start()
  expect(faultsOfDraft(run.version, 'A', false).map(({ news }) => news)).toEqual([CHECKED])
})

it('whoever has read the draft of a deep choice is told too', async () => {
  const run = asked(FOOLED, DOUBTED, REBOOK, { kind: 'choice' })
  const gate = run.script.hold({ phase: 'organize' })
  await run.start()
  const { view, version } = seen(run)
  expect(shownVerdict(view, version)).toMatchObject({
    kind: 'shown',
    verdict: { summary: { lead: FOOLED.says } },
  })
  gate.open()
  await run.pass(0)
  expect(
    seen(run)
      .above()
      .map(({ news }) => news),
  ).toEqual([REBOOK])
})

const VOICES = { authors: { A: 'Claude', B: 'GPT' }, reviewers: { A: 'Claude', B: 'GPT' }, idOf: () => null }

it('the seats of the next message know what its writer is told, before the review', async () => {
  const run = asked(FOOLED, DOUBTED, REBOOK)
  run.script.hold({ phase: 'incremental_review', questionVersion: 1 })
  await run.start()
  run.engine.interject('And tomorrow?', 'hard')
  await run.pass(0)
  const next = run.script.calls.find(({ phase }) => phase === 'respond')
  expect(next?.prompt).toContain(REBOOK)
})

it('and where the message was begun below the second draft', async () => {
  const run = asked(FOOLED, DOUBTED, REBOOK)
  await run.start()
  run.engine.interject('And tomorrow?', 'soft', [], 'B')
  await run.engine.run()
  const [version] = run.view().versions as [VersionState]
  expect(
    shownAnswer(version, VOICES, [])
      .map(({ text }) => text)
      .join(),
  ).toContain(REBOOK)
})

it('the sentence has the name of whoever wrote it', async () => {
  const run = asked(FOOLED, DOUBTED, REBOOK)
  const gate = run.script.hold({ phase: 'organize', times: 1 })
  await run.start()
  run.engine.stop()
  await run.pass(0)
  gate.open()
  run.switchSeat('A', { vendor: 'deepseek', access: 'api', engine: 'direct', model: 'deepseek-v4-pro' })
  run.script.fail({ phase: 'incremental_review' })
  void run.engine.continueCheck()
  await run.pass(0)
  expect(seen(run).above()).toMatchObject([{ label: expect.stringContaining('DeepSeek'), news: REBOOK }])
})
