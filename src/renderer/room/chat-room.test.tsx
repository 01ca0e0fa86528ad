/*
 * Tests the chat room as a whole: it is drawn with real drafts and the real app mode, while a
 * bridge plays the main process. A test sets the answers of the channels, acts as a user in the
 * composer or the stream, and reads back the field, the files, the alert and what was sent.
 * Replies can be held back, so that a test may type, switch questions or unmount while one is
 * under way. Views, drafts and app mode are new before each test. Much of it turns on one rule:
 * text, files, tier and refusal stay with the question they belong to.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { QuestionRun, sampleView } from '../../../test/support/questions/question-run'
import { bareView } from '../../../test/support/questions/question-view'
import { storyIn } from '../../../test/support/scripted/story'
import { bridgeUnderTest } from '../../../test/support/window/page-bridge'
import { NO_KEYS } from '../../../test/support/window/window-answers'
import { tableOf } from '../../shared/basics/tables'
import type { MaterialView } from '../../shared/question/materials'
import type { QuestionView } from '../../shared/question/view'
import { type ChatSeatsView, DEFAULT_CHAT_SEATS } from '../../shared/seats/chat-seats'
import { SEAT_VENDORS } from '../../shared/seats/vendors'
import { rescueFocus } from '../controls/behaviour/focus-rescue'
import { loadParts } from '../later/use-parts'
import { useAppMode } from '../state/app-mode'
import { announceConsent } from '../state/consent-answer'
import { ChatRoom } from './chat-room'
import { type ChatDrafts, createDrafts } from './drafts'

const main = bridgeUnderTest()
const ACCEPTED = { messageId: 'u1', questionVersion: 2 }
const PICKED = {
  canceled: false,
  paths: ['/a.txt'],
  fileDetails: [{ name: 'a.txt', path: '/a.txt', size: 1, directory: false }],
}
/**
 * Has no question id; each use spreads it and adds its own.
 */
const LISTED = {
  title: '',
  excerpt: '',
  tier: 'quick',
  web: 'on',
  status: 'committed',
  createdAt: 1,
  updatedAt: 1,
  versionCount: 1,
} as const
let views: Map<string, QuestionView>
let drafts: ChatDrafts

beforeAll(loadParts)
beforeEach(() => {
  // Both questions exist from the start, so a test can switch between them without more ado. The
  // bridge looks into the map at each request, so a view that is put there later is found, and an
  // unknown id gives null.
  views = new Map(['q1', 'q2'].map((questionId) => [questionId, bareView({ questionId })]))
  drafts = createDrafts()
  // The second argument replaces the whole state in place of merging, so nothing that an earlier
  // test has set survives.
  useAppMode.setState(useAppMode.getInitialState(), true)
  main.answer('chat.get', ({ questionId }) => views.get(questionId) ?? null)
  main.answer('chat.listPage', () => ({ items: [], total: 0, indexing: false }))
  main.answer(
    'chat.seats',
    (): ChatSeatsView => ({
      ...DEFAULT_CHAT_SEATS,
      source: 'default',
      organizer: 'A',
      organizerByTier: { quick: 'A', deep: 'B' },
      single: DEFAULT_CHAT_SEATS.quick.A,
    }),
  )
  main.answer('attachments.pick', () => PICKED)
})
// Stands here and not at the end of the tests, so that spies and fake timers go even when an
// expectation has failed.
afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/**
 * The callback is async so that act is awaited, and the effects and replies that follow from the
 * switch are through before the test goes on.
 */
const open = (questionId: string | null) => act(async () => useAppMode.getState().openQuestion(questionId))
const show = () => act(async () => render(<ChatRoom drafts={drafts} />))
const field = () => screen.getByLabelText<HTMLTextAreaElement>('Question')
/**
 * A string has to match the whole accessible name, a pattern only a part of it. Two matches throw.
 */
const button = (name: string | RegExp) => screen.getByRole<HTMLButtonElement>('button', { name })
const click = (name: string | RegExp) => userEvent.click(button(name))
const type = (keys: string) => userEvent.type(field(), keys)
/**
 * Throws unless exactly one button is pressed, and so checks on the way that no second tier looks
 * chosen.
 */
const chosenTier = () => screen.getByRole('button', { pressed: true }).textContent
/**
 * Gives undefined without an alert, and throws when there are two.
 */
const refusal = () => screen.queryByRole('alert')?.textContent
/**
 * In the order of the screen, which several tests compare.
 */
const files = () => [...document.querySelectorAll('.material code')].map((name) => name.textContent)
const foot = () => document.querySelector('.composer__foot')?.textContent
const stream = () => document.querySelector('.chat-stream')?.textContent

async function showQuestion(view = bareView()) {
  // The view has to be in the map before the question is opened, since opening may ask for it.
  views.set(view.questionId, view)
  await open(view.questionId)
  return show()
}

// In the last column null is a decision, namely the new question, while undefined says that
// nothing has been decided yet. The tests tell the two apart.
test.each([
  ['the newest question', ['q2', 'q1'], {}, 'q2'],
  ['the newest question of a list that is only checked', ['q2', 'q1'], { indexing: true }, 'q2'],
  ['a new question when there is none', [], {}, null],
  ['nothing while the empty list is still indexed', [], { indexing: true }, undefined],
  ['nothing while newer questions may be missing', ['q1'], { indexing: true, incomplete: true }, undefined],
] as const)('the start opens %s', async (_, ids, progress, chosen) => {
  const items = ids.map((questionId) => ({ ...LISTED, questionId }))
  // The row's progress is spread last, so it overrides the finished index that is given before it.
  main.answer('chat.listPage', () => ({ items, total: items.length, indexing: false, ...progress }))
  await show()
  expect(useAppMode.getState().chatQuestionId).toBe(chosen)
})

test.each([
  ['text', () => type('begun'), 'begun', []],
  ['file', () => click('Material'), '', ['a.txt']],
])('a list that comes late takes no begun %s away for an old question', async (_, begin, text, attached) => {
  // The list is held until the user has begun, for only then could its newest question push the
  // begun draft aside.
  const lists = main.hold('chat.listPage')
  await show()
  await begin()
  await lists.answer({ items: [{ ...LISTED, questionId: 'q1' }], total: 1, indexing: false })
  // No request for a view went out either: the old question was not even fetched, let alone shown.
  expect([field().value, files(), main.sent('chat.get')]).toEqual([text, attached, []])
})

test('Enter asks with the chosen tier and the files, and leaves an empty composer in the new question', async () => {
  main.answer('chat.ask', () => ({ questionId: 'q1' }))
  await show()
  // A blank text must not go out. The empty list of asks below covers this Enter as well as the
  // one during composition.
  await type(' {Enter}')
  await click('Deep')
  await click('Material')
  // Shift and Enter make a new line within the text. The blank at the end is gone from what is
  // sent, which is "one\ntwo".
  await type('one{Shift>}{Enter}{/Shift}two ')
  // An Enter while an input method is composing confirms its suggestion and may not send.
  fireEvent.keyDown(field(), { key: 'Enter', isComposing: true })
  expect(main.sent('chat.ask')).toEqual([])

  await type('{Enter}')
  expect(main.sent('chat.ask')).toEqual([
    { text: 'one\ntwo', tier: 'deep', language: 'en', materials: [{ path: '/a.txt' }] },
  ])
  expect([useAppMode.getState().chatQuestionId, field().value, files()]).toEqual(['q1', '', []])
  await open(null)
  // Text and files are used up by the ask, but the chosen tier stays for the next new question.
  expect([field().value, files(), chosenTier()]).toEqual(['', [], 'Deep'])
})

// The first message is begun while the check is held and finished after the commit, so it carries
// the seat whose draft stood there at its first letters. The second is begun below the finished
// answer and carries none.
test('whoever began to write below a draft tells so, though they send it below the finished answer', async () => {
  const run = new QuestionRun({ questionId: 'q1' })
  const checks = run.script.hold({ phase: 'cross_check' })
  await run.start()
  main.answer('chat.interject', () => ACCEPTED)
  await showQuestion(run.view())
  await type('And')
  checks.open()
  await run.pass(0)
  await main.push('chat.updated', { questionId: 'q1', view: run.view() })
  // Without this the test could pass although the answer was still a draft at the moment of
  // sending.
  expect(run.version.committed).toBe(true)
  await type(' in winter?{Enter}')
  await type('Thanks!{Enter}')
  expect(main.sent('chat.interject')).toEqual([
    { questionId: 'q1', text: 'And in winter?', mode: 'soft', begunOn: 'A' },
    { questionId: 'q1', text: 'Thanks!', mode: 'soft' },
  ])
})

test('what is typed during a send is the next message; a second send and a drop are not taken meanwhile', async () => {
  const sends = main.hold('chat.interject')
  await showQuestion()
  // The second Enter comes while "first" is still on its way and is ignored. Once that is
  // accepted, the sent words are taken off the front of "first and more", and "and more" is left
  // without its blank.
  await type('first{Enter} and more{Enter}')
  // The drop holds no files, which would call for the note about them. That no note appears shows
  // that the drop was not looked at during the send.
  fireEvent.drop(field(), { dataTransfer: { files: [], items: [] } })
  expect(screen.queryByText(/Only files can be dropped/)).toBeNull()
  await sends.answer(ACCEPTED)
  expect(main.sent('chat.interject')).toEqual([{ questionId: 'q1', text: 'first', mode: 'soft' }])
  expect(field().value).toBe('and more')

  await type('{Enter}')
  // Answers the second call, the first having been used up above.
  await sends.answer(ACCEPTED)
  expect(main.sent('chat.interject')).toMatchObject([{ text: 'first' }, { text: 'and more' }])
  expect(field().value).toBe('')
})

test.each([
  ['a message', 'chat.interject', 'q1', ACCEPTED],
  ['a question', 'chat.ask', null, { questionId: 'q1' }],
] as const)(
  'text and a file that come while %s is sent are for the next message there',
  async (_, channel, chosen, accepted) => {
    // Both replies are held, so the file is asked for before the send but arrives after it. It
    // must then count for the next message and not for the one that went out.
    const [picks, sends] = [main.hold('attachments.pick'), main.hold(channel)]
    await open(chosen)
    await show()
    await click('Material')
    await type('text{Enter} and')
    await sends.answer(accepted)
    await picks.answer(PICKED)
    await type(' more')
    expect([field().value, files()]).toEqual(['and more', ['a.txt']])
    // For an ask, the draft has moved along into the question that came of it. The new question is
    // therefore empty, and what was typed meanwhile waits in q1.
    await open(null)
    expect([field().value, files()]).toEqual(['', []])
    await open('q1')
    expect([field().value, files()]).toEqual(['and more', ['a.txt']])
  },
)

test('a sent text that was changed meanwhile stays whole', async () => {
  const sends = main.hold('chat.interject')
  await showQuestion()
  // "Is it mots" is sent, then two letters are deleted and "ss?" is typed. The field no longer
  // begins with the sent text, so nothing may be cut from it.
  await type('Is it mots{Enter}{Backspace}{Backspace}ss?')
  await sends.answer(ACCEPTED)
  expect(field().value).toBe('Is it moss?')
})

// Both questions hold the same word on purpose: a reply that cleared or locked whatever field is
// shown would be noticed at q2.
test.each([
  ['goes out', ''],
  ['fails', 'same'],
])('a send that %s after the user left touches nothing of the other question', async (outcome, left) => {
  const sends = main.hold('chat.interject')
  await showQuestion()
  await type('same{Enter}')
  await open('q2')
  await type('same')
  await (outcome === 'fails' ? sends.fail('CHAT_QUESTION_UNKNOWN') : sends.answer(ACCEPTED))
  expect([field().value, field().disabled, refusal()]).toEqual(['same', false, undefined])
  await open('q1')
  // Back in q1, an accepted message has emptied the field, while a failed one left its text there
  // together with the refusal.
  expect([field().value, refusal() !== undefined]).toEqual([left, outcome === 'fails'])
})

test('a new question that was opened during an ask is not taken away by its reply', async () => {
  const asks = main.hold('chat.ask')
  await show()
  await type('first{Enter}')
  // The app already shows a new question, so the id stays null. Opening it again is still a choice
  // of the user, and the late reply may not lead away from it.
  await open(null)
  await asks.answer({ questionId: 'q1' })
  expect([useAppMode.getState().chatQuestionId, field().value]).toEqual([null, ''])
})

test('a refused ask keeps the text and the files', async () => {
  main.fail('chat.ask', 'CHAT_SEAT_MODEL_UNKNOWN')
  await show()
  await click('Material')
  await type('text{Enter}')
  expect(refusal()).toMatch(/^The question did not start: a seat has no model/)
  // Send is free again, so the same question can be tried without touching the text.
  expect([field().value, files(), button('Send').disabled]).toEqual(['text', ['a.txt'], false])
})

test('whoever has chosen a file types on, and no space opens the window for files again', async () => {
  await show()
  await click('Material')
  // The keys go to whatever has the focus. Were that still the Material button, the blanks in this
  // sentence would press it, and more than one request for files would be counted.
  await userEvent.keyboard('What is this?')
  expect([field().value, main.sent('attachments.pick').length]).toEqual(['What is this?', 1])
})

test('a refused file comes first, and Send tells what it waits for', async () => {
  const readings = main.hold('chat.prepareMaterials')
  const names = ['a.txt', 'b.txt', 'c.txt']
  const fileDetails = names.map((name) => ({ name, path: `/${name}`, size: 1, directory: false }))
  main.answer('attachments.pick', () => ({ ...PICKED, paths: names.map((name) => `/${name}`), fileDetails }))
  await show()
  await click('Material')
  await type('text')
  expect([files(), button('Send').title]).toEqual([names, 'A file is still being read'])
  expect(foot()).toContain('A file is still being read')

  // Verdicts belong to files by position: all three carry the same file name here, yet it is the
  // third file, c.txt, that is refused and moves to the front.
  const verdicts = ['accepted', 'accepted', 'rejected'] as const
  await readings.answer({
    materials: verdicts.map((status) => ({ status, fileName: 'x.txt', reason: null }) as MaterialView),
  })
  expect([files(), button('Send').title]).toEqual([
    ['c.txt', 'a.txt', 'b.txt'],
    'First remove the files that were not taken',
  ])
  expect(foot()).toContain('First remove the files that were not taken')
  await click('Remove c.txt')
  // A double click meets the file that has moved there, and whoever types on must not press its button.
  button('Remove a.txt').focus()
  // A detail of 2 marks the second click of a double click. After c.txt has gone, a.txt stands in
  // its place and would be removed by mistake. The click is therefore passed over, and the focus
  // goes to the field.
  fireEvent.click(button('Remove a.txt'), { detail: 2 })
  expect([files(), document.activeElement]).toEqual([['a.txt', 'b.txt'], field()])
  expect(foot()).toContain('Chat does not modify')
  expect([button('Send').title, button('Send').disabled]).toEqual(['', false])
})

test('by keyboard one file after the other is removed, and an Enter that is held down sends nothing', async () => {
  // Needed for this test because removing a file takes the focused button out of the document. The
  // returned function ends it again.
  const stopRescue = rescueFocus()
  const paths = ['/a.txt', '/b.txt']
  const fileDetails = paths.map((path) => ({ name: path.slice(1), path, size: 1, directory: false }))
  main.answer('attachments.pick', () => ({ ...PICKED, paths, fileDetails }))
  await show()
  await click('Material')
  await type('text')
  button('Remove a.txt').focus()
  await userEvent.keyboard('{Enter}')
  // The focus has passed to the next file, so the same key can go on removing.
  expect(document.activeElement).toBe(button('Remove b.txt'))
  await userEvent.keyboard('{Enter}')
  // A repeated key event is what an Enter that is still held down gives. It must not send the text
  // that now stands alone in the field.
  fireEvent.keyDown(field(), { key: 'Enter', repeat: true })
  expect([files(), main.sent('chat.ask'), field().value]).toEqual([[], [], 'text'])
  stopRescue()
})

test('a batch refused at the send keeps the text, and blocks until the file is removed', async () => {
  const locked = { status: 'rejected', fileName: 'a.txt', reason: 'encrypted', bytes: 1 } as MaterialView
  // The request itself succeeds and brings the refusal as its result. The message is hence looked
  // for under the role of a status and not of an alert.
  main.answer('chat.ask', () => ({ status: 'materials_rejected' as const, materials: [locked] }))
  await show()
  await click('Material')
  await type('text{Enter}')
  expect(screen.getByRole('status').textContent).toMatch(
    /was not sent.* a\.txt \(not taken: the file is password/,
  )
  expect([field().value, button('Send').disabled]).toEqual(['text', true])
  await click('Remove a.txt')
  expect(button('Send').disabled).toBe(false)
})

// Without a begun draft, the closed question's own text goes before the message. With one, the
// draft comes first and only the message is added, so nothing that was begun is overwritten.
test.each([
  ['', 'A question\n\nmore'],
  ['begun', 'begun\n\nmore'],
])('a closed question hands all that it did not take on to the draft "%s"', async (begun, offered) => {
  drafts.of(null).text.setState(begun)
  main.fail('chat.interject', 'CHAT_QUESTION_NOT_RESUMABLE')
  await showQuestion()
  await click('Material')
  await type('more{Enter}')
  expect(refusal()).toMatch(/^This message was not sent: this question ran before/)
  await open('q2')
  await open('q1')
  // The unsent text outlives the switch, the refusal does not. The field is locked, so the button
  // for a new question is the way on.
  expect([field().value, field().disabled, refusal()]).toEqual(['more', true, undefined])
  await click('New question')
  expect([field().value, files(), chosenTier()]).toEqual([offered, ['a.txt'], 'Deep'])
  expect(document.activeElement).toBe(field())
  await open('q1')
  // The text and the file were moved and not copied, so they can't be sent from two places.
  expect([field().value, files()]).toEqual(['', []])
})

test('text, files and tier wait in their own question, while others are shown and in the settings', async () => {
  main.answer('chat.ask', () => ({ questionId: 'q1' }))
  const { unmount } = await show()
  await click('Deep')
  await click('Material')
  await type('Is the lease sound?')
  await open('q1')
  expect([field().value, files()]).toEqual(['', []])
  // The room is taken down as for a visit to the settings. The drafts live outside it and are
  // handed to the next drawing, which is why they are still there.
  unmount()
  await open(null)
  await show()
  expect([field().value, files(), chosenTier()]).toEqual(['Is the lease sound?', ['a.txt'], 'Deep'])
  await type('{Enter}')
  expect(main.sent('chat.ask')).toMatchObject([{ tier: 'deep', materials: [{ path: '/a.txt' }] }])
})

describe.each([
  ['a message', 'chat.interject', 'q1', ACCEPTED],
  ['a question', 'chat.ask', null, { questionId: 'q2' }],
] as const)('a visit to the settings while %s is sent', (_, channel, chosen, accepted) => {
  // Returns with the send still open and the room gone, so that each test decides when and how the
  // reply comes.
  async function sendAndLeave() {
    const sends = main.hold(channel)
    await open(chosen)
    const { unmount } = await show()
    await click('Material')
    await type('text{Enter}')
    unmount()
    return sends
  }
  /** The way back is a click on the question, or on "New question". */
  async function comeBack(to: string | null = chosen) {
    // The default is the place the send began from. For a question that is the empty new one, not
    // the question that its reply will name.
    await open(to)
    return show()
  }

  test('allows no second send, and leaves an empty composer when it went out', async () => {
    const sends = await sendAndLeave()
    await comeBack()
    // The first send is still under way, and the new drawing has to know it. Otherwise the same
    // text would go out twice.
    await type('{Enter}')
    await sends.answer(accepted)
    expect([main.sent(channel).length, field().value, files()]).toEqual([1, '', []])
  })

  // The refusal has to be kept when no room is there to show it. Once it has been seen, the next
  // visit starts without it.
  test.each(['before', 'after'])('shows a refusal that came %s the return, once', async (when) => {
    const sends = await sendAndLeave()
    if (when === 'before') await sends.fail('CHAT_QUESTION_NOT_SAVED')
    const { unmount } = await comeBack()
    if (when === 'after') await sends.fail('CHAT_QUESTION_NOT_SAVED')
    expect(refusal()).toContain('could not be saved')
    expect([field().value, files(), button('Send').disabled]).toEqual(['text', ['a.txt'], false])
    unmount()
    await comeBack()
    expect(refusal()).toBeUndefined()
  })

  test('shows no refusal at another question', async () => {
    await (await sendAndLeave()).fail('CHAT_QUESTION_NOT_SAVED')
    // The failure belongs to the question that was left, so q2 has to stay without an alert.
    await comeBack('q2')
    expect(refusal()).toBeUndefined()
  })
})

test('a retry that waited for consent goes on by itself once that is given, and never when it is declined', async () => {
  const run = new QuestionRun()
  run.script.fail({ slot: 'B' })
  await run.start()
  main.fail('chat.continueCheck', 'CONSENT_REQUIRED')
  await showQuestion(run.view())
  await click('Retry')
  expect(refusal()).toMatch(/consent has not been given yet/)
  // A refusal of consent drops the waiting retry. The consent that follows has nothing left to
  // start, and the count stays at 1.
  act(() => announceConsent(false))
  act(() => announceConsent(true))
  expect(main.sent('chat.continueCheck')).toHaveLength(1)

  await click('Retry')
  main.answer('chat.continueCheck', () => ({ started: true }))
  await act(async () => announceConsent(true))
  // The three are the first click, the second click and the one repeat that the consent set off.
  expect([main.sent('chat.continueCheck').length, refusal()]).toEqual([3, undefined])
})

test('an interrupt can be tried again after a refusal, and counts when it had happened already', async () => {
  const run = new QuestionRun()
  run.script.hold({ phase: 'initial' })
  await run.start()
  run.engine.interject('The loft is insulated.')
  const interrupts = main.hold('chat.interruptNow')
  await showQuestion(run.view())

  // Two quick clicks must make one request, as the count below shows.
  await userEvent.dblClick(button('Interrupt now'))
  await interrupts.fail()
  expect([refusal(), main.sent('chat.interruptNow').length]).toEqual([expect.stringMatching(/^Could not/), 1])
  await click('Interrupt now')
  // The reply says that nothing was newly interrupted, but the reason shows that it had happened
  // before. The message is then marked as interrupted all the same.
  await interrupts.answer({ escalated: false, reason: 'already_escalated' })
  expect(refusal()).toMatch(/^Already interrupted/)
  expect(stream()).toMatch(/insulated\..* · Received · interrupted: [^·]*$/)

  main.answer('chat.stop', () => ({ stopped: true }))
  await click('Stop')
  // The next action clears the alert of the one before it.
  expect(refusal()).toBeUndefined()
})

test('a shown question locks the other tiers, and the seat menu lists the configured seats', async () => {
  await showQuestion()
  expect(['Quick', 'Deep', 'Single'].map((name) => button(name).disabled)).toEqual([true, false, true])
  await click(/\+/)
  // A click within the menu leaves it open, while the click on the field further down closes it.
  await userEvent.click(screen.getByRole('dialog'))
  expect(screen.getByRole('dialog').textContent).toContain('Quick Claude Sonnet 5.5 · Deep GPT-6.1 Sol')
  await userEvent.click(field())
  expect(screen.queryByRole('dialog')).toBeNull()
  button(/\+/).focus()
  // Enter opens the menu and the first Tab reaches its button. A second Tab leaves the menu and
  // thereby closes it.
  await userEvent.keyboard('{Enter}{Tab}')
  expect(document.activeElement).toBe(button('Change in Settings ›'))
  await userEvent.keyboard('{Tab}')
  expect(screen.queryByRole('dialog')).toBeNull()
})

// The two widths lie on either side of the limit: at 1039 the basis closes with the change of
// question, at 1040 it stays and the choice is saved as a setting.
test.each([
  [1039, false],
  [1040, true],
])('in a room of %i pixels the basis, once opened, stays beside the answer: %s', async (width, beside) => {
  // The test document has no layout, so the width is set on the prototype and holds for every
  // element.
  vi.spyOn(HTMLElement.prototype, 'clientWidth', 'get').mockReturnValue(width)
  const isShown = () => screen.queryByRole('complementary') !== null
  views.set('q2', await sampleView({ questionId: 'q2' }))
  await showQuestion(await sampleView())
  expect(isShown()).toBe(false)
  await click('Basis ›')
  expect(isShown()).toBe(true)
  expect(main.sent('settings.patch')).toEqual(
    beside ? [{ key: 'appearance', patch: { basisPanel: true } }] : [],
  )

  await open('q2')
  expect(isShown()).toBe(beside)
  // In the narrow room it is closed already, and a click would open it again.
  if (beside) await click('Basis ›')
  expect(isShown()).toBe(false)
})

test('beside the answer too, the basis that a source has opened closes with its question', async () => {
  vi.spyOn(HTMLElement.prototype, 'clientWidth', 'get').mockReturnValue(1200)
  const isShown = () => screen.queryByRole('complementary') !== null
  const { url } = storyIn('en').pages[0]
  views.set('q2', await sampleView({ questionId: 'q2' }))
  await showQuestion(await sampleView({ staging: { pages: true }, question: `Is this right? ${url}` }))
  await click(new URL(url).host)
  expect(isShown()).toBe(true)
  await open('q2')
  expect(isShown()).toBe(false)
  // Opening the basis by way of a source is no lasting choice, so nothing is saved even though the
  // room is wide enough.
  expect(main.sent('settings.patch')).toEqual([])
})

test('the basis tells of the answer whose source is followed, else of the newest', async () => {
  vi.spyOn(HTMLElement.prototype, 'clientWidth', 'get').mockReturnValue(1200)
  const run = new QuestionRun({ staging: { pages: true } })
  await run.engine.run()
  await showQuestion(run.view())
  const addMessage = async () => {
    // The hold has to come before the message, so that the new version is caught in its check and
    // stays in progress.
    run.script.hold({ phase: 'cross_check' })
    run.engine.interject('We move in two years.')
    await run.start()
    await main.push('chat.updated', { questionId: run.view().questionId, view: run.view() })
  }
  const clickIn = (selector: string) =>
    userEvent.click(document.querySelector(`article ${selector}`) as Element)
  // Gives undefined when there is no panel, else its heading and its status.
  const shown = () => {
    const [told, status] = document.querySelectorAll('.chat-panel span')
    return told && [told.textContent, status?.textContent]
  }
  const [older, newest] = [
    ['Answer · version 1', '0.0 s · Quick'],
    ['How this answer was reached', 'In progress'],
  ]

  await addMessage()
  await clickIn('.answer-page__line button')
  await clickIn('.chat-cite')
  expect(shown()).toBeUndefined()
  await click('Basis ›')
  expect(shown()).toEqual(newest)
  await clickIn('.chat-cite')
  expect(shown()).toEqual(older)
  await addMessage()
  // A new version takes the basis back to the newest, although a source of the older answer was
  // being followed.
  expect(shown()).toEqual(newest)

  await click('Basis ›')
  await clickIn('.source button')
  expect(shown()).toEqual(older)
  await click('Basis ›')
  // The first click closes the basis and the second opens it. The followed source is forgotten in
  // between.
  await click('Basis ›')
  expect(shown()).toEqual(newest)
})

test('a damaged question shows its texts and can be asked again, whatever else it holds', async () => {
  // Most fields have a wrong type or are null. Only the degraded part holds texts that can be
  // shown, and the drawing may rely on nothing else.
  const damaged = {
    questionId: 'q1',
    title: 'Damaged',
    tier: 7,
    seats: null,
    versions: [null],
    snapshot: { question: {} },
    run: { resumable: false, notResumableReason: 'state_unreadable' },
    degraded: {
      question: 'Why?',
      additions: [],
      answer: [{ heading: 'Both *agree*', text: 'One **more** [S3]\n\n- <b>Two</b>' }],
    },
  }
  await showQuestion(damaged as unknown as QuestionView)
  // Emphasis and list items come from the Markdown marks, but the HTML tag stays as plain letters
  // in the text.
  const drawn = [...document.querySelectorAll('article :is(em, strong, li)')].map((each) => each.textContent)
  expect(drawn).toEqual(['agree', 'more', '<b>Two</b>'])
  expect(stream()).toContain('One more [3]')
  await click('New question')
  // The stored tier of 7 is none that can be chosen, so the new question falls back to Quick and
  // takes over only the text.
  expect([field().value, chosenTier()]).toEqual(['Why?', 'Quick'])
})

test('a question that cannot be drawn leaves the room working', async () => {
  // React reports a failed drawing on the console. This keeps the expected error out of the test's
  // output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await showQuestion(bareView({ versions: [null] as never }))
  expect(refusal()).toContain('could not render')
  await open(null)
  expect(stream()).toContain('Ask a question')
})

/**
 * Goes up to the parent because the sentence is spread around this button, whose own text is only
 * a part of it.
 */
const hint = () => screen.queryByText('Settings › API keys')?.parentElement?.textContent

test.each([
  [{}, ' for Anthropic and one for OpenAI'],
  [{ openai: true }, ' for Anthropic'],
  [{ anthropic: true, moonshot: true }, ' for OpenAI'],
  [{ anthropic: true, openai: true }, null],
])('with the keys %j the hint to add one ends: %s', async (keys, vendors) => {
  main.answer('credentials.status', () => ({ ...NO_KEYS, ...keys }))
  await show()
  expect(hint()).toBe(vendors === null ? undefined : `Go to Settings › API keys and add a Key${vendors}`)
})

test('while nobody knows who is to answer, the hint shows only without any key', async () => {
  // Each seat vendor is set to false by name, so that the second half can add a single key and
  // have it be the only one.
  const noKeyAtAll = { ...NO_KEYS, ...tableOf(SEAT_VENDORS, () => false) }
  main.fail('chat.seats')
  main.answer('credentials.status', () => noKeyAtAll)
  const { unmount } = await show()
  expect(hint()).toBe('Go to Settings › API keys and add a Key')
  unmount()
  main.answer('credentials.status', () => ({ ...noKeyAtAll, moonshot: true }))
  await show()
  expect(hint()).toBeUndefined()
})

// The single seat is the first one of the quick tier here, for which the Anthropic key is enough.
// Deep also needs OpenAI, so the hint comes back.
test('a key is missed only for whoever is to answer', async () => {
  main.answer('credentials.status', () => ({ ...NO_KEYS, anthropic: true }))
  await show()
  await click('Single')
  expect(hint()).toBeUndefined()
  await click('Deep')
  expect(hint()).toContain('OpenAI')
})

test('the note on a pasted picture counts from the last one, and goes at a paste with text', async () => {
  await show()
  // Switched on only after the room is drawn. The pastes are then fired directly, so that nothing
  // in between waits for a timer that stands still.
  vi.useFakeTimers()
  const noted = () => screen.queryByText(/Pasting an image/) !== null
  const wait = (ms: number) => act(() => vi.advanceTimersByTime(ms))
  const paste = (text = '') =>
    fireEvent.paste(field(), {
      clipboardData: { files: [{ type: 'image/png' }], items: [], getData: () => text },
    })
  paste()
  wait(5000)
  paste()
  // By now 12999 ms have passed since the first paste but 7999 since the second. The note is still
  // there, so the second one began the 8000 ms anew.
  wait(7999)
  expect(noted()).toBe(true)
  wait(1)
  expect(noted()).toBe(false)
  paste()
  paste('words')
  expect(noted()).toBe(false)
})

test.each([
  ['comes into view', [100, 300], ['chat-stop__well']],
  ['is left where it is by whoever has scrolled up to read', [300, 100], []],
])('the way on after a stop %s', async (_, scrolledTo, broughtIntoView) => {
  // The check is held, so the question is still running when the room is first drawn and the stop
  // can come afterwards.
  const run = new QuestionRun()
  run.script.hold({ phase: 'cross_check' })
  await run.start()
  await showQuestion(run.view())
  // Set after the first drawing, so that only what is brought into view from here on is counted.
  const into = vi.spyOn(Element.prototype, 'scrollIntoView')
  const scrolling = document.querySelector('.chat-stream') as Element
  // Going from 100 to 300 is scrolling down, from 300 to 100 scrolling up. Only the second tells
  // that the user wants to stay where they read.
  for (const top of scrolledTo) {
    scrolling.scrollTop = top
    fireEvent.scroll(scrolling)
  }
  run.engine.stop()
  await run.pass(1000)
  const { questionId } = run.view()
  const event = { type: 'stop_requested', questionVersion: 1, at: 1 } as const
  // The event that tells of the stop is pushed before the view that shows it, each as its own
  // message.
  await main.push('chat.event', { questionId, seq: 1, epoch: '', event })
  await main.push('chat.updated', { questionId, view: run.view() })
  expect(button('Continue checking')).toBeDefined()
  // The contexts are the elements on which the method was called, and their first class tells
  // which one was brought into view.
  expect(into.mock.contexts.map((element) => (element as Element).classList[0])).toEqual(broughtIntoView)
})
