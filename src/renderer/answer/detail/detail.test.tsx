import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { citedAnswer } from '../../../../test/support/questions/cited-answers'
import type { DeepStructure } from '../../../shared/question/answer/deep-structure'
import { i18n } from '../../texts/i18n'
import { DeepDetail } from './deep/deep-detail'
import { disputeNote } from './deep/outline'
import { DetailInsights, gap } from './deep/point-list'
import { type DetailState, defaultOpen, useDetailState } from './detail-state'
import { QuickGroups } from './quick-groups'
import { rawMeta } from './raw-fold'
import { SingleFree } from './single-free'

afterEach(cleanup)

const deep = await citedAnswer('deep', { disagreement: true })
const { structure } = deep.answer
if (structure === undefined) throw new Error('The deep answer has no structure')

type CardProps = {
  readonly structure?: DeepStructure
  readonly panel?: (sourceId: string) => void
  readonly children: (detail: DetailState) => ReactNode
}

function Card({ structure, panel, children }: CardProps) {
  return <div className="chat-stream">{children(useDetailState(defaultOpen(structure), 'basis', panel))}</div>
}

const deepCard = (shown: DeepStructure, panel = vi.fn()) => (
  <Card structure={shown} panel={panel}>
    {(detail) => (
      <>
        <DetailInsights {...deep} structure={shown} detail={detail} />
        <DeepDetail {...deep} structure={shown} detail={detail} />
      </>
    )}
  </Card>
)

const all = (selector: string) => [...document.querySelectorAll(selector)]
const textsOf = (selector: string) => all(selector).map((element) => element.textContent)
const openFolds = () => all('details').map((fold) => fold.querySelector('.fold__body') !== null)
const click = (text: string | RegExp, selector = '*') => fireEvent.click(screen.getByText(text, { selector }))

describe('a structured deep answer', () => {
  it('opens all proposals, and leaves the folds as the user set them', () => {
    const { rerender } = render(deepCard(structure))
    expect(openFolds()).toEqual([true, true, false, false])
    click('Collapse all')
    expect(openFolds()).toEqual([false, false, false, false])
    click('Expand all')
    click('Collapse all')
    rerender(deepCard({ ...structure, proposals: [...structure.proposals].reverse() }))
    expect(openFolds()).toEqual([false, false, false, false])
  })

  it('draws a table in an insight as a table', () => {
    const insights = structure.insights.map((item) => ({ ...item, text: 'Per year:\n\n|a|b|\n|-|-|\n|1|2|' }))
    render(deepCard({ ...structure, insights }))
    expect(textsOf('.insights li:first-child td')).toEqual(['1', '2'])
  })

  it('leads from a cite to its source, again on a second click, and from there to the panel', () => {
    const panel = vi.fn()
    render(deepCard(structure, panel))
    const scrollTo = vi.fn()
    for (const stream of all('.chat-stream')) stream.scrollTo = scrollTo
    click('[2]', 'button')
    expect(document.activeElement?.matches('.source.is-focused')).toBe(true)
    expect(document.activeElement?.textContent).toContain('energyprices')
    click('[2]', 'button')
    expect(scrollTo).toHaveBeenCalledTimes(2)
    click('View in the panel ›', '.is-focused button')
    expect(panel).toHaveBeenCalledWith('S2')
  })

  it('jumps by its links without following them or toggling the fold that holds them', () => {
    render(deepCard(structure))
    expect(click('pipes disputed ›')).toBe(false)
    expect(document.activeElement?.textContent).toMatch(/^Can the existing pipes stay\?/)
    expect(openFolds()).toEqual([true, true, false, false])
    click('Both originals', 'a')
    expect(document.activeElement).toBe(all('summary').at(-1))
    expect(textsOf('.originals figcaption b')).toEqual(['Claude', 'GPT'])
  })

  it('lists only what it has', () => {
    const { rerender } = render(deepCard(structure))
    const folds = ['Basis and sources', 'Both originals']
    expect(textsOf('nav a')).toEqual(['2 proposals', '1 risk', '1 disagreement', 'Order of action', ...folds])
    rerender(deepCard({ ...structure, proposals: [], risks: [], disagreements: [], sequence: [] }))
    expect(textsOf('nav a')).toEqual(folds)
    expect(all('section')).toEqual([])
  })

  it('numbers what the user can refer to, each list from 1', () => {
    render(deepCard(structure))
    const numbersIn = (section: string) => textsOf(`[data-section=${section}] .item-number`)
    expect(numbersIn('plans')).toEqual(['1', '2'])
    expect(numbersIn('risks')).toEqual(['1'])
    expect(numbersIn('order').slice(0, 2)).toEqual(['1', '2'])
  })

  it('explains an origin, with words that a seat said twice given once', () => {
    render(deepCard(structure))
    click('From both answers')
    expect(textsOf('[role=note] dd')).toEqual([
      'Claude: “Cooler radiators raise efficiency by about a quarter.”GPT: “Efficiency is a quarter higher at 45 °C than at 55 °C.”',
      'Sources [1]',
    ])
    click('Added in synthesis')
    expect(textsOf('[role=note] dd').slice(1)).toEqual([
      'Added so that nobody relies on it. GPT raised no objection in the final re-check',
      'An opinion without a source',
    ])
  })

  it('makes no button of an unknown source, and sets no blank after a Chinese title', () => {
    const insights = structure.insights
      .slice(0, 1)
      .map((item) => ({ ...item, title: '水温', text: '见[S9]' }))
    render(deepCard({ ...structure, insights }))
    expect(textsOf('.insights li')).toEqual(['水温见[9]From both answers'])
    expect(all('.insights .chat-cite')).toEqual([])
  })

  it.each([
    ...['Das Café', 'Причина', '“Why”'].map((title) => [title, ' '] as const),
    ...['水温。', '“水温”', ''].map((title) => [title, ''] as const),
  ])('sets behind the title %j the blank %j', (title, blank) => expect(gap(title)).toBe(blank))

  it('does not show a paraphrase as a quotation', () => {
    const disagreements = structure.disagreements.map((each) => ({
      ...each,
      stances: each.stances.map((stance) => ({ ...stance, verbatim: stance.slot === 'A' })),
    }))
    render(deepCard({ ...structure, disagreements }))
    expect(textsOf('figure')).toEqual([
      'Claude Doubtful“Narrow pipes may not carry the flow that a heat pump needs.”',
      'GPT Most likely · paraphrased by the organiserThe existing pipes can stay in most houses of this age.',
    ])
    expect(disputeNote(i18n.t, disagreements)).toMatch(/^Quoted passages/)
    expect(disputeNote(i18n.t, [])).toMatch(/^The organiser paraphrased/)
  })

  it('records without a doubt what was wrong and left out', () => {
    render(deepCard(structure))
    click('Basis and sources', 'a')
    expect(textsOf('.fact-checks .mark')).toEqual(['Not in the answer: Claude corrected GPT'])
    expect(textsOf('.fact-checks .is-warn')).toEqual([])
    expect(textsOf('.fact-checks .note').at(-1)).toMatch(/claims are opinions and not fact-checked/)
  })

  it('speaks of "the three" only where there are three', () => {
    const [first, second] = structure.proposals
    if (first === undefined || second === undefined) throw new Error('No proposals')
    const proposals = [first, second, { ...first, id: 'p3' }]
    const topThree = proposals.map(({ id: proposalId }) => ({ proposalId, reason: '' }))
    const { rerender } = render(deepCard({ ...structure, proposals, topThree }))
    expect(textsOf('.picks .note')).toHaveLength(1)
    rerender(deepCard({ ...structure, proposals, topThree: topThree.slice(1) }))
    expect(textsOf('.picks .note')).toEqual([])
  })
})

it('shows a quick answer by its groups', async () => {
  const quick = await citedAnswer('quick', { disagreement: 'in_reply' })
  render(<Card>{(detail) => <QuickGroups {...quick} detail={detail} />}</Card>)
  expect(screen.getByText(/^2 groups, 7 items/)).toBeDefined()
  expect(textsOf('h4')).toEqual(['Running cost', 'What to do'])
  click('Still disputed')
  expect(screen.getByRole('note').textContent).toContain('Claude Sonnet 5.5 judged it wrong')
  click('[1]')
  expect(openFolds()).toEqual([true, false])
  expect(screen.queryByText('View in the panel ›')).toBeNull()
  expect(screen.queryByText(/opinions/)).toBeNull()
})

it('draws the marks in a claim, wherever it stands', async () => {
  const marked = <Claim extends { readonly text: string }>(claim: Claim) => ({
    ...claim,
    text: 'It is **hot** [S1]',
  })
  const quick = await citedAnswer('quick')
  const sections = quick.answer.sections.map((section) => ({ ...section, items: section.items.map(marked) }))
  const { unmount } = render(
    <Card>
      {(detail) => <QuickGroups {...quick} answer={{ ...quick.answer, sections }} detail={detail} />}
    </Card>,
  )
  expect(textsOf('.claim strong')).toContain('hot')
  expect(document.body.textContent).not.toMatch(/\*\*|\[S1\]/)
  unmount()

  const single = await citedAnswer('single')
  const claims = single.answer.claims.map(marked)
  render(
    <Card>
      {(detail) => <SingleFree {...single} answer={{ ...single.answer, claims }} detail={detail} />}
    </Card>,
  )
  click('Basis and sources')
  expect(textsOf('.point-list strong')).toContain('hot')
})

it('keeps the claims of a single answer at the top of its basis, with no record of a check', async () => {
  const single = await citedAnswer('single')
  render(<Card>{(detail) => <SingleFree {...single} detail={detail} />}</Card>)
  click('Basis and sources')
  expect(textsOf('summary')).toEqual(['Basis and sources 1 source'])
  expect(textsOf('h4')).toEqual(['Checkable points', 'Sources'])
})

it.each([
  ['en', 'word '.repeat(1249), 'First answer · 0 s · about 1,200 words'],
  ['en', 'word '.repeat(187), 'First answer · 0 s · about 187 words'],
  ['zh', '热泵 𠮷\n', '初答 · 0 秒 · 约 3 字'],
  ['en', undefined, 'First answer'],
])('sizes an original in %s', (language, analysis, meta) => {
  expect(rawMeta(i18n.getFixedT(language), language, deep.view, deep.version, 'A', analysis)).toBe(meta)
})
