/*
 * Drives a scripted question run to a chosen moment, renders the chat stream from the run's view
 * at that moment, and compares the text on the page with what a user should read there. A test
 * sets holds, failures and rewrites on the script first, then starts the run, sends messages
 * through the engine and lets time pass, since a step that has already gone through can no longer
 * be held. A view is rendered through show, whose result puts a later view into the same mounted
 * tree. The helpers read the whole document, so a test that mounts a second stream calls cleanup
 * in between.
 */
import { randomUUID } from 'node:crypto'
import { act, cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { correctedQuestion } from '../../../../test/support/questions/corrected-question'
import { QuestionRun, sampleView } from '../../../../test/support/questions/question-run'
import type { Cue } from '../../../../test/support/scripted/seats'
import { bridgeUnderTest } from '../../../../test/support/window/page-bridge'
import type { MaterialView } from '../../../shared/question/materials'
import type { QuestionView } from '../../../shared/question/view'
import { type QuestionTier, SEAT_SLOTS } from '../../../shared/question/vocabulary'
import { DEFAULT_CHAT_SEATS } from '../../../shared/seats/chat-seats'
import { useAppearance } from '../../state/appearance'
import { ChatRoomContext } from '../../state/question/refusals'
import { ChatStream } from './chat-stream'

bridgeUnderTest()

const nothing = () => {}
/**
 * getByRole throws when no button or more than one has the name, so a click also proves that there
 * is exactly one such button. The click is asynchronous and has to be awaited before the page is
 * read.
 */
const click = (name: string | RegExp) => userEvent.click(screen.getByRole('button', { name }))
/**
 * Texts come in document order. An empty list means that no element matches, while a list with one
 * empty string means that the element is there without words; the tests on .since-read rely on
 * that difference.
 */
const textOf = (selector: string) => [...document.querySelectorAll(selector)].map((each) => each.textContent)
/** What the lines under the user's messages say after the time. */
const fates = () => textOf('.said > .note:has(time)').map((line) => line.replace(/^\d\d:\d\d\s[AP]M · /, ''))

/** Answers what shows a later view in its place. */
function show(view: QuestionView, resumable = true): (next: QuestionView) => void {
  // One set of handlers serves each render, so a rerender changes nothing but the view.
  const actions = { onCite: nothing, onContinue: nothing, onInterrupt: nothing }
  const stream = (shown: QuestionView) => (
    <ChatRoomContext value={{ resumable, refuse: nothing }}>
      <ChatStream view={shown} stopCause={null} interrupt={null} {...actions} />
    </ChatRoomContext>
  )
  // rerender keeps the mounted tree, and with it the DOM nodes and component state that survive an
  // update. Calling show again instead would mount a second stream beside the first one.
  const { rerender } = render(stream(view))
  return (next) => rerender(stream(next))
}

/**
 * Leaves a run whose first answers are held and whose one message therefore still waits. The gates
 * are not handed out, so a caller that wants the run to get further either interrupts it or resets
 * the script.
 */
async function withWaitingMessage(tier: QuestionTier): Promise<QuestionRun> {
  const run = new QuestionRun({ tier })
  run.script.hold({ phase: 'initial' })
  // Without this second hold, a test that interrupts the first step would see the message answered
  // instead of still being worked on.
  run.script.hold({ phase: 'respond' })
  await run.start()
  run.engine.interject('The loft is insulated.')
  return run
}

// The status is the state of the run, and resumable tells whether this device can go on with it.
// The two failed rows differ in that flag alone: with true the line promises that the message is
// answered first, with false it says that the app closed before an answer.
test.each([
  ['quick', 'running', true, /^Received · after this step, both AIs .* · Interrupt now$/],
  ['single', 'running', true, /^Received · after this step, this is .* · Interrupt now$/],
  ['quick', 'stopped_at_boundary', true, /^Received · stopped; .* both AIs answer this first$/],
  ['single', 'failed', true, /^Received · this round did not finish; .* this is answered first$/],
  ['single', 'failed', false, /^Received · not answered before the app closed/],
] as const)(
  'a waiting message of a %s question that is %s, resumable: %s',
  async (tier, status, resumable, fate) => {
    // The status is written into a copy of the view, so the run itself never has to stop or fail
    // and the message stays exactly as withWaitingMessage left it.
    const view = (await withWaitingMessage(tier)).view()
    show({ ...view, run: { ...view.run, status } }, resumable)
    expect(fates()).toEqual([expect.stringMatching(fate)])
  },
)

test('a message moves above the version that it opens, and the unfinished ones before fold away', async () => {
  const run = await withWaitingMessage('quick')
  // The interruption opens version 2 with the first message. The hard message after it cuts that
  // version short in turn, which leaves two unfinished versions before the newest one.
  run.engine.interruptNow()
  await run.pass(0)
  run.engine.interject('The windows are new.', 'hard')
  await run.pass(0)
  show(run.view())
  // The first bubble is the question itself, so slice(1) leaves the messages that followed it.
  expect(textOf('.bubble').slice(1)).toEqual(['The loft is insulated.', 'The windows are new.'])
  expect(fates()).toEqual(['Folded into the next round with your later addition'])
  expect(textOf('.chat-answer')).toHaveLength(1)
  await userEvent.click(screen.getByText(/^What was done so far/))
  expect(textOf('.chat-answer details .note')[0]).toMatch(/ · Received · both AIs are answering this now$/)
  // The button for version 1 is looked up after the fold has been opened, and its answer is then
  // read from .chat-history, apart from the newest answer.
  await click(/^Version 1 stopped at "First answers"/)
  expect(textOf('.chat-history .chat-answer')).toEqual([expect.stringMatching(/^Cross-check not finished/)])
})

test('the browser can hold the view by a message while others follow it and their turn begins', async () => {
  const run = await withWaitingMessage('quick')
  const next = show(run.view())
  // Skips the question's bubble and keeps the node of the first message for the comparisons below.
  const [, message] = document.querySelectorAll('.bubble')
  run.engine.interject('The windows are new.')
  next(run.view())
  // toBe compares the node itself, not its text. If React replaced the element by an equal one,
  // the text would still match but the browser would lose the element by which it holds the scroll
  // position.
  expect(document.querySelectorAll('.bubble')[1]).toBe(message)
  run.engine.interruptNow()
  await run.pass(0)
  next(run.view())
  expect(fates()).toEqual([])
  expect(document.querySelectorAll('.bubble')[1]).toBe(message)
})

const UNCHECKED = 'By Claude, not checked by GPT ›'

// Each read function brings the first version to a different end before the next message is sent.
// The expected line says that the check is missing only where it can no longer be under way: after
// a stop, or once the other seat has failed.
test.each<[ended: string, read: (run: QuestionRun) => Promise<void>, line: string]>([
  ['while it is still being checked', (run) => run.start(), 'By Claude ›'],
  [
    'after a stop',
    async (run) => {
      await run.start()
      run.engine.stop()
      await run.pass(0)
    },
    UNCHECKED,
  ],
  [
    'though the other AI has failed',
    (run) => {
      run.script.fail({ slot: 'B', phase: 'initial' })
      return run.start()
    },
    UNCHECKED,
  ],
])('an answer that was read stays open %s, with one line below it', async (_, read, line) => {
  // Has to run before show, because the observers are made while the answers mount. The list is
  // still empty here and fills during the render.
  const near = earlierAnswers()
  const run = new QuestionRun()
  run.script.hold({ phase: 'cross_check' })
  await read(run)
  run.engine.interject('The windows are new.')
  await run.start()
  await run.pass(1)
  show(run.view())
  // Reports the first answer as near the view, which gets its text drawn. act lets React finish
  // that update before the page is read.
  act(() => near[0]?.())
  expect(screen.queryByRole('button', { name: /^Version/ })).toBeNull()
  const [first = ''] = textOf('.chat-answer')
  // The s flag lets the dot match line breaks, so the pattern spans the whole card from the
  // answer's opening words to the sign at its very end.
  expect(first).toMatch(/Yes, but see to the radiators.+ ›$/s)
  // endsWith tells the two lines apart: a card that closes with the unchecked line ends in "GPT ›"
  // and so cannot pass for one that closes with "By Claude ›".
  expect(first.endsWith(line)).toBe(true)
  await userEvent.click(screen.getByText(line))
  expect(textOf('.chat-answer')[0]).toContain('Original answers')
})

test('a draft keeps its line while it is checked below the next message, and then says that the check has failed', async () => {
  const near = earlierAnswers()
  const ofFirst = { questionVersion: 1, phase: 'cross_check' } as const
  const run = new QuestionRun({ questionId: randomUUID() })
  const checks = run.script.hold(ofFirst)
  // Hold and failure share one cue: the check waits at the gate first and fails once that is
  // opened. This gives the test both states of the same draft, being checked and not checked.
  run.script.fail(ofFirst)
  await run.start()
  run.engine.interject('Thank you!')
  await run.start()
  const next = show(run.view())
  act(() => near[0]?.())
  // Reads the whole body anew at each call, so the same question can be put before and after the
  // gate opens.
  const isCalledUnchecked = () => document.body.textContent?.includes('By Claude, not checked by GPT')
  expect(textOf('.draft-sign')).toEqual(['Draft, being checked: wait before you act on it'])
  expect(isCalledUnchecked()).toBe(false)
  checks.open()
  await run.pass(0)
  next(run.view())
  expect(textOf('.draft-sign')).toEqual(['Not checked by GPT: act with care'])
  expect(isCalledUnchecked()).toBe(true)
})

test.each<[tier: QuestionTier, when: string, cue: Cue]>([
  ['deep', 'once both checks are in', { phase: 'organize' }],
  ['deep', 'while the other AI still writes', { slot: 'B', phase: 'initial' }],
  ['quick', 'while the other AI still writes', { slot: 'B', phase: 'initial' }],
])('a message to a %s draft waits below it %s, and comes to the top with its turn', async (tier, _, cue) => {
  const run = new QuestionRun({ tier })
  // Bound to version 1, so the same phase of the next version is not caught by this gate.
  const step = run.script.hold({ ...cue, questionVersion: 1 })
  // Keeps the second version at its start, so that the message comes to the top because its turn
  // has begun and not because it has been answered.
  run.script.hold({ phase: 'respond' })
  await run.start()
  const next = show(run.view())
  // The newest block is remembered before the message is sent. Comparing with it afterwards shows
  // that a waiting message does not take the top place from the question.
  const question = textOf('.said.is-newest')
  run.engine.interject('The windows are new.')
  next(run.view())
  expect(fates()).toEqual([expect.stringMatching(/^Received · after this step/)])
  expect(textOf('.said.is-newest')).toEqual(question)
  step.open()
  await run.pass(0)
  next(run.view())
  expect(textOf('.said.is-newest')).toEqual([expect.stringContaining('The windows are new.')])
})

test('of several stopped versions only the last says what is done and what is not', async () => {
  const near = earlierAnswers()
  const run = new QuestionRun()
  run.script.hold({ phase: 'cross_check' })
  // The null stands for the last round, which sends nothing. Round one starts and stops version 1
  // and sends the message; round two starts and stops version 2, so no third version opens and the
  // result has two cards.
  for (const message of ['The windows are new.', null]) {
    await run.start()
    run.engine.stop()
    await run.pass(1)
    if (message !== null) run.engine.interject(message)
  }
  show(run.view())
  act(() => near[0]?.())
  expect(textOf('.chat-answer').map((card) => card.includes('Not done'))).toEqual([false, true])
})

test('a version without anything to read offers nothing to open', async () => {
  const run = new QuestionRun()
  // The cue names no slot, so neither seat delivers a first answer and version 1 has nothing to
  // read.
  run.script.fail({ phase: 'initial' }, 'bad_key')
  await run.start()
  // Takes the failure back before the next start; otherwise version 2 would end without an answer
  // too.
  run.script.reset()
  run.engine.interject('The windows are new.')
  await run.start()
  show(run.view())
  // One card for version 2 and no history entry for version 1, since there would be nothing behind
  // it.
  expect([textOf('.chat-answer').length, textOf('.chat-history').length]).toEqual([1, 0])
})

test('a question from another device names each file once, below the message that brought it', async () => {
  // The view's own list of materials is dropped, so the files can be named from the snapshots of
  // the versions alone.
  const { materials: _, versions, ...copy } = await sampleView({ tier: 'single' }, ['And with this?'])
  const files = [1, 2].map((n) => ({ id: `M${n}`, title: `Attachment ${n}` }))
  // Snapshots add up: version 1 holds M1, version 2 holds M1 and M2. Listing each snapshot in full
  // would name Attachment 1 twice; the expected result names it below the question and only
  // Attachment 2 below the message.
  const withFiles = versions.map((version, index) => ({
    ...version,
    snapshot: { ...version.snapshot, materials: files.slice(0, index + 1) },
  }))
  show({ ...copy, versions: withFiles }, false)
  expect(textOf('.said > .note:not(:has(time))')).toEqual([
    'Material: Attachment 1',
    'Material: Attachment 2',
  ])
})

test('a file stays below its message when another message follows before an answer', async () => {
  const run = await withWaitingMessage('quick')
  run.engine.interject('The windows are new.')
  // The cast allows a partial object. The file belongs to version 2, the one that the waiting
  // messages open.
  const lease = { title: 'lease.pdf', status: 'accepted', questionVersion: 2 } as MaterialView
  const files = () => textOf('.said').map((said) => said.includes('Material: lease.pdf'))
  show({ ...run.view(), materials: [lease] })
  // The question and two messages make only two blocks here, as the expected list shows, and the
  // file stands in the second.
  expect(files()).toEqual([false, true])
  cleanup()

  // Drops the holds that withWaitingMessage set, so the interrupted run can go on and the later
  // message opens a block of its own. The file must stay in the second of the three.
  run.script.reset()
  run.engine.interruptNow()
  await run.pass(0)
  run.engine.interject('And in winter?')
  await run.start()
  show({ ...run.view(), materials: [lease] })
  expect(files()).toEqual([false, true, false])
})

/** Answers functions that each bring one of the earlier answers near the view. */
function earlierAnswers(): readonly (() => void)[] {
  // Handed out as the same array that the observers fill later. Callers therefore look up near[0]
  // or near[1] after show, in the order in which the answers were mounted.
  const near: (() => void)[] = []
  // Stands in for the browser's observer with just a constructor, observe and disconnect. It
  // reports nothing by itself, so an answer stays undrawn until a test calls its function.
  class Observer {
    constructor(tell: (entries: { isIntersecting: boolean }[]) => void) {
      near.push(() => tell([{ isIntersecting: true }]))
    }
    observe() {}
    disconnect() {}
  }
  vi.stubGlobal('IntersectionObserver', Observer)
  return near
}

test('earlier answers stay open, and are drawn once they come near the view', async () => {
  const near = earlierAnswers()
  show(await sampleView({}, ['Thanks, that helps!', 'The windows are new.']))
  // The newest answer is drawn at once. The first one shows its heading after its own observer has
  // reported, without a button to open it.
  expect(textOf('h2')).toEqual(['Answer · version 3'])
  act(() => near[0]?.())
  expect(textOf('h2')).toEqual(['Answer', 'Answer · version 3'])
  expect(screen.queryByRole('button', { name: /^Version/ })).toBeNull()
})

test('what a seat asks back stands below the reply, in the name of the model that asked', async () => {
  const run = new QuestionRun()
  run.script.rewrite({ slot: 'B', phase: 'respond' }, (reply) => ({
    ...reply,
    unresolved: 'How old is the child?',
  }))
  await run.start()
  run.engine.interject('It is for a child.')
  await run.start()
  // The seat gets another model after the reply was written. The expected name is still that of
  // the model that asked, so it has to come from the reply's version and not from the present
  // seats.
  run.switchSeat('B', { ...DEFAULT_CHAT_SEATS.quick.B, vendor: 'deepseek', model: 'deepseek-v4-pro' })
  show(run.view())
  // textContent joins the label and the quoted question without a blank, which is why the two run
  // together in the expected text.
  expect(textOf('.chat-answer > .left-open figure')).toEqual([
    'Still open for GPT-6.1 SolHow old is the child?',
  ])
  cleanup()

  // Without the reset the rewritten reply would ask the same thing again in the next version.
  // After it the question belongs to an earlier answer, the second one, hence near[1] and the
  // wording in the past tense.
  run.script.reset()
  run.engine.interject('She is six.')
  await run.start()
  const near = earlierAnswers()
  show(run.view())
  act(() => near[1]?.())
  expect(textOf('.chat-answer > .left-open figure')).toEqual(['GPT-6.1 Sol askedHow old is the child?'])
})

test.each([
  ['quick', true],
  ['single', false],
] as const)(
  'the changes of a %s follow-up name the message in words; both answered: %s',
  async (tier, both) => {
    const view = await sampleView({ tier }, ['The loft is insulated.'])
    const [first, second] = view.versions
    const claim = first?.initial.A?.claims[0]
    // Narrows the types for the lines below, and makes a changed sample fail with a clear message
    // instead of a puzzling comparison.
    if (!first || !second || !claim) throw new Error('The sample lacks a version or a claim')
    // A null newClaimId means that the claim was dropped, which the page says in words. The id u1
    // in the reason has to come out as "your addition 1", since a reader has never seen the id.
    const changes = [
      { slot: 'A', claimId: claim.claimId, newClaimId: null, reason: 'Because of u1.' },
    ] as const
    useAppearance.setState({ answerDetail: true })
    show({ ...view, versions: [first, { ...second, changes }] })
    expect(fates()).toEqual([])
    expect(textOf('.answer-page__detail').at(-1)).toContain(
      'Included this round · claims changed: 1 See changes',
    )
    await click('See changes')
    expect(textOf('.chat-changes dd')).toEqual([
      claim.text,
      '(this claim was dropped)',
      'Because of your addition 1.',
    ])
    expect(textOf('.chat-changes .note')[0]?.startsWith('Both AIs have answered')).toBe(both)
  },
)

test('with the detail open, a message that one AI has not answered is told of once', async () => {
  const run = new QuestionRun()
  await run.start()
  // The reply names u9, an id that no message of this run has, so the message counts as not
  // answered by seat B.
  run.script.rewrite({ slot: 'B', phase: 'respond' }, (reply) => ({
    ...reply,
    respondedToUserMessageId: 'u9',
  }))
  run.engine.interject('The loft is insulated.')
  await run.start()
  useAppearance.setState({ answerDetail: true })
  show(run.view())
  // Splitting by the sentence gives one piece more than its occurrences, so a length of 2 means
  // that it stands there exactly once.
  expect(textOf('.chat-answer').at(-1)?.split('Not yet answered by both AIs')).toHaveLength(2)
})

test.each(['was checked', 'was checked after a stop'])(
  'below a message that came while a draft %s, a line tells how that was put right, and leads there',
  async (when) => {
    // The first argument scripts seat A, whose draft is read, and the second scripts seat B, who
    // corrects it. Two passages are corrected but only one has news, so the line below the message
    // carries that one sentence and nothing for the other.
    const run = correctedQuestion(
      { says: 'Give it every 4 hours, up to six times a day.' },
      {
        says: 'Give it every 6 hours.',
        edits: [
          {
            passage: 'every 4 hours',
            text: 'every 6 hours',
            news: 'Wait 6 hours before the next one.',
          },
          { passage: 'up to six times', text: 'at most four times', news: null },
        ],
      },
    )
    const checks = run.script.hold({ phase: 'cross_check', questionVersion: 1 })
    run.script.hold({ phase: 'respond' })
    await run.start()
    if (when.endsWith('stop')) {
      run.engine.stop()
      await run.pass(0)
      // The promise is not awaited; the pass after it takes the resumed check up to the gate that
      // is still closed.
      void run.engine.continueCheck()
      await run.pass(0)
    }
    run.engine.interject('Can she go out tomorrow?')
    await run.pass(0)
    show(run.view())
    // The line has its place from the start on: what is read below it never moves.
    expect(textOf('.since-read')).toEqual([
      'Wait before you act on the answer above: it is still being checked',
    ])
    cleanup()
    checks.open()
    await run.pass(0)
    show(run.view())
    const told = 'The earlier draft was wrong. Wait 6 hours before the next one.\u00a0›'
    expect(textOf('.since-read')).toEqual([told])

    // Another message takes the line along, since the one before is out of view by then.
    cleanup()
    // A hard message opens a further version while the second is still held. The line must then
    // stand in the third block alone, because the click further down needs a single button of that
    // name.
    run.engine.interject('And swim?', 'hard')
    await run.pass(0)
    show(run.view())
    expect(textOf('.said').map((said) => said?.includes(told))).toEqual([false, false, true])

    const stream = document.querySelector('.chat-answer')?.parentElement
    // The rendered part lacks the classes of the surrounding page, so they are added to the parent
    // of the answers, and its scrollTo is replaced by a spy that records the jump.
    stream?.classList.add('chat-stream', 'column')
    const scrollTo = vi.fn()
    Object.assign(stream ?? {}, { scrollTo })
    await click(/^The earlier draft was wrong/)
    expect(scrollTo).toHaveBeenCalledOnce()
    // Focus lands on the first block, the question above the corrected draft, so keyboard users
    // arrive where the scrolling leads.
    expect(document.activeElement).toBe(document.querySelector('.said'))
  },
)

test.each([
  ['agrees', 'text', 'edits', 'The earlier draft was wrong. Wait 2 more hours.\u00a0›'],
  ['refuses', 'passage', 'edits', ''],
  ['cannot be asked', null, 'edits', 'GPT on the earlier draft: Wait 2 more hours.\u00a0›'],
  ['would put it right itself', 'text', 'ownEdits', 'The earlier draft was wrong. Wait 2 more hours.\u00a0›'],
] as const)('nothing is said against a draft before its author speaks, who %s', async (_, word, by, told) => {
  // The spread adds word only where the case has one. With null the edit carries no word of the
  // author, and the failure scripted below keeps the author from being asked.
  const changes = [
    { passage: 'every 4 hours', text: 'every 6 hours', news: 'Wait 2 more hours.', ...(word && { word }) },
  ]
  const run = correctedQuestion(
    { says: 'Give it every 4 hours.', ...(by === 'ownEdits' && { ownEdits: changes }) },
    {
      says: 'Every 6 hours.',
      calls: { 'A.c1.v1': 'incorrect' },
      ...(by === 'edits' && { edits: changes }),
    },
  )
  if (word === null) run.script.fail({ slot: 'A', phase: 'source_confirm' })
  // Two gates split checking from confirming. Opening checks alone must leave the waiting line
  // unchanged, although the correction is already known; the outcome is told once authors opens as
  // well.
  const authors = run.script.hold({ phase: 'source_confirm' })
  const checks = run.script.hold({ phase: 'cross_check', questionVersion: 1 })
  run.script.hold({ phase: 'respond' })
  await run.start()
  // writeOn is a constant defined further down. That works because this callback runs after the
  // whole module has been evaluated.
  await writeOn(run)
  const update = show(run.view())
  checks.open()
  await run.pass(0)
  update(run.view())
  expect(textOf('.since-read')).toEqual([
    'Wait before you act on the answer above: it is still being checked',
  ])
  authors.open()
  await run.pass(0)
  update(run.view())
  expect(textOf('.since-read')).toEqual([told])
})

test('a warning does not wait for an author whom the spend cap keeps from being asked', async () => {
  const edits = [{ passage: '4 hours', text: '6 hours', news: 'Wait 2 more hours.' }]
  // The low cap leaves no room for asking the author. The warning then appears as soon as the
  // checks are in, and in the checker's name, since the author has not agreed to it.
  const run = correctedQuestion(
    { says: 'Give it every 4 hours.' },
    { says: 'Every 6 hours.', edits },
    { web: 'off', options: { spendCapUsdFor: () => 0.02 } },
  )
  const checks = run.script.hold({ phase: 'cross_check', questionVersion: 1 })
  run.script.hold({ phase: 'respond' })
  await run.start()
  await writeOn(run)
  const update = show(run.view())
  checks.open()
  await run.pass(0)
  update(run.view())
  expect(run.calls).not.toContain('A source_confirm')
  expect(textOf('.since-read')).toEqual(['GPT on the earlier draft: Wait 2 more hours.\u00a0›'])
})

test.each([
  ['finds the other answer right', 'supported', 'GPT on the earlier draft: Wait 2 more hours.\u00a0›'],
  ['calls the other answer wrong', 'incorrect', ''],
] as const)('nor against a deep draft, whose author %s', async (_, verdict, told) => {
  const run = correctedQuestion(
    { says: 'Give it every 4 hours.', calls: { 'B.conclusion.v1': verdict } },
    { says: 'Every 6 hours.', calls: { 'A.c1.v1': 'incorrect' }, news: 'Wait 2 more hours.' },
    { tier: 'deep', web: 'off' },
  )
  // Only seat A's check is held. Seat B's finding is already in, yet the line stays an empty place
  // until A has judged B's answer: if A supports it the warning is told, if A calls it incorrect
  // the seats contradict each other and nothing is said.
  const check = run.script.hold({ slot: 'A', phase: 'cross_check', questionVersion: 1 })
  run.script.hold({ phase: 'respond' })
  await run.start()
  await writeOn(run)
  const update = show(run.view())
  expect(textOf('.since-read')).toEqual([''])
  check.open()
  await run.pass(0)
  update(run.view())
  expect(textOf('.since-read')).toEqual([told])
})

test('whoever writes on while the author of the draft is asked is told to wait, and then what to do', async () => {
  const edits = [{ passage: 'every 4 hours', text: 'every 6 hours', news: 'Wait 2 more hours.' }]
  const run = correctedQuestion({ says: 'Give it every 4 hours.' }, { says: 'Every 6 hours.', edits })
  // Here the checks are done before the message is sent and just the author's word is open, so the
  // wait must cover this step too.
  const author = run.script.hold({ phase: 'source_confirm' })
  run.script.hold({ phase: 'respond' })
  await run.start()
  await writeOn(run)
  const update = show(run.view())
  expect(textOf('.since-read')).toEqual([
    'Wait before you act on the answer above: it is still being checked',
  ])
  author.open()
  await run.pass(0)
  update(run.view())
  expect(textOf('.since-read')).toEqual(['The earlier draft was wrong. Wait 2 more hours.\u00a0›'])
})

test.each([
  ['it stood above the draft when they wrote on', true, "GPT's warning was wrong. Keep to 4 hours.\u00a0›"],
  ['nobody had warned them yet', false, ''],
] as const)(
  'of a warning that was wrong its followers are told below their message: %s',
  async (_, isWarned, told) => {
    const [four, six] = ['every 4 hours', 'every 6 hours']
    const [ofA, ofB] = [['A.c1.v1'], ['B.c1.v1']]
    // The seats correct each other in opposite directions: B wants 4 changed to 6, A wants 6
    // changed to 4. B's edit is then refused, and its lastNews is the sentence that takes the
    // warning back.
    const run = correctedQuestion(
      { says: `Give it ${four}.`, edits: [{ passage: six, text: four, claimIds: ofB, ownClaimIds: ofA }] },
      {
        says: `Give it ${six}.`,
        edits: [
          {
            passage: four,
            text: six,
            claimIds: ofA,
            ownClaimIds: ofB,
            news: 'Wait 2 more hours.',
            word: 'passage',
            lastNews: 'Keep to 4 hours.',
          },
        ],
      },
      { questionId: randomUUID() },
    )
    const checks = run.script.hold({ phase: 'cross_check', questionVersion: 1 })
    const words = run.script.hold({ phase: 'source_confirm' })
    run.script.hold({ phase: 'respond' })
    await run.start()
    const update = show(run.view())
    // Opens the checks and makes sure that the warning really stands above the draft. Without that
    // proof the unwarned case could pass for the wrong reason.
    const warn = async () => {
      checks.open()
      await run.pass(0)
      update(run.view())
      expect(textOf('.chat-answer .draft-faults').join('')).toContain('Wait 2 more hours.')
    }
    // The two cases differ only in whether the warning comes before or after the message. Whoever
    // wrote on before it was shown needs no word that it was wrong.
    if (isWarned) await warn()
    await writeOn(run)
    await run.pass(1)
    if (!isWarned) await warn()
    words.open()
    await run.pass(0)
    update(run.view())
    // Joined, because a missing line and an empty one both count as nothing told.
    expect(textOf('.since-read').join('')).toBe(told)
  },
)

test('whoever has written on is told of a draft that both would put right alike', async () => {
  const changes = [{ passage: 'every 4 hours', text: 'every 6 hours', news: 'Wait 2 more hours.' }]
  const run = correctedQuestion(
    { says: 'Give it every 4 hours.', ownEdits: changes },
    { says: 'Every 6 hours.', edits: changes },
  )
  await meanwhile({ phase: 'cross_check' })(run)
  run.script.hold({ phase: 'respond' })
  await run.pass(0)
  show(run.view())
  expect(textOf('.since-read')).toEqual(['The earlier draft was wrong. Wait 2 more hours.\u00a0›'])
})

type Moment = readonly [when: string, write: (run: QuestionRun) => Promise<void>]

const MESSAGE = 'Can she go out tomorrow?'
/**
 * Sends the next message and starts the run for it. It resolves when that start does, which need
 * not mean that a held step has finished.
 */
const writeOn = (run: QuestionRun, mode?: 'hard') => {
  run.engine.interject(MESSAGE, mode)
  return run.start()
}
/**
 * Makes a scenario in which the message arrives while a step is held. The cue is spread last, so
 * it may replace version 1 as the default. The gate opens at the very end and nothing here waits
 * for the effects, so callers let the run pass before they read the view.
 */
const meanwhile = (cue: Cue, mode?: 'hard') => async (run: QuestionRun) => {
  const gate = run.script.hold({ questionVersion: 1, ...cue })
  await run.start()
  await writeOn(run, mode)
  gate.open()
}

/**
 * Evaluated while the module loads and calls meanwhile at once, so it has to stand below that
 * constant, unlike the tests that use it inside their callbacks.
 */
const MOMENTS: readonly Moment[] = [
  [
    'while its author still listed the claims behind it',
    async (run) => {
      const claims = run.script.hold({ questionVersion: 1, slot: 'A', phase: 'initial' }, 1)
      await run.start()
      await writeOn(run)
      claims.open()
    },
  ],
  [
    'before it was whole, and read it then',
    async (run) => {
      // One gate for each seat, so that A's draft becomes whole while B is still writing and the
      // user can read it in between.
      const [a, b] = SEAT_SLOTS.map((slot) => run.script.hold({ questionVersion: 1, slot, phase: 'initial' }))
      await run.start()
      await writeOn(run)
      await run.pass(1)
      a?.open()
      await run.pass(5_000)
      b?.open()
    },
  ],
  ['while the other AI still wrote its answer', meanwhile({ slot: 'B', phase: 'initial' })],
  ['while the answers were checked', meanwhile({ phase: 'cross_check' })],
  ['and interrupted the checks', meanwhile({ phase: 'cross_check' }, 'hard')],
  ['between the two checks', meanwhile({ slot: 'A', phase: 'cross_check' })],
  [
    'while the answers were checked, which the network then cut',
    async (run) => {
      // Two failures are overcome: the test below still expects a completed check from both seats.
      run.script.fail({ phase: 'cross_check', times: 2 }, 'unreachable')
      await meanwhile({ phase: 'cross_check' })(run)
    },
  ],
  [
    'after the network had cut the checks',
    async (run) => {
      // Six failures are enough to end the run as failed, which is asserted before the message is
      // sent. The checks of version 1 must still be made up for afterwards.
      run.script.fail({ phase: 'cross_check', times: 6 }, 'unreachable')
      await run.start()
      await run.pass(10_000)
      expect(run.view().run.status).toBe('failed')
      await writeOn(run)
    },
  ],
  [
    'and once more after a restart',
    async (run) => {
      await meanwhile({ phase: 'cross_check' })(run)
      await run.pass(0)
      run.restart()
      await writeOn(run)
    },
  ],
]

test.each(
  (['quick', 'deep'] as const).flatMap((tier) => MOMENTS.map((moment) => [tier, ...moment] as const)),
)(
  'whoever acts on a wrong %s draft learns of it below the newest message, having written on %s',
  async (tier, _, write) => {
    // The correction is given twice, as news and as an edit, because the tiers word it
    // differently: the quick draft is called wrong outright, the deep one is reported in the
    // checker's name.
    const run = correctedQuestion(
      { says: 'Give it every 4 hours.' },
      {
        says: 'Give it every 6 hours.',
        calls: { 'A.c1.v1': 'incorrect' },
        news: 'Wait 2 more hours.',
        edits: [{ passage: '4', text: '6', claimIds: ['A.c1.v1'], news: 'Wait 2 more hours.' }],
      },
      { tier, web: 'off' },
    )
    run.script.hold({ questionVersion: 2, phase: 'respond' })
    await write(run)
    await run.pass(0)
    show(run.view())
    const told = `${tier === 'quick' ? 'The earlier draft was wrong.' : 'GPT on the earlier draft:'} Wait 2 more hours.\u00a0›`
    expect(textOf('.since-read')).toEqual([told])
    expect(textOf('.said').at(-1)).toContain(told)

    const checks = run
      .view()
      .timing.phases.filter(
        ({ questionVersion, phase, outcome }) =>
          questionVersion === 1 && phase === 'cross_check' && outcome === 'completed',
      )
    // The sorted list must be exactly A and B, so a check that completes twice fails the test just
    // as one that is missing does.
    expect(checks.map(({ slot }) => slot).sort()).toEqual(['A', 'B'])
  },
)

test('what is known against a draft whose checks were ended stays in sight, and that nobody has checked it', async () => {
  // Plays one ending and returns its lines. Without a mode the run is stopped before the message;
  // with hard the message itself cuts the run short. The cleanup at the end keeps the next call
  // from reading this page.
  const told = async (held: Cue, mode?: 'hard') => {
    const run = correctedQuestion(
      { says: 'Give it every 4 hours.' },
      {
        says: 'Every 6 hours.',
        calls: { 'A.c1.v1': 'incorrect' },
        edits: [{ passage: '4', text: '6', claimIds: ['A.c1.v1'], news: 'Wait 2 more hours.' }],
      },
    )
    // The held cue overrides the defaults. With slot A alone, B's finding is in before the stop
    // and can be told; with an empty cue both checks are held and nothing is known; with B's first
    // answer held, the checks never begin.
    run.script.hold({ questionVersion: 1, phase: 'cross_check', ...held })
    run.script.hold({ phase: 'respond' })
    await run.start()
    if (mode === undefined) run.engine.stop()
    await run.pass(0)
    await writeOn(run, mode)
    show(run.view())
    const lines = textOf('.since-read')
    cleanup()
    return lines
  }
  expect(await told({ slot: 'A' })).toEqual(['GPT on the earlier draft: Wait 2 more hours.\u00a0›'])
  const unchecked = ['The answer above has not been checked: act with care']
  expect(await told({})).toEqual(unchecked)
  expect(await told({ slot: 'B', phase: 'initial' }, 'hard')).toEqual(unchecked)
})

test('of a Chinese draft the line speaks Chinese, without a blank behind its label', async () => {
  const edit = { passage: '5 ml', text: '1.2 ml', news: '别再喂了。' }
  const run = correctedQuestion({ says: '吃 5 ml。' }, { says: '吃 1.2 ml。', edits: [edit] })
  await run.start()
  // The last argument names the seat whose draft the user has read, here A, which is what a
  // correction below the message refers to.
  run.engine.interject(MESSAGE, 'soft', [], 'A')
  await run.start()
  show(run.view())
  // The English label is followed by a blank before the news; after the Chinese full stop there
  // must be none.
  expect(textOf('.since-read')).toEqual(['先前的草稿有误。别再喂了。\u00a0›'])
})

test('below a message that follows a finished answer, no line says again what that one says itself', async () => {
  const run = correctedQuestion(
    { says: 'Buy the blue one.' },
    { says: 'Buy the red one.', otherwise: 'the red one, which lasts longer' },
  )
  await run.start()
  run.engine.interject(MESSAGE, 'soft', [], 'A')
  await run.start()
  // Proves the starting point: the answer was finished and A's draft had been read. Otherwise the
  // empty list below could simply mean that nobody had read a draft.
  expect(run.view().versions[0]).toMatchObject({ committed: true, readFrom: 'A' })
  show(run.view())
  expect(textOf('.since-read')).toEqual([])
})

// Both rows end with a user who has read the draft and written on. They differ in whether the last
// step was still held at that time, and only the label in bold is compared.
test.each<[deepAnswer: string, write: (run: QuestionRun) => Promise<void>, label: string]>([
  [
    'that a message kept from its last check is called unchecked',
    meanwhile({ phase: 'organize' }),
    'Written above, not checked by GPT:',
  ],
  [
    'that was finished before the message is called finished',
    async (run) => {
      await run.start()
      run.engine.interject(MESSAGE, 'soft', [], 'A')
      await run.start()
    },
    'Finished above:',
  ],
])('below the message of a user who has read its draft, a deep answer %s', async (_, write, label) => {
  const run = new QuestionRun({ tier: 'deep', web: 'off' })
  await write(run)
  await run.pass(0)
  show(run.view())
  expect(textOf('.since-read b')).toEqual([label])
})

test('the place of the line is gone at the next opening where there was nothing to tell', async () => {
  const run = correctedQuestion({ says: 'Give it every 6 hours.' }, { says: 'Every 6 hours.' })
  const checks = run.script.hold({ phase: 'cross_check', questionVersion: 1 })
  await run.start()
  await writeOn(run)
  const update = show(run.view())
  expect(textOf('.since-read')).toEqual([
    'Wait before you act on the answer above: it is still being checked',
  ])
  checks.open()
  await run.pass(0)
  update(run.view())
  // The check found nothing, so the words go but the element stays, and what is read below does
  // not move. After cleanup a fresh mount has no reader to disturb and leaves the place out, which
  // turns the list from one empty string into an empty list.
  expect(textOf('.since-read')).toEqual([''])
  cleanup()
  show(run.view())
  expect(textOf('.since-read')).toEqual([])
})

test('a check that dies after a word of thanks is told of, and what a later one finds stands below the newest message', async () => {
  const run = correctedQuestion(
    { says: 'Give it every 4 hours.' },
    {
      says: 'Every 6 hours.',
      calls: { 'A.c1.v1': 'incorrect' },
      edits: [{ passage: '4', text: '6', claimIds: ['A.c1.v1'], news: 'Wait 2 more hours.' }],
    },
  )
  const ofFirst = { questionVersion: 1, phase: 'cross_check' } as const
  const checks = run.script.hold(ofFirst)
  // The failures wait behind the gate above, so the message of thanks is answered and the run
  // committed while the first draft still counts as being checked.
  run.script.fail({ ...ofFirst, times: 4 }, 'unreachable')
  await run.start()
  run.engine.interject('Thank you!')
  await run.start()
  // Mounts afresh each time and gives one entry for each block, undefined where it has no line.
  // This shows which message carries the line, which textOf on .since-read alone would not.
  const lines = () => {
    cleanup()
    show(run.view())
    return textOf('.said').map((_, place) => {
      const message = document.querySelectorAll('.said')[place]
      return message?.querySelector('.since-read')?.textContent
    })
  }
  const checking = 'Wait before you act on the answer above: it is still being checked'
  expect(run.view().run.status).toBe('committed')
  expect(lines()).toEqual([undefined, checking])

  checks.open()
  await run.pass(0)
  expect(lines()).toEqual([undefined, 'The answer above has not been checked: act with care'])

  // A new gate for the next attempt at the same check. It lets the test see the waiting line move
  // to the newest message before the result arrives.
  const later = run.script.hold(ofFirst)
  await run.pass(60_000)
  await writeOn(run)
  expect(lines()).toEqual([undefined, undefined, checking])
  await run.pass(1_000)
  later.open()
  await run.pass(0)
  const told = 'The earlier draft was wrong. Wait 2 more hours.\u00a0›'
  expect(lines()).toEqual([undefined, undefined, told])
  await run.pass(60_000)
  await writeOn(run)
  // Once told, the finding stays below the message it was told under; a further message does not
  // take it along or repeat it.
  expect(lines()).toEqual([undefined, undefined, told, undefined])
})
