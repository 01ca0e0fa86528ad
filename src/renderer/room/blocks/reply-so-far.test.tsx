import { cleanup, render } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { QuestionRun, type RunSetup } from '../../../../test/support/questions/question-run'
import type { Cue } from '../../../../test/support/scripted/seats'
import type { VersionState } from '../../../shared/question/version-state'
import '../../texts/i18n'
import { ReplySoFar } from './reply-so-far'

afterEach(cleanup)

async function textAt(
  cue: Cue,
  live: boolean,
  setup: RunSetup = {},
  change: (version: VersionState) => Partial<VersionState> = () => ({}),
): Promise<string | null> {
  const run = new QuestionRun(setup)
  run.script.hold(cue)
  await run.start()
  if (!live) run.engine.stop()
  await run.pass(0)
  const version = { ...run.version, ...change(run.version) }
  return render(<ReplySoFar view={run.view()} version={version} live={live} />).container.textContent
}

it('says nothing of a choice before it was checked', async () => {
  const asChoice = ({ snapshot }: VersionState) => ({
    snapshot: { ...snapshot, outputScope: { ...snapshot.outputScope, kind: 'choice' as const } },
  })
  const pending = 'A choice; the recommendation comes after cross-checking'
  expect(await textAt({ phase: 'initial' }, true, {}, asChoice)).toBe(pending)
  expect(await textAt({ phase: 'cross_check' }, false, {}, asChoice)).toBe(pending)
})

it('ends the marks of a reply that was cut', async () => {
  const cut = { summaryStreams: { A: { lead: 'First.\n\n- **Then** and *now, `', points: [] } } }
  expect(await textAt({ phase: 'initial' }, false, {}, () => cut)).toBe('First.Then and now,')
})

it('gives the page of a deep answer whose last check was cut', async () => {
  const text = await textAt({ phase: 'incremental_review' }, false, { tier: 'deep' })
  expect(text).toMatch(/^Yes, but see to the radiators first.+Flow temperature matters most/)
  expect(text).not.toContain('*')
})
