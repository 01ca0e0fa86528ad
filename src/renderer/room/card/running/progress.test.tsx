import { render } from '@testing-library/react'
import { expect, it } from 'vitest'
import { correctedQuestion } from '../../../../../test/support/questions/corrected-question'
import { bridgeUnderTest } from '../../../../../test/support/window/page-bridge'
import type { VersionState } from '../../../../shared/question/version-state'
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
