/*
 * Checks that internal ids in model-written text are replaced by what the reader knows: numbered
 * sources, quoted claims and file names. Each test plants such text in a sample version, passes
 * the view through the function and reads the same fields from the result. Ids that match nothing
 * must survive as written, and so must the user's own question.
 */
import { expect, it } from 'vitest'
import { citedAnswer } from '../../../test/support/questions/cited-answers'
import { withPlainReferences } from './plain-references'

it('names claims and sources as the reader knows them, in all that the seats remark', async () => {
  const { view, version, answer } = await citedAnswer('quick', { disagreement: true })
  // Covers a bare id at the start of a sentence, a bracketed list that splits into one bracket per
  // source, and an unknown source, S99, that stays. The last claim is long, so the pattern accepts
  // a shortened quotation of it.
  const remarks = [
    ['S1 contradicts A.c1.v1.', '[1] contradicts “Cooler radiators raise efficiency by about a quarter”.'],
    ['Both say so [S1, S2].', 'Both say so [1][2].'],
    ['[S2] and S99 agree with B.conclusion.v1', /^\[2\] and S99 agree with “Replace it, .{20,60}…”$/],
  ] as const
  for (const [written, read] of remarks) {
    // Plants the text in every finding there is and leaves entries without one alone.
    const checked = (version.checked ?? []).map((entry) => ({
      ...entry,
      finding: entry.finding && { ...entry.finding, checkableReason: written },
    }))
    // The same text also goes into the reason of a summary edit and into that of the word on it,
    // so that one loop can compare all three places.
    const word = { right: 'passage', reason: written, follows: null } as const
    const edit = { passage: '', text: '', reason: written, word, slot: 'A', kind: 'below' } as const
    const changed = { ...version, checked, answer: { ...answer, summaryEdits: [edit] } }
    const [shown] = withPlainReferences({ ...view, versions: [changed] }).versions
    const [change] = (shown?.answer?.tier === 'quick' && shown.answer.summaryEdits) || []
    const finding = shown?.checked?.find((entry) => entry.finding)?.finding
    for (const reason of [finding?.checkableReason, change?.reason, change?.word?.reason]) {
      if (typeof read === 'string') expect(reason).toBe(read)
      else expect(reason).toMatch(read)
    }
  }
})

// The text is planted both in the draft and in the finished answer, as either may be shown. In the
// deep sample a source keeps its id and gains brackets, [S1], where the quick one gives [1].
it('does so in what somebody is told who has acted on a deep draft, finished or not', async () => {
  const { view, version, answer } = await citedAnswer('deep')
  const news = 'Stop: S1 contradicts A.c1.v1.'
  const synthesis = version.synthesis && { ...version.synthesis, news }
  const told = { ...version, synthesis, answer: { ...answer, news } }
  const [shown] = withPlainReferences({ ...view, versions: [told] }).versions
  const plain = 'Stop: [S1] contradicts “Cooler radiators raise efficiency by about a quarter”.'
  expect(shown).toMatchObject({ synthesis: { news: plain }, answer: { news: plain } })
})

it('calls a cited file by its name, wherever a model cites it', async () => {
  const { view, version } = await citedAnswer('quick')
  const materials = [
    { id: 'M1', title: 'Lease.pdf' },
    { id: 'M2', title: 'Letter.docx' },
  ]
  const answer = version.initial.A
  if (!answer) throw new Error('No sample')
  const summary = {
    lead: 'Three months [M1, M2], not two [M3].',
    points: [{ heading: 'Why', text: 'See [M2].' }],
  }
  // M3 is not among the materials, so its reference must stay untouched. The question holds a
  // known id, M1, and still must not change, because the user wrote it.
  const cited = {
    ...version,
    snapshot: { ...version.snapshot, question: 'What is [M1]?', materials },
    initial: { A: { ...answer, summary } },
  }
  const shown = withPlainReferences({ ...view, versions: [cited] }).versions[0]
  expect(shown?.initial.A?.summary).toEqual({
    lead: 'Three months (Lease.pdf, Letter.docx), not two [M3].',
    points: [{ heading: 'Why', text: 'See (Letter.docx).' }],
  })
  expect(shown?.snapshot.question).toBe('What is [M1]?')
})

// Each call gets a new view object around the same versions. The test compares identity, not
// content, so the result has to be reused for an unchanged version and cannot hang on the view
// object.
it('keeps a version that a later push left as it was', async () => {
  const { view } = await citedAnswer('quick')
  expect(withPlainReferences({ ...view }).versions[0]).toBe(withPlainReferences({ ...view }).versions[0])
})
