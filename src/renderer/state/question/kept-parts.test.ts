/*
 * Checks which objects survive a push: unchanged parts by identity, and none where either view is
 * degraded.
 */
import { expect, test } from 'vitest'
import { sampleView } from '../../../../test/support/questions/question-run'
import { withKeptParts } from './kept-parts'

test('what a push did not change stays the very object that it was', async () => {
  const before = await sampleView({ staging: { pages: true } }, ['The loft is insulated.'])
  // The clone holds equal data in new objects, so `toBe` below can pass only if the earlier ones
  // are put back.
  const push = structuredClone(before)
  const [first, last] = push.versions
  if (!first || !last) throw new Error('The sample lacks a version')
  const after = withKeptParts(before, { ...push, versions: [first, { ...last, revisions: 9 }] })
  expect(after.versions[0]).toBe(before.versions[0])
  expect(after.versions[1]).toMatchObject({ revisions: 9 })
  expect(after.sources.every((source, place) => source === before.sources[place])).toBe(true)
  expect(after).toEqual({ ...before, versions: after.versions })
})

test('a view whose records cannot be trusted is taken as it is', async () => {
  const before = await sampleView()
  const degraded = { question: 'Why?', additions: [], answer: [], answerVersion: null }
  // Reading phases from this null timing would throw, so `degraded` must be tested first, on
  // either side.
  const damaged = { ...before, degraded, timing: null as never }
  expect(withKeptParts(before, damaged)).toBe(damaged)
  expect(withKeptParts(damaged, before)).toBe(before)
})
