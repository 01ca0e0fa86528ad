/*
 * Renders the first answer with a conclusion that holds a link and bold digits, and expects plain
 * words without brackets, address or asterisks. The view comes from a sample run, of which the
 * first version is used.
 */
import { cleanup, render } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { sampleView } from '../../../../test/support/questions/question-run'
import type { VersionState } from '../../../shared/question/version-state'
import '../../texts/i18n'
import { Prelim } from './prelim'

afterEach(cleanup)

it('draws the links and marks of the first conclusion', async () => {
  const view = await sampleView()
  const version = view.versions[0] as VersionState
  const conclusion = 'I looked up [Saturn](https://space.example/saturn). It has **274** moons.'
  const { container } = render(
    <Prelim view={view} version={version} slot="A" conclusion={conclusion} points={[]} />,
  )
  expect(container.textContent).toContain('I looked up Saturn. It has 274 moons.')
})
