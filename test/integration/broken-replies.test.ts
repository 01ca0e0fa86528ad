/** What the user reads of an answer that breaks off or has no form, from the vendor's stream to the windows. */
import { afterAll, expect, test } from 'vitest'
import { DRAFT_FLUSH_MS } from '../../src/core/chat/service/live/draft-stream'
import type { QuestionView } from '../../src/shared/question/view'
import type { QuestionTier } from '../../src/shared/question/vocabulary'
import { unfinishedWriter } from '../../src/shared/rules/what-was-read'
import { eventually } from '../support/eventually'
import { library, seatsAt } from '../support/questions/chat-service'
import { startVendors } from '../support/servers/vendors'

/**
 * Scripted replies travel over local servers to a chat service, and the tests read what it pushes
 * to the windows, what it stores and which calls it made. The servers are shared by all tests,
 * while each test has a library, a script and a clock of its own. A reply is held at a share of
 * its length until its gate is opened, which fixes the order of events without real waiting.
 */
const vendors = await startVendors()
afterAll(() => vendors.close())

const ANSWER_OF_A = { slot: 'A', phase: 'initial' } as const
const ANSWER_OF_B = { slot: 'B', phase: 'initial' } as const

/**
 * The script is tied to the servers before the service opens, so the first call already meets it.
 * The returned open starts a further service on the same library, which serves as a restart.
 */
function overVendors() {
  const shelf = library()
  const { script, clock, open } = shelf
  script.playAt(vendors)
  const run = open({ seatFactory: seatsAt(vendors, clock) })
  /** Once the windows have been sent what a seat writes. */
  const drafted = () =>
    eventually(() => {
      // Drafts are sent by the hand clock, so every try moves it on; text that arrives after one
      // step goes out with a later one.
      clock.advance(DRAFT_FLUSH_MS)
      expect(run.pushes.map(([channel]) => channel)).toContain('chat.stream')
    })
  return { ...shelf, ...run, drafted }
}

/** The text of the unfinished reply at the top; null where a finished answer stands there. */
function textAtTop({ versions, timing }: QuestionView): string | null {
  const version = versions.at(-1)
  const writer = version && unfinishedWriter(version, timing.phases)
  // An empty text means that a writer is at work without words so far, which is not the same as
  // null.
  return writer === undefined ? null : (version?.summaryStreams?.[writer]?.lead ?? '')
}

/**
 * Seat A began first, and its answer breaks off in the first words when that of seat B is there. `second` is what it
 * begins with when it is asked again; without it that call is refused.
 */
async function brokenOff(tier: QuestionTier, second: string | null) {
  const { script, chat, pushes, ask, finished, drafted } = overVendors()
  // The first call of A stops at a twentieth of its length and breaks off there once its gate
  // opens. B is held before its first word, so A is sure to be the one that is read.
  const breaks = script.hold({ ...ANSWER_OF_A, times: 1 }, 0.05)
  script.cut({ ...ANSWER_OF_A, times: 1 }, 'broken')
  const other = script.hold(ANSWER_OF_B, 0)
  const questionId = await ask({ tier })
  await drafted()
  other.open()
  // A single question has no seat B to wait for.
  if (tier !== 'single')
    await eventually(() => expect(chat.get(questionId)?.versions[0]?.initial.B).toBeDefined())

  // Held at half the length at which the first reply broke off, so that the new one can be caught
  // while it is still shorter. It is set up now because the first call is already under way.
  const begun = script.hold(ANSWER_OF_A, 0.025)
  if (second === null) script.fail(ANSWER_OF_A)
  else script.rewrite(ANSWER_OF_A, (reply) => ({ ...reply, summary: { lead: second, points: [] } }))
  // Pushes from before the break are left out of the result.
  const before = pushes.length
  breaks.open()
  await begun.reached
  begun.open()
  const { run } = await finished(questionId)
  const texts = pushes
    .slice(before)
    .flatMap(([channel, payload]) => (channel === 'chat.updated' && payload.view ? [payload.view] : []))
    .map(textAtTop)
  // Repeats in a row are dropped: a, a, b, null, null becomes a, b, null. The first text is
  // compared with undefined and so stays.
  return { status: run.status, read: texts.filter((text, place) => text !== texts[place - 1]) }
}

const FIRST_WORDS = /^Yes, but see to the/
/**
 * At 120 characters it outgrows the broken words while still being written. The short text of the
 * second case never gets that long and may take over just when it is whole.
 */
const LONG = 'No. '.repeat(30)

test.each([
  ['has written as much', LONG, (next: string, kept: string) => next.length >= kept.length],
  ['is whole', 'No.', (next: string) => next === 'No.'],
])('a reply that breaks off is read on until the one in its place %s', async (_, second, mayTakeOver) => {
  const { read } = await brokenOff('quick', second)
  // The order is the broken words, what replaced them, and at the end null for the finished
  // answer.
  const [kept, next] = read
  expect(kept).toMatch(FIRST_WORDS)
  // The dash begins neither text, so a missing second entry fails here.
  expect(second.startsWith(next ?? '-')).toBe(true)
  expect(mayTakeOver(next ?? '', kept ?? '')).toBe(true)
  expect(read.at(-1)).toBeNull()
})

test('a reply that breaks off stays where no other one comes', async () => {
  const { status, read } = await brokenOff('single', null)
  expect(status).toBe('failed')
  // One entry and no null: the words are neither blanked nor replaced when the question fails.
  expect(read).toEqual([expect.stringMatching(FIRST_WORDS)])
})

// At nine tenths the opening text is complete although the reply is not. Where that is not known
// the mark is missing rather than false.
test.each<[QuestionTier, number, true | undefined]>([
  ['quick', 0.05, undefined],
  ['quick', 0.9, true],
  ['single', 0.2, undefined],
  ['single', 0.9, true],
])(
  'a %s reply that is stopped at %d of its length is known to be whole: %s',
  async (tier, written, whole) => {
    const { script, chat, ask, finished, drafted, onDisk } = overVendors()
    // Neither gate is opened, so B writes nothing and A stands still at the given share until the
    // stop.
    script.hold(ANSWER_OF_B, 0)
    script.hold(ANSWER_OF_A, written)
    const questionId = await ask({ tier })
    await drafted()
    const streamOf = ({ versions }: Pick<QuestionView, 'versions'>) => versions[0]?.summaryStreams?.A
    // Also when the application is killed now.
    if (whole) await eventually(() => expect(streamOf(onDisk(questionId))?.whole).toBe(true))
    await chat.stop(questionId)
    const stream = streamOf(await finished(questionId))
    expect(stream?.lead).toMatch(FIRST_WORDS)
    expect(stream?.whole).toBe(whole)
  },
)

/**
 * Neither the expected form nor plain text throughout: the asterisks have to survive as well.
 */
const WORDS = "I can't advise on **your** pension."

test('a single answer in plain words costs one call, and the conversation goes on after a restart', async () => {
  const { script, ask, chat, finished, open } = overVendors()
  // The empty filter fits every call, so the follow-up is answered in the same words.
  script.rewrite({}, () => WORDS)
  const questionId = await ask({ tier: 'single' })
  await finished(questionId)
  await eventually(() => chat.interject(questionId, 'Why not?', 'soft', []))
  // The second version must exist first, so that the wait below is for its run and not for the one
  // that has ended.
  await eventually(() => expect(chat.get(questionId)?.versions).toHaveLength(2))
  await finished(questionId)
  // One call for each version, which means that plain words did not lead to a second try.
  expect(script.calls.map(({ phase }) => phase)).toEqual(['initial', 'respond'])
  expect(script.calls[1]?.shownToUser).toContain(WORDS)

  // Read by a new service from what is stored. It makes no calls and needs no seats.
  const view = open().chat.get(questionId)
  expect(view?.versions.map(({ answer }) => answer)).toMatchObject(
    Array(2).fill({ summary: { lead: WORDS } }),
  )
  expect(view?.versions[1]?.notices).toEqual([])
})

test.each(['quick', 'deep'] as const)(
  'in a %s question whoever keeps to plain words is asked twice, and has declined',
  async (tier) => {
    const { script, ask, finished } = overVendors()
    script.rewrite({ slot: 'B' }, () => WORDS)
    const { failure, versions } = await finished(await ask({ tier }))
    // Seat A answered in form and is kept, so the failure names B alone.
    expect(failure).toMatchObject({ slots: ['B'], detail: expect.stringContaining('model_declined') })
    expect(versions[0]?.initial.A).toBeDefined()
    expect(script.calls.filter(({ slot, phase }) => slot === 'B' && phase === 'initial')).toHaveLength(2)
  },
)

test.each([
  ['quick', 'cross_check', 'failed'],
  ['deep', 'cross_check', 'failed'],
  ['deep', 'organize', 'committed'],
] as const)(
  'in a %s question that both decline in the step %s, neither is asked a third time before the user tries again',
  async (tier, phase, status) => {
    const { script, clock, chat, ask, finished } = overVendors()
    script.rewrite({ phase }, () => WORDS)
    const questionId = await ask({ tier })
    expect((await finished(questionId)).run.status).toBe(status)
    const asked = () => script.calls.filter((call) => call.phase === phase)
    // Two seats with two calls each. Trying again allows the same number once more, which makes
    // eight.
    expect(asked()).toHaveLength(4)
    // A question that is committed in spite of this has nothing to continue.
    if (status === 'committed') return
    clock.advance(1)
    await chat.continueCheck(questionId)
    await eventually(() => expect(asked()).toHaveLength(8))
  },
)
