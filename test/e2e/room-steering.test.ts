/** What the user can do, by mouse and keyboard, with a question that runs, has stopped, has failed or was damaged. */
import { writeFileSync } from 'node:fs'
import type { Locator } from 'playwright-core'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { type AskingRun, askingApplication } from '../support/app/asking'
import { entryIn, hasFocus, isDisabled, textOf } from '../support/app/looks'
import { roomOf } from '../support/app/room'
import { storyIn } from '../support/scripted/story'

const story = storyIn('en')
const MESSAGE = 'We have two children.'
const WRAP_UP = 'Wrap up with what it has'

const { application, script, start, questionFile, onDisk } = await askingApplication()
let run: AskingRun
let room: ReturnType<typeof roomOf>

/**
 * Assigns `run` and `room` anew, also after a restart within a test. Helpers therefore read them
 * when called; a locator kept from before would belong to the closed window.
 */
async function open(): Promise<void> {
  run = await start()
  room = roomOf(run.page)
}
beforeAll(open)
// The app is shared, and one test lowers the spend line to 1, so it is put back each time. This
// needs a running app: a test that ends it has to call `open` again.
beforeEach(async () => {
  script.reset({ pages: true })
  await run.invoke('settings.set', { key: 'apiSpendCapUsd', value: 2 })
})

async function shows(place: Locator, ...texts: readonly string[]): Promise<void> {
  for (const text of texts) await textOf(place).toContain(text)
}
const answerIsFinal = () => room.line.waitFor()
const actions = () => room.card.locator('.chat-below').getByRole('button').allInnerTexts()
/**
 * Gives the vendors in the order of their calls. The two seats work side by side, so tests sort
 * the list before they compare it.
 */
const callsOf = (phase: string) =>
  script.calls.filter((call) => call.phase === phase).map(({ vendor }) => vendor)

async function newestQuestionId(): Promise<string> {
  return (await run.invoke('chat.listPage', { limit: 1 })).items[0]?.questionId ?? ''
}

/** Asks a deep question and leaves it with one seat's check half read and the other's done. */
async function askUntilCheckOf(slot: 'A' | 'B'): Promise<void> {
  const peer = slot === 'A' ? 'B' : 'A'
  // Held once only, so the same check can run through when the question goes on later.
  const check = script.hold({ slot, phase: 'cross_check', times: 1 })
  const peerCheck = script.hold({ slot: peer, phase: 'cross_check', times: 1 })
  await room.ask(story.question, 'Deep')
  // The seat's check is known to be under way before the peer's is let through; a stop then surely
  // cuts it off.
  await check.reached
  peerCheck.open()
  const questionId = await newestQuestionId()
  // Waits for the file, not the screen: what is saved here is what a stop or a crash must not
  // lose.
  await expect.poll(() => onDisk(questionId).versions[0]?.crossChecks[peer]).toBeDefined()
}

test('a message during a run waits for the step, and is then answered in a second version', async () => {
  const firstAnswers = script.hold({ phase: 'initial' })
  await room.ask(story.question)
  // The message has to arrive while the step runs, so it is sent only after the held calls were
  // made.
  await firstAnswers.reached
  await room.send(MESSAGE)
  await shows(room.stream, MESSAGE, 'Received · after this step, both AIs answer this first')
  await entryIn(room.field).toBe('')

  firstAnswers.open()
  await answerIsFinal()
  await room.openDetail()
  await room.button('See changes').click()
  await shows(room.stream, 'Included', 'Both AIs have answered this addition.')
  expect(script.calls.at(-1)?.prompt).toContain(MESSAGE)
})

test('an interrupt cuts the step short, and the answer that was read stays, but cannot be steered', async () => {
  script.hold({ slot: 'B', phase: 'initial' }, 0)
  await room.ask(story.question)
  // The other seat's answer must be on screen before the interrupt, or there would be nothing read
  // that could stay.
  await shows(room.card, story.points.scripted.text)
  await room.send(MESSAGE)
  await room.button('Interrupt now').press('Enter')
  await answerIsFinal()

  const old = room.stream.locator('.chat-answer').first()
  await old.scrollIntoViewIfNeeded()
  await shows(old, story.points.scripted.text, 'By Claude, not checked by GPT')
  // "Copy" as the single button left is the proof that the old answer can no longer be steered.
  expect(await old.getByRole('button').allInnerTexts()).toEqual(['Copy'])
})

test.each([
  ['A', "Both first answers · GPT's check of Claude"],
  ['B', "Both first answers · Claude's check of GPT"],
] as const)(
  'a question stopped in the check of %s says what is done, and goes on with only what is missing',
  async (slot, done) => {
    await askUntilCheckOf(slot)
    await room.button('Stop').click()
    await shows(room.card, done, 'You stopped it.')

    await room.button('Continue checking').press('Enter')
    await answerIsFinal()
    expect(callsOf('initial')).toHaveLength(2)
    // The seat that was cut off is asked for its check twice, the other once. For A that makes
    // anthropic, anthropic, openai, while the first answers stay at two calls.
    const [cut, other] = slot === 'A' ? ['anthropic', 'openai'] : ['openai', 'anthropic']
    expect(callsOf('cross_check').sort()).toEqual([cut, cut, other].sort())
  },
)

test.each([
  ['Continue', true],
  [WRAP_UP, false],
])('at the dollar line "%s" leads to an answer', async (action, asksSeats) => {
  script.reset({ usage: { input: 600_000, output: 500 } })
  await run.invoke('settings.set', { key: 'apiSpendCapUsd', value: 1 })
  await room.ask(story.question, 'Deep')
  await shows(room.card, 'You have reached the spend line you set', 'the line is $1.00')
  await expect.poll(actions).toEqual(['Continue', WRAP_UP])

  // Empties the list of calls, so the last line counts just those that follow the click: going on
  // asks the seats again, wrapping up asks nobody.
  script.reset({})
  await room.button(action).click()
  await answerIsFinal()
  expect(script.calls.length > 0).toBe(asksSeats)
})

test('a seat that failed says why, fails again on a retry, and is switched by keyboard', async () => {
  // The failure is tied to the vendor, not to the seat, so the seat works once another vendor sits
  // in it.
  script.fail({ vendor: 'openai' }, 'bad_key')
  await room.ask(story.question)
  await shows(room.card, 'not checked by GPT', story.summaries.A.lead, 'API key', 'Switch this seat to')
  await room.button('Retry').click()
  // Two first calls and one retry make three. The call is counted before its failure is saved,
  // hence the further waits for the file and the button.
  await expect.poll(() => callsOf('initial')).toHaveLength(3)
  await expect.poll(async () => onDisk(await newestQuestionId()).run.status).toBe('failed')
  await room.answered()
  await expect.poll(() => room.button('Retry').isEnabled()).toBe(true)

  // Without consent, the switch has to ask in a dialog first, which is the path tested here.
  await run.invoke('consent.revoke', { provider: 'deepseek' })
  // Tab moves from the choice of vendor to the control after it, and Enter presses that one, so no
  // mouse is involved.
  await room.card.getByLabel('Switch this seat to').press('Tab')
  await run.page.keyboard.press('Enter')
  await run.page
    .getByRole('dialog')
    .getByRole('button', { name: /^Allow/ })
    .press('Enter')
  await hasFocus(room.field).toBe(true)
  await answerIsFinal()
  await shows(run.page.locator('.chat-topbar'), 'DeepSeek')
  // The seat that had answered is not asked again: one call for anthropic, two failed ones for
  // openai, one for deepseek.
  expect(callsOf('initial').sort()).toEqual(['anthropic', 'deepseek', 'openai', 'openai'])
})

test('a question that a crash interrupted is on screen after the restart, and goes on', async () => {
  await askUntilCheckOf('A')
  await run.kill()
  // The old process must be gone before the next start, and the calls are emptied in between, so
  // that the check below sees only what the restart does by itself: nothing.
  await application.browserGone()
  script.reset()
  await open()
  await shows(room.card, 'The app closed while this question ran', 'Both first answers')
  expect(script.calls).toEqual([])

  await room.button('Continue checking').click()
  await answerIsFinal()
  // Both first answers come from the saved file, so going on repeats neither.
  expect(callsOf('initial')).toEqual([])
})

test('a damaged question can be read but not written to, and lends its text to a new one', async () => {
  const { questionId } = await run.askAndWait()
  await run.quit()
  // Written after the app has quit, so that it cannot save over the damage. Only `timing` is
  // spoiled; question and answer are still there to be shown.
  writeFileSync(questionFile(questionId), JSON.stringify({ ...onDisk(questionId), timing: 'lost' }))
  await open()
  await shows(room.stream, story.question, 'The saved record is incomplete', story.points.flow.text)
  await isDisabled(room.field).toBe(true)

  await room.button('New question').click()
  await entryIn(room.field).toBe(story.question)
  await room.submit()
  await answerIsFinal()
})
