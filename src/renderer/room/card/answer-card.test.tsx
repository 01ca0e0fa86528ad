/*
 * Drives simulated question runs through their phases and checks what the answer card shows: while
 * a version runs, after a stop or a restart, and with its answer. Typically a test holds a phase,
 * starts the run, renders its view, opens the gate and shows the next view, since the card learns
 * of progress only through `show`. Two clocks are in play: `run.pass` moves the run on, `pass` the
 * faked timers of the window. What was read or set before lives in stores outside the card, so
 * tests use random question ids and put settings back.
 */
import { randomUUID } from 'node:crypto'
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import type { ComponentProps } from 'react'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { correctedQuestion } from '../../../../test/support/questions/corrected-question'
import { QuestionRun, type RunSetup, sampleView } from '../../../../test/support/questions/question-run'
import { bridgeUnderTest } from '../../../../test/support/window/page-bridge'
import type { QuestionView } from '../../../shared/question/view'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { pageCopy } from '../../answer/copy/page-copy'
import { revealKey, setReveal } from '../../answer/draft/frame-store'
import { draftOf } from '../../answer/model/verdict'
import type { AutoWait } from '../../selectors/spend'
import { useAppearance } from '../../state/appearance'
import { i18n } from '../../texts/i18n'
import { ChatAnswer } from './answer-card'
import { byLine } from './final/by-line'
import { waitText } from './running/auto-line'

// With `spy: true` the real module stays in use and its calls are merely recorded. The last test
// counts them to see whether a finished answer was drawn again.
vi.mock('./final/by-line', { spy: true })

bridgeUnderTest()
// On the real clock, the typewriter and the head's time would tick whenever a test waits for the engine.
beforeEach(() => {
  // Just these are faked. Promises and microtasks stay real, so that a run can still be awaited
  // while the typing and the seconds stand still until a test moves them.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'setTimeout', 'clearTimeout', 'Date'] })
})
afterEach(() => {
  vi.useRealTimers()
  // Takes back the spies on the document, the clipboard and `performance`, which would otherwise
  // reach into the next test.
  vi.restoreAllMocks()
})

type Props = Partial<ComponentProps<typeof ChatAnswer>>

/**
 * Each `show` draws into the same page, so the card stays mounted and keeps its state between
 * views. Props given to `show` replace `firstProps` altogether instead of being merged with them;
 * without any, the first ones go on.
 */
function cardOf(first: QuestionView, firstProps: Props = {}) {
  const page = render(null)
  const show = (view: QuestionView, props: Props = firstProps) =>
    page.rerender(
      <ChatAnswer
        view={view}
        index={0}
        stopCause={null}
        onCite={() => {}}
        onContinue={() => {}}
        {...props}
      />,
    )
  show(first)
  // Reads the first match only. Where nothing matches it gives undefined, which is how the tests
  // say that a part is absent.
  const textOf = (selector = 'article') => page.container.querySelector(selector)?.textContent
  return { show, textOf }
}

/**
 * The reveal of a draft is stored under a key made from the question's id, so a fixed id could
 * make one test's draft count as read in another. A `questionId` in `setup` still wins, as it is
 * spread last.
 */
const newRun = (setup: RunSetup = {}) => new QuestionRun({ questionId: randomUUID(), ...setup })
/** As whoever watches a question has it in the window. */
const readLive = (run: QuestionRun) =>
  setReveal(revealKey(run.view().questionId, 1), {
    shown: 1,
    text: 'T',
    arrivals: [],
    firstCharMs: null,
    live: true,
    seen: ['A'],
    warnings: [],
  })
/**
 * The first line of the lead that a seat wrote at first. It is undefined until that seat has
 * answered, so a script that needs it must ask within the callback of `rewrite`, not before the
 * start.
 */
const openingOf = (run: QuestionRun, slot: SeatSlot) =>
  run.version.initial[slot]?.summary?.lead.split('\n', 1)[0]
/**
 * The async `act` also lets promises that the click has started settle, such as a write to the
 * clipboard, before the test looks at the page.
 */
const press = (name: string | RegExp) =>
  act(async () => void fireEvent.click(screen.getByRole('button', { name })))
const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms))

describe('while a version runs', () => {
  it('follows a deep question from step to step', async () => {
    const run = newRun({ tier: 'deep', staging: { pages: true, disagreement: true } })
    const phases = ['initial', 'cross_check', 'organize', 'incremental_review'] as const
    // All four phases are held before the start, so that the run halts in each of them in turn and
    // the card can be read there.
    const gates = phases.map((phase) => run.script.hold({ phase }))
    await run.start()
    const { show, textOf } = cardOf(run.view(), { now: run.clock.now() + 12_345 })
    expect(textOf('header')).toBe('Answering12.3 s · Deep')
    expect(textOf()).not.toContain('your words')
    // What is in the fold is not in the page before it is opened, as the checks before and after
    // this click show.
    fireEvent.click(screen.getByText('What was done so far ›'))
    expect(textOf()).toContain('your words as written · no attachments · web sources on')

    const steps = []
    // The card is read before its gate is opened, so `steps` gets one pair for each phase: the
    // progress in the fold and the note below the reply. The first two phases have no such note.
    for (const gate of gates) {
      steps.push([textOf('.chat-below .fold .note'), textOf('.chat-below > .note')])
      if (gate === gates[2]) {
        expect(textOf()).toContain('The cross-check found a disagreement on a key claim.')
        expect(textOf()).toContain('proposed 2, retrieved 2, 0 in progress.')
        expect(textOf('.chat-forming')).toContain('Both originals')
      }
      gate.open()
      // No time passes, but the run gets the chance to go on to its next gate.
      await run.pass(0)
      show(run.view())
    }
    expect(steps).toEqual([
      ['First answers 1/4 · Next: Cross-check · Organise · Final re-check', undefined],
      ['Cross-check 2/4 · Next: Organise · Final re-check', undefined],
      ['Organise 3/4 · Next: Final re-check', 'Preliminary answer; the full one is being written from both'],
      ['Final re-check 4/4', 'Preliminary answer; the full one is written and being checked'],
    ])
    expect(textOf('.chat-below')).toBeUndefined()
  })

  it('keeps the conclusion that is being read, a draft until both checks are in', async () => {
    const run = newRun()
    const cues = [
      { slot: 'B', phase: 'initial' },
      { slot: 'A', phase: 'initial' },
      { phase: 'cross_check' },
      { phase: 'organize' },
    ] as const
    const gates = cues.map((cue) => run.script.hold(cue))
    await run.start()
    const { show, textOf } = cardOf(run.view())
    const lines: (string | undefined)[] = []
    const signs: (string | undefined)[] = []
    // Claude's lead has to be in the card at each of the four halts, so that nobody loses the
    // place while reading. The sign of a draft stands at the first three; at the fourth,
    // organising, both checks are in and it is gone.
    for (const gate of gates) {
      show(run.view())
      signs.push(textOf('.draft-sign'))
      expect(textOf()).toContain(run.version.summaryStreams?.A?.lead)
      lines.push(textOf('.chat-below > .note'))
      gate.open()
      await run.pass(1_000)
    }
    const details = 'The answer stands; its details are still being arranged'
    expect(lines).toEqual([undefined, undefined, undefined, details])
    const sign = 'Draft, being checked: wait before you act on it'
    expect(signs).toEqual([sign, sign, sign, undefined])
    expect(textOf()).toContain('By Claude, checked by GPT')
  })

  it('says under a single answer that its end was too much to keep', async () => {
    const run = newRun({ tier: 'single' })
    const paragraph = `${'So it went on. '.repeat(60)}\n\n`
    // The analysis comes to 27,060 characters: 15 × 60 + 2 in a paragraph, thirty times. That is
    // more than is kept, and the expected text has the notice right behind a whole sentence.
    run.script.rewrite({}, (reply) => ({ ...reply, analysis: paragraph.repeat(30) }))
    await run.start()
    const { textOf } = cardOf(run.view())
    expect(textOf()).toContain('So it went on.The answer was too long to be kept whole')
  })

  it('shows a single answer whole while its pages are still loading', async () => {
    const run = newRun({ tier: 'single', staging: { pages: true } })
    // Here the sources are held and not a phase, so the seat writes its reply to the end while the
    // version still has no answer. The check for null below makes sure that the text shown comes
    // from that stage.
    run.sources.hold()
    await run.start()
    const { textOf } = cardOf(run.view())
    expect(run.version.answer).toBeNull()
    expect(textOf()).toContain('What to do first')
    expect(textOf('.draft-sign')).toBeUndefined()
    fireEvent.click(screen.getByText('What was done so far ›'))
    expect(textOf()).toContain('proposed 2, retrieved 0')
  })

  it('offers no work of one seat alone that has done nothing but write', async () => {
    const run = newRun({ tier: 'single' })
    run.script.hold({ phase: 'initial' })
    await run.start()
    expect(cardOf(run.view()).textOf()).not.toContain('What was done so far')
  })

  it('says that it takes longer by the time of the version, and counts the time of the window', async () => {
    const run = newRun()
    run.script.hold({ phase: 'cross_check' })
    await run.start()
    // One millisecond before two minutes the notice is absent; at 120,000 ms it is there.
    const { show, textOf } = cardOf(run.view(), { now: run.clock.now() + 119_999 })
    expect(textOf('.chat-longer')).toBeUndefined()
    show(run.view(), { now: run.clock.now() + 120_000 })
    expect(textOf('.chat-longer')).toMatch(/still going · Used 120.0 s of this window's 5 min limit$/)

    // The first window uses 130 s, and going on after the stop opens a second. One second later
    // the notice counts 1.0 s, of this window alone, while the head adds both up to 131.0 s. That
    // the notice shows so early proves that it goes by the time of the whole version.
    await run.pass(130_000)
    run.engine.stop()
    await run.pass(0)
    void run.engine.continueCheck()
    await run.pass(0)
    show(run.view(), { now: run.clock.now() + 1_000 })
    expect(textOf('.chat-longer')).toContain('Used 1.0 s')
    expect(textOf('header time')).toBe('131.0 s · Quick · window 2')
  })

  it('guesses no time for a window that a restart cut', async () => {
    const run = newRun()
    run.script.hold({ phase: 'cross_check' })
    await run.start()
    // How long the first window really worked is not known after a restart, so the minute that
    // passes next must not appear as time used. Once the second window runs, its 30,100 ms are all
    // that is certain: they read as 30.1 s and as the least total.
    run.restart()
    await run.pass(60_000)
    const { show, textOf } = cardOf(run.view())
    expect(textOf('header time')).toBe('Application closed before completion; actual consumption is unknown.')

    run.script.hold({ phase: 'cross_check' })
    await run.start()
    show(run.view(), { now: run.clock.now() + 30_100 })
    expect(textOf('header time')).toBe('Continued for 30.1 s · At least 30.1 s in total · window 2')
  })

  // A change the card has no words for is left out: of the three names in the second row, two are
  // worded. With an empty list the line goes straight from the attempt to what was spent.
  it.each([
    [[], '(attempt 2) · spent no dollar reading ·'],
    [
      ['fewer_points', 'unheard_of', 'no_new_search'],
      'what changed: fewer points, no new web search · spent',
    ],
  ])('says that it goes on by itself, with the changes %j', async (changed, words) => {
    const run = newRun()
    run.script.hold({})
    await run.start()
    const view = run.view()
    const auto = { n: 2, changed, rung: {}, since: 0, idle: 0 }
    // The state of going on by itself is laid over the finished view by hand; the run is merely
    // held and never has to fail for it.
    const versions = view.versions.map((version) => ({ ...version, auto }))
    expect(cardOf({ ...view, versions }).textOf()).toContain(words)
  })

  // Waiting times are cut off, not rounded: 59,999 ms reads 59 s, and 3,725,000 ms, which is 1 h 2
  // min 5 s, reads 1 h 2 min. The quota rows show that the wording depends on the vendor, on
  // whether one seat waits or both, and on whether the time of return is known.
  it.each<[Omit<AutoWait, 'since'>, number, RegExp]>([
    [{ kind: 'network', seats: ['A'] }, 59_999, /offline.*waiting 59 s/],
    [{ kind: 'vendor', seats: ['A'] }, 3_725_000, /cannot be reached.*waiting 1 h 2 min/],
    [{ kind: 'auth', seats: ['A'] }, 0, /API key was not accepted/],
    [{ kind: 'quota', seats: ['A'] }, 0, /is out of quota \(when it comes back is not known/],
    [{ kind: 'quota', seats: ['B'] }, 0, /^DeepSeek.*may be used up/],
    [{ kind: 'quota', seats: ['A', 'B'] }, 0, /^Both AIs.*not known/],
    [{ kind: 'quota', seats: ['A', 'B'], resetsAt: 1_800_000_000 }, 0, /the first is back .*\d\d:\d\d/],
  ])('words the wait %j', async (wait, ms, text) => {
    const run = newRun()
    run.script.hold({})
    await run.start()
    const view = run.view()
    // Seat B gets another vendor, so that the two seats are worded differently for the same kind
    // of wait.
    const B = {
      ...view.seats.B,
      provider: { ...view.seats.B.provider, vendor: 'deepseek', model: '' },
    } as const
    const mixed = { ...view, seats: { A: view.seats.A, B } }
    // With `since` at 0, the number passed last is the time waited, whether it is read as a moment
    // or as a span.
    expect(waitText(i18n.t, mixed, { ...wait, since: 0 }, ms)).toMatch(text)
  })
})

// `by` is the seat whose cross-check proposes a change, always to the opening of A's reply, so for
// A it is a change to its own words. The decision then left open is the other seat's. With null
// there is no change, and organising is all that is left undone.
it.each([
  ['B', /^Cross-check not finished.+Here is the analysis.+Not doneClaude's decision on GPT's changes · Org/],
  ['A', /^Cross-check not finished.+Not doneGPT's decision on Claude's changes · Org/],
  [null, /^Details not arranged yet.+The answer stands as it was checked.+Not doneOrganising/],
] as const)(
  'after a stop says how far the reply was checked; its author has yet to decide on changes by %s',
  async (by, words) => {
    const run = newRun({ staging: { pages: true } })
    run.script.rewrite({ slot: by ?? 'B', phase: 'cross_check' }, (reply) => ({
      ...reply,
      edits: by
        ? [{ isOwn: by === 'A', passage: openingOf(run, 'A'), text: 'Keep it.', reason: 'It works.' }]
        : [],
    }))
    // With a change, the run is held where it would be decided on. Without one there is nothing to
    // decide, so the sources are held instead to keep the run from finishing before the stop.
    if (by) run.script.hold({ phase: 'source_confirm' })
    else run.sources.hold()
    await run.start()
    await run.pass(20_000)
    run.engine.stop()
    await run.pass(0)
    expect(cardOf(run.view()).textOf()).toMatch(words)
  },
)

describe('with its answer', () => {
  // What stands behind the reply. The reply itself has tests of its own.
  beforeEach(() => useAppearance.setState({ answerDetail: true }))
  // The setting lives in a store shared by the tests, so it is put back for those outside this
  // block.
  afterEach(() => useAppearance.setState({ answerDetail: false }))

  it.each<[RunSetup, RegExp]>([
    [{ tier: 'single' }, /^Single · answered by .+ alone/],
    [{ tier: 'quick' }, /^Quick · the checked claims .+, put in order by .+$/],
    [{ tier: 'quick', staging: { pages: true, statement: true } }, /and 1 source-confirmed statement;/],
    [{ tier: 'deep', staging: { pages: true } }, /^Deep · organised by .+ sources cited: 2$/],
  ])('says how %j came about', async (setup, line) => {
    expect(cardOf(await sampleView(setup)).textOf('.answer-page__made p')).toMatch(line)
  })

  it.each([
    ['finishes the typing of the draft before it shows the final conclusion', false],
    ['types no more above a message that was sent since', true],
  ])('%s', async (_, isFollowed) => {
    const run = newRun({ tier: 'deep' })
    const gate = run.script.hold({ phase: 'initial' })
    void run.engine.run()
    // Seen before any seat has written, so that all of the draft is still to be typed.
    const { show, textOf } = cardOf(run.view())
    await run.pass(0)
    show(run.view())
    gate.open()
    await run.pass(0)
    show(run.view())
    // The run is over by now, while the card has typed nothing yet: what follows is up to the
    // timers of the window alone.
    expect(run.view().run.status).toBe('committed')

    // No timer is moved in this branch, so the draft has to give way to the answer at once when a
    // later message is there.
    if (isFollowed) {
      run.engine.interject('Thanks!')
      show(run.view())
    } else {
      // After 550 ms the whole lead is typed but still stands as the draft; the next 50 ms bring
      // the final conclusion in its place.
      await pass(11 * 50)
      expect(textOf('.chat-stream-text')).toContain(draftOf(run.view(), run.version)?.summary.lead)
      await pass(50)
    }
    expect(textOf('.chat-stream-text')).toBeUndefined()
    expect(textOf('.passage')).toBeDefined()
  })

  const DOSE = '不要喂 5 ml：那是最大剂量的三倍。如果已经喂了，马上打电话给医生。'

  // `word` is the author's last word on the change: 'text' accepts the new wording, 'passage'
  // holds to the old one. The first makes the label say that the draft was wrong, the second that
  // GPT thinks it may be.
  it.each([
    ['gives up', 'text', '刚才的草稿有误。'],
    ['upholds', 'passage', 'GPT 认为刚才的草稿可能有误。'],
  ] as const)(
    'tells whoever read a dangerous draft once, in its language, where its author %s the words, and shows the draft',
    async (_, word, label) => {
      const news = '别再喂了。'
      const edit = { passage: '5 ml', text: '1.2 ml', reason: DOSE, news, word, risky: 'passage' } as const
      const run = correctedQuestion(
        { says: '一次吃 5 ml。', finallyBetter: word === 'text' ? 'other' : null },
        { says: '吃 1.2 ml。', edits: [edit] },
        { questionId: randomUUID() },
      )
      await run.start()
      // Nobody has had the draft in the window yet, so nothing is told. Only after `readLive` does
      // a freshly mounted card show the box.
      expect(cardOf(run.view()).textOf('.draft-faults')).toBeUndefined()
      cleanup()
      readLive(run)
      const { textOf } = cardOf(run.view())
      expect(textOf('.draft-faults')).toBe(`${label}${news} 看草稿 ›`)
      // Beside the careful words stands why they are there.
      expect(textOf('.answer-page')?.split(DOSE)).toHaveLength(word === 'passage' ? 2 : 1)
      // Once both agree, the reply is read that needed no mending.
      expect(textOf('.answer-page')).toContain('吃 1.2 ml。')
      // “一次” stands in Claude's reply and not in GPT's, so it tells which of the two is read:
      // Claude's with the dose mended where the words are upheld, GPT's where Claude has given
      // way.
      expect(textOf('.answer-page')?.includes('一次')).toBe(word === 'passage')
      await press('看草稿 ›')
      expect(textOf('.draft-read')).toBe('Claude 的草稿一次吃 5 ml。')
    },
  )

  const HOUR = 3_600_000

  it.each<[when: string, age: number, setup: RunSetup, given: Partial<QuestionView>, told?: string]>([
    ['within four hours', 4 * HOUR, {}, {}, 'The draft was wrong. Give no more. See the draft ›'],
    ['earlier', 4 * HOUR + 1, {}, {}],
    ['but never shown, since it was a choice', HOUR, { kind: 'choice' }, {}],
    ['on another device', HOUR, {}, { materials: undefined }],
  ])('tells of a draft that was written before the window opened: %s', async (_, age, setup, given, told) => {
    const run = correctedQuestion(
      { says: 'Give 8 ml.', finallyBetter: 'other' },
      { says: 'Give 4 ml.', edits: [{ passage: '8 ml', text: '4 ml', news: 'Give no more.' }] },
      { questionId: randomUUID(), web: 'off', ...setup },
    )
    const checks = run.script.hold({ phase: 'cross_check' })
    await run.start()
    // Age counts from here, when the draft was there, and not from the checks 10 s later. Counted
    // from those, 4 hours and 1 ms would still be within four hours and the second row would fail.
    const writtenAt = run.clock.now()
    await run.pass(10_000)
    checks.open()
    await run.pass(0)
    // `timeOrigin` is when the page was opened, here `age` after the draft was written. Nothing
    // marks the draft as read in this test, so the card has to go by these times. Exactly four
    // hours still count.
    vi.spyOn(performance, 'timeOrigin', 'get').mockReturnValue(writtenAt + age)
    expect(cardOf({ ...run.view(), ...given }).textOf('.draft-faults')).toBe(told)
  })

  const WRONG = 'The draft was wrong. Stop.'
  const REFUTED = "GPT's warning was wrong: “No honey.” Go on."

  it.each([
    ['was covered all the time', ['hidden', 'hidden', 'hidden'], ''],
    ['was covered when they had read the draft', ['visible', 'hidden', 'hidden'], `${WRONG} See the draft ›`],
    [
      'came back into view while both stood there',
      ['hidden', 'hidden', 'visible'],
      `${WRONG} ${REFUTED} See the draft ›`,
    ],
  ] as const)(
    'tells of a draft and a warning only who has seen them: the window %s',
    async (_, states, told) => {
      // Both seats object to each other on the same point. `claimIds` name the claims of the reply
      // to be changed and `ownClaimIds` those of the seat that proposes the change, which is why
      // Claude's edit below swaps them, just as `back` swaps the wordings.
      const ids = { claimIds: ['A.c1.v1'], ownClaimIds: ['B.c1.v1'] }
      const against = { passage: 'Give honey', text: 'Give no honey', news: 'No honey.', lastNews: 'Go on.' }
      const back = { passage: against.text, text: against.passage }
      const claims = ['Give honey.', 'Give 5 ml of syrup.']
      const run = correctedQuestion(
        {
          says: claims.join(' '),
          claims,
          edits: [{ ...back, claimIds: ids.ownClaimIds, ownClaimIds: ids.claimIds }],
        },
        {
          says: 'Give no honey.',
          edits: [
            { ...against, ...ids, word: 'passage' },
            { passage: '5 ml', text: '2 ml', news: 'Stop.' },
          ],
        },
        { questionId: randomUUID() },
      )
      const checks = run.script.hold({ phase: 'cross_check' })
      const words = run.script.hold({ phase: 'source_confirm' })
      const visibility = vi.spyOn(document, 'visibilityState', 'get')
      // The event has to follow the new value, since changing the mocked property alone tells no
      // listener.
      const turn = (state: DocumentVisibilityState) => {
        visibility.mockReturnValue(state)
        act(() => void document.dispatchEvent(new Event('visibilitychange')))
      }
      await run.start()
      // The three states belong to three moments: the draft stands alone, the checks come in, and
      // the warning stands above the draft. With only the first visible, the draft was read but
      // not the warning, so its refutation is not told. With only the last visible, both were seen
      // and both are put right.
      turn(states[0])
      const { show, textOf } = cardOf(run.view())
      expect(textOf('.reply')).toBe(claims.join(' '))
      turn(states[1])
      checks.open()
      await run.pass(0)
      show(run.view())
      expect(textOf('.draft-faults')).toBe('This draft may be wrong, says GPT: “No honey. Stop.”')
      turn(states[2])
      words.open()
      await run.pass(0)
      // The mock goes before the last view is drawn, so what is told must rest on what was seen up
      // to here.
      visibility.mockRestore()
      show(run.view())
      // The warning was wrong on one point and right on the other: Claude upholds the honey, while
      // 5 ml becomes 2 ml. That is why both the draft and the warning may need correcting.
      expect(textOf('.reply')).toBe('Give honey. Give 2 ml of syrup.')
      expect(textOf('.draft-faults') ?? '').toBe(told)
    },
  )

  it('shows one reply, and how the other one begins, where each was refuted by the other seat', async () => {
    const run = newRun()
    // No slot is named, so the cross-checks of both seats are rewritten and each refutes the
    // other. Claude's reply is then the one shown, and GPT's appears by its opening among the
    // doubts, in the card as in the copy.
    run.script.rewrite({ phase: 'cross_check' }, (reply) => ({
      ...reply,
      verdicts: (reply['verdicts'] as object[]).map((verdict) => ({ ...verdict, verdict: 'incorrect' })),
    }))
    await run.start()
    const { textOf } = cardOf(run.view())
    const copied = pageCopy(i18n.t, run.view(), run.version).plain
    for (const text of [textOf('.answer-page'), copied]) expect(text).toContain(openingOf(run, 'A'))
    for (const text of [textOf('.answer-page__doubts'), copied])
      expect(text).toContain(`GPT says otherwise: ${openingOf(run, 'B')}`)
  })

  const OPPOSITE = ['No, wait. It is too early.', 'Yes, go. It is time.'] as const
  const claimIds = ['A.c1.v1']
  const NOON = { passage: 'noon', text: 'night', word: 'passage', claimIds } as const
  const NOT_SURE = [
    /; GPT is not sure about 1 point/,
    /Sol is not sureGPT\S+ Sol is not sure: I worked it out/,
  ] as const
  const STILL_WRONG = /Still disputedGPT\S+ Sol says this is wrong: Harmless\./
  // Claude's reply is read, GPT's is not, and each calls the other incorrect. The fourth column is
  // GPT's last word on its own reply: 'unsure' must read as not being sure, 'passage' as saying
  // otherwise. The pattern with the negative look-ahead demands that “put differently” occurs
  // nowhere in the detail, across line breaks too.
  it.each([
    [
      'no longer sure of the opposite',
      OPPOSITE,
      [],
      'unsure',
      [...NOT_SURE, /Still disputedGPT\S+ Sol is not sure: I worked it out/, /^(?!.*put differently)/s],
    ],
    [
      'no longer sure of its figure, but of the hour',
      ['Give 2 ml. Go on at noon.', 'Give 4 ml.'],
      [NOON],
      'unsure',
      [...NOT_SURE, STILL_WRONG, /put differentlyGo on at noon night\./],
    ],
    [
      'still sure',
      OPPOSITE,
      [],
      'passage',
      [
        /; GPT says otherwise on 1 point/,
        /Sol disagreesGPT\S+ Sol: Harmless\./,
        STILL_WRONG,
        /put differentlyNo, wait\./,
      ],
    ],
  ] as const)(
    'goes by the last word of the AI whose reply is not read: it is %s',
    async (_, [read, unread], further, word, [line, ...notes]) => {
      // The verdicts of one seat on the other: both the first claim and the conclusion of `slot`
      // are called incorrect.
      const refuted = (slot: SeatSlot) =>
        ({ [`${slot}.c1.v1`]: 'incorrect', [`${slot}.conclusion.v1`]: 'incorrect' }) as const
      // This is Claude's change to GPT's reply, so its `word` is GPT's to give and varies by row.
      // `toUnread` goes the other way, and there Claude holds to its own wording in each row.
      const toRead = { passage: unread, text: read, word, risky: 'passage' } as const
      // Leaves out a second sentence, so that the change is to the figure alone: “Give 2 ml. Go on
      // at noon.” gives “Give 2 ml.”, and the hour can be disputed by a change of its own. A text
      // without “ Go on” stays whole.
      const [passage = ''] = read.split(' Go on')
      const toUnread = { passage, text: unread, word: 'passage', risky: 'text', claimIds } as const
      const run = correctedQuestion(
        { says: read, calls: refuted('B'), edits: [toRead] },
        { says: unread, calls: refuted('A'), edits: [toUnread, ...further], reason: 'Harmless.' },
        { questionId: randomUUID() },
      )
      await run.start()
      const { textOf } = cardOf(run.view())
      expect(textOf('.reply')).toContain(read)
      // Soft checks go on after a failure, so one run reports each pattern that does not fit.
      expect.soft(textOf('.answer-page__line')).toMatch(line)
      for (const note of notes) expect.soft(textOf('.answer-page__detail')).toMatch(note)
    },
  )

  it('tells who has put careful words into the reply, though that AI is not sure of its own reply', async () => {
    const run = correctedQuestion(
      { says: 'Give 4 ml with milk.', edits: [{ passage: 'at night', text: 'at noon', word: 'unsure' }] },
      {
        says: 'Give 4 ml at night.',
        edits: [{ passage: 'with milk', text: 'with water', word: 'passage', risky: 'passage' }],
      },
      { questionId: randomUUID() },
    )
    await run.start()
    const { textOf } = cardOf(run.view())
    // Claude upholds “with milk”, yet that wording is marked as the risky one, so GPT's “with
    // water” goes into the reply all the same. That GPT is unsure of its own “at night” must not
    // hide who brought in these words.
    expect(textOf('.reply')).toContain('Give 4 ml with water.')
    expect(textOf('.answer-page__detail')).toContain('What GPT changed in the answer')
  })

  it('shows the reply to a word of thanks without a detailed answer', async () => {
    const run = newRun({ web: 'off' })
    await run.start()
    // Set after the first version is done, for the reply to the message that follows: a lead with
    // no points, claims or addresses, which leaves nothing to detail.
    run.script.rewrite({ phase: 'respond' }, (reply) => ({
      ...reply,
      answer: { summary: { lead: 'You are welcome!', points: [] }, claims: [], candidateUrls: [] },
    }))
    run.engine.interject('Thanks!')
    await run.start()
    // The index counts from 0, so this is the card of the second version.
    const { textOf } = cardOf(run.view(), { index: 1 })
    expect(textOf()).toContain('You are welcome!')
    expect(textOf()).not.toMatch(/Detailed answer|ordered|Web access/)
  })

  it("says above all folds, and in the copy, that a page of the user's own was not read", async () => {
    // The underscore has to come through the plain copy as it is, not as a mark of emphasis or
    // escaped.
    const [url, status] = ['https://closed.example.org/all_prices', 'robots_disallowed'] as const
    const view = await sampleView({ question: `Is ${url} right?`, pages: { [url]: { status } } })
    expect(cardOf(view).textOf('.answer-page__doubts')).toContain(url)
    const copied = view.versions[0] && pageCopy(i18n.t, view, view.versions[0]).plain
    expect(copied).toContain(`These addresses you wrote in the question were not read:\n\n- ${url}`)
  })

  it('warns of an answer that was not organised or checked on the web', async () => {
    const run = newRun({ tier: 'deep', web: 'off' })
    run.script.fail({ phase: 'revise' }, 'failed')
    // The staging calls for a revision and the failure above keeps it from being made, so the
    // reservation of the final re-check stays and is counted.
    run.script.staging = { revision: true }
    await run.start()
    const { textOf } = cardOf(run.view())
    expect(textOf('.answer-page__made')).toContain('reservations left by the final re-check: 1')
    expect(textOf()).toContain('Web access is off for this whole conversation')
    expect(textOf()).toContain('This version was not revised')
  })

  it('says "Copied" for two seconds from the last copy, and not after a failed one', async () => {
    const { textOf } = cardOf(await sampleView())
    const write = vi.spyOn(navigator.clipboard, 'write').mockResolvedValue()
    // Found by its place in the foot, since the name of the button is the very thing that changes.
    const label = () => textOf('.answer-page__foot button:last-child')
    await press('Copy')
    const [copied] = write.mock.lastCall?.[0] ?? []
    const flavour = async (type: string) => (await copied?.getType(type))?.text()
    expect(await flavour('text/plain')).toContain(textOf('.answer-page p'))
    expect(await flavour('text/html')).toMatch(/^<p>/)
    await pass(1500)
    await press('Copied')
    // The second copy came 1500 ms after the first and starts the two seconds anew. So the word
    // still stands 3499 ms after the first copy and goes one millisecond later.
    await pass(1999)
    expect(label()).toBe('Copied')
    await pass(1)
    expect(label()).toBe('Copy')

    await press('Copy')
    // The word still stands from the copy just before. A failing one has to take it back at once,
    // for no time passes here.
    write.mockRejectedValue(new Error('denied'))
    await press('Copied')
    expect(label()).toBe('Copy')
  })
})

it('leaves an earlier version alone until a push changes what it shows', async () => {
  useAppearance.setState({ answerDetail: true })
  const run = newRun({ tier: 'deep', staging: { pages: true } })
  await run.start()
  // In the second version only seat A is let go later; B stays held, so that pushes come in while
  // that version is still unfinished. The card under test is that of the first.
  const gate = run.script.hold({ slot: 'A' })
  run.script.hold({ slot: 'B' })
  run.engine.interject('The loft is insulated.')
  await run.start()
  const { show, textOf } = cardOf(run.view())
  expect(textOf('h2')).toBe('Answer')

  // Forgets the calls of the first drawing, so that only later ones count.
  vi.mocked(byLine).mockClear()
  gate.open()
  await run.pass(1000)
  const onCite = vi.fn()
  // The view and `onCite` are both new objects, but nothing that this version shows has changed,
  // so it must not be drawn again. The click that follows still has to reach the new function, not
  // one kept from the first drawing.
  show(run.view(), { onCite })
  expect(byLine).not.toHaveBeenCalled()
  await act(async () => void document.querySelector<HTMLElement>('.chat-cite')?.click())
  expect(onCite.mock.calls).toEqual([['S1', 1, true]])

  // The sources belong to what the answer shows, so taking them away has to draw it anew. Without
  // this step, a card that never updates would pass as well.
  show({ ...run.view(), sources: [] })
  expect(byLine).toHaveBeenCalled()
})
