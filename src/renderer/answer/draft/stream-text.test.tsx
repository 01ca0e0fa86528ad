/*
 * Pushes draft frames through a test bridge, and checks what the frame store keeps and what
 * ChatStreamText types from it. A scripted QuestionRun supplies the view and the version, while
 * `write` supplies text that streams beyond them. Frames reach the page by themselves through the
 * hook, but a change in the run shows only after another call of `show`. Letters are typed as
 * `ticks` moves the faked clock, so a test can name the exact text that stands there.
 */
import { randomUUID } from 'node:crypto'
import { act, render, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { QuestionRun } from '../../../../test/support/questions/question-run'
import { bridgeUnderTest } from '../../../../test/support/window/page-bridge'
import type { Summary } from '../../../shared/question/answer/first-answer'
import type { DraftFrame } from '../../../shared/question/events'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { DEFAULT_CHAT_SEATS } from '../../../shared/seats/chat-seats'
import '../../texts/i18n'
import type { VerdictLead } from '../model/verdict'
import { acceptFrame, MAX_QUESTIONS, revealKey, revealOf, setReveal, useDraftFrames } from './frame-store'
import { targetText } from './reveal'
import { ChatStreamText } from './stream-text'

const main = bridgeUnderTest()
// The date is faked along with the interval, since the pace is reckoned from Date.now(). Other
// timers stay real.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] }))
afterEach(() => void vi.useRealTimers())

/**
 * One tick is 50 ms, as in REVEAL_TICK_MS. A fraction is allowed: 0.8 is 40 ms, too short for a
 * tick of its own.
 */
const ticks = (count: number) => act(() => void vi.advanceTimersByTime(count * 50))

function frameOf(questionId: string, seq: number, lead: string, more: Partial<DraftFrame> = {}): DraftFrame {
  const summary = { lead, points: [] }
  return {
    questionId,
    questionVersion: 1,
    slot: 'A',
    phase: 'initial',
    call: 1,
    seq,
    at: seq,
    summary,
    ...more,
  }
}

/** A question whose seats are both writing, and its streamed text on the page. */
async function writing() {
  // Reveals are stored by question outside the components, so a fresh id keeps one test from going
  // on with the text of another.
  const questionId = randomUUID()
  const run = new QuestionRun({ questionId })
  const gates = { A: run.script.hold({ slot: 'A' }), B: run.script.hold({ slot: 'B' }) }
  let seq = 0
  const page = render(null)
  return {
    run,
    gates,
    page: page.container,
    // The same key renders the mounted component again; another key mounts a new one, which has
    // only the store to go on from.
    show(chosen?: VerdictLead, key = 'first', live = true) {
      const view = run.view()
      page.rerender(
        <ChatStreamText key={key} view={view} version={run.version} live={live} chosen={chosen} />,
      )
    },
    // Both seats share one count, and it is added to the time as well, so a later write is later
    // even while the run's clock stands still.
    write(slot: SeatSlot, lead: string, points: Summary['points'] = []) {
      seq += 1
      const more = { slot, summary: { lead, points }, at: run.clock.now() + seq }
      return main.push('chat.stream', frameOf(questionId, seq, lead, more))
    },
  }
}

function chosenOf(run: QuestionRun): VerdictLead {
  const summary = run.version.summaryStreams?.A
  if (summary === undefined) throw new Error('Seat A has streamed nothing')
  return { slot: 'A', summary, checked: false }
}

describe('the store', () => {
  it('drops overtaken frames and waits, and wipes both seats at a new version', async () => {
    // One question is read at two versions: place 0 of the result is version 1, place 1 is version
    // 2.
    const { result } = renderHook(() => [useDraftFrames('q', 1), useDraftFrames('q', 2)])
    await main.push('chat.stream', frameOf('q', 4, ''))
    await main.push('chat.stream', frameOf('q', 5, 'b', { slot: 'B' }))
    await main.push('chat.stream', frameOf('q', 6, 'a'))
    await main.push('chat.stream', frameOf('q', 7, 'bb', { slot: 'B' }))
    const [held] = result.current
    // The empty frame 4 does not count as a beginning, so A began at 6, after B. The second frame
    // of B leaves its 5 as it was.
    expect(held?.firstAt).toEqual({ A: 6, B: 5 })

    // Had the 99 of this wait been kept as the last number, frame 8 below would be dropped as
    // overtaken.
    await main.push('chat.stream', { ...frameOf('q', 99, 'wait'), kind: 'waiting', ms: 1 })
    await main.push('chat.stream', frameOf('q', 7, 'same seq', { questionVersion: 2 }))
    expect(result.current[0]).toBe(held)

    await main.push('chat.stream', frameOf('q', 8, 'new', { questionVersion: 2 }))
    // The number is higher, but the version is older than the one held.
    await main.push('chat.stream', frameOf('q', 9, 'late'))
    expect(result.current[0]).toBeUndefined()
    expect(result.current[1]).toMatchObject({ seq: 8, firstAt: { A: 8 } })
    expect(result.current[1]?.bySlot.B).toBeUndefined()
  })

  it('takes the frames that count from 1 anew, in whatever order the seats wrote them', async () => {
    const { result } = renderHook(() => useDraftFrames('anew', 1))
    const push = (seq: number, at: number, slot: SeatSlot = 'A') =>
      main.push('chat.stream', frameOf('anew', seq, `${seq} at ${at}`, { at, slot }))
    // Frame 9 carries an earlier time than 8 and is still taken, since its number is higher. The
    // repeated 8 then changes nothing.
    await push(8, 50)
    await push(9, 40, 'B')
    await push(8, 50)
    expect(result.current?.seq).toBe(9)

    // The first one came while another question was open.
    await push(2, 70)
    // Number 2 is lower than 9, but its time 70 is later than those held, so the count began anew.
    // Frame 3 then gets in by its number, though 60 is before 70.
    await push(3, 60, 'B')
    expect(result.current?.bySlot).toMatchObject({ A: { seq: 2 }, B: { seq: 3 } })
  })

  it('forgets the question that was used longest ago', () => {
    const reveal = { shown: 0, text: '', arrivals: [], firstCharMs: null, live: true, seen: [], warnings: [] }
    for (const id of ['read#again', 'left']) setReveal(revealKey(id, 1), reveal)
    // Reading counts as use. With the others added there is one question more than MAX_QUESTIONS,
    // and without this line the one stored first would have to go.
    revealOf(revealKey('read#again', 1))
    for (let count = 1; count < MAX_QUESTIONS; count += 1) acceptFrame(frameOf(`other ${count}`, 1, 'a'))
    expect(revealOf(revealKey('left', 1))).toBeUndefined()
    expect(revealOf(revealKey('read#again', 1))).toBe(reveal)
  })
})

describe('the typed text', () => {
  it('stays with the seat that began first, until its call fails', async () => {
    const { run, gates, page, show, write } = await writing()
    // The failure is laid down before the start, but it comes only when the gate of B opens.
    run.script.fail({ slot: 'B' })
    await run.start()
    show()
    await write('B', 'Second seat')
    await write('A', 'First seat, with more to say')
    await ticks(3)
    // Eleven characters over 12 ticks need less than the least step of 2, so three ticks show 6 of
    // them.
    expect(page.textContent).toBe('Second')

    gates.B.open()
    await run.pass(0)
    show()
    expect(page.textContent).toBe('')
    await ticks(2)
    // The texts share no beginning, so typing starts from 0. The 28 characters take 28 / 12,
    // rounded up to 3, and then 25 / 11, again 3: six units, of which the last is a blank that is
    // not drawn.
    expect(page.textContent).toBe('First')
  })

  it('does not bring back the draft of a seat that was replaced', async () => {
    const { run, page, show, write } = await writing()
    await run.start()
    show()
    await write('A', 'Cut short')
    await ticks(2)
    run.engine.stop()
    await run.pass(1_000)
    run.switchSeat('A', DEFAULT_CHAT_SEATS.deep.A)
    void run.engine.continueCheck()
    await run.pass(0)
    show()
    // Long enough to type all of "Cut short" again, so an empty page means that the draft is gone,
    // not that it is slow.
    await ticks(9)
    expect(page.textContent).toBe('')
    await write('A', 'Afresh')
    await ticks(9)
    expect(page.textContent).toBe('Afresh')
  })

  it('goes on through frames that come faster than its ticks, a rewritten word and a new mount', async () => {
    const { run, page, show, write } = await writing()
    await run.start()
    show()
    // Ten frames 40 ms apart make 400 ms, which is 8 ticks of 2 units. The 16 units include the
    // four stars, so 12 letters and blanks are seen. A timer restarted by each frame would never
    // have fired.
    for (let count = 0; count < 10; count += 1) {
      await write('A', `**Yes** it is warm${'!'.repeat(count)}`)
      await ticks(0.8)
    }
    expect(page.textContent).toBe('Yes it is wa')
    await write('A', '**Yes** it is cold')
    // Both texts share 14 units, up to the blank before the changed word, and the count falls back
    // from 16 to there.
    expect(page.textContent).toBe('Yes it is')
    show(undefined, 'second')
    // The last four letters take two ticks. Then nothing is behind and the timer is cleared, but
    // the caret stays, as the reply has not landed.
    await ticks(2)
    expect(page.textContent).toBe('Yes it is cold')
    expect(vi.getTimerCount()).toBe(0)
    expect(page.querySelector('p[data-caret]')).not.toBeNull()
  })

  it('shows what was streamed before at once, and hands over when the answer has landed', async () => {
    const { run, gates, page, show, write } = await writing()
    await run.start()
    const chosen = chosenOf(run)
    const shown = () => Number(page.querySelector('.chat-stream-text')?.getAttribute('data-shown'))
    const saved = targetText(chosen.summary).length
    show(chosen)
    // No tick has passed: what the version already holds when the text is first drawn counts as
    // written before anybody looked.
    expect(shown()).toBe(saved)

    await write('A', chosen.summary.lead, [...chosen.summary.points, { heading: 'Also', text: 'this' }])
    await ticks(2)
    expect(page.querySelector('li:last-child[data-caret]')?.textContent).toBe('Also ')

    gates.A.open()
    await run.pass(0)
    show(chosen)
    expect(page.querySelector('.chat-stream-text')).toBeNull()
    expect(page.textContent).toContain(chosen.summary.lead)
    // The added point came in a frame only and is not in `chosen`, which is what stands once the
    // answer has landed.
    expect(page.textContent).not.toContain('Also')
  })

  it('is over as soon as nothing is written any more, and all that has come stands there', async () => {
    const { run, page, show, write } = await writing()
    await run.start()
    show()
    await write('A', 'Yes, it is warm enough for a walk.')
    await ticks(2)
    expect(page.textContent).not.toContain('walk')
    // Six of the 34 characters are typed by now. Without `live` the count is passed over and the
    // whole text is drawn, with no further tick.
    show(undefined, 'first', false)
    expect(page.textContent).toBe('Yes, it is warm enough for a walk.')
  })

  it('goes on where the reader was when a reply is written anew', async () => {
    const { run, page, show, write } = await writing()
    await run.start()
    const { summary, ...more } = chosenOf(run)
    show({ summary, ...more })
    const anew = { lead: `No. ${summary.lead}`, points: summary.points }
    // Set before `show`, so that the version itself holds the new text: a replaced text is shown
    // as far as the version has it, and only what frames add is typed.
    run.version.summaryStreams = { A: anew }
    show({ summary: anew, ...more })
    expect(page.textContent).toContain(anew.lead)
    await write('A', anew.lead, [...anew.points, { heading: 'Also', text: 'this' }])
    expect(page.textContent).not.toContain('Also')
  })

  it('draws a table only once its rule line is complete', async () => {
    const { run, page, show, write } = await writing()
    await run.start()
    show()
    await write('A', '| a | b |\n| --- | ---')
    // A full second, more than the 600 ms of catching up, so the count is at the end and only the
    // cut holds the table back.
    await ticks(20)
    expect(page.querySelector('table')).toBeNull()
    await write('A', '| a | b |\n| --- | --- |\n| 1 | 2 |')
    await ticks(20)
    expect(page.querySelector('table td')?.textContent).toBe('1')
  })
})
