/*
 * Drives scripted question runs to a chosen moment and compares the words that the reply shows
 * there. A test first scripts holds, failures and rewritten replies, then starts the run, reads
 * it, opens a gate and reads again. The script has to be in place before the start, since the run
 * goes as far as its holds allow. Some earlier reads matter although their text is dropped,
 * because warnings are worded differently for somebody who had a draft on screen. Expected strings
 * have no spaces between blocks, as textContent joins them directly.
 */
import { randomUUID } from 'node:crypto'
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, describe, expect, it } from 'vitest'
import { correctedQuestion, type Part } from '../../../../test/support/questions/corrected-question'
import { QuestionRun, type RunSetup } from '../../../../test/support/questions/question-run'
import type { Cue } from '../../../../test/support/scripted/seats'
import { storyIn } from '../../../../test/support/scripted/story'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionTier } from '../../../shared/question/vocabulary'
import { pageCopy } from '../../answer/copy/page-copy'
import { i18n } from '../../texts/i18n'
import { ReplySoFar } from './reply-so-far'

afterEach(cleanup)

/**
 * These two open the reply: the first while a check is under way, the second once the run has
 * ended without one.
 */
const SIGN = 'Draft, being checked: wait before you act on it'
const UNCHECKED = 'Not checked by GPT: act with care'

const { summaries, points } = storyIn('en')

/** The reply of a run, as it is read at each call, without the button that copies it. */
function replyOf(run: QuestionRun, place = -1) {
  // The first render is empty, and each read renders again in the same container. The component
  // therefore lives on between reads, as it does on a screen that stays open.
  const { container, rerender } = render(null)
  return (live: boolean, change: Partial<VersionState> = {}) => {
    const view = run.view()
    // The place may be negative, since both at and with count from the end: -1 is the latest
    // version. Tests in which the user writes on pass 0 to keep reading the version they began
    // with. A change is laid over the version for that read alone, and the run itself stays as it
    // was.
    const version = { ...view.versions.at(place), ...change } as VersionState
    // The changed version is put into the view as well, so that both props tell the same story.
    const shown = { ...view, versions: view.versions.with(place, version) }
    rerender(<ReplySoFar view={shown} version={version} live={live} onCite={() => {}} />)
    // Non-breaking spaces become plain ones, so expected strings can be typed normally. The label
    // of the button is taken out once, at its first occurrence.
    return container.textContent?.replaceAll('\u00a0', ' ').replace('Copy', '') ?? ''
  }
}

/**
 * The hold is set before the start, so the run has come to rest at the cue when this returns. The
 * gate is handed back for tests that go on from there.
 */
async function heldAt(cue: Cue, setup: RunSetup = {}) {
  const run = new QuestionRun({ questionId: randomUUID(), ...setup })
  const gate = run.script.hold(cue)
  await run.start()
  return { run, gate, reply: replyOf(run) }
}

/**
 * The zero-length pass lets the effects of the stop arrive before the next read.
 */
async function stop(run: QuestionRun): Promise<void> {
  run.engine.stop()
  await run.pass(0)
}

// Neither the phase nor the stop may change a word here. The exact comparison also rules out a
// draft, a warning or a line on who wrote it.
it('says nothing of a choice before it was checked', async () => {
  const pending = 'A choice; the recommendation comes after cross-checking'
  for (const phase of ['initial', 'cross_check'] as const) {
    const { run, reply } = await heldAt({ phase }, { kind: 'choice' })
    expect(reply(true)).toBe(pending)
    await stop(run)
    expect(reply(false)).toBe(pending)
  }
})

// The first draft is Chinese and the second English, and the window's texts are English elsewhere
// in these tests. The sign in Chinese thus shows that its language follows the draft on screen.
it('asks to wait in the language of the draft, whatever the window speaks', async () => {
  const run = correctedQuestion({ says: '可以停两小时。' }, { says: 'No.' })
  run.script.hold({ phase: 'cross_check' })
  await run.start()
  expect(replyOf(run)(true)).toBe('草稿，正在核查：先别照做可以停两小时。')
})

// While A's check of the other draft is missing, B's check of A's draft is already in. Its
// findings stay hidden as long as the run is live, and are told once it has ended.
describe('a reply of which only one check is in', () => {
  const says = 'Residents may park for 2 hours.'
  const draft = `${SIGN}${says}`
  // The keys name what is judged: the first claim of seat A and its conclusion. B gives these
  // verdicts on A's draft.
  const wrong = { 'A.c1.v1': 'incorrect', 'A.conclusion.v1': 'incorrect' } as const
  const toFour = { passage: '2 hours', text: '4 hours', claimIds: ['A.c1.v1'] }
  const ABOVE = 'GPT says otherwise on 1 point'
  const OTHERWISE = `By Claude; ${ABOVE}`

  // The last column is the whole text after the end, compared exactly. Where B proposes an edit,
  // the change of words is told; where it merely calls the claim wrong, the claim is quoted with
  // the reason. With no objection the sign-off may say that GPT has checked it, though A's own
  // check never came.
  it.each<[what: string, end: 'stop' | 'fail' | 'restart', byB: Partial<Part>, told: string]>([
    [
      'a change',
      'stop',
      { calls: wrong, edits: [toFour] },
      `${ABOVE}${says}GPT would write “4 hours” for “2 hours”: I know it so.${OTHERWISE}`,
    ],
    [
      'a change',
      'restart',
      { calls: wrong, edits: [toFour] },
      `${ABOVE}${says}GPT would write “4 hours” for “2 hours”: I know it so.${OTHERWISE}`,
    ],
    [
      'a wrong claim',
      'fail',
      { calls: wrong },
      `${ABOVE}${says}“${says}” GPT says this is wrong: So it is.${OTHERWISE}`,
    ],
    ['nothing', 'stop', {}, `${says}By Claude, checked by GPT`],
  ])('tells of %s, after a %s', async (_, end, byB, told) => {
    const run = correctedQuestion({ says }, { says: 'Park at home.', ...byB }, {})
    // A failure ends the run without help, so only the held runs can be read live and then stopped
    // or restarted.
    if (end === 'fail') run.script.fail({ slot: 'A', phase: 'cross_check' })
    else run.script.hold({ slot: 'A', phase: 'cross_check' })
    await run.start()
    const reply = replyOf(run)
    if (end !== 'fail') expect(reply(true)).toBe(draft)
    if (end === 'stop') await stop(run)
    if (end === 'restart') run.restart()
    expect(reply(false)).toBe(told)

    // The second half makes up for the missing check. The reset takes away the earlier hold or
    // failure, and the new hold stops the run again at the same cue. The draft then has to look as
    // it did at first, without the findings told in between.
    run.script.reset()
    run.script.hold({ slot: 'A', phase: 'cross_check' })
    // The promise is not awaited, because it cannot settle while the cue is held.
    void run.engine.continueCheck()
    await run.pass(0)
    expect(reply(true)).toBe(draft)
  })
})

// A draft normally asks the reader to wait. Where one seat has news of something urgent, that
// request gives way to the news itself, placed before the draft.
describe('whoever reads a draft is warned as soon as one AI knows better', () => {
  const says = 'Watch him at home.'
  const CALL = 'Call the poison line now.'
  // An edit replaces passage by text, and news is the sentence for somebody who may have acted on
  // the old words.
  const toCall = { passage: 'Watch him at home', text: 'Call the poison line', news: CALL } as const
  const wrong = { 'A.c1.v1': 'incorrect', 'A.conclusion.v1': 'incorrect' } as const
  const saidBy = (seat: string) => `This draft may be wrong, says ${seat}: “${CALL}”${says}`

  // The slot is the seat whose check gets through, and seat is the name the warning must carry: A
  // is Claude, B is GPT. In the last row Claude corrects words in the other draft and points with
  // ownPassage to the same mistake in its own.
  it.each<
    [who: string, tier: QuestionTier, seat: string, slot: 'A' | 'B', a: Partial<Part>, b: Partial<Part>]
  >([
    ['the other AI', 'quick', 'GPT', 'B', {}, { calls: wrong, edits: [toCall] }],
    ['the other AI', 'deep', 'GPT', 'B', {}, { calls: wrong, news: CALL }],
    ['its own author', 'quick', 'Claude', 'A', { ownEdits: [toCall] }, {}],
    [
      'its author, who corrects the same in the other draft',
      'quick',
      'Claude',
      'A',
      {
        edits: [
          { passage: 'Wait for him', text: 'Call the poison line', news: CALL, ownPassage: 'Watch him' },
        ],
      },
      {},
    ],
  ])('by %s, in a %s question', async (_, tier, seat, slot, a, b) => {
    const run = correctedQuestion(
      { says, ...a },
      { says: 'Wait for him to vomit.', ...b },
      { tier, web: 'off' },
    )
    // The opposite seat is held, so the warning can rest on one check alone.
    run.script.hold({ slot: slot === 'A' ? 'B' : 'A', phase: 'cross_check' })
    await run.start()
    // Guards the premise: had the check been complete, the warning would prove nothing about
    // speaking early.
    expect(run.version.checked).toBeNull()
    expect(replyOf(run)(true)).toBe(saidBy(seat))
  })

  // The field word holds what the draft's author says of the proposed edit: passage stands by the
  // old words, text accepts the new ones. In both cases the warning has to stay until the other
  // seat has answered too.
  it.each([
    ['refutes', 'passage'],
    ['confirms', 'text'],
  ] as const)('until both AIs have spoken, though its author %s that before', async (_, word) => {
    // Each seat has an edit to answer. A's edit changes “him” in B's draft, so B still owes its
    // word when A has given its own.
    const run = correctedQuestion(
      { says, edits: [{ passage: 'him', text: 'the boy' }] },
      { says: 'Call them for him.', edits: [{ ...toCall, word }] },
      { questionId: randomUUID(), web: 'off' },
    )
    // The two seats get separate gates, so that A can answer while B remains held.
    const author = run.script.hold({ slot: 'A', phase: 'source_confirm' })
    run.script.hold({ slot: 'B', phase: 'source_confirm' })
    await run.start()
    const reply = replyOf(run)
    expect(reply(true)).toContain(saidBy('GPT'))
    author.open()
    await run.pass(0)
    expect(reply(true)).toContain(saidBy('GPT'))
  })

  /** A deep question, held before the answer is made of both drafts. */
  async function warnedInDeep(isOtherRefuted: boolean) {
    // With true, each seat calls the other's conclusion incorrect. With false, A raises no
    // objection, and B calls only the first claim of A's draft incorrect.
    const run = correctedQuestion(
      { says, calls: isOtherRefuted ? { 'B.conclusion.v1': 'incorrect' } : {} },
      { says: 'Call them.', calls: isOtherRefuted ? wrong : { 'A.c1.v1': 'incorrect' }, news: CALL },
      { questionId: randomUUID(), tier: 'deep', web: 'off' },
    )
    // News set to null is how the writer of the deep answer says that readers need not be told
    // anything more.
    run.script.rewrite({ phase: 'organize' }, (given) => ({ ...given, news: null }))
    const organize = run.script.hold({ phase: 'organize' })
    run.script.hold({ phase: 'incremental_review' })
    const checks = run.script.hold({ phase: 'cross_check' })
    await run.start()
    // Place 0 keeps the reader on this version after the user has written on.
    const reply = replyOf(run, 0)
    // The text is not used, but the read is needed: it puts the first draft on screen before the
    // checks arrive.
    reply(true)
    checks.open()
    await run.pass(0)
    // Of two that refute each other, the draft that nobody is warned of takes the place of the first.
    const replaced = `The first draft may be wrong, says GPT: “${CALL}” See the draft ›${SIGN}Call them.`
    // Where each refutes the other, B's draft is shown under a warning about the first draft.
    // Otherwise A's draft stays in place, with the warning directly above it.
    expect(reply(true)).toContain(isOtherRefuted ? replaced : saidBy('GPT'))
    expect(reply(true).includes(says)).toBe(!isOtherRefuted)
    return { run, reply, organize }
  }

  // Opening organize lets the writer's null news arrive, while the review after it is still held.
  // The anchored pattern shows that the sign is back at the very start, with no warning before it.
  it.each([
    ['approves of', false],
    ['refutes', true],
  ])(
    'in a deep question until its writer has nothing to tell, where the draft’s author %s the other AI',
    async (_, isOtherRefuted) => {
      const { run, reply, organize } = await warnedInDeep(isOtherRefuted)
      organize.open()
      await run.pass(0)
      expect(reply(true)).toMatch(new RegExp(`^${SIGN}${isOtherRefuted ? 'Call them.' : says}`))
    },
  )

  // After the stop the news is told as a plain sentence instead of a quotation. Once the user
  // writes on, the same version is read without it, as place 0 still points there.
  it('in a deep question also after a stop, but no more once the user writes on', async () => {
    const { run, reply } = await warnedInDeep(true)
    await stop(run)
    expect(reply(false)).toContain(`The first draft may be wrong, says GPT. ${CALL}`)
    run.engine.interject('And tomorrow?')
    await run.pass(0)
    expect(reply(false)).not.toContain(CALL)
  })
})

describe('a reply that was cut', () => {
  const BROKEN_OFF = 'The reply breaks off here.'

  // The lead ends inside an open emphasis and an open code mark. The closed bold word is drawn
  // normally, the two open marks leave no characters behind, and the notice of the break follows.
  it('ends its marks', async () => {
    const { run, reply } = await heldAt({ phase: 'initial' })
    await stop(run)
    const summaryStreams = { A: { lead: 'First.\n\n- **Then** and *now, `', points: [] } }
    expect(reply(false, { summaryStreams })).toBe(
      `${UNCHECKED}First.Then and now,${BROKEN_OFF}By Claude, not checked by GPT`,
    )
  })

  // The flag whole says that the lead had arrived in full. The reply then counts as complete,
  // although its list of points is empty.
  it('does not break off where only its claims were missing', async () => {
    const { run, reply } = await heldAt({ phase: 'initial' })
    await stop(run)
    const summaryStreams = { A: { lead: 'First.', points: [], whole: true } } as const
    expect(reply(false, { summaryStreams })).toBe(`${UNCHECKED}First.By Claude, not checked by GPT`)
  })

  // Only A is held, so B's finished draft is available in both cases. The unfinished text of A
  // stays all the same, because that is what the reader has been following.
  it.each(['stop', 'restart'] as const)(
    'stays after a %s where the other seat was done, until it is written anew',
    async (end) => {
      const { run, reply } = await heldAt({ slot: 'A', phase: 'initial' })
      expect(reply(true)).toContain(summaries.A.lead)
      if (end === 'stop') await stop(run)
      else run.restart()
      // Makes sure that there was a finished draft to switch to. Without it, staying with A would
      // be no choice at all.
      expect(run.version.initial.B).toBeDefined()
      expect(reply(false)).toContain(summaries.A.lead)
      expect(reply(false)).toContain(`${BROKEN_OFF}By Claude, not checked by GPT`)

      // With the hold gone, the run can write A's reply to its end, so this call can be awaited.
      run.script.reset()
      await run.engine.continueCheck()
      expect(reply(false)).not.toContain(BROKEN_OFF)
    },
  )

  // A failed seat differs from a stopped one: its half sentence is dropped in favour of B's
  // complete draft, even though the stream is still in the version.
  it('gives way to the finished one where its seat has failed', async () => {
    const run = new QuestionRun()
    run.script.fail({ slot: 'A', phase: 'initial' })
    await run.start()
    const summaryStreams = { A: { lead: 'Half a', points: [] } }
    const text = replyOf(run)(false, { summaryStreams })
    expect(text).toContain(summaries.B.lead)
    expect(text).not.toContain(BROKEN_OFF)
  })
})

// The button must be missing while the run is live and present after its end. The copied text is
// taken straight from pageCopy, without the clipboard.
describe('a reply that ended without its check can be copied, and the copy says so', () => {
  const LINE = 'By Claude, not checked by GPT'

  // The cue says where the run is held or made to fail, and told is what the copied text must end
  // with. A check that is half in gives a line of its own, and in a single question the break is
  // mentioned but no missing check.
  it.each<[how: string, tier: QuestionTier, cue: Cue, end: 'stop' | 'restart' | 'fail', told: string]>([
    ['of one seat alone', 'quick', { slot: 'B' }, 'fail', LINE],
    ['that was stopped', 'deep', { phase: 'cross_check' }, 'stop', LINE],
    ['that was interrupted', 'quick', { phase: 'cross_check' }, 'restart', LINE],
    [
      'of which one check is in',
      'quick',
      { slot: 'A', phase: 'cross_check' },
      'stop',
      'Cross-check not finished',
    ],
    ['that breaks off', 'quick', { slot: 'A' }, 'stop', `The reply breaks off here.\n\n${LINE}`],
    ['that nobody was to check', 'single', {}, 'stop', 'The reply breaks off here.'],
  ])('%s', async (_, tier, cue, end, told) => {
    const run = new QuestionRun({ questionId: randomUUID(), tier })
    if (end === 'fail') run.script.fail(cue)
    else run.script.hold(cue)
    await run.start()
    const reply = replyOf(run)
    // Both this read and the later one are needed for the button tests, since they bring the page
    // to its live and its ended state.
    reply(true)
    expect(screen.queryByRole('button', { name: 'Copy' })).toBeNull()
    if (end === 'stop') await stop(run)
    if (end === 'restart') run.restart()
    reply(false)
    expect(screen.getByRole('button', { name: 'Copy' })).toBeDefined()
    const copied = pageCopy(i18n.t, run.view(), run.version).plain
    expect(copied.startsWith(summaries.A.lead)).toBe(true)
    expect(copied.endsWith(told)).toBe(true)
  })
})

// The table gives four ways in which the question ends or moves on before B has delivered. In each
// the reader must get A's complete deep answer, with the parts that are left out while the run is
// live.
it.each<[end: string, setup: RunSetup, isFailing: boolean, end: (run: QuestionRun) => void]>([
  ['the user stops', {}, false, (run) => run.engine.stop()],
  ['the other one fails', {}, true, () => {}],
  ['the spend cap pauses the question', { options: { spendCapUsdFor: () => 0.001 } }, false, () => {}],
  ['the user writes on', {}, false, (run) => run.engine.interject('We have two children.')],
])('gives the whole deep answer of one seat where %s meanwhile', async (_, setup, isFailing, end) => {
  const run = new QuestionRun({ questionId: randomUUID(), tier: 'deep', ...setup })
  // In the failing case B is held as well as scripted to fail, so the failure comes when the gate
  // opens and not before the first read.
  const gate = run.script.hold({ slot: 'B' })
  run.script.hold({ slot: 'A', phase: 'cross_check' })
  if (isFailing) run.script.fail({ slot: 'B' })
  await run.start()
  const reply = replyOf(run, 0)
  expect(reply(true)).not.toContain('What to do first')

  // The end comes before the gate is opened, which makes it happen while B is still at work. In
  // the failing row this step is empty and the opened gate does the rest.
  end(run)
  gate.open()
  await run.pass(0)
  // The version was never checked in any row, so the full answer cannot be due to a finished
  // check.
  expect(run.view().versions[0]?.checked).toBeNull()
  expect(reply(false)).toContain('What to do first')
})

// Here the answer made of both drafts exists, and what is missing is the final look at it.
describe('a deep answer whose last check was cut', () => {
  const LINE = 'By Claude and GPT; GPT did not check the final text'

  // While live, the sign-off names Claude alone. After the stop the whole answer appears with its
  // reservation, and when the check is taken up again the answer stays whole and only the
  // reservation goes.
  it('is read whole, and stays while the check is made up for', async () => {
    const { run, reply } = await heldAt({ phase: 'incremental_review' }, { tier: 'deep' })
    expect(reply(true)).toMatch(/By Claude$/)
    await stop(run)
    expect(reply(false)).toMatch(
      /^ConclusionFinal text not checked by GPT: act with careYes, but see to the radiators first.+Flow temperature matters most/,
    )
    expect(reply(false)).toContain(LINE)
    // A click on the sign-off opens further parts, which the next reads must contain.
    screen.getByRole('button', { name: /did not check the final text/ }).click()
    for (const part of ['Get two surveyed quotes', 'The pipes may be too narrow.', 'In spring'])
      expect(reply(false)).toContain(part)

    await run.pass(1_000)
    void run.engine.continueCheck()
    await run.pass(0)
    expect(reply(true)).toContain(points.flow.heading)
    expect(reply(true)).toContain('By Claude and GPT')
    expect(reply(true)).not.toContain(LINE)
  })

  // The structure is taken out of the synthesis for this read, so the text has to come from the
  // paragraphs.
  it('is read in all its paragraphs where it has no other parts', async () => {
    const { run, reply } = await heldAt({ phase: 'incremental_review' }, { tier: 'deep' })
    await stop(run)
    // expect.fail throws, so a missing synthesis ends the test here instead of giving an empty
    // object to the reply.
    const { structure: _, ...synthesis } = run.version.synthesis ?? expect.fail('No synthesis')
    expect(reply(false, { synthesis })).toContain('Get two surveyed quotes')
  })

  // The revision is what was cut, so the objections that led to it still stand. The pattern
  // accepts any single digit, as their number is not the point.
  it('tells what the check before the cut revision has objected to', async () => {
    const { run, reply } = await heldAt({ phase: 'revise' }, { tier: 'deep', staging: { revision: true } })
    await stop(run)
    expect(reply(false)).toMatch(/By Claude and GPT; GPT has \d reservation/)
  })
})

// The objection to the conclusion is shown from the start, but the sign-off names no check until
// the run is over. Only after the stop does it say on how many points GPT differs.
it('tells what a deep check holds against the conclusion, and calls it checked only once that is over', async () => {
  const run = new QuestionRun({ questionId: randomUUID(), tier: 'deep', staging: { disagreement: true } })
  // Only the verdict on the conclusion is changed. The other verdicts pass through untouched, so
  // the one point in the sign-off can be traced to this reason.
  run.script.rewrite({ slot: 'B', phase: 'cross_check' }, (reply) => ({
    ...reply,
    verdicts: (reply['verdicts'] as { targetClaimId: string }[]).map((verdict) =>
      verdict.targetClaimId.includes('conclusion')
        ? { ...verdict, verdict: 'conditional', reason: 'Not in a listed house.' }
        : verdict,
    ),
  }))
  run.script.hold({ phase: 'evidence' })
  await run.start()
  const reply = replyOf(run)
  expect(reply(true)).toMatch(/GPT: Not in a listed house\.By Claude$/)
  await stop(run)
  expect(reply(false)).toMatch(/GPT: Not in a listed house\.By Claude; GPT says otherwise on 1 point/)
})

/**
 * The sign-off after a swap names the new author, its checker and the draft that lost.
 */
const REPLACED = "By GPT, checked by Claude · chosen over Claude's draft"

// A prefers the other draft in each row, which means B's. If B prefers its own, both agree on B
// and its draft takes over. If B prefers the other, the votes cross and A's draft stays.
it.each([
  ['another answer takes its place', 'own', false, summaries.B.lead, REPLACED],
  ['another answer takes its place, also after a retry', 'own', true, summaries.B.lead, REPLACED],
  [
    'it stays, since each seat prefers the other one',
    'other',
    false,
    summaries.A.lead,
    'By Claude, checked by GPT',
  ],
])('only when both checks are in, %s', async (_, better, isRetried, lead, line) => {
  const run = new QuestionRun({ questionId: randomUUID() })
  const reply = replyOf(run)
  // Both first drafts fail, the failed state is read, and the reset lets the same question start
  // again. The reader is the same throughout, so the retry happens on an open page.
  if (isRetried) {
    run.script.fail({ phase: 'initial' })
    await run.start()
    reply(false)
    run.script.reset()
  }
  run.script.rewrite({ slot: 'A', phase: 'cross_check' }, (given) => ({ ...given, better: 'other' }))
  run.script.rewrite({ slot: 'B', phase: 'cross_check' }, (given) => ({ ...given, better }))
  const check = run.script.hold({ slot: 'B', phase: 'cross_check' })
  run.script.hold({ phase: 'organize' })
  await run.start()
  // A has already voted for B's draft at this point. That A's lead is still shown proves that one
  // vote does not swap the drafts.
  expect(run.version.crossChecks.A).toBeDefined()
  // The lead may take a moment to appear, so this read is repeated until it does.
  await expect.poll(() => reply(true)).toContain(summaries.A.lead)

  check.open()
  await run.pass(0)
  expect(reply(true)).toContain(lead)
  expect(reply(true)).toContain(line)
})

// A's check approves of moving to B's draft, while B's check of A fails. A's draft is thus left
// unchecked, and B's is the one to read.
it('the checked reply takes the place of a draft whose check has failed, and stays during a retry', async () => {
  const run = new QuestionRun({ questionId: randomUUID() })
  const reply = replyOf(run)
  run.script.rewrite({ slot: 'A', phase: 'cross_check' }, (given) => ({ ...given, better: 'other' }))
  run.script.fail({ slot: 'B', phase: 'cross_check' }, 'bad_key')
  // Both checks are held first, so that A's draft is seen on screen before the failure replaces
  // it.
  const checks = run.script.hold({ phase: 'cross_check' })
  await run.start()
  await expect.poll(() => reply(true)).toContain(summaries.A.lead)
  checks.open()
  await run.pass(0)
  expect(run.view().run.status).toBe('failed')
  expect(reply(false)).toContain(summaries.B.lead)
  expect(reply(false)).toContain(REPLACED)

  // The retry is halted twice, at B's check and at the confirmations after it. B's draft has to be
  // read at each halt, so the page never jumps back to A's.
  run.script.reset()
  const check = run.script.hold({ slot: 'B', phase: 'cross_check' })
  const words = run.script.hold({ phase: 'source_confirm' })
  void run.engine.continueCheck()
  await run.pass(0)
  expect(reply(true)).toContain(summaries.B.lead)
  check.open()
  await run.pass(0)
  expect(reply(true)).toContain(summaries.B.lead)
  words.open()
  await run.pass(0)
  expect(run.view().run.status).toBe('committed')
})

// A has checked B's draft and B has not checked A's. A risky edit turns the reader away from B's
// draft to A's unchecked one, while a missing detail does not. The dose shows which was chosen: 1
// ml is A's, 5 ml is B's.
it.each([
  [
    'has a mistake that could do harm',
    'fail',
    { passage: '5 ml', text: '1 ml', isRisky: true },
    'Give 1 ml.',
  ],
  ['needs a detail', 'fail', { passage: 'some food', text: 'a snack' }, 'Give 5 ml with some food.'],
  ['needs a detail', 'stop', { passage: 'some food', text: 'a snack' }, 'Give 5 ml with some food.'],
] as const)(
  'of two drafts, where the only one that was checked %s, is read after a %s',
  async (_, end, edit, read) => {
    const run = correctedQuestion(
      { says: 'Give 1 ml.', better: 'other', edits: [edit] },
      { says: 'Give 5 ml with some food.' },
      { questionId: randomUUID() },
    )
    if (end === 'fail') run.script.fail({ slot: 'B', phase: 'cross_check' }, 'bad_key')
    else run.script.hold({ slot: 'B', phase: 'cross_check' })
    await run.start()
    if (end === 'stop') await stop(run)
    expect(replyOf(run)(false)).toContain(read)
  },
)

// A corrects its own draft and prefers B's, so the page changes to B's draft. Whoever had read “Go
// back to bed.” still has to hear the news first, which is why the patterns ask for the news
// before the new text.
it('whoever followed the first draft keeps its warning after a stop and while the question goes on', async () => {
  const news = 'Call a doctor in the morning.'
  const run = correctedQuestion(
    {
      says: 'Go back to bed.',
      better: 'other',
      edits: [{ passage: 'Keep the bat', text: 'Keep the bat in a box' }],
      ownEdits: [{ passage: 'Go back to bed', text: 'Call a doctor', news }],
    },
    { says: 'Call a doctor tomorrow. Keep the bat.' },
    { questionId: randomUUID(), web: 'off' },
  )
  // B's hold is never opened, so everything shown here rests on A's check.
  run.script.hold({ slot: 'B', phase: 'cross_check' })
  const checks = run.script.hold({ slot: 'A', phase: 'cross_check' })
  await run.start()
  const reply = replyOf(run)
  expect(reply(true)).toContain('Go back to bed.')
  checks.open()
  await run.pass(0)
  await stop(run)
  expect(reply(false)).toMatch(new RegExp(`${news}.*Call a doctor tomorrow\\.`))
  // It only adds something, and contradicts nothing.
  expect(reply(false)).toContain('Claude would change 1 point')
  // The same order must hold while the run is live again.
  void run.engine.continueCheck()
  await run.pass(0)
  expect(reply(true)).toMatch(new RegExp(`${news}.*Call a doctor tomorrow\\.`))
})

// At first B's draft is read, as it alone was checked. Then B's own check arrives, finds a risky
// mistake in that very draft, and the page turns to A's. The news for those who had waited must
// come before it.
it('whoever has read the only checked draft hears what was wrong in it, and so does the next prompt', async () => {
  const news = 'If you have waited, call a doctor now.'
  const wait = { passage: 'Wait until morning', text: 'Call a doctor now', isRisky: true, news }
  const run = correctedQuestion(
    { says: 'Call a doctor now.', better: 'other' },
    { says: 'Wait until morning.', better: 'other', ownEdits: [wait] },
    { questionId: randomUUID(), web: 'off' },
  )
  // The failure covers two calls and is then used up, so continueCheck succeeds without a reset of
  // the script.
  run.script.fail({ slot: 'B', phase: 'cross_check', times: 2 }, 'bad_key')
  await run.start()
  const reply = replyOf(run)
  expect(reply(false)).toContain('Wait until morning.')
  await run.engine.continueCheck()
  expect(reply(false)).toMatch(new RegExp(`${news}.*Call a doctor now\\.`))
  // The follow-up question starts another round, and its prompt has to carry the news too, so that
  // the model knows what the reader was told.
  run.engine.interject('And tomorrow?')
  await run.engine.run()
  expect(run.script.calls.find(({ phase }) => phase === 'respond')?.prompt).toContain(news)
})

// One page is open from the first draft on, the other is opened after a restart. Both have to give
// the same text before the draft, once after the failure and once after the check was made up for.
it.each([
  [
    'an answer',
    'answer',
    'Claude on the first draft: If you have given 5 ml, ring the vet now. See the draft ›',
  ],
  // Of a choice nobody is shown a draft.
  ['a choice', 'choice', ''],
] as const)(
  'who reopens the application reads the same of the draft that the only checked one replaced as before, in %s',
  async (_, kind, warning) => {
    const news = 'If you have given 5 ml, ring the vet now.'
    const readIn = async (window: 'old' | 'reopened') => {
      const run = correctedQuestion(
        {
          says: 'Give 5 ml.',
          better: 'other',
          ownEdits: [{ passage: '5 ml', text: '1 ml', isRisky: true, news }],
        },
        { says: 'Give 1 ml.' },
        { questionId: randomUUID(), web: 'off', kind },
      )
      run.script.fail({ slot: 'B', phase: 'cross_check', times: 2 }, 'bad_key')
      const check = run.script.hold({ slot: 'A', phase: 'cross_check' })
      await run.start()
      // Only the old window reads the first draft before the check replaces it.
      if (window === 'old') replyOf(run)(true)
      check.open()
      await run.pass(0)
      if (window === 'reopened') run.restart()
      const reply = replyOf(run)
      const failed = reply(false)
      await run.engine.continueCheck()
      // Everything from the draft's own words on is cut off, which leaves the warning or the
      // pending line for comparison.
      return [failed, reply(false)].map((text) => text.split('Give 1 ml.')[0])
    }
    const pending = 'A choice; the recommendation comes after cross-checking'
    // For a choice, the first read is the pending line and the second is empty. For an answer, the
    // same warning is expected twice.
    const read = [kind === 'choice' ? pending : warning, warning]
    expect(await readIn('old')).toEqual(read)
    expect(await readIn('reopened')).toEqual(read)
  },
)

/** A deep question with two drafts, held before the answer is made of both. */
async function afterTwoDrafts(news: string, written?: string) {
  // B calls A's conclusion incorrect and A raises nothing against B, so the second draft is the
  // one to win. If written is given, it takes the place of the news in the final answer.
  const run = correctedQuestion(
    { says: 'Yes, take both.' },
    {
      says: 'No, take one.',
      calls: { 'A.c1.v1': 'incorrect', 'A.conclusion.v1': 'incorrect' },
      news,
    },
    { questionId: randomUUID(), tier: 'deep' },
  )
  if (written) run.script.rewrite({ phase: 'organize' }, (given) => ({ ...given, news: written }))
  const organize = run.script.hold({ phase: 'organize' })
  const checks = run.script.hold({ phase: 'cross_check' })
  const reply = replyOf(run)
  await run.start()
  // Besides testing the sign, this read makes the first draft one that the reader has seen, on
  // which the later wording depends.
  expect(reply(true)).toBe(`${SIGN}Yes, take both.`)
  checks.open()
  await run.pass(0)
  return { run, reply, organize }
}

// The warning, the sign and B's draft follow each other in one exact string. Writing on must leave
// every word of it in place, since the reader may have acted on A's draft already.
it('tells at once what to do who has followed the first draft, though a deep question goes on', async () => {
  const { run, reply } = await afterTwoDrafts('Call a doctor.')
  const told = 'The first draft may be wrong, says GPT: “Call a doctor.” See the draft ›'
  const replaced = `${told}${SIGN}No, take one.By GPT · chosen over Claude's draft`
  expect(reply(true)).toBe(replaced)
  // Whoever writes on has the other draft in mind, but may have acted on the first one.
  run.engine.interject('And tomorrow?')
  await run.pass(0)
  expect(reply(true)).toBe(replaced)
})

// B objects to one claim and leaves the conclusion alone. While an answer made of both is on its
// way, A's draft stays with a remark. After the stop no such answer will come, and B's draft, with
// no objection to it, is read instead.
it('keeps a deep draft with a wrong detail while the answer is written, but not where none comes', async () => {
  const run = correctedQuestion(
    { says: 'Keep it for 12 months.' },
    { says: 'Keep it for 10 months.', calls: { 'A.c1.v1': 'incorrect' } },
    { questionId: randomUUID(), tier: 'deep', web: 'off' },
  )
  run.script.hold({ phase: 'organize' })
  await run.start()
  const reply = replyOf(run)
  expect(reply(true)).toContain(`${SIGN}Keep it for 12 months.`)
  expect(reply(true)).toMatch(/By Claude; GPT says otherwise on 1 point$/)
  expect(reply(true)).not.toContain('chosen over')
  await stop(run)
  expect(reply(false)).toMatch(/^Keep it for 10 months\./)
})

// The answer made of both drafts stands below its heading, and the warning comes between the two.
// It has to precede the notice that the final text was not checked.
it('says that it was the first of two drafts also above the answer made of both', async () => {
  const { run, reply, organize } = await afterTwoDrafts('Call a doctor.')
  reply(true)
  run.script.hold({ phase: 'incremental_review' })
  organize.open()
  await run.pass(0)
  await stop(run)
  expect(reply(false)).toMatch(
    /^ConclusionThe first draft may be wrong, says GPT\. Call a doctor\. See the draft ›Final text not checked/,
  )
})

// Each seat objects to the other's draft: GPT to Claude's conclusion, Claude to one claim of
// GPT's. B's draft is shown, and its own warning belongs to every reader. The warning about the
// first draft is for those who have read that one.
it.each<[who: string, isFirstSeen: boolean, told: string]>([
  [
    'has read both',
    true,
    'The first draft may be wrong, says GPT. Call a doctor. Claude on the draft: Take no milk. See the draft ›',
  ],
  ['comes later', false, 'Claude on the draft: Take no milk.'],
])('the second draft keeps its own warning after a stop, for who %s', async (_, isFirstSeen, told) => {
  const run = correctedQuestion(
    { says: 'Yes, take both.', calls: { 'B.c2.v1': 'incorrect' }, news: 'Take no milk.' },
    {
      says: 'No, take one with milk.',
      claims: ['No, take one.', 'Take it with milk.'],
      calls: { 'A.c1.v1': 'incorrect', 'A.conclusion.v1': 'incorrect' },
      news: 'Call a doctor.',
    },
    { questionId: randomUUID(), tier: 'deep', web: 'off' },
  )
  run.script.hold({ phase: 'organize' })
  const checks = run.script.hold({ phase: 'cross_check' })
  await run.start()
  // This reader is a separate rendering from the one below. What it has shown must therefore count
  // beyond a single mounted component.
  if (isFirstSeen) replyOf(run)(true)
  checks.open()
  await run.pass(0)
  await stop(run)
  const reply = replyOf(run)
  reply(false)
  expect(reply(false).split('No, take one')[0]).toBe(told)
})

// The news here comes from the writer, Claude, and is not tied to one draft. The text therefore
// speaks of a draft, and opening it shows two.
it('shows both drafts where whoever wrote the answer speaks of either', async () => {
  const { run, reply, organize } = await afterTwoDrafts('Call a doctor.', 'Take no more today.')
  reply(true)
  run.script.hold({ phase: 'incremental_review' })
  organize.open()
  await run.pass(0)
  await stop(run)
  expect(reply(false)).toMatch(/^ConclusionA draft may be wrong, says Claude\. Take no more today\./)
  fireEvent.click(screen.getByText('See the draft ›'))
  expect(document.querySelectorAll('.draft-read')).toHaveLength(2)
})

const AT_HOME = 'Watch him at home.'
const CALL = 'Call the poison line now.'
/**
 * The warning and the draft follow each other directly. A test that contains this string thus also
 * shows that nothing stands between them, such as a link to the draft or a second warning.
 */
const WARNED = `This draft may be wrong, says GPT: “${CALL}”${AT_HOME}`
const WRONG = { 'A.c1.v1': 'incorrect' } as const
const toCall = {
  passage: 'Watch him at home',
  text: 'Call the poison line',
  news: CALL,
  claimIds: ['A.c1.v1'],
} as const
/**
 * A function and not a constant, so that each run gets a question id of its own.
 */
const own = () => ({ questionId: randomUUID(), web: 'off' }) as const

// Nobody reads the draft before the end here, so the warning is phrased as a remark on the draft.
// The pause at the cap puts its own notice above, and the warning still follows.
it.each([
  ['its author’s own check has failed', false, ''],
  ['the question is paused at the spend cap', true, 'Paused: see below'],
])('a wrong draft has its warning also for who comes when %s', async (_, isAtCap, above) => {
  // The cap is read through a function, so the test can lower it in the middle of a run.
  let cap = 100
  const run = correctedQuestion(
    { says: AT_HOME },
    { says: 'Call them.', calls: WRONG, edits: [toCall] },
    { ...own(), options: { spendCapUsdFor: () => cap } },
  )
  const check = run.script.hold({ slot: 'A', phase: 'cross_check' })
  run.script.fail({ slot: 'A', phase: 'cross_check' }, 'unreachable')
  await run.start()
  // Lowered while A's check is held, so the stop by spend is found when the run moves on.
  // Otherwise the scripted failure of A decides the end.
  if (isAtCap) cap = 0
  check.open()
  await run.pass(0)
  expect(run.version.stoppedBy === 'spend').toBe(isAtCap)
  expect(replyOf(run)(false)).toMatch(new RegExp(`^${above}GPT on the draft: ${CALL}${AT_HOME}`))
})

// The confirmations fail and the cap is reached, so the question is left open when it is
// restarted. The read before wrapUp is the one that counts: the answer made afterwards must still
// carry the warning.
it('a warning that was read after the application was opened again stays when the question is wrapped up', async () => {
  let cap = 100
  const run = correctedQuestion(
    { says: AT_HOME },
    { says: 'Call them.', calls: WRONG, edits: [toCall] },
    { ...own(), options: { spendCapUsdFor: () => cap } },
  )
  const words = run.script.hold({ phase: 'source_confirm' })
  run.script.fail({ phase: 'source_confirm' })
  await run.start()
  cap = 0
  words.open()
  await run.pass(10_000)
  run.restart()
  expect(replyOf(run)(false)).toContain(CALL)
  run.engine.wrapUp()
  expect(run.version.answer).not.toBeNull()
  expect(replyOf(run)(false)).toContain(CALL)
})

// Although a choice keeps its drafts from view before the check, a warned one is shown here. The
// match covers the words “This draft” and the text right after the warning.
it('the only draft of a choice is not called the first one, nor shown again', async () => {
  const run = correctedQuestion(
    { says: AT_HOME },
    { says: 'Call them.', calls: WRONG, edits: [toCall] },
    { ...own(), kind: 'choice' },
  )
  run.script.hold({ phase: 'source_confirm' })
  await run.start()
  expect(replyOf(run)(true)).toContain(WARNED)
})

// The objection concerns B's draft, but the reader has A's text before them. Its news must not be
// told as if B's draft had been read first.
it('nobody is warned of a deep draft that they have not seen', async () => {
  const run = correctedQuestion(
    { says: 'Call them.', calls: { 'B.c1.v1': 'incorrect', 'B.conclusion.v1': 'incorrect' }, news: CALL },
    { says: AT_HOME },
    { ...own(), tier: 'deep' },
  )
  // Its text stands there, and its claims are still being written.
  run.script.hold({ slot: 'A', phase: 'initial' })
  await run.start()
  expect(run.version.crossChecks.A).toBeDefined()
  expect(replyOf(run)(true)).not.toContain('The first draft')
})

// The writer's null news closes the warning, and the review then adds a missing fact that calls
// for a revision. The new objection is about something else, so the news must stay away in both
// reads.
it('a warning that the writer of a deep answer has ended does not come back for another objection', async () => {
  const run = correctedQuestion(
    { says: AT_HOME },
    { says: 'Call them.', calls: WRONG, news: CALL },
    { ...own(), tier: 'deep' },
  )
  run.script.rewrite({ phase: 'organize' }, (given) => ({ ...given, news: null }))
  run.script.rewrite({ phase: 'incremental_review' }, (given) => ({ ...given, newFacts: ['The price.'] }))
  const review = run.script.hold({ phase: 'incremental_review' })
  run.script.hold({ phase: 'revise' })
  await run.start()
  const reply = replyOf(run)
  expect(reply(true)).not.toContain(CALL)
  review.open()
  await run.pass(0)
  // Proves that the run has reached the held revision. Without this the second read could pass for
  // lack of any new objection.
  expect(run.calls.at(-1)).toBe('A revise')
  expect(reply(true)).not.toContain(CALL)
})

// A answers unsure to B's edit, which neither confirms nor refutes it. The warning holds while B
// still owes its word, and after the end it moves above the finished answer in its plain form.
it('an author who is not sure refutes nothing: the warning stays, also above the answer', async () => {
  const run = correctedQuestion(
    { says: AT_HOME, edits: [{ passage: 'them', text: 'the line' }] },
    { says: 'Call them.', calls: WRONG, edits: [{ ...toCall, word: 'unsure' }] },
    own(),
  )
  const other = run.script.hold({ slot: 'B', phase: 'source_confirm' })
  await run.start()
  const reply = replyOf(run)
  // Soft expectations let the test go on, so one failure does not hide the result of the other
  // read.
  expect.soft(reply(true)).toContain(WARNED)
  other.open()
  await run.pass(0)
  expect.soft(reply(false)).toMatch(/^The draft may be wrong, says GPT\. Call the poison line now\./)
})

// A corrects the same passage in its own draft that B corrects in it, each with news of its own.
// In the expected text the draft follows GPT's warning directly, so Claude's version of it cannot
// have been added.
it('what both AIs say of the same words is told once', async () => {
  const ring = { ...toCall, text: 'Ring a poison centre', news: 'Ring a poison centre at once.' }
  const run = correctedQuestion(
    { says: AT_HOME, ownEdits: [ring] },
    { says: 'Call them.', calls: WRONG, edits: [toCall] },
    own(),
  )
  run.script.hold({ phase: 'source_confirm' })
  await run.start()
  expect(replyOf(run)(true)).toContain(WARNED)
})

// The writer repeats the news, so it is Claude who gives the warning above the answer. When the
// check is taken up again, the warning stays and the usual request to wait is absent, as the two
// would contradict each other.
it('whoever has to act is not told to wait while the last check of a deep answer is made up for', async () => {
  const run = correctedQuestion(
    { says: AT_HOME },
    { says: 'Call them.', calls: WRONG, news: CALL },
    { ...own(), tier: 'deep' },
  )
  run.script.rewrite({ phase: 'organize' }, (given) => ({ ...given, news: CALL }))
  run.script.hold({ phase: 'incremental_review' })
  await run.start()
  const reply = replyOf(run)
  reply(true)
  run.engine.stop()
  await run.pass(1_000)
  const told = `The draft may be wrong, says Claude. ${CALL} See the draft ›`
  expect(reply(false)).toContain(`${told}Final text not checked by GPT`)
  void run.engine.continueCheck()
  await run.pass(0)
  expect(reply(true)).toContain(told)
  expect(reply(true)).not.toContain(SIGN)
})

describe('whoever has followed a warning', () => {
  const NONE = 'Give him no honey.'
  const AGAIN = 'Give him honey again.'
  // One claim of each draft is about the honey. The two edits below mirror each other: each lists
  // the claim it attacks and the claim of its own side.
  const [ofA, ofB] = [['A.c1.v1'], ['B.c1.v1']]
  const honey = { passage: 'Give him no honey', text: 'Give him honey', claimIds: ofB, ownClaimIds: ofA }
  // B's edit of A's draft, which A rejects by standing by its passage. The field lastNews is what
  // followers of the warning are told if it turns out wrong.
  const noHoney = {
    passage: honey.text,
    text: honey.passage,
    claimIds: ofA,
    ownClaimIds: ofB,
    news: NONE,
    word: 'passage',
    lastNews: AGAIN,
  } as const
  const syrup = { passage: '5 ml', text: '2 ml', claimIds: ['A.c2.v1'], news: 'Give no more syrup.' } as const

  // The column ofHoney is B's word on A's opposite edit. With text, B gives up its own warning and
  // it is taken back. With passage, both seats stand by their words, nothing is sure, and the
  // reply begins with “Ask first.” An empty lastNews leaves nothing to tell, so the draft comes at
  // once.
  it.each<[when: string, byB: Part['edits'], ofHoney: 'text' | 'passage', told: string]>([
    ['its author takes it back', [noHoney], 'text', `GPT's warning was wrong. ${AGAIN}Give him honey.`],
    ['its author stands by it', [noHoney], 'passage', 'Ask first.'],
    ['its followers need not know anything', [{ ...noHoney, lastNews: '' }], 'text', 'Give him honey.'],
    [
      'another one was right',
      [noHoney, syrup],
      'text',
      `The draft was wrong. ${syrup.news} GPT's warning was wrong: “${NONE}” ${AGAIN} See the draft ›`,
    ],
    [
      'its author stands by another one',
      [noHoney, { ...syrup, word: 'passage' }],
      'text',
      `GPT's warning was wrong: “${NONE}” ${AGAIN}Ask first.`,
    ],
  ])('hears first that it was wrong only if that is sure: %s', async (_, edits = [], word, told) => {
    // Two claims are needed because the honey and the syrup are objected to separately, under the
    // first and the second claim of A.
    const claims = ['Give him honey.', 'Give him 5 ml of syrup.']
    const run = correctedQuestion(
      { says: claims.join(' '), claims, calls: { 'B.c1.v1': 'incorrect' }, edits: [{ ...honey, word }] },
      { says: NONE, calls: WRONG, edits },
      own(),
    )
    // Both seats are held before their word is given, so the warning is on screen before it can be
    // taken back.
    const words = run.script.hold({ phase: 'source_confirm' })
    await run.start()
    const reply = replyOf(run)
    // The closing quotation mark is left out on purpose of the match: in the rows with syrup, more
    // news may follow within the quotation.
    expect(reply(true)).toContain(`This draft may be wrong, says GPT: “${NONE}`)
    words.open()
    await run.pass(0)
    // Only the beginning is compared, since the order is what matters: the correction comes before
    // the rest of the reply.
    expect(reply(false).slice(0, told.length)).toBe(told)
  })
})
