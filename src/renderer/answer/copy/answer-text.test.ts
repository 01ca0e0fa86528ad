import { describe, expect, it } from 'vitest'
import { type Answered, citedAnswer, withAnswer } from '../../../../test/support/questions/cited-answers'
import { sampleView } from '../../../../test/support/questions/question-run'
import type { ConclusionCheck } from '../../../shared/question/version-state'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { i18n } from '../../texts/i18n'
import { answerCopyText } from './answer-text'

const quick = await citedAnswer('quick', { disagreement: 'in_reply' })
const deep = await citedAnswer('deep', { disagreement: true })
const single = await citedAnswer('single')

const copyOf = ({ view, version }: Omit<Answered<unknown>, 'answer'>, language = 'en') =>
  answerCopyText(i18n.getFixedT(language), view, version)
const lines = (...each: string[]) => each.join('\n')
const FIRST_PAGE = 'https://fieldtrials.example.org/en/heating'
const FIRST_QUOTE = 'Median efficiency rose from 2.8 at 55 °C to 3.5 at 45 °C.'

describe('a quick answer', () => {
  it('gives the line of the reply, the titled groups with marks and objections, and the sources', () => {
    expect(copyOf(quick)).toContain(
      lines(
        'By GPT; Claude says otherwise on 1 point',
        '',
        'Running cost',
        '- Cooler radiators raise efficiency by about a quarter. (Both agree) [1]',
        '  Claude Sonnet 5.5',
        '  Proposed independently by both',
        '- At 45 °C, 12,000 kWh of heat take about 3,400 kWh of electricity. (Both agree)',
        '  Claude Sonnet 5.5',
        '- Electricity costs several times as much as gas. (Still disputed) [2]',
        '  GPT-6.1 Sol',
        '  Claude Sonnet 5.5 says this is wrong: The ratio depends on the tariff, and decides the result.',
        '  Proposed correction: Electricity costs 3.9 times as much as gas per kWh.',
        'What to do',
      ),
    )
    expect(copyOf(quick)).toContain(
      `\n\nSources\n\n[1]  ${FIRST_PAGE} (retrieved 2024-03-06T08:00:00.000Z; quotation: ${FIRST_QUOTE})\n\n[2] `,
    )
  })

  it('gives a limit that both seats set once', () => {
    const limited = <Claim extends object>(claim: Claim) => ({ ...claim, scope: 'In old houses' })
    const own = quick.version.initial.A
    if (!own) throw new Error('Seat A has not answered')
    const initial = { ...quick.version.initial, A: { ...own, claims: own.claims.map(limited) } }
    const checked = (quick.version.checked ?? []).map((each) => ({ ...each, claim: limited(each.claim) }))
    expect(copyOf({ ...quick, version: { ...quick.version, initial, checked } })).toContain(
      '\n  Claude Sonnet 5.5\n  In old houses\n  Proposed independently by both\n',
    )
  })

  it('groups by mark without titles, and tells where an adopted statement came from', async () => {
    const adopted = await citedAnswer('quick', { disagreement: 'in_reply', statement: true })
    expect(copyOf(withAnswer(adopted, { groups: undefined }))).toContain(
      lines(
        'Both agree',
        '- Electricity costs 3.9 times as much as gas per kWh. (Both agree) [2]',
        '  Claude Sonnet 5.5',
        '  Checked against sources [2] · proposed by Claude Sonnet 5.5, confirmed by GPT-6.1 Sol',
      ),
    )
  })

  it('sets the colons of the language between names and their words', async () => {
    const { view, version } = await citedAnswer('quick', { disagreement: 'in_reply', statement: true })
    const open = (slot: SeatSlot) => ({
      ...(version.conclusionChecks?.[slot] as ConclusionCheck),
      mark: 'conditional' as const,
    })
    const conclusionChecks = { A: open('A'), B: open('B') }
    const copy = copyOf({ view, version: { ...version, conclusionChecks } }, 'zh')
    expect(copy).toMatch(/^Claude：/m)
    expect(copy).toContain('来源确认：GPT-6.1 Sol：')
  })

  it.each(['not_found', 'paraphrase_declared', 'verbatim_case_insensitive', 'source_unavailable'] as const)(
    'does not pass words whose search ended %s off as a quotation of the page',
    (status) => {
      const quoteChecks = quick.version.quoteChecks.map((check) => ({ ...check, status }))
      expect(copyOf({ ...quick, version: { ...quick.version, quoteChecks } })).not.toContain(FIRST_QUOTE)
    },
  )

  it('gives what a claim quotes from a file under the claim, with the name of the file', () => {
    const checked = (quick.version.checked ?? []).map(({ claim, ...entry }) => ({
      ...entry,
      claim: { ...claim, quotes: claim.quotes.map((quote) => ({ ...quote, sourceId: 'M1' })) },
    }))
    const snapshot = { ...quick.version.snapshot, materials: [{ id: 'M1', title: 'Trials.pdf' }] }
    expect(copyOf({ ...quick, version: { ...quick.version, checked, snapshot } })).toContain(
      `\n  “${FIRST_QUOTE}” (Trials.pdf)\n`,
    )
  })

  it('keeps the located quotation of a claim that also gives an invented one', () => {
    const invented = { sourceId: 'S1', text: 'It always pays.', kind: 'verbatim' } as const
    const checked = (quick.version.checked ?? []).map((entry) => ({
      ...entry,
      claim: { ...entry.claim, quotes: [invented, ...entry.claim.quotes] },
    }))
    const misses = checked.map(({ claim }) => ({ ...claim, sourceId: 'S1', status: 'not_found' as const }))
    const quoteChecks = [...misses, ...quick.version.quoteChecks]
    expect(copyOf({ ...quick, version: { ...quick.version, checked, quoteChecks } })).toContain(
      `quotation: ${FIRST_QUOTE})`,
    )
  })
})

describe('a deep answer', () => {
  it('flattens its structure', () => {
    const copy = copyOf(deep)
    expect(copy).toContain(
      lines(
        'a new boiler. Test it this winter.',
        '',
        'Key insights (Opinion)',
        '- Flow temperature matters most. Cooler radiators raise efficiency by about a quarter. [1] (From both answers)',
        '- The tariff is the second lever. Cheaper night hours turn a draw into a saving. [2] (Proposed by GPT) · Opinion',
      ),
    )
    expect(copy).toContain(
      lines(
        '2. Get two surveyed quotes — A survey settles the size of the pump and the pipes. (Proposed by GPT)',
        '  How: Get two quotes with a heat-loss survey, room by room.',
        '',
        'Risks and counter-arguments (Opinion)',
        '1. The pipes may be too narrow. New pipes mean lifting floors. (Proposed by Claude) · Opinion',
        '',
        'Where the two disagree (Opinion)',
        '- Can the existing pipes stay?',
        '  Claude（Doubtful）: “Narrow pipes may not carry the flow that a heat pump needs.”',
      ),
    )
    expect(copyOf(deep, 'zh')).toContain('  做法：Get two quotes')
  })

  it('gives a passage without a title before its origin, and quotes the seats without marks', () => {
    const { structure } = deep.answer
    if (structure === undefined) throw new Error('The deep answer has no structure')
    const insights = structure.insights.slice(0, 1).map((item) => ({
      ...item,
      title: '',
      text: 'Look **first**.\n\n1. Leap.',
    }))
    const disagreements = structure.disagreements.map((each) => ({
      ...each,
      stances: each.stances.map((stance) => ({ ...stance, quote: '**Wait** for now.' })),
    }))
    const copy = copyOf(withAnswer(deep, { structure: { ...structure, insights, disagreements } }))
    expect(copy).toContain('\nLook first.\n\n1. Leap.\n\n(From both answers)\n')
    expect(copy).toMatch(/Claude（Doubtful）: “?Wait for now\./)
  })

  it('parts a title without a full stop from its text', () => {
    const { structure } = deep.answer
    if (structure === undefined) throw new Error('The deep answer has no structure')
    const insights = structure.insights.slice(0, 1).map((item) => ({ ...item, title: 'Look', text: 'Leap.' }))
    expect(copyOf(withAnswer(deep, { structure: { ...structure, insights } }))).toContain('\n- Look: Leap. (')
  })

  it('begins a table on its own line, and calls no claim disputed whose correction it uses', () => {
    const { structure } = deep.answer
    if (structure === undefined) throw new Error('The deep answer has no structure')
    const usedClaimIds = ['B.c2.v1']
    // Whoever wrote or approved a text with the claim in it has given its objection up.
    expect(copyOf(withAnswer(deep, { usedClaimIds }))).not.toContain('\nStill disputed\n')
    const unapproved = { usedClaimIds, organizer: 'B', review: 'missing' } as const
    expect(copyOf(withAnswer(deep, unapproved))).toContain('\nStill disputed\n')
    const insights = structure.insights
      .slice(1, 2)
      .map((item) => ({ ...item, text: '|a|b|\n|-|-|', correctionOf: ['B.c2.v1'] }))
    const copy = copyOf(withAnswer(deep, { ...unapproved, structure: { ...structure, insights } }))
    expect(copy).toContain('lever. (Proposed by GPT) · Opinion\n\na\tb\n')
    expect(copy).not.toContain('\nStill disputed\n')
  })

  it('adds only the cites that a paragraph lacks, writes links out, and lists what stays disputed', () => {
    const text = 'See [S1], [the trial](S1) and [a rumour](https://elsewhere.example/).'
    const paragraph = { text, claimIds: ['A.c1.v1', 'B.c2.v1'], sourceIds: ['S1', 'S2'], correctionOf: [] }
    const written = { structure: undefined, paragraphs: [paragraph] }
    expect(copyOf(withAnswer(deep, written))).toContain('Claude Opus 5.5, GPT-6.1 Sol (Both agree)\n')
    expect(copyOf(withAnswer(deep, { ...written, organizer: 'B', review: 'missing' }))).toContain(
      lines(
        `See [1], the trial (${FIRST_PAGE}) and a rumour. [2]`,
        'Claude Opus 5.5, GPT-6.1 Sol (Both agree, Still disputed)',
        '',
        'Still disputed',
        '- Electricity costs several times as much as gas. (Still disputed)',
        '  Claude Opus 5.5 says this is wrong: ',
      ),
    )
  })

  it.each([
    ['missing', '\n\nThis text was not re-checked by the other AI.\n\nSources'],
    [
      'open_items',
      '\n\nReservations from the final re-check\n- GPT objects: a grant\n  Claude disagrees: it ended\n\nSources',
    ],
  ] as const)('says that its review is %s', (review, ending) => {
    const [objection, reason] = ['new_fact: a grant', 'it ended']
    const copy = copyOf(
      withAnswer(deep, { review, reservations: [objection], kept: [{ objection, reason }] }),
    )
    expect(copy).toContain(ending)
    expect(copy).toContain('GPT-6.1 Sol: this version still needs checking')
  })
})

it.each(['quick', 'deep'] as const)('writes the unread page of a user below a %s answer', async (tier) => {
  const pages = { 'https://mine.example/a': { status: 'timeout' } } as const
  const view = await sampleView({ tier, pages, question: 'Is https://mine.example/a right?' })
  const [version] = view.versions
  if (version === undefined) throw new Error('The question has no version')
  expect(copyOf({ view, version })).toContain('\n- https://mine.example/a\n')
})

it('ends a single answer with its by-line and no sources, and copies nothing without an answer', () => {
  expect(copyOf(single)).toMatch(
    /deciding\.\n\nSingle · answered by Claude Sonnet 5.5 alone; no cross-check$/,
  )
  expect(copyOf(withAnswer(single, { analysis: '' }))).toContain('\n\n- Cooler radiators raise')
  expect(copyOf({ ...single, version: { ...single.version, answer: null } })).toBe('')
})
