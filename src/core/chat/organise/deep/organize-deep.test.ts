import { describe, expect, test } from 'vitest'
import {
  checkedVersion,
  type DeskOptions,
  noted,
  organiserDesk,
  SILENCE,
} from '../../../../../test/support/questions/organiser-desk'
import { REPLIES } from '../../../../../test/support/questions/sample-replies'
import type { VersionState } from '../../../../shared/question/version-state'
import { unfinishedAnswer } from '../../../../shared/rules/deep-answer'
import type { SeatRequest } from '../../../seats/seat-request'
import { DEPTH_LINES } from '../../prompts/depth-lines'
import { synthesisReviewNotice } from '../../version/synthesis-state'
import { COMPACT_ASK_LINE, organizeDeep } from './organize-deep'

const { structuredSynthesis: STRUCTURE, paragraphSynthesis: PARAGRAPHS, structurePatch: PATCH } = REPLIES
const [WRITE, REVIEW, REVISE] = ['A organize structure', 'B incremental_review', 'A revise patch']

/** Echoes the hash as a seat does, from the prompt. */
const reviewing = (newFacts: string[]) => (request: SeatRequest) => ({
  textHash: /hash ([0-9a-f]{64})/.exec(request.instructions.join())?.[1],
  newFacts,
})
const CLEAN = reviewing([])
const OPEN = reviewing(['A price that no claim gives'])
const withThesis = (thesis: string) => ({ ...STRUCTURE, structure: { ...STRUCTURE.structure, thesis } })

function start(replies: readonly unknown[], options: DeskOptions = {}, version = checkedVersion('deep')) {
  const desk = organiserDesk(version, replies, options)
  return { ...desk, version, result: organizeDeep(desk.context, version) }
}

describe('review and revision', () => {
  test.each([
    {
      name: 'a clean review',
      replies: [STRUCTURE, CLEAN],
      asked: [],
      review: 'approved',
      revisions: 0,
      notices: [],
    },
    {
      name: 'one revision',
      replies: [STRUCTURE, OPEN, PATCH, CLEAN],
      asked: [REVISE, REVIEW],
      review: 'approved',
      revisions: 1,
      notices: [],
    },
    {
      name: 'no second revision',
      replies: [STRUCTURE, OPEN, PATCH, OPEN],
      asked: [REVISE, REVIEW],
      review: 'open_items',
      revisions: 1,
      notices: ['final_review_open_items'],
    },
    {
      name: 'a review of another text',
      replies: [STRUCTURE, REPLIES.review],
      asked: [],
      review: 'missing',
      revisions: 0,
      notices: ['final_review_missing'],
    },
    {
      name: 'the earlier review does not carry over',
      replies: [STRUCTURE, OPEN, PATCH, new Error('down')],
      asked: [REVISE, REVIEW],
      review: 'missing',
      revisions: 1,
      notices: ['final_review_missing'],
    },
    {
      name: 'an unusable patch',
      replies: [STRUCTURE, OPEN, { removeIds: ['i9'] }, withThesis('Buy.'), CLEAN],
      asked: [REVISE, 'A revise full structure', REVIEW],
      review: 'approved',
      revisions: 1,
      notices: [],
    },
    {
      name: 'a revision that keeps the text',
      replies: [STRUCTURE, OPEN, { thesis: null, removeIds: [] }],
      asked: [REVISE],
      review: 'open_items',
      revisions: 1,
      notices: ['final_review_open_items'],
    },
    {
      name: 'a patch of which nothing could be used',
      replies: [STRUCTURE, OPEN, { thesis: 'See www.a.example', removeIds: [] }, withThesis('Buy.'), CLEAN],
      asked: [REVISE, 'A revise full structure', REVIEW],
      review: 'approved',
      revisions: 1,
      notices: [],
    },
    {
      name: 'a failed revision',
      replies: [STRUCTURE, OPEN, new Error('down')],
      asked: [REVISE],
      review: 'open_items',
      revisions: 0,
      notices: ['revision_not_done', 'final_review_open_items'],
    },
  ])('$name', async ({ replies, asked, review, revisions, notices }) => {
    const run = start(replies)
    expect(await run.result).toBe('done')
    expect(run.asked()).toEqual([WRITE, REVIEW, ...asked])
    expect(run.version).toMatchObject({ answer: { review, revisions }, notices })
  })

  test('mending the thesis does not use up the revision', async () => {
    const run = start([
      withThesis('x'.repeat(201)),
      CLEAN,
      { thesis: 'Rent.', removeIds: [] },
      OPEN,
      PATCH,
      CLEAN,
    ])
    await run.result
    expect(run.asked()).toEqual([WRITE, REVIEW, REVISE, REVIEW, REVISE, REVIEW])
    expect(run.requests[2]?.hostItems).toEqual(['thesis is 201 characters; the limit is 150'])
    expect(run.version.answer).toMatchObject({ review: 'approved', revisions: 1, summary: { lead: 'Rent.' } })
  })

  test('a thesis that stays unfit is raised once and then kept', async () => {
    const run = start([withThesis('See www.a.example'), CLEAN, withThesis('See www.b.example'), CLEAN])
    await run.result
    expect(run.requests).toHaveLength(4)
    expect(noted(run.version, 'thesis')).toEqual(['thesis_unfit has_link', 'thesis_kept_unfit has_link'])
  })
})

describe('an objection that the writer does not follow', () => {
  const [FALSE, RIGHT] = ['The loan saves about 1,270 a year.', 'The contract has a minimum term.']
  const [ONE, BOTH] = [reviewing([FALSE]), reviewing([FALSE, RIGHT])]
  const PROVEN = `${FALSE} At 3 % it is 1,268.`
  const KEPT = { objection: FALSE, reason: 'It saves 620.' }
  /** Copied with other signs, beside an item that the review does not have. */
  const keeping = (reason: string) => ({
    removeIds: [],
    kept: [
      { ...KEPT, objection: ` ${FALSE.slice(0, -1)}”`, reason },
      { objection: 'Something else.', reason: 'No.' },
    ],
  })
  const KEEPING = keeping(KEPT.reason)
  const ASK_FIRST = 'Ask the bank first: if it saves 1,270, take it, else wait.'
  const left = { review: 'open_items', reservations: [`new_fact: ${FALSE}`] }
  const withReason = { ...left, kept: [{ ...KEPT, objection: `new_fact: ${FALSE}` }] }

  test.each([
    { name: 'the reviewer gives way', replies: [KEEPING, CLEAN], answer: { review: 'approved' } },
    {
      name: 'the reviewer upholds it, and the text is put right',
      replies: [KEEPING, ONE, PATCH, CLEAN],
      answer: { review: 'approved', revisions: 2 },
    },
    {
      name: 'both stand by their word, and nobody is asked again',
      replies: [keeping('No.'), ONE, KEEPING],
      answer: withReason,
    },
    {
      name: 'the writer leaves it open at the beginning, and both reasons stay',
      replies: [KEEPING, ONE, { ...KEEPING, thesis: ASK_FIRST }, ONE],
      answer: { ...withReason, revisions: 2, summary: { lead: ASK_FIRST } },
    },
    {
      name: 'the objection goes on to something else once it is left open, and the writer hears that too',
      replies: [KEEPING, ONE, { ...KEEPING, thesis: ASK_FIRST }, reviewing([PROVEN]), PATCH, CLEAN],
      answer: { review: 'approved', revisions: 3 },
    },
    {
      name: 'the reviewer gives way once it is left open, and no doubt is left behind',
      replies: [
        KEEPING,
        ONE,
        { ...KEEPING, thesis: ASK_FIRST },
        reviewing(['It saves 620, so nobody need ask the bank.']),
        { thesis: 'Wait.', removeIds: [] },
        CLEAN,
      ],
      answer: { review: 'approved', summary: { lead: 'Wait.' } },
    },
    {
      name: 'a beginning that leaves it open, but is too long, loses no reason',
      replies: [keeping('No.'), ONE, { ...KEEPING, thesis: 'Ask the bank. '.repeat(20) }],
      answer: withReason,
    },
    { name: 'the reviewer fails', replies: [KEEPING, new Error('down')], answer: withReason },
    {
      name: 'the writer fails when it is asked again, and answers nothing that it has not heard',
      replies: [KEEPING, reviewing([PROVEN]), new Error('down')],
      answer: { ...left, reservations: [`new_fact: ${PROVEN}`] },
    },
    {
      name: 'another is followed, and the reviewer fails',
      first: BOTH,
      replies: [{ ...PATCH, kept: KEEPING.kept }, new Error('down')],
      answer: withReason,
    },
    {
      name: 'another is followed in what is told of the first draft, and the reviewer fails',
      first: BOTH,
      replies: [{ ...KEEPING, news: 'Stop.' }, new Error('down')],
      answer: withReason,
    },
    {
      name: 'another is left without a word, and the reviewer fails',
      first: BOTH,
      replies: [KEEPING, new Error('down')],
      answer: { ...withReason, reservations: [`new_fact: ${FALSE}`, `new_fact: ${RIGHT}`] },
    },
  ])('$name', async ({ first = ONE, replies, answer }) => {
    const run = start([STRUCTURE, first, ...replies])
    expect(await run.result).toBe('done')
    expect(run.asked()).toEqual([WRITE, REVIEW, ...replies.map((_, place) => (place % 2 ? REVIEW : REVISE))])
    expect(run.version.answer).toMatchObject(answer)
    expect(Object.hasOwn(run.version.answer ?? {}, 'kept')).toBe('kept' in answer)
    expect(run.version.notices).toEqual(answer.review === 'approved' ? [] : ['final_review_open_items'])
  })

  test('the writer is asked to leave open only what the reviewer still upholds', async () => {
    const NEW = reviewing(['It saves 620, so nobody need ask the bank.'])
    const run = start([STRUCTURE, ONE, KEEPING, ONE, { ...KEEPING, thesis: ASK_FIRST }, NEW, PATCH, CLEAN])
    await run.result
    const revising = run.requests.filter(({ phase }) => phase === 'revise')
    const leaves = revising.map(({ instructions }) => instructions.includes(DEPTH_LINES.leaveOpen))
    expect(leaves).toEqual([false, true, false])
  })

  test('the reviewer sees both sides, and not whose they are', async () => {
    const run = start([STRUCTURE, BOTH, KEEPING, CLEAN])
    await run.result
    const [, first, , second] = run.requests
    expect(first?.review).toBeNull()
    expect(second?.review).toEqual({
      questionVersion: 1,
      newFacts: [FALSE, RIGHT],
      changedConditions: [],
      disagreementAsConsensus: [],
    })
    expect(second?.synthesis?.revision?.kept).toEqual([KEPT])
    expect(second?.instructions.at(-1)).toContain('Either side may be mistaken')
  })

  test.each([
    ['three minutes', 600_000, 180_000],
    ['the end of the window', 60_000, 60_000],
  ])('the answer waits for nobody beyond %s', async (_name, windowMs, ms) => {
    const run = start([STRUCTURE, ONE, KEEPING, SILENCE], { windowMs })
    await run.pass(ms - 1)
    expect(run.version.answer).toBeNull()
    await run.pass(1)
    expect(await run.result).toBe('done')
    expect(run.version).toMatchObject({ answer: withReason, stoppedIn: null })
  })

  test('a message leaves it with both reasons', async () => {
    const run = start([STRUCTURE, ONE, KEEPING, SILENCE])
    await run.message()
    expect(await run.result).toBe('done')
    expect(run.version.answer).toMatchObject(withReason)
  })

  test('after a stop it stands with both reasons, and going on asks for the reviewer alone', async () => {
    const run = start([STRUCTURE, ONE, KEEPING, SILENCE])
    await run.stop()
    expect(await run.result).toBe('interrupted')
    const version: VersionState = JSON.parse(JSON.stringify(run.version))
    expect(unfinishedAnswer(version)).toMatchObject(withReason)
    expect(synthesisReviewNotice(version)).toBe('final_review_open_items')

    const later = start([CLEAN], {}, version)
    expect(await later.result).toBe('done')
    expect(later.asked()).toEqual([REVIEW])
    expect(later.version.answer).toMatchObject({ review: 'approved', reservations: [] })
  })
})

describe('a later window', () => {
  async function stoppedInRevision() {
    const first = start([STRUCTURE, OPEN, SILENCE])
    await first.stop()
    expect(await first.result).toBe('interrupted')
    return JSON.parse(JSON.stringify(first.version))
  }

  test('after a revive, with a new nonce around the same pages, asks only for what is missing', async () => {
    const run = start([PATCH, CLEAN], { nonce: 'ba9876543210' }, await stoppedInRevision())
    await run.result
    expect(run.asked()).toEqual([REVISE, REVIEW])

    const again = start([], { nonce: 'aaaaaaaaaaaa' }, { ...run.version, answer: null })
    await again.result
    expect(again.requests).toEqual([])
    expect(again.version).toMatchObject({
      answer: { review: 'approved' },
      synthesisInputKey: expect.stringMatching(/^[0-9a-f]{64}$/),
    })
  })

  test('accepts the key of the earlier stored form', async () => {
    const version = await stoppedInRevision()
    const sources = await organiserDesk(version, []).context.registry.seatSources(1)
    version.synthesisInputKey = JSON.stringify([version.checked, [version.crossChecks.A], sources])
    const run = start([PATCH, CLEAN], {}, version)
    await run.result
    expect(run.asked()).toEqual([REVISE, REVIEW])
  })

  test('writes afresh when a page changed', async () => {
    const run = start([STRUCTURE, CLEAN], { page: 'Ovens from 300 a month.' }, await stoppedInRevision())
    await run.result
    expect(run.asked()).toEqual([WRITE, REVIEW])
    expect(run.version.supersededSynthesis).toHaveLength(1)
  })
})

describe('writing', () => {
  test('writer and reviewer know which draft was read, and what its reader is told', async () => {
    const stream = { lead: 'Rent.', points: [] }
    const refuted = { slot: 'B', text: 'Rent.', mark: 'disputed', finding: null, findings: [] } as const
    const version = {
      ...checkedVersion('deep'),
      summaryStreams: { B: stream, A: stream },
      conclusionChecks: { B: refuted },
    }
    const run = start([{ ...STRUCTURE, news: 'Stop.' }, CLEAN], {}, version)
    await run.result
    const read = run.requests.map(({ analyses, synthesis }) => [
      analyses?.filter(({ wasRead }) => wasRead).map(({ slot }) => slot),
      synthesis?.news,
    ])
    expect(read).toEqual([
      [['A', 'B'], undefined],
      [['A', 'B'], 'Stop.'],
    ])
  })

  test('a threshold keeps the numbers of claims that both seats hold to be right', async () => {
    const [row] = STRUCTURE.decisionConditions.whenToChange
    const condition = 'Above 250 a month, or 1,800 loaves'
    const decisionConditions = { ...STRUCTURE.decisionConditions, whenToChange: [{ ...row, condition }] }
    const run = start([{ ...STRUCTURE, decisionConditions }, CLEAN])
    await run.result
    expect(run.version.answer?.decisionConditions?.whenToChange).toMatchObject([
      { condition: 'Above 250 a month, or … loaves', precise: false },
    ])
  })

  test('a slow organiser gets half of the window, then a fifth for a compact try; then the seats change places', async () => {
    const run = start([SILENCE, SILENCE, STRUCTURE, CLEAN])
    for (const [ms, calls] of [
      [299_999, 1],
      [1, 2],
      [119_999, 2],
      [1, 4],
    ] as const) {
      await run.pass(ms)
      expect(run.requests).toHaveLength(calls)
    }
    expect(await run.result).toBe('done')
    expect(run.asked()).toEqual([
      WRITE,
      'A organize paragraphs',
      'B organize structure',
      'A incremental_review',
    ])
    expect(run.version).toMatchObject({
      organizer: 'B',
      stoppedIn: null,
      answer: { organizer: 'B', reviewer: 'A' },
    })
    expect(noted(run.version, 'organizer')).toEqual([
      'organizer_attempt_cut full',
      'organizer_retry compact',
      'organizer_attempt_cut compact',
      'organizer_switched from A',
    ])
    const [full, compact] = run.requests
    expect(full?.analyses).toHaveLength(2)
    expect(compact).toMatchObject({ sources: [{ sourceId: 'S1', seatText: null }], analyses: full?.analyses })
    expect(compact?.instructions.at(-1)).toBe(COMPACT_ASK_LINE)
  })

  test('in a window too short to split, only its end cuts the first attempt', async () => {
    const run = start([SILENCE], { windowMs: 200_000 })
    await run.pass(200_000)
    expect(await run.result).toBe('interrupted')
    expect(run.version).toMatchObject({
      stoppedIn: 'organize',
      stoppedBy: 'boundary',
      answer: null,
      diagnostics: [],
    })
  })

  test('a stop is followed by neither retry nor switch', async () => {
    const run = start([SILENCE])
    await run.stop()
    expect(await run.result).toBe('interrupted')
    expect(run.version).toMatchObject({ stoppedBy: 'user', diagnostics: [] })
  })

  test('a structure that does not read is asked for as paragraphs within the attempt', async () => {
    const run = start([{ structure: {} }, PARAGRAPHS, CLEAN])
    await run.result
    expect(run.asked()).toEqual([WRITE, 'A organize paragraphs', REVIEW])
    expect(noted(run.version, 'organizer')).toEqual([])
  })

  test('once a seat fell back to the earlier reply shape, no structure is asked for', async () => {
    const version = checkedVersion('deep')
    version.diagnostics.push({ code: 'reply_shape_fallback', slot: 'B', detail: 'initial' })
    const run = start([PARAGRAPHS, CLEAN], {}, version)
    await run.result
    expect(run.asked()).toEqual(['A organize paragraphs', REVIEW])
  })

  test.each([
    ['bad_key', 600_000, [WRITE, 'B organize structure']],
    ['timeout', 600_000, [WRITE, 'A organize paragraphs', 'B organize structure']],
    ['timeout', 119_999, [WRITE, 'B organize structure']],
    ['timeout', 59_999, [WRITE]],
  ])(
    'fails when no call gets through (%s, %i ms), and can be tried again',
    async (cause, windowMs, asked) => {
      const run = start(Array(3).fill(new Error(`failed cause=${cause}`)), { windowMs })
      expect(await run.result).toBe('failed')
      expect(run.asked()).toEqual(asked)
      expect(run.version).toMatchObject({ synthesis: null, notices: [], answer: null })

      // What the seat failed with before costs it no try at a shorter text.
      const again = start([{ structure: {} }, {}, PARAGRAPHS, CLEAN], {}, run.version)
      expect(await again.result).toBe('done')
      expect(again.asked()).toEqual([WRITE, 'A organize paragraphs', 'A organize paragraphs', REVIEW])
    },
  )

  const down = new Error('failed cause=unreachable')
  test.each([
    ['unusable replies', [{}, {}, {}, {}, {}]],
    ['one unusable reply', [{}, down, down, down]],
    ['seats that decline', Array(3).fill(new Error('failed cause=refused'))],
    ['an attempt cut at its own deadline', [SILENCE, down, down]],
  ])('after %s the host gives the reply that leads', async (_name, replies) => {
    const run = start(replies)
    await run.pass(300_000)
    expect(await run.result).toBe('done')
    expect(run.version).toMatchObject({
      synthesis: null,
      notices: ['organizer_unfinished'],
      answer: { review: 'missing', page: true, replyFrom: ['A'] },
    })
  })
})
