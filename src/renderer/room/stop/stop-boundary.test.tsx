/*
 * Renders ChatStopBoundary for questions that were stopped or have failed, and checks the wording,
 * the buttons and the requests they send. A scripted QuestionRun is brought to a halt first; its
 * view, sometimes altered by hand, then goes to `show`, which works out stage and stop kind with
 * the selectors and mounts the component in a room context of mocks. Replies of the main process
 * come from the shared bridge `main`, either fixed beforehand or held until the test settles them.
 * Such a reply has to be set up before the render or click that asks for it.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { describe, expect, test, vi } from 'vitest'
import { correctedQuestion } from '../../../../test/support/questions/corrected-question'
import { QuestionRun, type RunSetup } from '../../../../test/support/questions/question-run'
import type { Cue } from '../../../../test/support/scripted/seats'
import { storyIn } from '../../../../test/support/scripted/story'
import { bridgeUnderTest } from '../../../../test/support/window/page-bridge'
import { NO_KEYS } from '../../../../test/support/window/window-answers'
import type { SpendHold } from '../../../shared/question/version-state'
import type { QuestionView, RunOffer } from '../../../shared/question/view'
import { stopKindOf, versionStage } from '../../selectors/stages'
import { announceConsent } from '../../state/consent-answer'
import { ChatRoomContext } from '../../state/question/refusals'
import '../../texts/i18n'
import { ChatStopBoundary } from './stop-boundary'

/**
 * `answer` fixes the reply of a channel, `hold` returns a handle with which the test settles
 * requests one at a time, and `sent` lists the payloads that a channel has received.
 */
const main = bridgeUnderTest()
const story = storyIn('en')
/**
 * Includes minimax, which none of the expected lists below offers: a stored key alone does not
 * make a vendor available for a switch.
 */
const ALL_KEYS = { ...NO_KEYS, anthropic: true, openai: true, moonshot: true, deepseek: true, minimax: true }

/**
 * The hold has to be scripted before the start, so that the run is waiting in that call when it is
 * stopped. The view is read after `pass(0)`, once the stop has had its turn.
 */
async function stoppedAt(cue: Cue, setup: RunSetup = {}): Promise<QuestionView> {
  const run = new QuestionRun(setup)
  run.script.hold(cue)
  await run.start()
  run.engine.stop()
  await run.pass(0)
  return run.view()
}

/**
 * Gives back the run and not its view, because some tests go on with it: they switch a seat,
 * interject or continue before they take the view.
 */
async function failedAt(cue: Cue, setup: RunSetup = {}): Promise<QuestionRun> {
  const run = new QuestionRun(setup)
  run.script.fail(cue)
  await run.start()
  return run
}

/**
 * Stage and stop kind are derived from the view as passed in, so a test that edits the view
 * changes them too. `index` picks the version, which counts as current if it is the last one.
 */
async function show(view: QuestionView, { index = 0, resumable = true } = {}) {
  const version = view.versions[index]
  if (version === undefined) throw new Error('No such version')
  const [onContinue, refuse] = [vi.fn(), vi.fn()]
  const shown = {
    view,
    version,
    stage: versionStage(view, index),
    stop: stopKindOf(view, null),
    onContinue,
    onCite: () => {},
  }
  // The asynchronous `act` lets replies that are already fixed, such as the stored keys, arrive
  // before the first assertion.
  const { container } = await act(async () =>
    render(
      <ChatRoomContext value={{ resumable, refuse }}>
        <ChatStopBoundary {...shown} current={index === view.versions.length - 1} />
      </ChatRoomContext>,
    ),
  )
  // `text` is a function so that each call reads the container afresh, after clicks and late
  // replies as well.
  return { text: () => container.textContent, onContinue, refuse }
}

/**
 * Keeps to buttons inside the stop area and drops the copy buttons. Labels come in document order,
 * so the expected arrays fix the order of the buttons too.
 */
const actions = () =>
  screen
    .queryAllByRole('button')
    .filter((button) => button.closest('.chat-stop'))
    .map((button) => button.textContent)
    .filter((label) => !label.startsWith('Copy'))
/**
 * Throws unless exactly one button matches, so each use also asserts that the button is there.
 */
const button = (name: string | RegExp) => screen.getByRole<HTMLButtonElement>('button', { name })

describe('a stopped version', () => {
  test.each([
    [
      'quick',
      { phase: 'initial' },
      'Continue checking',
      ['the cross-check is not finished', 'DoneNothing', 'one more Quick window of at most 5 min'],
    ],
    [
      'deep',
      { phase: 'organize' },
      'Continue checking',
      [
        'The cross-check is done, but',
        "DoneBoth first answers · Claude's check of GPT",
        'Not doneOrganising · Final re-check',
        'same tier, of at most 30 min',
      ],
    ],
    [
      'deep',
      { phase: 'incremental_review' },
      'Continue checking',
      [story.summaries.A.lead, 'The answer is organised; its final re-check is unfinished'],
    ],
    ['single', { phase: 'initial' }, 'Continue', ['stopped before it was committed', 'at most 300 s more']],
  ] as const)('of the %s tier at %o says how far it came', async (tier, cue, action, parts) => {
    const { text, onContinue } = await show(await stoppedAt(cue, { tier }))
    // `textContent` joins a label and its value without a space, hence parts such as
    // "DoneNothing".
    for (const part of parts) expect(text()).toContain(part)
    expect(actions()).toEqual([action])
    fireEvent.click(button(action))
    // Called without arguments: the component wraps the callback, so the click event does not
    // reach it.
    expect(onContinue).toHaveBeenCalledExactlyOnceWith()
  })

  test('before anything was written says no more than that nothing is done', async () => {
    const run = new QuestionRun()
    run.script.hold({})
    // Whoever will be refused writes nothing until then.
    run.script.fail({})
    await run.start()
    run.engine.stop()
    await run.pass(0)
    await show(run.view())
    // The anchor shows that no lead sentence comes before the list: `Missing` writes one only if
    // there is a verdict to show.
    expect(document.querySelector('.chat-stop__ledger')?.textContent).toMatch(/^DoneNothingNot done/)
  })

  test('says that the AIs disagree, though only the check of the other answer has come', async () => {
    const run = correctedQuestion(
      { says: "Yes, that's fine.", calls: { 'B.c1.v1': 'incorrect' } },
      { says: "No, that's too early." },
    )
    // With B's check failing, the check that A makes is the one left. The warning about the
    // unchecked reply has to open the text, and the disagreement still has to be told after it.
    run.script.fail({ slot: 'B', phase: 'cross_check' })
    await run.start()
    const { text } = await show(run.view())
    expect(text()).toMatch(
      /^Not checked by GPT: act with careYes, that's fine\..+The cross-check found a disagreement on a key claim\./,
    )
  })

  test.each([
    ['B', true],
    ['A', false],
  ] as const)(
    'whose check by %s is missing is called unchecked once, above it: %s',
    async (slot, isUnchecked) => {
      const { text } = await show(await stoppedAt({ slot, phase: 'cross_check' }))
      // One comparison covers place and number: a last occurrence at 0 means that the phrase opens
      // the text and is not repeated, and -1 that it is absent.
      expect(text()?.lastIndexOf('Not checked')).toBe(isUnchecked ? 0 : -1)
    },
  )

  test.each(['quick', 'deep'] as const)('of the %s tier shows both finished answers, whole', async (tier) => {
    const { text } = await show(await stoppedAt({ phase: 'cross_check' }, { tier }))
    // Before the fold is opened the reply shows one answer, so the lead of B must not be there
    // yet.
    expect(text()).not.toContain(story.summaries.B.lead)
    fireEvent.click(screen.getByText('Original answers ›'))
    for (const { lead } of [story.summaries.A, story.summaries.B]) expect(text()).toContain(lead)
    // `queryAllByText` gives an empty list where there is no such fold, so the same loop serves
    // both tiers.
    for (const fold of screen.queryAllByText('Full first answer ›')) fireEvent.click(fold)
    // Splitting gives one piece more than there are headings, hence the minus 1 below. The deep
    // tier expects 3: one in the reply and one in each of the two original answers.
    const analyses = text()?.split('What to do first').length ?? 0
    // The one that is read stands there already.
    expect(analyses - 1).toBe(tier === 'deep' ? 3 : 0)
  })

  test.each(['quick', 'deep', 'single'] as const)(
    'of the %s tier from another device explains no button that is not there',
    async (tier) => {
      const view = await stoppedAt({ phase: 'initial' }, { tier })
      // The scripted run can be resumed, so its offers are taken away here, in step with the
      // `resumable: false` given to the room.
      const run = { ...view.run, offers: [], resumable: false, notResumableReason: 'other_device' } as const
      const { text } = await show({ ...view, run }, { resumable: false })
      expect(text()).not.toContain('Continue')
      // The well stays but is empty: `explanation` returns no lines for a stop that cannot be
      // continued, since its notes are about the button.
      expect(document.querySelector('.chat-stop__well')?.textContent).toBe('')
    },
  )

  test('offers nothing once the room has closed the question', async () => {
    main.answer('credentials.status', () => ALL_KEYS)
    // A failed run could normally be retried and its seat switched, and the keys for that are
    // stored. The room's `resumable: false` outweighs both.
    await show((await failedAt({ slot: 'A' })).view(), { resumable: false })
    expect(actions()).toEqual([])
  })
})

describe('the dollar line', () => {
  // Turns a deep run stopped at the organising into one stopped by its spending limit. Fields in
  // `hold` replace the default figures, an empty object keeps them, and null leaves `spendHold`
  // out, so that StopDecision falls back to its ordinary explanation.
  async function held(
    offers: readonly RunOffer[],
    hold: Partial<SpendHold> | null = {},
  ): Promise<QuestionView> {
    const view = await stoppedAt({ phase: 'organize' }, { tier: 'deep' })
    // Amounts are shown with two decimals: 2.041 spent reads "$2.04" and the cap of 2 reads
    // "$2.00".
    const spendHold = { slot: 'B', spentUsd: 2.041, capUsd: 2, nextUsd: 4, ...hold } as const
    const versions = view.versions.map((each) => ({
      ...each,
      stoppedBy: 'spend' as const,
      ...(hold && { spendHold }),
    }))
    return { ...view, versions, run: { ...view.run, offers } }
  }
  const WRAP_UP = 'Wrap up with what it has'
  // With this metering the button that continues is expected to be gone even where the run offers
  // `continue_check`, as in the second row below. Wrapping up remains possible.
  const UNPRICED = { metering: 'unavailable' } as const

  // Each row gives the run's offers, the change to the hold, the buttons expected and the wording.
  // Patterns such as `\.Press` have no space because two paragraphs meet there.
  test.each([
    [
      ['continue_check', 'wrap_up'],
      {},
      ['Continue', WRAP_UP],
      /\$2\.04 .* \$2\.00\.Press .* \$4\.00 .*To spend no/,
    ],
    [['continue_check', 'wrap_up'], UNPRICED, [WRAP_UP], /missing price\.To spend no more/],
    [
      ['continue_check'],
      { metering: 'ceiling' },
      ['Continue'],
      /\$2\.04 .* \$2\.00\. No price is known .*far less\.Press /,
    ],
    [[], UNPRICED, [], /missing price\.This cannot be continued or wrapped up/],
    [
      ['continue_check'],
      null,
      ['Continue checking'],
      /one more allowance.*Spent so far.*3,000 output tokens/,
    ],
  ] as const)('with the offers %j and the hold %j', async (offers, hold, expected, words) => {
    const { text } = await show(await held(offers, hold))
    expect(text()).toMatch(words)
    expect(actions()).toEqual(expected)
  })

  test('a sum of which a vendor has not told all is given as the most that it can be', async () => {
    const view = await held(['continue_check'])
    // Marking the usage as a bound changes the wording from "about" to "at most"; the $2.04 itself
    // still comes from the hold.
    const bounded = view.timing.phases.map((row) => ({
      ...row,
      usage: row.usage.map((usage) => ({ ...usage, bound: true as const })),
    }))
    const { text } = await show({ ...view, timing: { ...view.timing, phases: bounded } })
    expect(text()).toContain('GPT-6.1 Sol has used at most $2.04 on this question')
  })

  test('a seat is not said to have spent what the one before it did', async () => {
    // GPT works under a limit of 100 and fails in the check, having used $1.20. That is already
    // more than the limit of 1 that holds once DeepSeek has the seat.
    const run = await failedAt(
      { slot: 'B', phase: 'cross_check' },
      {
        staging: { usage: { input: 0, output: 120_000 } },
        options: { spendCapUsdFor: (vendor) => (vendor === 'deepseek' ? 1 : 100) },
      },
    )
    // The switch has to come before the run continues. The place is then over its limit before
    // DeepSeek has been paid for anything, so the text must name GPT as the one that spent.
    run.switchSeat('B', { vendor: 'deepseek', access: 'api', engine: 'direct', model: 'deepseek-v4-pro' })
    await run.engine.continueCheck()
    const { text } = await show(run.view())
    expect(text()).toContain(
      'GPT-6.1 Sol, whose place DeepSeek V4 Pro has taken, has used about $1.20 on this question',
    )
  })

  test('a wrap-up that did not happen says why and can be tried again; one that did stays off', async () => {
    const requests = main.hold('chat.wrapUp')
    await show(await held(['wrap_up']))
    fireEvent.click(button(WRAP_UP))
    // A refusal is an ordinary reply with a reason, which has its own wording. The rejected
    // request further down has none and gets the general message.
    await requests.answer({ wrapped: false, reason: 'running' })
    expect(screen.getByRole('alert').textContent).toContain('This question is running')
    // This click sends a new request only if the refusal has enabled the button again.
    fireEvent.click(button(WRAP_UP))
    await requests.fail()
    expect(screen.getByRole('alert').textContent).toBe('Could not wrap up. Try again.')
    fireEvent.click(button(WRAP_UP))
    await requests.answer({ wrapped: true })
    expect(screen.queryByRole('alert')).toBeNull()
    // After a success the button stays in place but disabled, so a second wrap-up cannot be sent.
    expect(button(WRAP_UP).disabled).toBe(true)
  })
})

describe('a failed seat', () => {
  // The label goes on with the name of the chosen seat, so only its beginning is matched.
  const SWITCH = /^Switch to/
  const choices = () => screen.queryAllByRole('option').map((option) => option.textContent)

  test("shows the other seat's answer as unchecked, and the vendors that are free", async () => {
    main.answer('credentials.status', () => ALL_KEYS)
    const { text } = await show((await failedAt({ slot: 'A' })).view())
    expect(text()).toMatch(
      /^Not checked by Claude: act with careReplace it.*'s first answer · not checked by Claude/,
    )
    fireEvent.click(screen.getByText('3 claims ›'))
    // The last claim of B found in the text is the one at index 2; claims after it must not be
    // listed.
    expect(story.claims.B.map((claim) => text().includes(claim.text)).lastIndexOf(true)).toBe(2)
    // Claude and GPT are missing although their keys are stored, because both vendors already sit
    // in this question.
    expect(choices()).toEqual(['Kimi · K3 · API', 'DeepSeek · V4 Pro · API'])
    expect(actions()).toEqual(['Switch to Kimi · K3 · API & continue', 'Retry'])
  })

  test('that had checked the other answer first is not said to have left it unchecked', async () => {
    // Here A fails on its own first answer, yet its check of B has come in. OneSide then prints
    // the result of that check instead of the warning.
    const run = await failedAt({ slot: 'A', phase: 'initial' }, { tier: 'deep' })
    const { text } = await show(run.view())
    expect(text()).toContain("Claude checked GPT's 6 claims: explicitly supported 6")
    expect(text()).not.toContain('not checked')
  })

  test('beside the other names the key of each', async () => {
    // An empty cue fails both seats. The pattern below also fixes the order in which they are
    // named.
    const { text } = await show((await failedAt({})).view())
    expect(text()).toMatch(
      /GPT-6.1 Sol could not answer: its API key.+Claude Sonnet 5.5 could not answer: its API key/,
    )
  })

  test('is the only one blamed, and can be switched, once the key of the other was put right', async () => {
    main.answer('credentials.status', () => ALL_KEYS)
    const run = await failedAt({})
    // Without the reset A would fail again as well, and both seats would still be blamed after
    // continuing.
    run.script.reset()
    run.script.fail({ slot: 'B' })
    await run.engine.continueCheck()
    const { text } = await show(run.view())
    expect(text()).toContain("One AI's call did not finish.")
    expect(text()).not.toContain('Claude Sonnet 5.5 could not answer')
    expect(actions()).toEqual(['Switch to Kimi · K3 · API & continue', 'Retry'])
  })

  test("is switched in the organiser's place where neither could organise what both had checked", async () => {
    main.answer('credentials.status', () => ALL_KEYS)
    // Both seats fail, but only after the checks are complete. That is the case in which the
    // organiser's seat is offered for the switch, here A, and the general sentence about both
    // calls is left out.
    const { text } = await show((await failedAt({ phase: 'organize' }, { tier: 'deep' })).view())
    expect(text()).toContain('The cross-check is done, but it has not been organised into one answer.')
    expect(text()).not.toContain("Neither AI's call finished")
    expect(actions()).toEqual(['Switch to Kimi · K3 · API & continue', 'Retry'])
    const requests = main.hold('chat.switchSeat')
    fireEvent.click(button(SWITCH))
    expect(main.sent('chat.switchSeat')).toMatchObject([{ slot: 'A' }])
    await requests.answer({ switched: true, reason: null, resumed: true })
  })

  test.each(['answer', 'choice'] as const)("keeps the other seat's analysis of an %s", async (kind) => {
    const { text } = await show((await failedAt({ slot: 'A' }, { tier: 'deep', kind })).view())
    for (const fold of screen.queryAllByText('Full first answer ›')) fireEvent.click(fold)
    // Two pieces mean that the heading occurs exactly once, with the folds open.
    expect(text().split('What to do first')).toHaveLength(2)
  })

  test('of the single tier gives its code, and may go to any other vendor with a key', async () => {
    // Without the moonshot key Kimi drops out. GPT is free in this tier, as Claude is the only
    // vendor seated.
    main.answer('credentials.status', () => ({ ...ALL_KEYS, moonshot: false }))
    const { text } = await show((await failedAt({}, { tier: 'single' })).view())
    expect(text()).toContain('Reason code: http_401')
    expect(text()).not.toContain('Another vendor')
    expect(choices()).toEqual(['GPT · 6.1 Sol · API', 'DeepSeek · V4 Pro · API'])
  })

  test('shows no switch before the keys are known, and none to choose when they cannot be read', async () => {
    // While the request is pending the keys are unknown, which must not read as having none:
    // neither the choice nor the sentence about no seat may appear. A failed request then counts
    // as no keys, and retrying stays possible.
    const keys = main.hold('credentials.status')
    const { text } = await show((await failedAt({ slot: 'A' })).view())
    expect(text()).not.toMatch(/Switch this seat|no seat to switch/)
    await keys.fail()
    expect(text()).toContain('There is no seat to switch to right now:')
    expect(actions()).toEqual(['Retry'])
  })

  test('is switched as chosen, and every way in which that can fail is told in its place', async () => {
    main.answer('credentials.status', () => ALL_KEYS)
    const requests = main.hold('chat.switchSeat')
    const view = (await failedAt({ slot: 'B' })).view()
    // The effort is raised on the failed seat to see that it is carried over to the new one in the
    // request.
    const B = { ...view.seats.B, provider: { ...view.seats.B.provider, effort: 'high' } }
    const { refuse } = await show({ ...view, seats: { ...view.seats, B } })
    const alert = () => screen.queryByRole('alert')?.textContent

    // The option's value is the vendor and the access joined by a colon, as `optionKey` builds it.
    fireEvent.change(screen.getByLabelText('Switch this seat to'), { target: { value: 'deepseek:api' } })
    fireEvent.click(button(SWITCH))
    expect(button(SWITCH).disabled).toBe(true)
    const seat = {
      vendor: 'deepseek',
      access: 'api',
      engine: 'direct',
      model: 'deepseek-v4-pro',
      effort: 'high',
    }
    expect(main.sent('chat.switchSeat')).toEqual([{ questionId: view.questionId, slot: 'B', seat }])
    await requests.answer({ switched: true, reason: null, resumed: false })
    expect(alert()).toBe('Switched, but nothing was left to resume.')

    fireEvent.click(button(SWITCH))
    // A refusal of the seat itself is told beside the button; the room's `refuse` is not called
    // for it.
    await requests.fail('SEAT_VENDOR_DUPLICATE')
    expect(alert()).toMatch(/^The switch did not take effect: \w/)
    expect(refuse).not.toHaveBeenCalled()

    fireEvent.click(button(SWITCH))
    await requests.fail('CONSENT_REQUIRED')
    expect(alert()).toMatch(/consent has not been given yet/)
    // Declining drops the switch that was waiting for consent. Agreeing afterwards must not send
    // it again, so the count stays at the three clicks made so far.
    act(() => announceConsent(false))
    act(() => announceConsent(true))
    expect(main.sent('chat.switchSeat')).toHaveLength(3)

    fireEvent.click(button(SWITCH))
    await requests.fail('CONSENT_REQUIRED')
    // This time consent is given while the switch still waits, and it is sent again without a
    // click. Entries 3 and 4 are the fourth click and its repetition, with the same seat.
    act(() => announceConsent(true))
    expect(alert()).toBeUndefined()
    expect(main.sent('chat.switchSeat').slice(3)).toMatchObject([{ seat }, { seat }])
    await requests.fail('CHAT_QUESTION_UNKNOWN')
    expect(alert()).toBeUndefined()
    // An unknown question concerns the whole room, so it is passed to `refuse` and no alert
    // appears here.
    expect(refuse).toHaveBeenCalledWith({ action: 'switchSeat', reason: 'unknown', message: null })
  })

  test("in an older version keeps what was obtained, and is not blamed with the current run's failure", async () => {
    const run = await failedAt({ slot: 'A' })
    // Interjecting and starting again adds a version, which makes index 0 an older one. The script
    // still fails A, so the new run fails too.
    run.engine.interject('We have two children.')
    await run.start()
    const view = run.view()
    // Makes sure of the setting first: the older version has one answer while the current run has
    // failed.
    expect([versionStage(view, 0), view.run.status]).toEqual(['oneSeat', 'failed'])

    const { text } = await show(view)
    expect(text()).toContain(story.summaries.B.lead)
    expect(text()).not.toMatch(/key|fail|wrong/i)
    // An older version gets the reply without the stop area, so there is nothing to press.
    expect(actions()).toEqual([])
  })
})

test.each(['quick', 'single'] as const)(
  'a %s question that a full disk has stopped says so, and how it goes on',
  async (tier) => {
    const view = await stoppedAt({ phase: 'initial' }, { tier })
    // The run counts as interrupted and also has a disk failure. The disk has to win, otherwise
    // the text would blame a closed app.
    const run = { ...view.run, status: 'interrupted', offers: ['continue_check'] } as const
    const failure = { reason: 'disk_full', slots: [], detail: 'disk_full' } as const
    const { text } = await show({ ...view, run, failure })
    expect(text()).toContain('Make some room on the disk, then continue here.')
    expect(text()).not.toContain('app closed')
    expect(actions()).toEqual([tier === 'single' ? 'Continue' : 'Continue checking'])
  },
)
