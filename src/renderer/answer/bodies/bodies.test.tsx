import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { citedAnswer, withAnswer } from '../../../../test/support/questions/cited-answers'
import { correctedQuestion } from '../../../../test/support/questions/corrected-question'
import '../../texts/i18n'
import { DeepBody } from './deep-body'
import { QuickBody } from './quick-body'
import { SingleBody } from './single-body'

afterEach(cleanup)

const textsOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map((element) => element.textContent)

describe('the quick body', () => {
  it('groups by mark, tells a row in its order, and keeps one pop-up open', async () => {
    const onCite = vi.fn()
    render(<QuickBody {...(await citedAnswer('quick', { disagreement: 'in_reply' }))} onCite={onCite} />)
    expect(textsOf('h4')).toEqual(['Both agree', 'Still disputed'])
    expect(textsOf('section:last-child .claim > *')).toEqual([
      'GPT-6.1 Sol: Electricity costs several times as much as gas.[2]',
      'Proposed by GPT-6.1 Sol',
      'Still disputed ›',
      'Claude Sonnet 5.5 says this is wrong: The ratio depends on the tariff, and decides the result.',
      'Proposed correction: Electricity costs 3.9 times as much as gas per kWh.',
    ])
    fireEvent.click(screen.getByText('[1]'))
    expect(onCite).toHaveBeenCalledWith('S1')

    const disputed = screen.getByRole('button', { name: 'Still disputed ›' })
    fireEvent.click(disputed)
    fireEvent.click(document.querySelector('.mark') ?? disputed)
    expect(screen.getByRole('note').textContent).toContain('Both agree (reached independently)')
    fireEvent.click(screen.getByRole('button', { expanded: true }))
    expect(screen.queryByRole('note')).toBeNull()
  })

  it('draws the marks in the doubts and the explanation of a claim', async () => {
    const { view, version } = await citedAnswer('quick')
    const checked = (version.checked ?? []).map((entry) => ({
      ...entry,
      claim: { ...entry.claim, text: 'Run `npm`.', uncertainty: 'Unless you set `CI`.' },
    }))
    render(<QuickBody view={view} version={{ ...version, checked }} onCite={vi.fn()} />)
    expect(textsOf('.note code')).toContain('CI')
    fireEvent.click(document.querySelector('.mark') as Element)
    expect(textsOf('.pop code')).toContain('npm')
  })

  it('confirms nothing and proposes nothing where both have come to something else', async () => {
    const run = correctedQuestion(
      {
        says: 'Give him 2.5 ml.',
        calls: { 'B.c1.v1': 'incorrect' },
        edits: [{ passage: '5 ml', text: '3.5 ml', claimIds: ['B.c1.v1'] }],
      },
      {
        says: 'Give him 5 ml.',
        calls: { 'A.c1.v1': 'incorrect' },
        reason: 'That is for the newborn.',
        corrects: 'He takes 5 ml.',
        edits: [
          {
            passage: '2.5 ml',
            text: '5 ml',
            claimIds: ['A.c1.v1'],
            ownClaimIds: ['B.c1.v1'],
            word: 'unsure',
          },
        ],
      },
    )
    await run.engine.run()
    render(<QuickBody view={run.view()} version={run.version} onCite={vi.fn()} />)
    const claim = screen.getByText(/Give him 2\.5 ml\./).closest('li')
    expect([...(claim?.children ?? [])].map(({ textContent }) => textContent)).toEqual([
      'Claude Sonnet 5.5: Give him 2.5 ml.',
      'Proposed by Claude Sonnet 5.5',
      'Not in the answer: GPT corrected Claude ›',
      'GPT-6.1 Sol says this is wrong: That is for the newborn.',
    ])
  })

  it('says why a correction from a source was not adopted', async () => {
    const { view, version } = await citedAnswer('quick', { disagreement: 'in_reply' })
    const adopted = await citedAnswer('quick', { disagreement: 'in_reply', statement: true })
    const sourceDecisions = (adopted.version.sourceDecisions ?? []).map((decision) => ({
      ...decision,
      reason: 'conflict' as const,
    }))
    render(<QuickBody view={view} version={{ ...version, sourceDecisions }} onCite={vi.fn()} />)
    const note = screen.getByText(/^Not adopted: .+: The page says so in these words\.$/)
    expect(note.closest('li')?.textContent).toContain('several times as much as gas')
    expect(note.previousElementSibling?.textContent).toMatch(/^Proposed correction: /)
  })
})

describe('the deep body', async () => {
  const deep = await citedAnswer('deep', { disagreement: true, statement: true })
  const statement = deep.version.checked?.find(({ source }) => source)?.claim
  if (statement === undefined) throw new Error('No statement was adopted')
  const organiser = 'Organized by Claude Opus 5.5 · GPT-6.1 Sol: reviewed this complete version'
  const repeated = { text: statement.text, claimIds: [statement.claimId], sourceIds: ['S2'] }

  it.each([
    [
      'agreed facts',
      { text: 'See [S1].', claimIds: ['A.c1.v1', 'B.c1.v1'] },
      'Claude Opus 5.5, GPT-6.1 Sol[1]Both agree ›',
    ],
    ['an agreed idea', { claimIds: ['A.c4.v1'] }, 'Claude Opus 5.5Opinion'],
    ['a replaced claim', { claimIds: ['B.c2.v1'] }, organiser],
    ['a repeated statement', repeated, 'Claude Opus 5.5[2]Both agree after checking sources ›'],
    ['a retold statement', { ...repeated, text: 'Power is dear.' }, `${organiser}[2]`],
    ['a statement without its source', { ...repeated, sourceIds: [] }, organiser],
  ])('marks a paragraph of %s', (_name, more, tail) => {
    const paragraph = { text: 'Words.', sourceIds: [], correctionOf: [], ...more }
    render(<DeepBody {...withAnswer(deep, { paragraphs: [paragraph] })} onCite={vi.fn()} />)
    expect(textsOf('.tail')).toEqual([tail])
  })

  it('tallies an answer in one text, and lists no reservations of a review that is missing', () => {
    const whole = withAnswer(deep, {
      paragraphs: undefined,
      text: 'Words.',
      citedSourceIds: [],
      usedClaimIds: ['A.c1.v1'],
      review: 'missing',
      reservations: ['new_fact: a grant'],
    })
    render(<DeepBody {...whole} onCite={vi.fn()} />)
    expect(textsOf('p, li')).toEqual([
      'Words.',
      'Claims used: agreed 1 · one side 0 · conditional 0 · disputed 0',
      'This text was not re-checked by the other AI.',
    ])
  })
})

it('gives the claims of a single answer their cites and no marks', async () => {
  render(<SingleBody {...(await citedAnswer('single'))} onCite={vi.fn()} />)
  expect(textsOf('li')[0]).toBe('Cooler radiators raise efficiency by about a quarter.[1]')
  expect(textsOf('button')).toEqual(['[1]'])
})
