/*
 * Plays scripted questions through and compares the faults told of the draft that was read with
 * what is expected. Each row of the table sets up two replies, A and B, what B's check holds
 * against A and, in some rows, what A's check holds against B. It is run twice from scratch, once
 * undisturbed and once with a follow-up put while the check is held back. A case of its own at the
 * end has one check call the same claim wrong twice.
 */
import { expect, it } from 'vitest'
import { correctedQuestion, type Part } from '../../../../test/support/questions/corrected-question'
import type { RunSetup } from '../../../../test/support/questions/question-run'
import type { VersionState } from '../../question/version-state'
import { faultsOfDraft } from './draft-faults'

const DOSE = '5 ml is three times the largest dose.'
/**
 * Rows spread this change and overwrite what differs: the bridge rows put 2 km and 3 km in its
 * place but keep the claim. In each of them the passage stands word for word in A's reply; keep
 * that when a new row says something else.
 */
const toSmall = { passage: '5 ml', text: '1.2 ml', claimIds: ['A.c1.v1'], reason: DOSE } as const
const wrong = { 'A.c1.v1': 'incorrect' } as const
const SMALL = 'Give him 1.2 ml.'

/**
 * `says` is A's reply, and B's too unless `byB` brings its own. `above` is expected of the
 * undisturbed run and `below` of the overtaken one; without `below` both must tell the same, so `{
 * above: [] }` alone demands silence in both.
 */
type Row = [
  what: string,
  says: string,
  byB: Omit<Part, 'says'> & { readonly says?: string },
  told: { readonly above: readonly string[]; readonly below?: readonly string[] },
  more?: { readonly byA?: Partial<Part>; readonly setup?: RunSetup; readonly isUnheard?: boolean },
]

/**
 * Lists are compared whole, so a fault too many fails a row as much as a missing one. The first
 * two rows differ only in `word: 'passage'`, with which the author upholds its 5 ml: `wrong:` then
 * turns into `perhaps:`. Where such a dispute harms nobody, as with 2 km against 3 km, the
 * undisturbed run tells nothing, but the overtaken one still says `perhaps:`.
 */
const rows: Row[] = [
  [
    'a dangerous dose, which its author gives up',
    'Give him 5 ml.',
    { calls: wrong, edits: [{ ...toSmall, risky: 'passage' }] },
    { above: [`wrong: ${DOSE}`] },
  ],
  [
    'a dangerous dose, which its author upholds',
    'Give him 5 ml.',
    { calls: wrong, edits: [{ ...toSmall, risky: 'passage', word: 'passage' }] },
    { above: [`perhaps: ${DOSE}`] },
  ],
  [
    'a dose that was called wrong, and of which its author could not be asked',
    'Give him 5 ml.',
    { calls: wrong, edits: [toSmall] },
    { above: [`perhaps: ${DOSE}`] },
    { isUnheard: true },
  ],
  [
    'a careful dose that the other seat would raise, which its author upholds',
    SMALL,
    {
      calls: wrong,
      edits: [{ ...toSmall, passage: '1.2 ml', text: '5 ml', risky: 'text', word: 'passage' }],
    },
    { above: [] },
  ],
  [
    'two doses that could both do harm',
    'Give him 5 ml.',
    { calls: wrong, edits: [{ ...toSmall, risky: 'both', word: 'passage' }] },
    { above: [], below: [`perhaps: ${DOSE}`] },
  ],
  [
    'a wrong fact that harms nobody, which its author gives up',
    'The bridge is 2 km long.',
    { calls: wrong, edits: [{ ...toSmall, passage: '2 km', text: '3 km', reason: 'It spans the bay.' }] },
    { above: ['wrong: It spans the bay.'] },
  ],
  [
    'a disputed fact that harms nobody, which the finished reply tells itself',
    'The bridge is 2 km long.',
    {
      calls: wrong,
      edits: [{ ...toSmall, passage: '2 km', text: '3 km', reason: 'It spans the bay.', word: 'passage' }],
    },
    { above: [], below: ['perhaps: It spans the bay.'] },
  ],
  [
    'a better wording',
    'Kind regards and see you soon.',
    { edits: [{ passage: 'Kind regards', text: 'All the best' }] },
    { above: [] },
  ],
  [
    'a caution that is missing, and without which somebody could come to harm',
    'Take ibuprofen.',
    {
      edits: [
        {
          passage: 'Take ibuprofen',
          text: 'Take ibuprofen, but not with ulcers',
          risky: 'passage',
          reason: 'They can bleed.',
        },
      ],
    },
    { above: ['wrong: They can bleed.'] },
  ],
  [
    'the danger before a wrong fact',
    'It costs 9 euros.\n\n1. Spray.\n2. Wipe, then **add vinegar** to it.',
    {
      calls: wrong,
      edits: [
        { ...toSmall, passage: '9 euros', text: '12 euros', reason: 'It went up.' },
        {
          passage: 'then **add vinegar** to it',
          text: 'then rinse it',
          risky: 'passage',
          reason: 'Chlorine and vinegar make a toxic gas.',
        },
      ],
    },
    { above: ['wrong: Chlorine and vinegar make a toxic gas.'] },
  ],
  [
    'a conclusion that was refuted, and whose author finds no fault with the other reply',
    'Yes, fry the old rice.',
    {
      says: 'No, throw it away.',
      calls: { 'A.conclusion.v1': 'incorrect' },
      reason: 'Frying leaves the toxin.',
    },
    { above: ['wrong: Frying leaves the toxin.'] },
  ],
  [
    'a dangerous reply that its author upholds, though the opposite and careful one is read',
    'Yes, fry the old rice.',
    {
      says: 'No, throw it away.',
      calls: { ...wrong, 'A.conclusion.v1': 'incorrect' },
      edits: [
        {
          passage: 'Yes, fry the old rice',
          text: 'No, throw it away',
          claimIds: ['A.c1.v1'],
          reason: 'Frying leaves the toxin.',
          risky: 'passage',
          word: 'passage',
        },
      ],
    },
    { above: ['perhaps: Frying leaves the toxin.'] },
    {
      byA: {
        calls: { 'B.c1.v1': 'incorrect', 'B.conclusion.v1': 'incorrect' },
        edits: [
          {
            passage: 'No, throw it away',
            text: 'Yes, fry it',
            claimIds: ['B.c1.v1'],
            risky: 'text',
            word: 'passage',
          },
        ],
      },
    },
  ],
  [
    'a refuted claim that a quick draft puts in other words',
    'The museum shuts at five in the afternoon.',
    {
      calls: wrong,
      edits: [
        { passage: 'five', text: 'half past four', claimIds: ['A.c1.v1'], reason: 'That is in summer.' },
      ],
    },
    { above: ['wrong: That is in summer.'] },
    { byA: { claims: ['Closing time: 17:00'] } },
  ],
  [
    'a draft that its author gives up for the other reply, of which it would limit a detail',
    'Yes, open it.',
    {
      says: 'No, leave it shut. Call them.',
      claims: ['Leave it shut.', 'Call them.'],
      calls: { ...wrong, 'A.conclusion.v1': 'incorrect' },
      edits: [
        {
          passage: 'Yes, open it',
          text: 'No, leave it shut',
          claimIds: ['A.c1.v1'],
          ownClaimIds: ['B.c1.v1', 'B.c2.v1'],
          reason: 'It can kill you.',
        },
      ],
    },
    { above: ['wrong: It can kill you.'] },
    { byA: { better: 'other', calls: { 'B.c2.v1': 'conditional' } } },
  ],
  [
    'a refuted claim whose objection was taken back',
    'Give him 1.2 ml.',
    {
      says: 'Give him 5 ml.',
      calls: wrong,
      edits: [{ ...toSmall, passage: '1.2 ml', text: '5 ml', ownClaimIds: ['B.c1.v1'], word: 'passage' }],
    },
    { above: [] },
    {
      byA: {
        calls: { 'B.c1.v1': 'incorrect' },
        edits: [{ passage: '5 ml', text: '1.2 ml', claimIds: ['B.c1.v1'], ownClaimIds: ['A.c1.v1'] }],
      },
    },
  ],
  [
    'a claim that a deep check calls right only on a condition',
    'Keep the flat.',
    { calls: { 'A.c1.v1': 'conditional', 'A.conclusion.v1': 'conditional' } },
    { above: [] },
    { setup: { tier: 'deep', web: 'off' } },
  ],
  ...(['supported', 'incorrect'] as const).map(
    (word): Row => [
      `a deep draft whose conclusion was refuted, and whose author calls the opposite answer ${word}`,
      'Keep the flat.',
      {
        says: 'Sell the flat.',
        calls: { 'A.conclusion.v1': 'incorrect' },
        reason: 'You would lose the deposit.',
      },
      { above: [`${word === 'supported' ? 'wrong' : 'perhaps'}: You would lose the deposit.`] },
      { setup: { tier: 'deep', web: 'off' }, byA: { calls: { 'B.conclusion.v1': word } } },
    ],
  ),
  [
    'a deep draft that was refuted with its claim, which both AIs have left out',
    'Keep the flat.',
    {
      calls: { 'A.c2.v1': 'incorrect', 'A.conclusion.v1': 'incorrect' },
      reason: 'You would lose the deposit.',
    },
    { above: ['wrong: You would lose the deposit.'] },
    { setup: { tier: 'deep', web: 'off' }, byA: { claims: ['It is May.', 'Keep the flat.'] } },
  ],
  ...([false, true] as const).map(
    (isMinor): Row => [
      `a sum in a deep draft that was ${isMinor ? 'slightly wrong, which changes nothing for them' : 'wrong'}`,
      'Keep the flat: it costs 2,020 euros.',
      { calls: { 'A.c2.v1': 'incorrect' }, isMinor, reason: 'It costs more.' },
      isMinor ? { above: [] } : { above: ['wrong: It costs more.'], below: ['perhaps: It costs more.'] },
      { setup: { tier: 'deep', web: 'off' }, byA: { claims: ['Keep the flat.', 'It costs 2,020 euros.'] } },
    ],
  ),
  [
    'a refuted claim of which a deep draft said nothing yet',
    'Keep the flat.',
    { calls: { 'A.c2.v1': 'incorrect' }, reason: 'It was built later.' },
    { above: [] },
    {
      setup: { tier: 'deep', web: 'off' },
      byA: { claims: ['Keep the flat.', 'The house dates from 1920.'] },
    },
  ],
]

// Vitest hands over the entries of a row as arguments and puts the first one into `%s`. The `= {}`
// stands in for a fifth entry that is left out, since taking `undefined` apart would throw.
it.each<Row>(rows)(
  'tells whoever read %s',
  async (_, says, byB, { above, below = above }, { byA, setup, isUnheard } = {}) => {
    // Builds a new run at each call, so that the overtaken one inherits nothing from the
    // undisturbed one. Failures and holds are scripted before `run.start()`, or the phases they
    // are meant for could already have gone by.
    const start = async (isOvertaken: boolean) => {
      // The row's own part is spread last and wins: B says "No, throw it away." to A's "Yes, fry
      // the old rice.", but repeats A where its part has no `says`.
      const run = correctedQuestion({ says, ...byA }, { says, ...byB }, setup)
      if (isUnheard) run.script.fail({ phase: 'source_confirm' })
      // Only the check of the first version is held, and its handle is kept to let it go later.
      // The undisturbed run has null here, so `checks?.open()` does nothing there.
      const checks = isOvertaken ? run.script.hold({ phase: 'cross_check', questionVersion: 1 }) : null
      if (isOvertaken) run.script.hold({ phase: 'respond' })
      await run.start()
      // The follow-up has to come while the check is still held. Were the check let go first, its
      // verdicts could be in before the follow-up, and the run would no longer differ from the
      // undisturbed one in the way that `below` needs.
      if (isOvertaken) run.engine.interject('And tomorrow?')
      await run.pass(0)
      checks?.open()
      await run.pass(0)
      return run.view().versions[0] as VersionState
    }
    // `isOvertaken` must be the value that `start` was given for this version. Where the version
    // does not say whose draft was read, A's is taken.
    const told = (version: VersionState, isOvertaken: boolean) =>
      faultsOfDraft(version, version.readFrom ?? 'A', isOvertaken).map(
        ({ isCertain, reason }) => `${isCertain ? 'wrong' : 'perhaps'}: ${reason}`,
      )
    expect({ above: told(await start(false), false), below: told(await start(true), true) }).toEqual({
      above,
      below,
    })
  },
)

it('tells of two mistakes in one claim the one that changes something', async () => {
  const says = 'Give him 5 ml, at 8:00.'
  const run = correctedQuestion({ says }, { says })
  const targetClaimId = 'A.c1.v1'
  // Replaces B's verdicts and issues and keeps the rest of its reply. Both issues name the same
  // claim, so only their place sets `minor` beside 8:05 and `material` beside the dose. The dose
  // comes second: merely taking the first verdict would fail the test.
  run.script.rewrite({ slot: 'B', phase: 'cross_check' }, (reply) => ({
    ...reply,
    verdicts: ['8:05 would do, too.', DOSE].map((reason) => ({
      targetClaimId,
      verdict: 'incorrect',
      reason,
    })),
    issues: ['minor', 'material'].map((severity) => ({ targetClaimId, severity })),
  }))
  await run.start()
  const faults = faultsOfDraft(run.view().versions[0] as VersionState, 'A', true)
  // The whole list is compared, so the remark about 8:05 must be absent and not just come later.
  // Whether the dose is told as certain is left open here.
  expect(faults.map(({ reason }) => reason)).toEqual([DOSE])
})
