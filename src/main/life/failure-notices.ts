/**
 * The two boxes that tell the user why the application ends: it could not start, or it met an unexpected
 * error. They take the system's language, since the settings may be what failed.
 */
import { messageOf } from '../../shared/basics/message-of'
import { PRODUCT_NAME } from '../../shared/product'
import type { Language } from '../../shared/question/vocabulary'
import { desktop } from '../desktop'

const NAME = PRODUCT_NAME

const TEXTS = Object.freeze({
  en: {
    startupTitle: `${NAME} could not start`,
    settings: `The settings file could not be read (it may be damaged). Move or delete {{settingsPath}}, then open ${NAME} again; your questions are not affected.`,
    database_newer: `This data was last opened by a newer version of ${NAME}. Install that version or a newer one to open it.`,
    user_data: `${NAME} cannot write into its data folder {{userData}}. Check who may write there and whether the disk is full, then open ${NAME} again.`,
    other: `${NAME} could not start because of an unexpected error.`,
    logs: 'Details are in the log folder: {{path}}',
    fatalTitle: `${NAME} has to close`,
    fatal: `${NAME} hit an unexpected error and has to close. Running questions were stopped; the next time you open ${NAME} they are listed so you can resume them.`,
  },
  zh: {
    startupTitle: `${NAME} 无法启动`,
    settings: `设置文件无法读取（可能已损坏）。请把 {{settingsPath}} 移走或删除，然后重新打开 ${NAME}；你提过的问题不受影响。`,
    database_newer: `这份数据上次由更新版本的 ${NAME} 打开过。请安装该版本或更新的版本后再打开。`,
    user_data: `${NAME} 无法写入数据文件夹 {{userData}}。请检查该文件夹的写入权限和磁盘剩余空间，然后重新打开 ${NAME}。`,
    other: `${NAME} 因意外错误无法启动。`,
    logs: '详细信息见日志文件夹：{{path}}',
    fatalTitle: `${NAME} 需要关闭`,
    fatal: `${NAME} 遇到意外错误，需要关闭。正在回答的问题已停止；下次打开 ${NAME} 时会列出它们，你可以继续。`,
  },
} satisfies Record<Language, Record<string, string>>)

export type FailureNoticeDeps = {
  /** Ends the process at once. */
  readonly exit: (code: number) => void
  readonly locale: () => string
  readonly logDirectory: string
  readonly settingsPath: string
  readonly userData: string
  /** Ends the processes that this application started and that would outlive it; answers how many. */
  readonly terminateOwnedProcesses: () => number
  readonly record: (reason: string, detail?: Readonly<Record<string, unknown>>) => void
  /** Whether a box can be shown. */
  readonly interactive: () => boolean
}

type StartupFailureKind = 'settings' | 'database_newer' | 'user_data' | 'other'

function startupFailureKind(error: unknown): StartupFailureKind {
  const message = messageOf(error)
  if (message.startsWith('SettingsInvalid')) return 'settings'
  if (message.startsWith('Unsupported database schema version')) return 'database_newer'
  if (message.startsWith('UserDataUnwritable')) return 'user_data'
  return 'other'
}

/** Tells the user that the application could not start, and ends the process with code 1. */
export function reportStartupFailure(error: unknown, deps: FailureNoticeDeps): void {
  const kind = startupFailureKind(error)
  deps.record('startup failed', { kind, error: messageOf(error) })
  showNotice(deps, (texts) => ({
    title: texts.startupTitle,
    text: texts[kind]
      .replace('{{settingsPath}}', () => deps.settingsPath)
      .replace('{{userData}}', () => deps.userData),
    // Where nothing can be written there is no log either.
    logged: kind !== 'user_data',
  }))
  deps.exit(1)
}

/** Tells the user that an unexpected error ends the application; the caller ends the process. */
export function reportFatalExit(deps: FailureNoticeDeps): void {
  showNotice(deps, (texts) => ({ title: texts.fatalTitle, text: texts.fatal }))
}

function showNotice(
  deps: FailureNoticeDeps,
  choose: (texts: (typeof TEXTS)[Language]) => {
    readonly title: string
    readonly text: string
    readonly logged?: boolean
  },
): void {
  try {
    deps.terminateOwnedProcesses()
  } catch {
    // The notice matters more than a process that would not end.
  }
  const texts = TEXTS[deps.locale().toLowerCase().startsWith('zh') ? 'zh' : 'en']
  if (!deps.interactive()) return
  const { title, text, logged = true } = choose(texts)
  const logs = texts.logs.replace('{{path}}', () => deps.logDirectory)
  try {
    desktop().dialogs.showErrorBox(title, logged ? `${text}\n\n${logs}` : text)
  } catch {
    // The exit initiator already stands in the log.
  }
}
