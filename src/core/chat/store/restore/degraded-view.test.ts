/*
 * Feeds damaged and well-formed JSON to the two functions that rescue plain texts from a stored
 * question. `versionBlocks` is checked for which texts of each kind of answer are shown, in what
 * order and under which heading. `degradedView` is checked for its choice of version, its fallback
 * for the question, its limits and its null result. Junk entries are mixed into the shared data,
 * so dropping them is tested along the way.
 */
import { describe, expect, it } from 'vitest'
import { degradedView, versionBlocks } from './degraded-view'

const block = (text: string, heading: string | null = null) => ({ heading, text })
/**
 * Only two blocks can come of this: the lead and the first point. The second point is blank and
 * `7` is no record, so both are dropped.
 */
const summary = {
  lead: 'Lead',
  points: [{ heading: 'H', text: 'Point' }, { heading: 'Empty', text: ' ' }, 7],
}
const claims = [{ text: 'Claim' }, null]

describe('versionBlocks', () => {
  // The expected blocks also fix the order: summary, then body, then disputed claims. In the quick
  // answer, claim `a` is listed under `Old`, `New` and a null title; the later title wins and the
  // null one does not erase it.
  it.each([
    [
      'a deep answer',
      { answer: { summary, text: 'Text' } },
      [block('Lead'), block('Point', 'H'), block('Text')],
    ],
    ['a synthesis alone', { answer: null, synthesis: { text: 'Text' } }, [block('Text')]],
    [
      'a single answer',
      { answer: { tier: 'single', conclusion: 'So', claims } },
      [block('So'), block('Claim')],
    ],
    [
      'an analysis alone',
      { answer: { tier: 'single', analysis: 'Why', conclusion: 'So', claims } },
      [block('Why')],
    ],
    [
      'a quick answer under its last titles, without what it omits',
      {
        answer: {
          groups: [
            { title: 'Old', claimIds: ['a'] },
            { title: 'New', claimIds: ['a'] },
            { title: null, claimIds: ['a'] },
          ],
          sections: [{ items: [{ claimId: 'a', text: 'One' }, { text: 'Two' }] }, 'junk'],
          disagreements: [{ claimId: 'a', text: 'One' }],
          omitted: claims,
        },
      },
      [block('One', 'New'), block('Two'), { ...block('One', 'New'), disputed: true }],
    ],
    [
      'a deep answer of one statement',
      { answer: { summary: { lead: 'Lead', points: [] }, text: 'Lead' } },
      [block('Lead')],
    ],
    [
      'a single reply that stands alone',
      { answer: { tier: 'single', page: true, summary, analysis: 'Why', conclusion: 'So', claims } },
      [block('Lead'), block('Point', 'H'), block('Why')],
    ],
    [
      'a single reply without a summary',
      { answer: { tier: 'single', page: true, analysis: 'Why', conclusion: 'So', claims } },
      [block('So'), block('Why')],
    ],
    [
      'a quick reply that stands alone, with what is still held against it',
      {
        answer: {
          page: true,
          summary,
          summaryFrom: ['A'],
          summaryEdits: [
            { kind: 'corrected', claimIds: ['a'] },
            { kind: 'open', claimIds: ['b'] },
          ],
          sections: [{ items: claims }],
          disagreements: [
            { claimId: 'a', owner: 'A', text: 'Put right' },
            { claimId: 'b', owner: 'A', text: 'Open' },
            { claimId: 'c', owner: 'B', text: 'Never read' },
          ],
        },
      },
      [block('Lead'), block('Point', 'H'), { ...block('Open'), disputed: true }],
    ],
  ])('reads %s', (_, version, blocks) => {
    expect(versionBlocks(version)).toEqual(blocks)
  })
})

describe('degradedView', () => {
  it('shows the newest version that has an answer, and takes the question from the first when it must', () => {
    const version = (questionVersion: number, answer: unknown) => ({
      snapshot: { question: 'Q', questionVersion },
      answer,
    })
    // The question `5` is no string, so the text comes from the first version that is a record,
    // the null before it being skipped. Version 3 is the newest, but its blank text gives no
    // block, so version 2 is shown.
    const stored = {
      snapshot: { question: 5, additions: [{ text: 'More' }, { text: 3 }] },
      versions: [
        null,
        version(1, { text: 'First' }),
        version(2, { text: 'Second' }),
        version(3, { text: '' }),
      ],
    }
    expect(degradedView(stored)).toEqual({
      question: 'Q',
      additions: ['More'],
      answer: [block('Second')],
      answerVersion: 2,
    })
  })

  it('bounds what it takes', () => {
    // One list of 200 serves both limits: the additions are cut to 50 and the disputed claims to
    // 120 blocks. The question is one character over its own limit.
    const many = Array(200).fill({ text: 'x' })
    const view = degradedView({
      snapshot: { question: 'q'.repeat(20_001), additions: many },
      versions: [{ answer: { disagreements: many } }],
    })
    expect([view?.question.length, view?.additions.length, view?.answer.length]).toEqual([20_000, 50, 120])
  })

  // `it.each` spreads a row into arguments, so each value needs an array around it; the second
  // case really passes an empty array.
  it.each([[null], [[]], [{ snapshot: { question: ' ' }, versions: 3 }]])('is null for %j', (stored) => {
    expect(degradedView(stored)).toBeNull()
  })
})
