import { expect, it } from 'vitest'
import { sampleView } from '../../../../test/support/questions/question-run'
import type { VersionState } from '../../../shared/question/version-state'
import type { ShownEdit } from '../../../shared/rules/edits'
import { i18n } from '../../texts/i18n'
import { changesWithoutPlace } from './objections'
import { type ChosenVerdict, verdictsOf } from './verdict'

it.each<[ShownEdit['kind'], string]>([
  ['denied', '“The valley is closed to cars.” GPT: Only in winter.'],
  ['unplaced', 'GPT: Only in winter.'],
])('tells below the reply what is %s in it', async (kind, told) => {
  const view = await sampleView()
  const version = view.versions[0] as VersionState
  const verdict = verdictsOf(view, version)[0] as ChosenVerdict
  const around = ['The valley is ', ' to cars.'] as const
  const edits = [{ kind, passage: 'closed', text: 'open', reason: 'Only in winter.', around }]
  expect(changesWithoutPlace(i18n.t, view, version, { ...verdict, edits })).toEqual([told])
})
