import { expect, test } from 'vitest'
import { QuestionRun, type RunSetup } from '../../../../../../test/support/questions/question-run'
import { storyIn } from '../../../../../../test/support/scripted/story'

const FOUND = 'https://ticks.example/how-long'
const SAYS = 'A tick stays for up to 4 weeks, and then falls off by itself.'
const PAGES = { [FOUND]: `About ticks. ${SAYS} So be patient.` }

/** B would change A's reply, and quotes a page that it found while it checked. */
function found(setup: RunSetup = {}, quoted = SAYS, address = FOUND): QuestionRun {
  const run = new QuestionRun({ pages: PAGES, ...setup })
  run.script.rewrite({ slot: 'A', phase: 'initial' }, (reply) => ({
    ...reply,
    summary: { lead: 'It takes 4 days.', points: [] },
  }))
  run.script.rewrite({ slot: 'B', phase: 'cross_check' }, (reply) => ({
    ...reply,
    edits: [
      { passage: '4 days', text: '4 weeks', reason: 'So.', quote: { sourceId: address, text: quoted } },
    ],
  }))
  return run
}

const lastWords = ({ script }: QuestionRun) => script.calls.filter(({ changes }) => changes !== undefined)
const quoteOf = ({ version }: QuestionRun) => version.crossChecks.B?.edits?.[0]?.quote

test.each([
  ['stands there', SAYS, true],
  ['is made up', 'A tick stays for 4 weeks, says the ministry.', false],
])(
  'a page that is found during a check is opened, and the author is told that its quote %s',
  async (_, text, isThere) => {
    const run = found({}, text)
    await run.engine.run()
    expect(run.sources.asked).toEqual([FOUND])
    const [call] = lastWords(run)
    expect(call?.changes?.[0]?.quote).toEqual({ sourceId: 'S1', text, found: isThere })
    expect(call?.pages.map((page) => page.text.includes(SAYS))).toEqual(isThere ? [true] : [])
    expect(quoteOf(run)).toEqual({ sourceId: 'S1', text, found: isThere })
    expect(run.version.answer).toMatchObject({ citedSourceIds: isThere ? ['S1'] : [] })
    expect(run.version.sources.map(({ citedBy }) => citedBy)).toEqual(isThere ? [['B']] : [])
  },
)

test.each([
  ['is awaited and tested, and bears out the reply of whoever found it', SAYS, 0, true],
  ['bears out nothing with words that it lacks', 'A tick stays for 4 weeks, says the ministry.', 0, false],
  ['is given up after 5 s', SAYS, 5_000, null],
])('a page found against the reply that is not read %s', async (_, text, ms, isThere) => {
  const run = new QuestionRun({ pages: PAGES })
  run.script.rewrite({ slot: 'A', phase: 'cross_check' }, (reply) => ({
    ...reply,
    edits: [
      {
        passage: 'Replace it',
        text: 'Keep it',
        reason: 'So.',
        ownClaimIds: ['A.c1.v1'],
        quote: { sourceId: FOUND, text },
      },
    ],
  }))
  const page = run.sources.hold()
  await run.start()
  expect(run.version.committed).toBe(false)
  if (ms === 0) page.open()
  await run.pass(ms)
  expect([run.version.committed, lastWords(run)]).toEqual([true, []])
  const quote = isThere === null ? null : { sourceId: 'S1', text, found: isThere }
  expect(run.version.crossChecks.A?.edits?.[0]?.quote).toEqual(quote)
  expect(run.version.answer).toMatchObject({ citedSourceIds: isThere ? ['S1'] : [] })
})

test('an address that may carry out words of a file is never requested', async () => {
  const [page] = storyIn('en').pages
  const run = found({ question: `${'Our contract says more. '.repeat(100)}${page.url}` })
  await run.engine.run()
  expect(run.sources.asked).toEqual([page.url])
  expect([quoteOf(run), lastWords(run)[0]?.changes?.[0]?.quote]).toEqual([null, null])
  expect(run.version.diagnostics).toContainEqual({ code: 'page_not_opened', slot: 'B', detail: FOUND })
})

test('a page that never answers holds the author up for 5 s, and its quote goes', async () => {
  const run = found()
  run.sources.hold()
  await run.start()
  await run.pass(4_999)
  expect(lastWords(run)).toEqual([])
  await run.pass(1)
  expect(lastWords(run)[0]?.changes?.[0]?.quote).toEqual({ sourceId: FOUND, text: SAYS, found: null })
  expect([run.version.committed, quoteOf(run)]).toEqual([true, null])
})

test.each(['stop', 'restart'])('after a %s the page is opened, and only the author is asked', async (end) => {
  const run = found()
  const page = run.sources.hold()
  await run.start()
  const { engine } = run
  if (end === 'restart') run.restart()
  engine.stop()
  await run.pass(0)
  expect(quoteOf(run)?.sourceId).toBe(FOUND)
  run.script.reset()
  page.open()
  await run.engine.continueCheck()
  expect(run.calls.filter((call) => !call.endsWith('organize'))).toEqual(['A source_confirm'])
  expect(quoteOf(run)).toEqual({ sourceId: 'S1', text: SAYS, found: true })
})

test('no check is bought again for a page that it found itself', async () => {
  const run = found()
  run.script.rewrite({ slot: 'A', phase: 'cross_check' }, (reply) => ({
    ...reply,
    verdicts: [{ targetClaimId: 'B.c1.v1', verdict: 'unsupported', reason: 'No source.' }],
  }))
  const late = run.script.hold({ slot: 'A', phase: 'cross_check' })
  await run.start()
  late.open()
  await run.pass(0)
  expect(run.version.committed).toBe(true)
  expect(run.calls.filter((call) => call.endsWith('cross_check'))).toHaveLength(2)
})

test('a check is asked again for a page that the answers name, though the other check has found it, too', async () => {
  const run = found({ staging: { pages: [FOUND] } })
  const page = run.sources.hold()
  run.script.rewrite({ slot: 'A', phase: 'cross_check', times: 1 }, (reply) => ({
    ...reply,
    verdicts: [{ targetClaimId: 'B.c1.v1', verdict: 'unsupported', reason: 'No source.' }],
  }))
  await run.start()
  await run.pass(20_000)
  page.open()
  await run.pass(0)
  expect(run.calls.filter((call) => call === 'A cross_check')).toHaveLength(2)
})

test('the page is read though the answers have used up what a version may read', async () => {
  const run = found({ staging: { pages: true } })
  const { fetchSource } = run.sources
  const allowed: unknown[] = []
  run.sources.fetchSource = (
    address,
    question: Parameters<typeof fetchSource>[1] & { perQuestion?: number },
  ) => {
    allowed.push(question.perQuestion)
    return fetchSource.call(run.sources, address, question)
  }
  await run.engine.run()
  expect(allowed).toEqual([4, 4, 6])
})

test('a message that comes while the page is awaited does not keep the author from being asked', async () => {
  const run = found()
  run.sources.hold()
  await run.start()
  expect(lastWords(run)).toEqual([])
  run.engine.interject('And from a dog?')
  await run.pass(0)
  expect(lastWords(run).map(({ questionVersion }) => questionVersion)).toEqual([1])
  expect(run.view().versions[0]?.crossChecks.B?.edits?.[0]?.word?.right).toBe('text')
})
