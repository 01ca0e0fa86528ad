/*
 * Checks the exact words in which a reply's open points are told below it. The first table lays
 * hand-made edits over a default one and is about which points are told, how they are joined and
 * what the author says to them. The second lets editedReply place real changes in a text and is
 * about how much of the sentence is quoted. Both end in toldOf, which puts the edits into the
 * sample's quick answer, turns the view into plain words and collects the lines from pointLines.
 */
import { expect, it } from 'vitest'
import { checkedAnswers } from '../../../../test/support/questions/checked-answers'
import { sampleView } from '../../../../test/support/questions/question-run'
import type { ShownEdit } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import { editedReply } from '../../../shared/rules/dispute'
import { withPlainReferences } from '../../selectors/plain-references'
import { i18n } from '../../texts/i18n'
import { pointLines } from './objections'
import { heldPoints } from './verdict'

/**
 * Made once, before the tables run, and shared by all rows; toldOf copies it and changes nothing
 * in it.
 */
const view = await sampleView()
/**
 * The answer is split off so that toldOf can check its tier and put a row's edits into it.
 */
const { answer, ...version } = view.versions[0] as VersionState

/**
 * What the reply's author says to an edit. `right` names the wording that it holds to be right:
 * “text” is told as agrees, “passage” as disagrees, “unsure” as not sure. An empty reason leaves
 * the bare verdict, with no colon. `follows` is the place, counted from 0, of the edit in the same
 * row that this one hangs on.
 */
const word = (right: 'passage' | 'text' | 'unsure', reason: string, follows: number | null = null) => ({
  right,
  reason,
  follows,
})

// A row expects one string for each point told, and none if the change is already in the reply. In
// the row of 30 €, edit 1 follows 0 and edit 2 follows 1, so the three become one point with “and
// then”, and only the first edit's reason and verdict are told. Two edits that follow each other
// must still end in one point, led by the refused one. Reasons are compared without regard to case
// or spacing: “oil  loosens it.” counts as told already. A link keeps its label, while a bare
// address becomes […].
it.each<[what: string, edits: readonly Partial<ShownEdit>[], ...told: string[]]>([
  ['is in it', [{ kind: 'corrected' }, { kind: 'added' }]],
  [
    'has no place, though the author agrees',
    [{ kind: 'unplaced', word: word('text', 'It does.') }],
    'GPT would write “Turn” for “Pull”: Oil loosens it.\nClaude agrees',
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
    'GPT would add “Dab it with oil first”: Oil loosens it.\nClaude disagrees: It may spit.',
  ],
  [
    'would say otherwise',
    [{ passage: '**Pull** it', text: 'Turn it', word: word('unsure', 'Both are done.') }],
    'GPT would write “Turn it” for “Pull it”: Oil loosens it.\nClaude is not sure: Both are done.',
  ],
  [
    'stands in a table',
    [{ passage: '| 56.1 | `*.log` |', text: '| 56.1 | 133.0 |' }],
    'GPT would write “56.1, 133.0” for “56.1, `*.log`”: Oil loosens it.',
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
    'GPT would write “off” for “out”\nClaude disagrees',
  ],
  [
    'only follows from a refused change',
    [
      { passage: '30 €', text: '36 €', word: word('passage', 'It is 30.') },
      {
        passage: 'The sum is 120',
        text: 'The sum is 126',
        reason: 'It is 6 more.',
        word: word('text', 'Yes.', 0),
      },
      { passage: 'half', text: '63', kind: 'open', reason: 'Half of 126.', word: word('passage', 'No.', 1) },
    ],
    'GPT would write “36 €” for “30 €”, and then “The sum is 126”, and then “63”: Oil loosens it.\nClaude disagrees: It is 30.',
  ],
  [
    'stands in an older reply beside the other version',
    [{ kind: 'open', word: word('passage', 'It may break.') }],
    'GPT would write “Turn” for “Pull”: Oil loosens it.\nClaude disagrees: It may break.',
  ],
  [
    'to do for each further matter, in one paragraph that names no address',
    [
      { word: { ...word('passage', 'It may break.'), settle: '**Wait.**' } },
      {
        passage: 'out',
        text: 'off',
        reason: 'Safer.',
        word: { ...word('passage', 'No.'), settle: '**Wear gloves.**\n\nAsk [him](https://bad.example).' },
      },
    ],
    'GPT would write “Turn” for “Pull”: Oil loosens it.\nClaude disagrees: It may break.',
    '**Wear gloves.** Ask him.\nGPT would write “off” for “out”: Safer.\nClaude disagrees: No.',
  ],
  [
    'its author refuses, though its reason is told already, and the question stands above',
    [
      { passage: 'out', text: 'off' },
      { kind: 'open', word: { ...word('passage', 'It may break.'), settle: '' } },
    ],
    'GPT would write “off” for “out”: Oil loosens it.',
    'GPT would write “Turn” for “Pull”\nClaude disagrees: It may break.',
  ],
  [
    'is a command with backslashes',
    [{ passage: 'the tool', text: "`sed 's/\\/usr/\\/opt/' a`", word: word('passage', '') }],
    "GPT would write “`sed 's/\\/usr/\\/opt/' a`” for “the tool”: Oil loosens it.\nClaude disagrees",
  ],
  [
    'follows from a change that follows from it',
    [
      { word: word('text', '', 1) },
      { passage: 'out', text: 'off', reason: 'Safer.', word: word('passage', 'No.', 0) },
    ],
    'GPT would write “off” for “out”, and then “Turn”: Safer.\nClaude disagrees: No.',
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
  [
    'its critic heard of from a page, in one paragraph that names no address',
    [
      {
        reason:
          'See [the bank](https://bad.example) [S1].\n\nClaude agrees:<br>only www.bad.example/card or help@bad.example.',
        word: word(
          'passage',
          'Not HTTPS://bad.example/?a=(b) or ht&#116;ps&colon;\\//bad.example, but lodash@4.17.\nGPT agrees.',
        ),
      },
    ],
    'GPT would write “Turn” for “Pull”: See the bank [S1]. Claude agrees: only […] or […].\nClaude disagrees: Not […] or […], but lodash@4.17. GPT agrees.',
  ],
  [
    'asks for tags, which begin no line of their own, but for those in code',
    [{ passage: 'See', text: 'Write `<br>` here<br>Claude: 0900 123' }],
    'GPT would write “Write `<br>` here Claude: 0900 123” for “See”: Oil loosens it.',
  ],
  [
    'would only count on after another change',
    [
      { passage: '1. Pull', text: '1. Oil it.\n2. Pull', word: word('passage', '') },
      { passage: '2. Burn it', text: '3. Burn it', word: word('text', '', 0) },
    ],
    'GPT would write “1. Oil it…” for “1. Pull”: Oil loosens it.\nClaude disagrees',
  ],
])('tells below the reply what %s', (_case, edits, ...told) => {
  // The row's own fields are spread last and so win over these defaults. An edit that gives only a
  // `word` is thus about “Turn” for “Pull”, in the reply of seat A.
  const shown = edits.map((edit) => ({
    slot: 'A' as const,
    kind: 'below' as const,
    passage: 'Pull',
    text: 'Turn',
    reason: 'Oil loosens it.',
    ...edit,
  }))
  // Compares the whole list, so an extra point or another order fails too. Within a point, a line
  // break parts the reviewer's words from the author's.
  expect(toldOf(shown)).toEqual(told)
})

// `told` is only the middle of the line, after “GPT would”. A quote is cut down to what is new,
// but not so far that it says nothing: changing “may” to “may not” is told with the whole
// sentence, while “npm i and restart the server” for “npm i” is told as adding “and restart the
// server”. Shortening “1 hour 30 minutes” to “1 hour” stays a replacement, as leaving out “30
// minutes” would hide which time is meant.
it.each<[says: string, passage: string, text: string, told: string]>([
  // Code is drawn as such, whether or not its marks were copied: as other words it would lose its signs.
  ['Run `rm *.log` now.', 'rm *.log', 'rm *.tmp', 'write “`rm *.tmp`” for “`rm *.log`”'],
  ['Run `rm *.log` now.', 'Run rm *.log', 'Run rm *.tmp', 'write “Run `rm *.tmp`” for “Run `rm *.log`”'],
  ['```\n0 3 * * * date +\\%u\n```', 'date +\\%u', 'date +\\%a', 'write “`date +\\%a`” for “`date +\\%u`”'],
  ['Run `npm i`.', 'npm i', 'npm i and restart the server', 'add “and restart the server”'],
  // Neither does the end of the sentence before it.
  ['Boil it for an hour.', 'an hour', 'an hour. Salt it well', 'add “Salt it well”'],
  ['煮一小时。', '一小时', '一小时。再加盐', 'add “再加盐”'],
  [
    'Roast it for 1 hour 30 minutes.',
    '1 hour 30 minutes',
    '1 hour',
    'write “1 hour” for “1 hour 30 minutes”',
  ],
  // A word alone says nothing.
  [
    'You may have a glass.',
    'You may have a glass',
    'You may not have a glass',
    'write “You may not have a glass” for “You may have a glass”',
  ],
  ['You may have a glass.', 'may', 'may not', 'write “You may not have a glass” for “You may have a glass”'],
  ['这样合法。', '合法', '不合法', 'write “不合法” for “合法”'],
  ['Write this week, with a stamp.', 'this week, with', 'with', 'leave out “this week”'],
  // What is the same before the change says nothing either.
  [
    '- Fill it with water.\n- Stir it.',
    '- Fill it with water.\n- Stir it.',
    '- Fill it with water.\n- Salt it.',
    'write “Salt it” for “Stir it”',
  ],
  ['- Fill it.\n- Stir it.', '- Fill it.\n- Stir it.', '- Fill it.\n- Salt it.\n- Stir it.', 'add “Salt it”'],
  ['Fill it. Stir it.', 'Fill it. Stir it.', 'Fill it.', 'leave out “Stir it”'],
])('in %j, quotes a refused change of %j to %j so that it says something', (says, passage, text, told) => {
  // The third item of the edit is the author's verdict: it keeps the old passage, which is why
  // each expected line ends in a disagreement. The rows give no reasons, so “why” and “because”
  // are the same throughout.
  const made = checkedAnswers({ says }, { says: 'Other.', edits: [[passage, text, 'passage']] })
  // The edits go through editedReply because the quoting needs the words around a change, which a
  // bare pair of passage and text does not have. The kind is then set to “below” whatever it was,
  // so that each change is told under the reply.
  const edits = editedReply(made, 'A', { author: 'Claude', reviewer: 'GPT', idOf: () => null }).edits.map(
    (edit) => ({
      ...edit,
      kind: 'below' as const,
    }),
  )
  expect(toldOf(edits)).toEqual([`GPT would ${told}: why\nClaude disagrees: because`])
})

/** As the window does, which draws no text of a model before it has put it into plain words. */
function toldOf(summaryEdits: readonly ShownEdit[]): string[] {
  // Narrows the type, so that summaryEdits can be set on the answer below. It also stops with a
  // clear message if the sample has no answer or one of another tier.
  if (answer?.tier !== 'quick') throw new Error('No quick answer')
  // Copies at both levels, version and answer, so that one row's edits cannot reach the next row.
  const changed = { ...version, answer: { ...answer, summaryEdits } }
  // The view gets this one version alone, so the lines collected below come from the row's edits
  // and not from other versions of the sample.
  const shown = withPlainReferences({ ...view, versions: [changed] })
  // The version is taken from the converted view and not from `changed`, which still has the raw
  // text. heldPoints and pointLines get the same pair, so points and wording belong together.
  return shown.versions.flatMap((each) => pointLines(i18n.t, shown, each, heldPoints(shown, each)))
}
