import { expect, it } from 'vitest'
import { citedAnswer, withAnswer } from '../../../../test/support/questions/cited-answers'
import { QuestionRun } from '../../../../test/support/questions/question-run'
import type { Cue } from '../../../../test/support/scripted/seats'
import { stageOf } from '../../selectors/stages'
import { i18n } from '../../texts/i18n'
import { detailRunning, layoutOf } from './layout'
import { pendingRows } from './pending-rows'

const quick = await citedAnswer('quick')

it('gives each answer the layout that it was written for', async () => {
  const [deep, single] = [await citedAnswer('deep'), await citedAnswer('single')]
  const cases = [
    [deep, 'deep_structured'],
    [withAnswer(deep, { structure: undefined }), 'deep_paragraphs'],
    [quick, 'quick_groups'],
    [withAnswer(quick, { groups: [{ title: null, claimIds: ['A.c1.v1'] }] }), 'quick_marks'],
    [single, 'single_freeform'],
    [withAnswer(single, { analysis: '' }), 'single_claims'],
  ] as const
  expect(cases.map(([{ version }]) => layoutOf(version))).toEqual(cases.map(([, layout]) => layout))
  expect(detailRunning(deep.version)).toBe(false)
})

it.each<[Cue, boolean, Record<string, string>, string[]]>([
  [{ phase: 'initial' }, false, { plans: 'Both seats are answering', basis: 'Later' }, []],
  [
    { phase: 'initial', slot: 'A' },
    true,
    { plans: 'GPT proposed 1 · Claude is still answering', raw: 'GPT has answered; you can read it now' },
    ['raw'],
  ],
  [
    { phase: 'cross_check' },
    true,
    { risks: 'Cross-checking', basis: '2 sources retrieved · fact check running' },
    ['raw'],
  ],
  [
    { phase: 'organize' },
    true,
    {
      plans: 'Claude proposed 1 · GPT proposed 1 · Claude is merging',
      basis: '2 sources retrieved · fact check done',
    },
    ['basis', 'raw'],
  ],
])('tells how far a deep answer has come that waits at %o', async (cue, forming, states, ready) => {
  const run = new QuestionRun({ tier: 'deep', staging: { pages: true } })
  run.script.hold(cue)
  await run.start()
  const view = run.view()
  const [version] = view.versions
  if (version === undefined) throw new Error('The question has no version')
  const rows = pendingRows(i18n.t, view, version, stageOf(view, version))
  expect(detailRunning(version)).toBe(forming)
  expect(Object.fromEntries(rows.map(({ key, state }) => [key, state]))).toMatchObject(states)
  expect(rows.filter((row) => row.ready).map(({ key }) => key)).toEqual(ready)
})
