/** A version whose checks are in, and the real phase runner over seats that give the replies a test lines up. */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { parseInitialAnswer } from '../../../src/core/chat/answer/first/first-answer'
import { parseCrossCheck } from '../../../src/core/chat/checking/check-reading'
import type { OrganizeContext } from '../../../src/core/chat/organise/organize-context'
import { budgetFor } from '../../../src/core/chat/runner/budget'
import { PhaseRunner } from '../../../src/core/chat/runner/phase-runner'
import { TimingRecorder } from '../../../src/core/chat/runner/timing-recorder'
import { sleepOn } from '../../../src/core/chat/runner/waiting'
import { createSnapshot, type SnapshotInput } from '../../../src/core/chat/version/snapshot'
import { newVersionState } from '../../../src/core/chat/version/version-state'
import { voicesOf } from '../../../src/core/chat/version/voices'
import { sourceTextForSeat } from '../../../src/core/materials/fence/source-fence'
import type { ChatSeat } from '../../../src/core/seats/chat-seat'
import { completeIdentity } from '../../../src/core/seats/seat-identity'
import type { SeatRequest } from '../../../src/core/seats/seat-request'
import type { FirstAnswer } from '../../../src/shared/question/answer/first-answer'
import type { VersionState } from '../../../src/shared/question/version-state'
import type { QuestionTier, SeatSlot } from '../../../src/shared/question/vocabulary'
import { markClaims } from '../../../src/shared/rules/verdicts/claim-marks'
import { HandClock } from '../hand-clock'
import { SYNTHESIS_CONTEXT } from './checked-version'
import { REPLIES } from './sample-replies'
import { sourceRecord } from './stand-in-sources'

export function bakerySnapshot(tier: QuestionTier, more: Partial<SnapshotInput> = {}) {
  return createSnapshot({ question: SYNTHESIS_CONTEXT.userText, language: 'en', tier, web: 'on', ...more })
}

/** The deep answer has six claims, the quick one their first two. */
export function bakeryAnswer(slot: SeatSlot, tier: QuestionTier = 'deep'): FirstAnswer {
  const reply = tier === 'deep' ? REPLIES.deepInitial : REPLIES.quickInitial
  const { answer } = parseInitialAnswer(reply, slot, 1, budgetFor(tier), SYNTHESIS_CONTEXT)
  if (answer === null) throw new Error('the fixture does not read')
  return answer
}

/** A has found B's first claim right and its second wrong; none of the others was judged. */
export function checkedVersion(tier: 'quick' | 'deep'): VersionState {
  const [A, B] = [bakeryAnswer('A', tier), bakeryAnswer('B', tier)]
  const { check } = parseCrossCheck(
    REPLIES.deepCrossCheck,
    'A',
    'B',
    1,
    B.claims,
    new Set(['A.c3.v1']),
    budgetFor(tier),
    SYNTHESIS_CONTEXT.citable,
  )
  if (check === null) throw new Error('the fixture does not read')
  return {
    ...newVersionState(bakerySnapshot(tier), 'A'),
    initial: { A, B },
    crossChecks: { A: check },
    checked: [...markClaims(A, null), ...markClaims(B, check)],
  }
}

/** In the place of a reply: the seat says nothing until its call is cut. */
export const SILENCE = Symbol('silence')

export type DeskOptions = { readonly windowMs?: number; readonly nonce?: string; readonly page?: string }

/** One window. Each call takes the next of `replies`: an error is thrown, a function is asked with the request. */
export function organiserDesk(version: VersionState, replies: readonly unknown[], options: DeskOptions = {}) {
  const { windowMs = 600_000, nonce = '0123456789ab', page = 'Ovens from 250 a month.' } = options
  const clock = new HandClock()
  const budget = { ...budgetFor(version.snapshot.tier), hardCapMs: windowMs }
  const requests: SeatRequest[] = []
  let [stopped, interjected] = [false, false]

  const seat = (slot: SeatSlot): ChatSeat => ({
    slot,
    identity: () =>
      completeIdentity({ slot, displayName: slot, vendor: 'openai', requestedModelId: 'model' }),
    capabilities: () => ({ writesFiles: false, runsCommands: false, web: 'none', workspace: null }),
    async call(request, _marks, signal) {
      const reply = replies[requests.push(request) - 1]
      if (reply === SILENCE) return new Promise((_, reject) => signal.addEventListener('abort', reject))
      if (reply instanceof Error) throw reply
      return typeof reply === 'function' ? reply(request) : reply
    },
  })
  const runner = new PhaseRunner({
    seats: { A: seat('A'), B: seat('B') },
    timing: new TimingRecorder(clock.now),
    budget,
    now: clock.now,
    sleep: sleepOn(clock.after),
    interjected: () => interjected,
    stopped: () => stopped,
    captureIdentity: (_slot, asked) => () => asked.identity(),
    emit: () => {},
  })
  runner.openWindow()

  const seatText = sourceTextForSeat(sourceRecord({ sourceId: 'S1' }), page, undefined, nonce)
  const context: OrganizeContext = {
    runner,
    registry: {
      fenceNonce: nonce,
      seatSources: async () => [{ sourceId: 'S1', status: 'fetched', seatText }],
    },
    budget,
    citations: () => SYNTHESIS_CONTEXT,
    voices: (asked) => voicesOf(asked, []),
  }
  return {
    context,
    requests,
    /** Each call so far: the slot, the phase, and the mode and shape where the request has them. */
    asked: () =>
      requests.map(({ slot, phase, mode, synthesisShape }) =>
        [slot, phase, mode, synthesisShape].filter(Boolean).join(' '),
      ),
    async pass(ms: number) {
      await nextTurn()
      clock.advance(ms)
      await nextTurn()
    },
    async message() {
      await nextTurn()
      interjected = true
      runner.interrupt('soft')
    },
    async stop() {
      await nextTurn()
      stopped = true
      runner.stop()
    },
  }
}

/** The version's diagnostics whose code begins so, each as its code and its detail. */
export function noted(version: Pick<VersionState, 'diagnostics'>, prefix = ''): string[] {
  return version.diagnostics
    .filter(({ code }) => code.startsWith(prefix))
    .map(({ code, detail }) => `${code} ${detail}`)
}
