/** Deep questions whose writer says itself what somebody has to do now who has acted on a draft. */
import { expect, it } from 'vitest'
import { correctedQuestion, type Part } from '../../../../../test/support/questions/corrected-question'
import type { VersionState } from '../../../question/version-state'
import type { SeatSlot } from '../../../question/vocabulary'
import { organisedAnswer } from '../../deep-answer'
import { faultsOfDraft } from './draft-faults'

const REBOOK = 'Change your flight home to 4 March.'
const CHECKED = 'Fly home before Easter.'
const FOOLED: Part = { says: 'You can stay 90 days.' }
/**
 * The same claim, which the other AI's check marks as conditional, with a sentence of its own in
 * `CHECKED`. The rows that expect `CHECKED` are those in which the writer gives no usable
 * sentence.
 */
const DOUBTED: Part = { ...FOOLED, calls: { 'A.c1.v1': 'conditional' }, news: CHECKED }
const left = { review: 'Nobody may stay that long.' }

type Written = { readonly news?: unknown; readonly review?: string; readonly revised?: unknown }

function asked(byB: Part, { news, review, revised }: Written) {
  const run = correctedQuestion(FOOLED, byB, { tier: 'deep', web: 'off' })
  // The key is left out when `news` is undefined, so that a writer who was not asked differs from
  // one who answers null.
  run.script.rewrite({ phase: 'organize' }, (reply) => ({ ...reply, ...(news !== undefined && { news }) }))
  // Only the first review is rewritten. Without `review` it has no new facts. The rows that try a
  // revised sentence all bring one.
  run.script.rewrite({ phase: 'incremental_review', times: 1 }, (reply) => ({
    ...reply,
    newFacts: review === undefined ? [] : [review],
  }))
  run.script.rewrite({ phase: 'revise' }, () => ({ removeIds: [], news: revised }))
  return run
}

function told(version: VersionState, slot: SeatSlot = 'A', withRead = false) {
  return faultsOfDraft(version, slot, withRead).map(({ standing, news }) => `${standing}: ${news}`)
}

// After a revision, null keeps the earlier sentence and an empty string takes it away. In the
// first row the blank and the line break around the sentence are gone from what is told.
it.each<[what: string, byB: Part, written: Written, above: readonly string[]]>([
  ['a mistake that both made, and its author finds', FOOLED, { news: ` ${REBOOK}\n` }, [`wrong: ${REBOOK}`]],
  ['a right draft, whatever the check says', DOUBTED, { news: null }, []],
  ['a right draft, in no words', DOUBTED, { news: ' ' }, []],
  ['an older answer, whose writer was not asked', DOUBTED, {}, [`wrong: ${CHECKED}`]],
  ['an unusable sentence, which costs nothing else', DOUBTED, { news: [REBOOK] }, [`wrong: ${CHECKED}`]],
  ['a revised sentence', FOOLED, { news: CHECKED, ...left, revised: REBOOK }, [`wrong: ${REBOOK}`]],
  ['one that the revision adds', DOUBTED, { news: null, ...left, revised: REBOOK }, [`wrong: ${REBOOK}`]],
  ['one that the revision takes away', FOOLED, { news: REBOOK, ...left, revised: '' }, []],
  ['one that the revision keeps', FOOLED, { news: REBOOK, ...left, revised: null }, [`doubtful: ${REBOOK}`]],
])('tells of %s', async (_, byB, written, above) => {
  const run = asked(byB, written)
  await run.start()
  const [version] = run.view().versions as [VersionState]
  // Whoever writes it speaks of both drafts.
  const isWriters = organisedAnswer(version.answer)?.news !== undefined
  // Slot B gets the same list only if the organised answer has `news`, null included. With
  // `DOUBTED` and nothing written, A is told `CHECKED` and B nothing.
  expect([told(version), told(version, 'B')]).toEqual([above, isWriters ? above : []])
  expect(version.answer).toMatchObject({ tier: 'deep' })
  // Even an unusable `news` must leave the deep answer standing, with no single reply in its
  // place.
  expect(version.answer).not.toHaveProperty('replyFrom')
})

it.each([
  [REBOOK, [`doubtful: ${REBOOK}`]],
  // Whoever found the fault has not agreed that it is none.
  [null, [`disputed: ${CHECKED}`]],
])('has %j of a writer who could not be reviewed before the user wrote on', async (news, above) => {
  const run = asked(DOUBTED, { news })
  // Both phases are held before the start, so the hard interjection finds them unfinished and the
  // version closes as superseded.
  run.script.hold({ phase: 'incremental_review' })
  run.script.hold({ phase: 'respond' })
  await run.start()
  run.engine.interject('And tomorrow?', 'hard')
  await run.pass(0)
  const [version] = run.view().versions as [VersionState]
  expect(version.closedAs).toBe('superseded')
  expect(told(version, 'A', true)).toEqual(above)
})
