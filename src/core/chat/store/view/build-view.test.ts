import { describe, expect, it } from 'vitest'
import { bareView } from '../../../../../test/support/questions/question-view'
import { sourceRecord } from '../../../../../test/support/questions/stand-in-sources'
import { crossCheck, firstAnswer } from '../../../../../test/support/questions/view-parts'
import type { Diagnostic } from '../../../../shared/question/diagnostic'
import type { SourceLayer } from '../../../../shared/question/sources'
import type { PhaseRow, TimingWindow } from '../../../../shared/question/timing'
import type { VersionState } from '../../../../shared/question/version-state'
import type { RunStatus, SeatSlot } from '../../../../shared/question/vocabulary'
import { latestFailure } from '../../../../shared/rules/seat-failures'
import { INVALID_REPLY_DETAIL } from '../../../../shared/seats/seat-failure-detail'
import { newVersionState } from '../../version/version-state'
import { sourceViews } from './build-view'
import { failureOf } from './failure'
import { runView } from './run-view'
import { questionTitle } from './titles'

const version = (more: Partial<VersionState>): VersionState => ({
  ...newVersionState(bareView().snapshot, 'A'),
  ...more,
})

describe('questionTitle', () => {
  it.each([
    ['😀'.repeat(40), '😀'.repeat(40)],
    ['😀'.repeat(41), `${'😀'.repeat(40)}…`],
    [' one\n\u3000two\t', 'one two'],
    [`short${' '.repeat(40)}`, 'short…'],
    [`${'a'.repeat(39)} b`, `${'a'.repeat(39)} …`],
  ])('of %j', (question, title) => {
    expect(questionTitle(question)).toBe(title)
  })
})

describe('runView', () => {
  const row = (slot: SeatSlot, endedAt: number | null, more: Partial<PhaseRow> = {}): PhaseRow => ({
    slot,
    phase: 'respond',
    questionVersion: 2,
    startedAt: 10,
    firstTokenAt: null,
    firstUsefulAt: null,
    endedAt,
    outcome: endedAt === null ? 'running' : 'completed',
    abortRequestedAt: null,
    consumedAfterAbortMs: null,
    identity: null,
    usage: [],
    turns: [],
    ...more,
  })
  const window = (startedAt: number, finalStableAt: number | null = null): TimingWindow => ({
    questionVersion: 2,
    startedAt,
    firstUsefulAt: null,
    finalStableAt,
    endedAt: null,
  })
  const run = (status: RunStatus, phases: PhaseRow[], windows = [window(10)]) =>
    runView({ status, offers: [], questionVersion: 2, resumable: true }, { phases, windows, identities: [] })

  it("lands each seat with its first completed answer of this version, in the rows' order", () => {
    const others = [
      row('A', 11, { questionVersion: 1 }),
      row('A', 12, { outcome: 'failed' }),
      row('A', 13, { phase: 'cross_check' }),
    ]
    expect(run('running', [...others, row('A', 50), row('A', 20), row('B', 30)])).toMatchObject({
      landedAt: { A: 50, B: 30 },
      firstLanded: 'B',
    })
    expect(run('running', [row('B', 30), row('A', 30)]).firstLanded).toBe('A')
    expect(run('running', others).firstLanded).toBeNull()
  })

  it('has a phase only while it runs, and an end only afterwards', () => {
    const rows = [row('A', 20), row('B', null, { phase: 'cross_check' })]
    expect(run('running', rows)).toMatchObject({ phase: 'cross_check', startedAt: 10, endedAt: null })
    expect(run('interrupted', rows)).toMatchObject({ phase: null, endedAt: 20 })
  })

  it('takes its end from the last window, unless a restart cut that one', () => {
    const rows = [row('A', 99, { endedBy: 'app_restarted' }), row('B', 60, { startedAt: 50 })]
    expect(run('stopped_at_boundary', rows).endedAt).toBeNull()
    expect(run('stopped_at_boundary', rows, [window(10), window(50)]).endedAt).toBe(60)
    expect(run('committed', rows, [window(10, 70)]).endedAt).toBe(70)
  })
})

describe('failureOf', () => {
  const failed = (slot: SeatSlot, detail = 'down', code = 'seat_call_failed'): Diagnostic => ({
    code,
    slot,
    detail,
  })

  it.each<[string, Partial<VersionState>, object]>([
    [
      'both seats, the last one first',
      {
        diagnostics: [failed('A'), failed('B', 'x cause=quota resets=1790000000'), failed('A', '', 'other')],
      },
      {
        reason: 'both_failed',
        slots: ['B', 'A'],
        detail: 'x cause=quota resets=1790000000',
        resetsAt: 1_790_000_000_000,
      },
    ],
    [
      'an invalid reply, without its text',
      { diagnostics: [failed('A', 'what the model wrote', 'reply_invalid')] },
      { reason: 'seat_failed', slots: ['A'], detail: INVALID_REPLY_DETAIL },
    ],
    [
      'a long detail, cut',
      { diagnostics: [failed('B', 'x'.repeat(201))] },
      { reason: 'seat_failed', slots: ['B'], detail: `${'x'.repeat(200)}...` },
    ],
    [
      'no seat that was replaced since',
      { diagnostics: [failed('B')], seatDiagnosticStarts: { B: 1 } },
      { reason: 'internal', slots: [], detail: 'no_seat_diagnostic' },
    ],
    [
      'no seat that has answered since',
      { diagnostics: [failed('A'), failed('B'), failed('A')], initial: { A: firstAnswer('A') } },
      { reason: 'seat_failed', slots: ['B'], detail: 'down' },
    ],
    [
      'no seat that has checked since',
      {
        diagnostics: [failed('A'), failed('B')],
        initial: { A: firstAnswer('A'), B: firstAnswer('B') },
        crossChecks: { B: crossCheck('B') },
      },
      { reason: 'seat_failed', slots: ['A'], detail: 'down' },
    ],
    [
      'both seats, where neither could organise what they had checked',
      {
        diagnostics: [failed('A'), failed('B')],
        initial: { A: firstAnswer('A'), B: firstAnswer('B') },
        crossChecks: { A: crossCheck('A'), B: crossCheck('B') },
        checked: [],
      },
      { reason: 'both_failed', slots: ['B', 'A'], detail: 'down' },
    ],
  ])('names %s', (_, more, failure) => {
    expect(failureOf(version(more), 'failed')).toEqual(failure)
    expect(failureOf(version(more), 'stopped_at_boundary')).toBeNull()
  })

  it("finds a seat's latest failure from an index on", () => {
    const diagnostics = [failed('A', 'first'), failed('A', 'second'), failed('B')]
    expect([0, 1, 2].map((start) => latestFailure(diagnostics, 'A', start)?.detail)).toEqual([
      'second',
      'second',
      undefined,
    ])
  })
})

describe('sourceViews', () => {
  it('gives each page a clean title and its layer of the latest version that has one', () => {
    const layer = (sourceId: string, slot: SeatSlot): SourceLayer => ({
      sourceId,
      fetch: 'fetched',
      quotes: [],
      support: [],
      citedBy: [slot],
    })
    const records = [' A\u200b\ntitle ', ' \n', null].map((title, index) =>
      sourceRecord({ sourceId: `S${index + 1}`, title }),
    )
    const versions = [
      version({ sources: [layer('S1', 'A'), layer('S2', 'A')] }),
      version({ sources: [layer('S1', 'B')] }),
    ]

    expect(sourceViews(records, versions).map(({ record, layers }) => [record.title, layers])).toEqual([
      ['A title', layer('S1', 'B')],
      [null, layer('S2', 'A')],
      [null, null],
    ])
  })
})
