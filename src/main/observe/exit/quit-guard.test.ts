/*
 * Checks both directions of the exchange with the native guard: exit records of earlier runs
 * become log entries and at most one notice, and notifications to the guard go out on macOS only.
 * `runEndedIn` builds a run's summary by hand, and `report` passes dependencies that collect what
 * they are given. Each call of `report` also asserts that the logged exits equal the returned
 * ones.
 */
import { expect, test } from 'vitest'
import type { LastBreathSummary } from './last-breath'
import { announceStartupComplete, nameQuitGuardTraceFile, reportPreviousGuardExits } from './quit-guard'

function runEndedIn(phase: string): LastBreathSummary {
  // `waitedMs` is a string and `sinceLaunchMs` is absent; both must come out as 0.
  const exit = { event: 'native.quit_guard_exit', pid: 7, ts: 5, phase, waitedMs: '9', exitCode: 92 }
  // Every plain object inherits `constructor`, so only a check for own keys rejects this phase.
  // The search must then go on to the next record.
  const unknownPhase = { event: 'native.quit_guard_exit', phase: 'constructor' }
  const records = [{ event: 'app.quit' }, unknownPhase, exit]
  return { file: '', pid: 7, startedAt: 1, verdict: 'narrated', records, torn: [] }
}

function report(phases: readonly string[], language: 'en' | 'zh') {
  const logged: unknown[] = []
  const notices: string[] = []
  const deps = {
    log: (exit: unknown) => void logged.push(exit),
    language: () => language,
    notify: (body: string) => void notices.push(body),
  }
  const exits = reportPreviousGuardExits(phases.map(runEndedIn), deps)
  expect(logged).toEqual(exits)
  return { exits, notices }
}

test('every exit is logged, and the last one with a notice is shown', () => {
  const { exits, notices } = report(['startup', 'unheard', 'running', 'setup'], 'en')
  expect(exits.map(({ phase }) => phase)).toEqual(['startup', 'running', 'setup'])
  expect(exits[1]).toEqual({ pid: 7, ts: 5, phase: 'running', waitedMs: 0, sinceLaunchMs: 0, exitCode: 92 })
  // `setup` is the last exit but has no notice, so the text for `running`, the one before it, is
  // shown.
  expect(notices).toEqual([
    'Last time, Palimore stopped responding and was closed automatically. Questions that were running are listed so you can resume them.',
  ])
  expect(report(['startup'], 'zh').notices).toEqual([
    '上次启动耗时过长，已被自动中止。详细信息见日志文件夹。',
  ])
  expect(report(['terminate'], 'en').notices).toEqual([])
})

test('the guard is told on macOS only, and a failure is an answer', () => {
  const posted: unknown[] = []
  const localNotifications = { post: (...notification: unknown[]) => void posted.push(notification) }
  const mac = { app: { platform: 'darwin' as const }, localNotifications }
  expect(nameQuitGuardTraceFile(mac, '/logs/file')).toBe(true)
  expect(announceStartupComplete(mac)).toBe(true)
  expect(posted).toEqual([
    ['KestraneQuitGuardTracePath', { path: '/logs/file' }],
    ['KestraneQuitGuardStartupComplete', {}],
  ])
  const broken = {
    post: () => {
      throw new Error('no')
    },
  }
  // In order: no file to name, another platform, a shell without local notifications, and a post
  // that throws.
  expect([
    nameQuitGuardTraceFile(mac, null),
    announceStartupComplete({ ...mac, app: { platform: 'linux' } }),
    announceStartupComplete({ app: mac.app }),
    announceStartupComplete({ ...mac, localNotifications: broken }),
  ]).toEqual([false, false, false, false])
})
