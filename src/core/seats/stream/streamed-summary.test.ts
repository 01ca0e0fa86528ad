import { expect, test } from 'vitest'
import type { Summary } from '../../../shared/question/answer/first-answer'
import { SummaryStream } from './streamed-summary'

/** What is reported while the pieces come in. */
function follow(pieces: Iterable<string>, withAnalysis = false) {
  const landed: Summary[] = []
  const drafts: Summary[] = []
  const whole: Summary[] = []
  const stream = new SummaryStream({
    landed: (summary) => landed.push(summary),
    draft: (summary) => drafts.push(summary),
    whole: (summary) => whole.push(summary),
    withAnalysis,
  })
  for (const piece of pieces) stream.push(piece)
  return { landed, drafts, whole }
}

const summary = {
  lead: 'The "Nile" \\ 尼罗河 😀.',
  points: [
    { heading: 'Length\n', text: 'About 6650 km, {not} [less].' },
    { heading: 'Rival', text: 'The Amazon' },
  ],
}
const reply = { summary, claims: [{ text: 'x', summary: { lead: 'no' } }] }
const escaped = JSON.stringify(reply).replace(/[^ -~]/g, (unit) => `\\u${unit.charCodeAt(0).toString(16)}`)

test.each([
  ['a first answer', JSON.stringify(reply)],
  ['a reply to a message', JSON.stringify({ understanding: 'lead', answer: reply })],
  ['a fenced reply with escapes', `\`\`\`json\n${escaped}`],
])('the summary of %s lands the same, whatever the pieces', (_name, text) => {
  const steps = [{ ...summary, points: [] }, { ...summary, points: summary.points.slice(0, 1) }, summary]
  for (const size of [1, 3, 7, text.length]) {
    const pieces = Array.from({ length: Math.ceil(text.length / size) }, (_, index) =>
      text.slice(index * size, (index + 1) * size),
    )
    const { landed, drafts, whole } = follow(pieces)
    expect(landed).toEqual(steps)
    expect(whole).toEqual([summary])
    expect(drafts.at(-1)).toEqual(summary)
    for (const draft of drafts) expect(summary.lead.startsWith(draft.lead)).toBe(true)
    expect(JSON.stringify(drafts)).not.toMatch(/\\ud[89ab]/)
  }
})

test('a draft shows what is being written, up to its last complete character', () => {
  const { drafts } = follow([
    '{"summary":{"lead":"a\\',
    'n\\u00',
    'e9 \ud83d',
    '\ude00","points":[{"heading":"H',
    '","text":',
    '"T',
    '"}],"x":"not shown"',
  ])
  expect(drafts).toEqual([
    { lead: 'a', points: [] },
    { lead: 'a\n', points: [] },
    { lead: 'a\né ', points: [] },
    { lead: 'a\né 😀', points: [{ heading: 'H', text: '' }] },
    { lead: 'a\né 😀', points: [{ heading: 'H', text: 'T' }] },
  ])
})

test.each([
  ['no points', [], { lead: 'Yes.\n\nBecause', points: [] }],
  ['points', summary.points, { lead: 'Yes.', points: [...summary.points, { heading: '', text: 'Because' }] }],
])(
  'the draft of a reply with %s goes on with its analysis where both are read as one',
  (_name, points, read) => {
    const text = JSON.stringify({ summary: { lead: 'Yes.', points }, analysis: 'Because', claims: [] })
    const pieces = text.match(/.{1,4}/gsu) ?? []
    expect(follow(pieces, true).drafts.at(-1)).toEqual(read)
    expect(follow(pieces).drafts.at(-1)).toEqual({ lead: 'Yes.', points })
  },
)

const point = { heading: 'h', text: 't' }

test.each([
  [
    'points before the lead wait for it',
    '{"summary":{"points":[{"heading":"h","text":"t"}],"lead":"l"',
    [point],
  ],
  ['a heading that is a number', '{"summary":{"lead":"l","points":[{"heading":1,"text":"t"}]', []],
  ['a point without a text', '{"summary":{"lead":"l","points":[{"heading":"h"}]', []],
  ['a point that is not JSON', '{"summary":{"lead":"l","points":[{"heading":"h","text":"t",}]', []],
  ['a second lead', '{"summary":{"lead":"l","lead":"m"}', []],
  ['points of something else', '{"summary":{"lead":"l","x":{"points":[{"heading":"h","text":"t"}]}}', []],
])('%s', (_name, text, points) => {
  expect(follow([text]).landed.at(-1)).toEqual({ lead: 'l', points })
})

test('a lead with an invalid escape neither lands nor shows', () => {
  expect(follow(['{"summary":{"lead":"a\\x', 'b","points":[]}}'])).toEqual({
    landed: [],
    drafts: [],
    whole: [],
  })
})

test('after the reply has closed, the rest of its piece is read and later pieces are not', () => {
  const point = (text: string) => `{"summary":{"points":[{"heading":"","text":"${text}"}]}}`
  const { landed } = follow([`{"summary":{"lead":"l"}} ${point('same piece')}`, point('later')])
  expect(landed.at(-1)).toEqual({ lead: 'l', points: [{ heading: '', text: 'same piece' }] })
})
