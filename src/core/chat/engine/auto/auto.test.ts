import { describe, expect, test } from 'vitest'
import { QuestionRun, type RunSetup } from '../../../../../test/support/questions/question-run'
import { TIER_HARD_CAP_MS } from '../../runner/budget'
import { resetsOf } from './auto-waiter'
import type { WaitKind, WaitRequest } from './wait-gate'

type Waiting = { request: WaitRequest; clear: () => void; onKind: (kind: WaitKind) => void }

function resuming(setup: RunSetup = {}) {
  const waits: Waiting[] = []
  const wait = (request: WaitRequest, signal: AbortSignal, onKind: Waiting['onKind']) =>
    new Promise<'clear' | 'aborted'>((resolve) => {
      signal.addEventListener('abort', () => resolve('aborted'))
      waits.push({ request, onKind, clear: () => resolve('clear') })
    })
  return { run: new QuestionRun({ ...setup, options: { autoResume: true, gate: { wait } } }), waits }
}

describe("a version that the window's cap cut", () => {
  test('goes on with less asked of it, and is laid out by the host at the third cut', async () => {
    const { run } = resuming({ tier: 'deep' })
    run.script.hold({ phase: 'incremental_review' })
    await run.start()
    for (const ms of [TIER_HARD_CAP_MS.deep, TIER_HARD_CAP_MS.deep, 5_000, TIER_HARD_CAP_MS.deep])
      await run.pass(ms)

    expect(run.view().versions[0]).toMatchObject({
      committed: true,
      notices: ['final_review_missing'],
      auto: { n: 3, rung: { incremental_review: 3 }, level: 'L1' },
    })
    expect(run.script.calls.at(-1)?.prompt).toContain('ran out of time twice')
  })

  test('pauses longer after each window in which nothing completed, until the user stops it', async () => {
    const { run } = resuming({ tier: 'single' })
    run.script.hold({})
    await run.start()
    for (const [index, pause] of [5_000, 15_000, 45_000, 120_000, 300_000, 300_000].entries()) {
      await run.pass(TIER_HARD_CAP_MS.single)
      await run.pass(pause - 1)
      expect(run.calls).toHaveLength(index + 1)
      await run.pass(1)
      expect(run.calls).toHaveLength(index + 2)
    }
    await run.pass(TIER_HARD_CAP_MS.single)
    run.engine.stop()
    await run.pass(0)
    expect(run.view().versions[0]).toMatchObject({ stoppedBy: 'user', auto: { idle: 7, userStopped: true } })
  })
})

describe('a version whose seats failed', () => {
  test('waits for the network before any quota, and goes on when the gate clears', async () => {
    const { run, waits } = resuming()
    run.script.fail({ slot: 'A', times: 2 }, 'unreachable')
    run.script.fail({ slot: 'B', times: 2 }, 'quota')
    await run.start()
    waits[0]?.onKind('auth')
    expect(run.view().versions[0]?.auto?.waiting).toMatchObject({ kind: 'auth', slots: ['A'] })
    for (const place of [0, 1]) {
      waits[place]?.clear()
      await run.pass(1)
    }

    const request = { kind: 'network', slots: ['A'], vendors: ['anthropic'], others: ['openai'] }
    expect(waits.map((wait) => wait.request)).toEqual([0, 1].map((tries) => ({ ...request, tries })))
    expect(run.view().run.status).toBe('committed')
    expect(run.version.auto?.waiting).toBeUndefined()
  })

  test('does not wait for what time cannot heal', async () => {
    const { run, waits } = resuming()
    run.script.fail({ slot: 'A' }, 'unreachable')
    run.script.fail({ slot: 'B' }, 'bad_key')
    expect((await run.engine.run()).status).toBe('failed')
    expect(waits).toEqual([])
  })

  test.each([
    ['user', 1],
    ['host', 2],
  ] as const)('waits again after a restart unless the user ended the wait: %s', async (by, count) => {
    const { run, waits } = resuming({ tier: 'single' })
    run.script.fail({}, 'quota')
    await run.start()
    run.engine.stop(by)
    await run.pass(0)
    expect(run.version).toMatchObject({ closedAs: 'stopped_at_boundary', stoppedIn: 'initial' })
    run.restart()
    await run.start()
    expect(waits).toHaveLength(count)
    expect(run.view().run.status).toBe(by === 'user' ? 'committed' : 'running')
  })

  test('believes a reset time for 40 days', () => {
    const detail = 'api turn failed (http_429) cause=quota resets=1803456000'
    expect(resetsOf(detail, 1_800_000_000_000)).toBe(1_803_456_000_000)
    expect(resetsOf(detail, 1_799_999_999_999)).toBeNull()
  })
})
