/** A long conversation in the running window: what is drawn of it, and where the user is led in it. */
import { expect, test } from 'vitest'
import { askingApplication } from '../support/app/asking'
import { textOf } from '../support/app/looks'
import { roomOf } from '../support/app/room'
import { storyIn } from '../support/scripted/story'

const FOLLOW_UPS = 4

const { script, start } = await askingApplication({ pages: true })
/**
 * One window serves all tests here. Some go on in the conversation that the test before has left
 * open, so their order matters.
 */
const { page, ask, finished, invoke } = await start()
const room = roomOf(page)
const { stream, card } = room

/** How far below the top edge of the stream the last such element begins. */
const heightOf = (selector: string) =>
  stream.evaluate((element, wanted) => {
    // The last match is measured, which is the newest message or answer when several are drawn.
    // Without a match the top counts as 0, and the result is minus the stream's own top.
    const target = [...element.querySelectorAll(wanted)].at(-1)
    return Math.round((target?.getBoundingClientRect().top ?? 0) - element.getBoundingClientRect().top)
  }, selector)

/**
 * The pointer has to be over the stream for the wheel to move it. `wheel` does not wait for the
 * scrolling to finish, so callers poll for a position before they measure anything.
 */
async function scroll(distance: number): Promise<void> {
  await stream.hover()
  await page.mouse.wheel(0, distance)
}

/**
 * That the button is drawn does not mean it can be seen, as it may lie below the edge of the
 * stream. Its lower edge is therefore compared with the stream's.
 */
async function stopAndSeeWayOn(): Promise<void> {
  await room.button('Stop').click()
  const wayOn = room.button('Continue checking')
  await wayOn.waitFor()
  const box = async () => (await wayOn.boundingBox()) ?? { y: 0, height: 0 }
  const bottom = await stream.evaluate((element) => element.getBoundingClientRect().bottom)
  await expect.poll(async () => (await box()).y + (await box()).height).toBeLessThan(bottom)
}

/** Both seats answer with that many paragraphs from now on. */
function writeParagraphs(count: number): void {
  // The count is part of each text: 2 gives "Reason 1 of 2." and "Reason 2 of 2.". A test can thus
  // find one paragraph, and tell a draft from an earlier answer of another length.
  const lead = Array.from({ length: count }, (_, place) => `Reason ${place + 1} of ${count}.`).join('\n\n')
  const summary = { lead, points: [] }
  // Rewrites from the test before would otherwise still apply. Callers set their holds and further
  // rewrites after this call.
  script.reset()
  script.rewrite({ phase: 'initial' }, (reply) => ({ ...reply, summary }))
  // A first answer carries its summary at the top level, a reply to a later message carries it
  // inside `answer`. Both are rewritten, so that follow-ups have the same length.
  script.rewrite({ phase: 'respond' }, ({ answer, ...reply }) => ({
    ...reply,
    answer: { ...Object(answer), summary },
  }))
}

/** Waits for the beginning of a new draft. Until its card is drawn, the last one is the answer before, with all 40 paragraphs. */
const draftBegun = () =>
  card.filter({ hasNotText: 'Reason 40 of 40.' }).getByText('Reason 19 of 40.').waitFor()

/** Seat A's paragraphs are the draft that is read, since the other seat answers after it. */
async function askReadingA(): Promise<void> {
  const other = script.hold({ slot: 'B', phase: 'initial' }, 0)
  await room.ask(storyIn('en').question)
  await card.getByText('Reason 40 of 40.').waitFor()
  other.open()
}

test('opens at the latest message, and a jump lands on its target though cards are drawn on the way', async () => {
  const questionId = await ask({ tier: 'deep' })
  await finished(questionId)
  // After the n-th message there are n + 1 versions. The poll keeps each message from being sent
  // before the one before it has its own version.
  for (let n = 1; n <= FOLLOW_UPS; n += 1) {
    await invoke('chat.interject', { questionId, text: `The house has ${n} floors.`, mode: 'soft' })
    await expect.poll(async () => (await finished(questionId)).versions.length).toBe(n + 1)
  }

  const { answered } = room
  const cards = stream.locator('.chat-answer')
  await invoke('settings.patch', { key: 'appearance', patch: { answerDetail: true } })
  await page.reload()
  await answered()
  await expect.poll(() => heightOf('.said')).toBe(24)
  const drawn = await cards.count()
  // There are five answers by now, the first and four follow-ups. At most four may be drawn, so
  // that the jump below has to pass cards that do not exist yet.
  expect(drawn).toBeLessThanOrEqual(FOLLOW_UPS)

  const link = cards.first().locator('nav a').first()
  const target = await link.getAttribute('href')
  // The click is made inside the page, because Playwright's own would scroll the link into view
  // first. That would draw cards and spoil the count taken just before.
  await link.evaluate((element: HTMLElement) => element.click())
  await expect.poll(() => cards.count()).toBeGreaterThan(drawn)
  // The `href` starts with "#", which `slice(1)` removes. The attribute selector also takes ids
  // that would need escaping in a "#" selector.
  await expect.poll(() => heightOf(`[id="${target?.slice(1)}"]`)).toBe(12)
})

test('an answer is written in sight below its message, and stays in place when it is finished', async () => {
  writeParagraphs(40)
  await room.ask(storyIn('en').question)
  await room.answered()
  // One paragraph leaves most of the view empty, and 40 run far past its end. The message has to
  // stand 24 pixels below the top in both cases.
  for (const count of [1, 40]) {
    writeParagraphs(count)
    const checks = script.hold({ phase: 'cross_check' })
    await room.send(`Give me ${count}.`)
    await card.getByText(`Reason ${count} of ${count}.`).waitFor()
    await expect.poll(() => heightOf('.bubble')).toBe(24)
    expect(await heightOf('.chat-summary p:first-child')).toBeLessThan(120)

    // Whoever reads at the end of a long text stays there too.
    await scroll(10_000)
    // The view now stands at the end of the text. When the check is over, the draft turns into the
    // finished answer, and the last paragraph must not move by a pixel.
    const end = '.chat-summary p:last-child'
    const viewHeight = await stream.evaluate((element) => element.clientHeight)
    await expect.poll(() => heightOf(end)).toBeLessThan(viewHeight)
    const before = await heightOf(end)
    checks.open()
    await room.answered()
    await room.line.waitFor()
    expect(await heightOf(end)).toBe(before)
  }
})

test('a draft asks to wait, in quiet ink and without bold words or a copy, and stands where the checked reply will', async () => {
  // The bold word gives one element whose style and place can be compared before and after the
  // check, and the quoted letter gives the block that gets a copy button.
  const lead = 'Write to him **today**:\n\n> Dear Mr Holt,\n>\n> I keep the flat.'
  script.reset()
  script.rewrite({ phase: 'initial' }, (reply) => ({ ...reply, summary: { lead, points: [] } }))
  const checks = script.hold({ phase: 'cross_check' })
  await room.ask(storyIn('en').question)
  await checks.reached
  const sign = card.getByText('Draft, being checked: wait before you act on it')
  const word = card.locator('.chat-summary strong')
  const copy = card.locator('.text-block button')
  // `getComputedStyle` returns a live object. Spreading it copies the values of this moment, so
  // the draft's style can still be compared after the check has changed it.
  const styleOf = () => word.evaluate((element) => ({ ...getComputedStyle(element) }))
  await card.getByText('I keep the flat.').waitFor()
  await sign.waitFor()
  const [draft, place] = [await styleOf(), await word.boundingBox()]
  expect(await copy.isVisible()).toBe(false)

  checks.open()
  await room.line.waitFor()
  await copy.waitFor()
  expect(await sign.count()).toBe(0)
  const checked = await styleOf()
  expect([draft.fontWeight, checked.fontWeight]).toEqual(['400', '600'])
  expect(checked.color).not.toBe(draft.color)
  // Just the corner is compared, since a heavier weight may change the width of the word.
  expect(await word.boundingBox()).toMatchObject({ x: place?.x, y: place?.y })
})

test.each([0, 400])(
  'what was wrong with a draft comes above the reply, and its text stays where it is read, %i px further down',
  async (distance) => {
    writeParagraphs(40)
    const news = 'Ask before you go on.'
    // The edit replaces the second paragraph, above the one that is being read. The warning adds
    // height above it as well, so the view has to make up for both.
    const edits = [{ passage: 'Reason 2 of 40.', text: 'Ask first.', reason: 'It is not so.', news }]
    // `number` counts the edits from 1, and "text" decides for the proposed text. With "passage",
    // as in a later test, the draft is kept and the warning is withdrawn.
    const word = { number: 1, right: 'text', reason: 'I see.', follows: null, settle: null }
    script.rewrite({ slot: 'B', phase: 'cross_check' }, (reply) => ({ ...reply, edits }))
    script.rewrite({ slot: 'A', phase: 'source_confirm' }, () => ({ words: [word] }))
    const checks = script.hold({ phase: 'cross_check' })
    await askReadingA()
    await scroll(distance)
    await expect.poll(() => stream.evaluate((element) => element.scrollTop)).toBe(distance)
    const read = card.getByText('Reason 15 of 40.')
    const place = async () => Math.round((await read.boundingBox())?.y ?? 0)
    const before = await place()
    checks.open()
    await card.getByText(`The draft was wrong. ${news}`).waitFor()
    await card.locator('.answer-page').getByText('Ask first.').waitFor()
    await room.answered()
    expect(Math.abs((await place()) - before)).toBeLessThan(2)
  },
)

test.each([0, 90, 400, -300])(
  'all that was wrong with a draft stands below the message written on it, and the answer to that one stays where it is read, %i px further down',
  async (distance) => {
    writeParagraphs(40)
    // Each warning repeats a phrase eight times, so the line that holds both needs several rows.
    // This is what the check for cut text further down depends on.
    const news = ['first', 'second'].map(
      (which) =>
        `Do not follow the ${which} reason: ${'it is not so, and '.repeat(8)}you could come to harm.`,
    )
    const edits = news.map((each, at) => ({ passage: `Reason ${at + 1} of 40.`, text: 'Ask.', news: each }))
    const word = { right: 'text', reason: 'I see.', follows: null, settle: null }
    script.rewrite({ slot: 'B', phase: 'cross_check', questionVersion: 1 }, (reply) => ({ ...reply, edits }))
    script.rewrite({ slot: 'A', phase: 'source_confirm' }, () => ({
      words: edits.map((_, at) => ({ ...word, number: at + 1 })),
    }))
    const checks = script.hold({ phase: 'cross_check' })
    await askReadingA()
    await checks.reached
    await room.send('And then?')
    const line = stream.locator('.since-read')
    await line.getByText('it is still being checked').waitFor()
    await card.getByText('Reason 40 of 40.').waitFor()
    // The arrival of the message has already moved the view, so the distances count from here and
    // not from the top.
    const start = await stream.evaluate((element) => element.scrollTop)
    await scroll(distance)
    await expect.poll(() => stream.evaluate((element) => element.scrollTop)).toBe(start + distance)
    const answers = stream.locator('.chat-answer')
    // Scrolling up by 300 leads back into the earlier answer, whose end is then what is read. The
    // other distances stay with the answer to the new message.
    const read = distance < 0 ? answers.first().getByText('Reason 38 of') : card.getByText('Reason 15 of')
    const place = async () => Math.round((await read.boundingBox())?.y ?? 0)
    const before = await place()
    checks.open()
    await line.getByText(news.join(' ')).waitFor()
    // The line and its children are cut if their content is higher than their box. One pixel is
    // allowed for rounding.
    const isCut = await line.evaluate((element) =>
      [element, ...element.children].some((each) => each.scrollHeight > each.clientHeight + 1),
    )
    expect([isCut, Math.abs((await place()) - before) < 2]).toEqual([false, true])
    await line.getByRole('button').click()
    await expect.poll(() => heightOf('.chat-answer .draft-faults')).toBe(12)
  },
)

test.each([0, 30, -20])(
  'a warning that is refuted leaves the draft further up, and the answer that is read stays in place, %i px further down',
  async (distance) => {
    writeParagraphs(40)
    const edits = [{ passage: 'Reason 2 of 40.', text: 'Ask.', news: 'Do not follow it.' }]
    const word = { number: 1, right: 'passage', reason: 'It is so.', follows: null, settle: null }
    script.rewrite({ slot: 'B', phase: 'cross_check', questionVersion: 1 }, (reply) => ({ ...reply, edits }))
    script.rewrite({ slot: 'A', phase: 'source_confirm' }, () => ({ words: [word] }))
    const checks = script.hold({ phase: 'cross_check' })
    // The answer to the warning is held separately, so that the warning is on screen before it is
    // refuted and the place can be measured with it still there.
    const words = script.hold({ phase: 'source_confirm' })
    await askReadingA()
    await checks.reached
    await room.send('And then?')
    await stream.getByText('it is still being checked').waitFor()
    await card.getByText('Reason 40 of 40.').waitFor()
    const start = await stream.evaluate((element) => element.scrollTop)
    await scroll(distance)
    await expect.poll(() => stream.evaluate((element) => element.scrollTop)).toBe(start + distance)
    checks.open()
    await words.reached
    const warning = stream.locator('.chat-answer').first().getByText('Do not follow it.')
    await warning.waitFor()
    const read = '.chat-summary p:nth-child(15)'
    const before = await heightOf(read)
    words.open()
    await warning.waitFor({ state: 'detached' })
    expect(Math.abs((await heightOf(read)) - before)).toBeLessThan(2)
  },
)

test('a short answer makes way for what was wrong with a draft, as far as its message would leave the view', async () => {
  writeParagraphs(2)
  const news = `Do not follow it: ${'it is not so, and '.repeat(12)}you could come to harm.`
  const edits = [{ passage: 'Reason 1 of 2.', text: 'Ask.', news }]
  const word = { number: 1, right: 'text', reason: 'I see.', follows: null, settle: null }
  script.rewrite({ slot: 'B', phase: 'cross_check' }, (reply) => ({ ...reply, edits }))
  script.rewrite({ slot: 'A', phase: 'source_confirm' }, () => ({ words: [word] }))
  const checks = [1, 2].map((questionVersion) => script.hold({ phase: 'cross_check', questionVersion }))
  // The second seat makes a first answer in version 1 and a response in version 2, hence the two
  // phases. Holding it before its first word leaves seat A's text as the draft that is read.
  const others = [1, 2].map((n) => script.hold({ slot: 'B', phase: n === 1 ? 'initial' : 'respond' }, 0))
  // Waits for A's draft, then lets the other seat answer, then waits for the check of that turn to
  // begin. The same index picks the gates of one version, 0 for the first.
  const draftOfA = async (turn: number) => {
    await card.getByText('Reason 2 of 2.').waitFor()
    others[turn]?.open()
    await checks[turn]?.reached
  }
  await room.ask(storyIn('en').question)
  await draftOfA(0)
  await room.send('And then?')
  await expect.poll(() => heightOf('.bubble')).toBe(24)
  await draftOfA(1)
  checks[0]?.open()
  await stream.locator('.since-read').getByText(news).waitFor()
  expect(await heightOf('.bubble')).toBe(24)

  // Scrolling up by 30 moves the message from 24 to 54. The warning may push the short answer's
  // message back by those 30 pixels, but no further, and so it ends at 24 again.
  await scroll(-30)
  await expect.poll(() => heightOf('.bubble')).toBe(54)
  checks[1]?.open()
  await card.locator('.draft-faults').getByText(news).waitFor()
  await room.answered()
  expect(await heightOf('.bubble')).toBe(24)
})

test('after a stop the way on comes into view, also when the answer before was read to its end', async () => {
  writeParagraphs(40)
  const checks = script.hold({ phase: 'cross_check' })
  await room.send('Once more.')
  await checks.reached
  await stopAndSeeWayOn()
})

test('after a stop the way on comes into view, though the browser has made up for what went from above', async () => {
  writeParagraphs(20)
  const draft = script.hold({ slot: 'B', phase: 'initial' })
  const checks = script.hold({ phase: 'cross_check' })
  await room.ask(storyIn('en').question)
  await card.getByText('Reason 20 of 20.').waitFor()
  await room.send('And in winter?')
  await room.button('Interrupt now').waitFor()
  // The message was sent while the second seat was still writing, so it waited below the draft.
  // Opening the gate now lets its turn begin, and what stood above goes before the stop is
  // pressed.
  draft.open()
  await checks.reached
  await stopAndSeeWayOn()
})

test('after a stop the way on comes into view, also when an earlier question was left scrolled up', async () => {
  // This scrolls the conversation that is about to be left. Its position must not be carried over
  // to the new question.
  await scroll(-300)
  writeParagraphs(20)
  const checks = script.hold({ phase: 'cross_check' })
  await room.ask(storyIn('en').question)
  await checks.reached
  await stopAndSeeWayOn()
})

test('a deep answer that a stop has left is read from its beginning, though the way on is far below', async () => {
  const analysis = Array.from({ length: 40 }, (_, place) => `Step ${place + 1} of 40.`).join('\n\n')
  script.reset()
  script.rewrite({ phase: 'initial' }, (reply) => ({ ...reply, analysis }))
  const checks = script.hold({ phase: 'cross_check' })
  await room.ask(storyIn('en').question, 'Deep')
  await checks.reached
  await room.button('Stop').click()
  await room.button('Continue checking').waitFor()
  await card.getByText('Step 40 of 40.').waitFor()
  // The way on lies below 40 steps of analysis, so leading the view there would move the beginning
  // of the answer out above the top, and the height would be negative.
  const height = await heightOf('.chat-summary p:first-child')
  expect(height > 0 && height < 200).toBe(true)
})

test('a message comes to the top once both AIs have answered the one before, and stays there while that draft is settled', async () => {
  writeParagraphs(12)
  const text = `Reason 3, at greater length: ${'it goes on and on. '.repeat(10)}`
  const edits = [{ passage: 'Reason 3 of 12.', text, reason: 'I know it so.' }]
  script.rewrite({ phase: 'cross_check', questionVersion: 1 }, (reply) => ({ ...reply, edits }))
  // Three gates let the turns be seen one at a time. `draft` ends the first answers and gives the
  // waiting message its turn, `checks` then changes the draft above it, and `answers` finishes the
  // reply.
  const checks = script.hold({ slot: 'B', phase: 'cross_check', questionVersion: 1 })
  const draft = script.hold({ slot: 'B', phase: 'initial' })
  const answers = script.hold({ phase: 'respond' })
  await room.ask(storyIn('en').question)
  await card.getByText('Reason 12 of 12.').waitFor()

  const isAtTop = async () => Math.abs((await heightOf('.bubble')) - 24) < 3
  await room.send('And in winter?')
  await room.button('Interrupt now').waitFor()
  expect(await isAtTop()).toBe(false)
  draft.open()
  await answers.reached
  await room.button('Interrupt now').waitFor({ state: 'detached' })
  expect(await isAtTop()).toBe(true)
  // The third paragraph of the draft above now becomes much longer. The message has to stay at the
  // top although the text before it grows.
  checks.open()
  await stream.getByText('Reason 3, at greater length').first().waitFor()
  expect(await isAtTop()).toBe(true)
  answers.open()
  await room.answered()
  await room.line.waitFor()
  expect(await isAtTop()).toBe(true)
})

test.each([
  ['before the first word', 0, 0],
  ['in the middle of a long draft', 0.35, 0],
  ['in the middle of a long draft, by somebody who then reads further up', 0.35, -1000],
])(
  'what is being written stays in view above a message, whose turn leads there unless its sender has scrolled: %s',
  async (_, written, distance) => {
    writeParagraphs(40)
    await room.ask(storyIn('en').question)
    await room.answered()
    // The first gate keeps the version from writing a word, and the second lets seat A get as far
    // as the row says. Both have to be opened before the turn can pass to the next message.
    const drafts = script.hold({ questionVersion: 2 }, 0)
    const draft = script.hold({ slot: 'A', questionVersion: 2 }, written)
    const answers = script.hold({ questionVersion: 3 })
    await room.send('Once more.')
    await draft.reached
    if (written > 0) await draftBegun()
    await room.send('For 6 people.')
    // A missing box counts as 0, and the comparison below then fails, because the button has to
    // lie above 0 and above the composer.
    const { y: end = 0 } = (await room.button('Interrupt now').boundingBox()) ?? {}
    const { y: edge = 0 } = (await room.composer.boundingBox()) ?? {}
    expect([(await heightOf('[data-caret]')) > 0, end > 0 && end < edge]).toEqual([true, true])

    const read = stream.getByText('Reason 30 of 40.').first()
    const place = async () => Math.round((await read.boundingBox())?.y ?? 0)
    const before = await place()
    await scroll(distance)
    // Scrolling up moves the text down: a distance of -1000 puts the paragraph 1000 pixels lower
    // than before.
    await expect.poll(place).toBe(before - distance)
    for (const gate of [draft, drafts]) gate.open()
    await answers.reached
    await room.button('Interrupt now').waitFor({ state: 'detached' })
    // Whoever has not scrolled is led to the message when its turn begins. Whoever has scrolled
    // keeps the paragraph where it was.
    if (distance === 0) await expect.poll(() => heightOf('.bubble')).toBe(24)
    else expect(await place()).toBe(before - distance)
    answers.open()
    await room.answered()
  },
)

test('whoever has scrolled to the message that waits is led to its answer too', async () => {
  writeParagraphs(40)
  await room.ask(storyIn('en').question)
  await room.answered()
  // Neither this gate nor the next is opened in this test. The held calls are ended by "Interrupt
  // now", which gives the waiting message its turn.
  script.hold({ questionVersion: 2 }, 0)
  const draft = script.hold({ slot: 'A', questionVersion: 2 }, 0.35)
  await room.send('Once more.')
  await draft.reached
  await draftBegun()
  await room.send('For 6 people.')
  // Until it is drawn, the message before it is the last one.
  await stream.getByText('For 6 people.').waitFor()
  const sent = await heightOf('.bubble')
  // The first scroll moves the message 90 pixels down, and the second brings it back. The user has
  // then scrolled, but stands at the message again, and is led on all the same.
  for (const distance of [-90, 90]) {
    await scroll(distance)
    await expect.poll(() => heightOf('.bubble')).toBe(distance < 0 ? sent + 90 : sent)
  }
  await room.button('Interrupt now').click()
  await expect.poll(() => heightOf('.bubble')).toBe(24)
  await room.answered()
})

test('a message that a stop holds back waits below the way on, and comes to the top once it is answered', async () => {
  writeParagraphs(12)
  // This gate stays shut, and the stop ends the held call. Since it takes one call only, the new
  // call after "Continue checking" passes.
  script.hold({ slot: 'B', phase: 'initial', times: 1 })
  await room.ask(storyIn('en').question)
  await card.getByText('Reason 12 of 12.').waitFor()
  await room.send('And in winter?')
  await room.button('Interrupt now').waitFor()
  await room.button('Stop').click()
  const wayOn = room.button('Continue checking')
  await expect.poll(async () => (await wayOn.boundingBox())?.y ?? 0).toBeGreaterThan(46)
  // At the top it would stand at 24. More than 100 shows that it still waits below the answer and
  // the way on.
  expect(await heightOf('.bubble')).toBeGreaterThan(100)
  await page.reload()
  await wayOn.waitFor()
  await expect.poll(() => heightOf('.chat-summary p:first-child')).toBeLessThan(120)

  await wayOn.click()
  await expect.poll(() => heightOf('.bubble')).toBe(24)
  await room.answered()
})

test('a message that waits leaves whoever has scrolled up to read in place when its turn begins', async () => {
  writeParagraphs(40)
  await room.ask(storyIn('en').question)
  await room.answered()
  const answers = script.hold({ phase: 'respond', questionVersion: 2 })
  await room.send('And in winter?')
  await answers.reached
  await room.send('And in summer?')
  await room.button('Interrupt now').waitFor()
  const top = () => stream.evaluate((element) => element.scrollTop)
  // The draft still grows above the message, and the browser makes up for that.
  await expect.poll(() => scroll(-100_000).then(top)).toBe(0)

  // Set before the current answers are let go, so that the next turn can begin but write nothing.
  // The position is then measured at the change of turns itself.
  const next = script.hold({ phase: 'respond', questionVersion: 3 })
  answers.open()
  await next.reached
  await room.button('Interrupt now').waitFor({ state: 'detached' })
  expect(await top()).toBe(0)
  next.open()
  await room.answered()
})

test('a message can name a proposal by the number on screen, and both seats know which one it is', async () => {
  // The rewritten paragraphs of earlier tests have to go, because this test needs the proposals of
  // the story's own answer.
  script.reset()
  const { send, answered, ask: askInRoom } = room
  await askInRoom(storyIn('en').question, 'Deep')
  await answered()
  // The proposal is found by its text, and the number drawn beside it is checked after that. The
  // message names the number alone, so the title in the reply shows that it was matched to the
  // right proposal.
  const second = card.locator('.plan', { hasText: 'Get two surveyed quotes' })
  await textOf(second.locator('.item-number')).toBe('2')

  await send('Write out proposal 2.')
  await card.getByText('version 2').waitFor()
  await answered()
  // The conclusion may still be being typed.
  await card.locator('.answer-page', { hasText: 'Get two surveyed quotes - A survey settles' }).waitFor()
})
