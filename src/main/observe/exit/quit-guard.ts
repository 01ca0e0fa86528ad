/**
 * The native quit guard is a program beside this one that ends the main process when it hangs. It learns from
 * notifications where to write its exit record; the next start reads that record and tells the user.
 */
import { ownValue } from '../../../shared/basics/own-value'
import { PRODUCT_NAME } from '../../../shared/product'
import type { Language } from '../../../shared/question/vocabulary'
import type { Shell } from '../../../shell/shell'
import { attempt } from '../attempt'
import type { LastBreathSummary } from './last-breath'

const QUIT_GUARD_TRACE_PATH_NOTIFICATION = 'KestraneQuitGuardTracePath'
const QUIT_GUARD_STARTUP_COMPLETE_NOTIFICATION = 'KestraneQuitGuardStartupComplete'

/** The phases in which the guard ends a process, with the exit code that it gives the process then. */
const NATIVE_QUIT_GUARD_EXIT_CODES = Object.freeze({
  startup: 91,
  running: 92,
  terminate: 93,
  setup: 94,
} as const)

type QuitGuardPhase = keyof typeof NATIVE_QUIT_GUARD_EXIT_CODES

type QuitGuardExit = {
  readonly pid: number
  readonly ts: number
  readonly phase: QuitGuardPhase
  readonly waitedMs: number
  readonly sinceLaunchMs: number
  readonly exitCode: number
}

const NOTICES: Readonly<Partial<Record<QuitGuardPhase, Readonly<Record<Language, string>>>>> = Object.freeze({
  startup: {
    en: `Last time, ${PRODUCT_NAME} took too long to start and was stopped. Details are in the log folder.`,
    zh: '上次启动耗时过长，已被自动中止。详细信息见日志文件夹。',
  },
  running: {
    en: `Last time, ${PRODUCT_NAME} stopped responding and was closed automatically. Questions that were running are listed so you can resume them.`,
    zh: `上次运行时 ${PRODUCT_NAME} 长时间没有响应，已被自动关闭。当时正在回答的问题会列出来，你可以继续。`,
  },
})

/** Where the notifications go: the shell, or the part of it that is asked here. */
type NotificationSource = Pick<Shell, 'localNotifications'> & {
  readonly app: Pick<Shell['app'], 'platform'>
}

/** Tells the guard which file this run's records go to. Answers whether it was told. */
export function nameQuitGuardTraceFile(source: NotificationSource, file: string | null): boolean {
  return file !== null && post(source, QUIT_GUARD_TRACE_PATH_NOTIFICATION, { path: file })
}

/** Tells the guard that the start has ended. Answers whether it was told. */
export function announceStartupComplete(source: NotificationSource): boolean {
  return post(source, QUIT_GUARD_STARTUP_COMPLETE_NOTIFICATION, {})
}

function post(source: NotificationSource, name: string, userInfo: Readonly<Record<string, string>>): boolean {
  if (source.app.platform !== 'darwin' || source.localNotifications === undefined) return false
  try {
    source.localNotifications.post(name, userInfo)
    return true
  } catch {
    return false
  }
}

/** The guard's exit record of an earlier run, or null when the guard did not end it. */
export function nativeQuitGuardExit(run: Pick<LastBreathSummary, 'records'>): QuitGuardExit | null {
  for (const record of run.records) {
    const { event, phase } = record
    if (event !== 'native.quit_guard_exit' || !isQuitGuardPhase(phase)) continue
    const number = (name: string): number => {
      const value = ownValue(record, name)
      return typeof value === 'number' && Number.isFinite(value) ? value : 0
    }
    return {
      pid: number('pid'),
      ts: number('ts'),
      phase,
      waitedMs: number('waitedMs'),
      sinceLaunchMs: number('sinceLaunchMs'),
      exitCode: number('exitCode'),
    }
  }
  return null
}

function isQuitGuardPhase(value: unknown): value is QuitGuardPhase {
  return typeof value === 'string' && Object.hasOwn(NATIVE_QUIT_GUARD_EXIT_CODES, value)
}

type GuardExitReport = {
  readonly log: (exit: QuitGuardExit) => void
  readonly language: () => Language
  /** Shows one system notification, where the system has any. */
  readonly notify: (body: string) => void
}

/**
 * Logs every exit that the guard forced among earlier runs, and tells the user of the last one that has a
 * notice. Returns the exits. Never throws.
 */
export function reportPreviousGuardExits(
  runs: readonly LastBreathSummary[],
  deps: GuardExitReport,
): QuitGuardExit[] {
  const exits = runs.map(nativeQuitGuardExit).filter((exit) => exit !== null)
  for (const exit of exits) attempt(() => deps.log(exit))

  const notice = exits.map(({ phase }) => NOTICES[phase]).findLast((texts) => texts !== undefined)
  if (notice !== undefined) attempt(() => deps.notify(notice[deps.language()]))
  return exits
}
