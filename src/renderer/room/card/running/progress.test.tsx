import { render } from '@testing-library/react'
import { expect, it } from 'vitest'
import { correctedQuestion } from '../../../../../test/support/questions/corrected-question'
import { QuestionRun } from '../../../../../test/support/questions/question-run'
import { bridgeUnderTest } from '../../../../../test/support/window/page-bridge'
import type { VersionState } from '../../../../shared/question/version-state'
import { stageOf } from '../../../selectors/stages'
import { Progress } from './progress'

bridgeUnderTest()

it.each([
  ['otherwise', 'The two do not agree yet; each is thinking again'],
  ['more', 'Both suggest additions; each has the last word on those to its own reply'],
])('while both authors are asked about a change that says %s, tells so', async (what, told) => {
  const edits = [{ passage: 'Go.', text: what === 'more' ? 'Go. Take a hat.' : 'Stay.' }]
  const run = correctedQuestion({ says: 'Go.', edits }, { says: 'Go.', edits })
  run.script.hold({ phase: 'source_confirm' })
  await run.start()
  const view = run.view()
  const { container } = render(
    <Progress view={view} version={view.versions[0] as VersionState} stage="organizing" />,
  )
  expect(container.textContent).toBe(told)
})

it('calls a deep answer written while its last check and what follows from it go on', async () => {
  const run = new QuestionRun({ tier: 'deep', staging: { revision: true } })
  const told = () => {
    const view = run.view()
    const version = view.versions[0] as VersionState
    return render(<Progress view={view} version={version} stage={stageOf(view, version)} />).container
      .textContent
  }
  run.script.hold({ phase: 'revise' })
  await run.start()
  expect(told()).toBe('Preliminary answer; the full one is written and being checked')
  run.engine.stop()
  await run.pass(1_000)
  void run.engine.continueCheck()
  await run.pass(0)
  expect(told()).toBe('The full answer is written; its final re-check goes on')
})
