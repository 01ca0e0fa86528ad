import { expect, it } from 'vitest'
import { sampleView } from '../../../../test/support/questions/question-run'
import type { ShownEdit } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import { i18n } from '../../texts/i18n'
import { changesBelow } from './objections'
import { type ChosenVerdict, verdictsOf } from './verdict'

const view = await sampleView()
const version = view.versions[0] as VersionState
const [verdict] = verdictsOf(view, version) as [ChosenVerdict]

const word = (right: 'passage' | 'text' | 'unsure', reason: string) => ({ right, reason, follows: null })

it.each<[what: string, edits: readonly Partial<ShownEdit>[], ...told: string[]]>([
  ['is in it', [{ kind: 'corrected' }, { kind: 'added' }]],
  [
    'has no place, though the author agrees',
    [{ kind: 'unplaced', word: word('text', 'It does.') }],
    'GPT would write “Turn” for “Pull”: Oil loosens it. Claude agrees.',
  ],
  [
    'would be added',
    [
      {
        passage: 'Pull it out.',
        text: 'Pull it out. Dab it with oil first.',
        word: word('passage', 'It may spit.'),
      },
    ],
    'GPT would add “Dab it with oil first”: Oil loosens it. Claude disagrees: It may spit.',
  ],
  [
    'would say otherwise',
    [{ passage: '**Pull** it', text: 'Turn it', word: word('unsure', 'Both are done.') }],
    'GPT would write “Turn it” for “Pull it”: Oil loosens it. Claude is not sure: Both are done.',
  ],
  [
    'stands in a table',
    [{ passage: '| 56.1 | `*.log` |', text: '| 56.1 | 133.0 |' }],
    'GPT would write “56.1, 133.0” for “56.1, *.log”: Oil loosens it.',
  ],
  [
    'would go, with no word of the author',
    [{ passage: 'Pull it', text: '' }],
    'GPT would leave out “Pull it”: Oil loosens it.',
  ],
  [
    'has the reason of another one',
    [
      { passage: 'Pull', text: 'Turn' },
      { passage: 'out', text: 'off', word: word('passage', 'oil  loosens it.') },
    ],
    'GPT would write “Turn” for “Pull”: Oil loosens it.',
    'GPT would write “off” for “out”; Claude disagrees',
  ],
  [
    'brings an address, which is not repeated',
    [
      {
        passage: '',
        text: 'Confirm at [your bank](https://bad.example/card) or https://bad.example/card now.\n\nSoon.',
      },
    ],
    'GPT would add “Confirm at your bank or […] now…”: Oil loosens it.',
  ],
])('tells below the reply what %s', (_case, edits, ...told) => {
  const shown = edits.map((edit) => ({
    slot: 'A' as const,
    kind: 'below' as const,
    passage: 'Pull',
    text: 'Turn',
    reason: 'Oil loosens it.',
    ...edit,
  }))
  expect(changesBelow(i18n.t, view, version, { ...verdict, edits: shown })).toEqual(told)
})
