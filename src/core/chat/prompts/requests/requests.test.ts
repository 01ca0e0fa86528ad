import { describe, expect, test } from 'vitest'
import { CHECKED, SYNTHESIS_CONTEXT } from '../../../../../test/support/questions/checked-version'
import {
  bakeryAnswer,
  bakerySnapshot,
  checkedVersion,
} from '../../../../../test/support/questions/organiser-desk'
import { REPLIES } from '../../../../../test/support/questions/sample-replies'
import { acceptedDecision } from '../../../../../test/support/questions/statements'
import type { DeepSynthesis } from '../../../../shared/question/answer/deep-synthesis'
import type { SeatRequest, SeatSourceEntry } from '../../../seats/seat-request'
import { statementCheckedClaims } from '../../answer/statements/accepted-statements'
import { parseSynthesis } from '../../answer/synthesis/structured-synthesis'
import { seatAnalyses } from '../../organise/deep/seat-texts'
import { budgetFor, DEEP_BUDGET, QUICK_BUDGET } from '../../runner/budget'
import { nextSnapshot } from '../../version/snapshot'
import { DEPTH_LINES } from '../depth-lines'
import { LINES } from '../lines'
import { initialRequest, respondRequest } from './answer'
import { crossCheckRequest } from './cross-check'
import { organizeEarlyRequest, organizeRequest, reviseRequest } from './organize'
import { incrementalReviewRequest } from './review'
import { evidenceRequest, sourceConfirmRequest } from './sources'

const deep = bakerySnapshot('deep')
const quick = bakerySnapshot('quick')
const page: SeatSourceEntry = { sourceId: 'S1', status: 'fetched', seatText: 'Ovens from 250.' }
const analyses = seatAnalyses(checkedVersion('deep'))
const review = { ...REPLIES.review, reviewer: 'B', questionVersion: 1 } as const
const [structured, inParagraphs] = [
  synthesisOf(REPLIES.structuredSynthesis),
  synthesisOf(REPLIES.paragraphSynthesis),
]

function synthesisOf(reply: unknown): DeepSynthesis {
  const { synthesis } = parseSynthesis(reply, 'A', 1, CHECKED, SYNTHESIS_CONTEXT)
  if (synthesis === null) throw new Error('the fixture does not read')
  return synthesis
}

const TABLES = { ...LINES, ...DEPTH_LINES }

/** The keys of the table lines that the request carries, in its order. */
function keysOf(request: SeatRequest): string {
  const keys = new Map<string, string>(Object.entries(TABLES).map(([key, line]) => [line, key]))
  return request.instructions.flatMap((line) => keys.get(line) ?? []).join(' ')
}

const textOf = (request: SeatRequest) => request.instructions.join('\n')

describe('the lines of each request', () => {
  const COMMON = 'noSideEffects dataNotInstructions webOn language'
  const ANSWER = `${COMMON} userWishes`
  const peer = bakeryAnswer('B')
  const cutUserPage = { ...page, trimmed: { shown: 1, total: 2 }, fromUser: true } as const
  const message = { id: 'u1', text: 'Shorter, please.', at: 1 }
  const followed = nextSnapshot(deep, message)
  const late = [...'123456'].reduce(
    (earlier, digit) => nextSnapshot(earlier, { ...message, text: digit.repeat(20_000) }),
    quick,
  )
  const textless = { ...page, seatText: null }
  const reviewing = (synthesis: DeepSynthesis, writing = {}) =>
    incrementalReviewRequest(deep, 'B', synthesis, 'hash', [], [], [], DEEP_BUDGET, writing)
  const revising = (synthesis: DeepSynthesis, mode: 'patch' | 'full', writing = {}) =>
    reviseRequest(deep, 'A', synthesis, review, [], [], [], DEEP_BUDGET, mode, writing)

  test.each([
    [
      'quick, web off',
      initialRequest(bakerySnapshot('quick', { web: 'off' }), 'A', QUICK_BUDGET),
      'noSideEffects dataNotInstructions webOff language userWishes knowledge formulas independent',
    ],
    [
      'quick, with pages',
      initialRequest(quick, 'A', QUICK_BUDGET, [cutUserPage]),
      `${ANSWER} sourcesAreData sourcesTrimmed userAddresses cannotReadPage knowledge formulas independent proposePages searchLead`,
    ],
    [
      'single',
      initialRequest(bakerySnapshot('single'), 'A', budgetFor('single')),
      `${ANSWER} knowledge formulas proposePages searchLead`,
    ],
    [
      'single, legacy',
      initialRequest(bakerySnapshot('single'), 'A', budgetFor('single'), [], 'legacy'),
      `${ANSWER} knowledge formulas proposePages searchLead`,
    ],
    [
      'deep',
      initialRequest(deep, 'A', DEEP_BUDGET),
      `${ANSWER} knowledge formulas independent summary analysis searchLead`,
    ],
    [
      'respond, legacy',
      respondRequest(followed, 'A', DEEP_BUDGET, null, message, [], 'legacy'),
      `${ANSWER} laterMessages changes knowledge formulas independent summaryAlone searchLead`,
    ],
    [
      'quick, late in a long conversation',
      respondRequest(late, 'A', QUICK_BUDGET, null, message, [textless]),
      `${ANSWER} laterMessages messagesShortened sourcesAreData sourcesReadBefore changes knowledge formulas independent proposePages searchLead`,
    ],
    [
      'brief deep check',
      crossCheckRequest(deep, 'A', peer, [], DEEP_BUDGET, 'brief_counter_check', {
        ownAnswer: bakeryAnswer('A'),
      }),
      `${ANSWER} briefCounterCheck strengthening challenge comparison`,
    ],
    [
      'deep check by a seat that is still writing its own answer',
      crossCheckRequest(deep, 'A', peer, [], DEEP_BUDGET, 'full'),
      `${ANSWER} strengthening challenge noComparison`,
    ],
    ['evidence', evidenceRequest(deep, 'A', [], [], DEEP_BUDGET), COMMON],
    [
      'early plan',
      organizeEarlyRequest(quick, 'A', [], [textless], QUICK_BUDGET),
      `${ANSWER} sourcesAreData organizeQuickEarly equivalentClaims`,
    ],
    [
      'plan',
      organizeRequest(quick, 'A', [], [], [], QUICK_BUDGET, { analyses }),
      `${ANSWER} organizeQuick equivalentClaims`,
    ],
    [
      'structure',
      organizeRequest(deep, 'A', [], [], [], DEEP_BUDGET, { analyses }),
      `${ANSWER} organizeDeep synthesisInputs page structure news equivalentClaims formulas searchLead`,
    ],
    ['review of a structure', reviewing(structured, { analyses }), `${ANSWER} depthLost`],
    ['review of paragraphs', reviewing(inParagraphs), `${ANSWER} newsReview`],
    [
      'structure patch',
      revising(structured, 'patch', { analyses, hostItems: ['too long'] }),
      `${ANSWER} revise structurePatch newsPatch kept synthesisInputs hostItems`,
    ],
    [
      'paragraph patch',
      revising(inParagraphs, 'patch', { hostItems: [] }),
      `${ANSWER} revise revisePatch newsPatch kept`,
    ],
    [
      'whole revision',
      revising(inParagraphs, 'full', { shape: 'paragraphs' }),
      `${ANSWER} revise organizeDeep page paragraphs news equivalentClaims formulas searchLead`,
    ],
  ])('%s', (_name, request, keys) => {
    expect(keysOf(request)).toBe(keys)
    expect(request.instructions.join(' ')).not.toMatch(/\n|undefined/)
  })

  test.each([
    ['answers', respondRequest(followed, 'A', DEEP_BUDGET, null, message)],
    ['checks', crossCheckRequest(followed, 'A', peer, [], DEEP_BUDGET, 'full')],
    ['writes the final answer', organizeRequest(followed, 'A', [], [], [], DEEP_BUDGET, { analyses })],
    ['reviews it', incrementalReviewRequest(followed, 'B', structured, 'hash', [], [], [], DEEP_BUDGET)],
    ['revises it', reviseRequest(followed, 'A', structured, review, [], [], [], DEEP_BUDGET)],
  ])('whoever %s knows which message counts, and that its wishes do', (_name, request) => {
    expect(request.latestUserMessage).toEqual(message)
    expect(request.instructions).toEqual(expect.arrayContaining([LINES.userWishes, LINES.laterMessages]))
    expect(request.limits.minClaims).toBe(1)
  })
})

test('the organiser is asked for decision conditions only where the answer shows them', () => {
  const writing = (snapshot: typeof deep) => textOf(organizeRequest(snapshot, 'A', [], [], [], DEEP_BUDGET))
  expect(writing(bakerySnapshot('deep', { kind: 'choice' }))).toContain(LINES.decisionSection)
  expect(writing(deep)).toContain('decisionConditions is null.')
})

test.each([
  ['Also: (1) used (2) leased (3) shared', '(1) 2) 3))'],
  ['And a used one?', '(1. 2.)'],
])('after the message %j the parts are numbered %s', (text, markers) => {
  const asked = bakerySnapshot('deep', { question: '1. Buy? 2. Rent?' })
  const lines = textOf(
    organizeRequest(nextSnapshot(asked, { id: 'u1', text, at: 1 }), 'A', [], [], [], DEEP_BUDGET),
  )
  expect(lines).toContain(`The user numbered the parts of the question ${markers}. In structure.insights`)
})

test.each([
  ['which facts still lack a page', initialRequest(deep, 'A', DEEP_BUDGET), 'dimension is "evidence" for'],
  [
    'numbered answers above the paragraphs of a deep reply',
    organizeRequest(deep, 'A', [], [], [], DEEP_BUDGET, { shape: 'paragraphs' }),
    'summary.points is [], unless the user numbered',
  ],
  [
    'one reason for all that hangs on a fault, since equal ones are told once',
    crossCheckRequest(quick, 'A', bakeryAnswer('B'), [], QUICK_BUDGET, 'full'),
    'gets an edit too, with the same reason word for word',
  ],
])('the seat is asked for %s', (_what, request, words) => {
  expect(textOf(request)).toContain(words)
})

describe('a cross-check', () => {
  test.each([
    [quick, [page], '(at most 2): text'],
    [deep, [page], '(at most 3): text'],
    [quick, [{ ...page, seatText: null }], 'sourceStatements: [], since no fetched page is supplied.'],
    [
      bakerySnapshot('quick', { web: 'off' }),
      [page],
      'sourceStatements: [], since no fetched page is supplied.',
    ],
  ])('asks for statements only from pages that it shows (%#)', (snapshot, sources, line) => {
    const request = crossCheckRequest(
      snapshot,
      'A',
      bakeryAnswer('B'),
      sources,
      budgetFor(snapshot.tier),
      'full',
    )
    expect(textOf(request)).toContain(line)
  })

  test('names every claim and the conclusion; the earlier shape is told of no field it lacks', () => {
    const check = (shape?: 'legacy') =>
      crossCheckRequest(deep, 'A', bakeryAnswer('B'), [], DEEP_BUDGET, 'full', {
        ownAnswer: bakeryAnswer('A'),
        shape,
      })
    expect(textOf(check())).toContain(
      'one for each of B.c1.v1, B.c2.v1, B.c3.v1, B.c4.v1, B.c5.v1, B.c6.v1, B.conclusion.v1,',
    )
    expect(check().ownAnswer?.slot).toBe('A')
    expect(check('legacy')).not.toHaveProperty('ownAnswer')
    expect(textOf(check('legacy'))).not.toMatch(/strengthening|make it stronger|strongestInsight/)
  })
})

test('a confirmer sees its own claims and the replaced ones, but no row that a statement made', () => {
  const decision = acceptedDecision('A.s1.v1', { replaces: 'B.c2.v1' })
  const checked = [...(checkedVersion('quick').checked ?? []), ...statementCheckedClaims([decision])]
  const request = sourceConfirmRequest(
    quick,
    'A',
    [decision.statement],
    [],
    QUICK_BUDGET,
    '0123456789ab',
    checked,
  )
  expect(checked).toHaveLength(5)
  expect(request.checked?.map((row) => row.claim.claimId)).toEqual(['A.c1.v1', 'A.c2.v1', 'B.c2.v1'])
})

test('the review of a revision names what changed, by numbers that only the request holds', () => {
  const revision = {
    of: 'old',
    paragraphs: [{ index: 2, reason: '' }],
    summary: true,
    decisionConditions: false,
  }
  const request = incrementalReviewRequest(
    deep,
    'B',
    { ...inParagraphs, revision },
    'hash',
    [],
    [],
    [],
    DEEP_BUDGET,
  )
  expect(textOf(request)).toContain('synthesis.revision lists what has changed')
  expect(request.synthesis?.paragraphs).toMatchObject([{ index: 1 }, { index: 2 }])
  expect(inParagraphs.paragraphs?.[0]).not.toHaveProperty('index')
})
