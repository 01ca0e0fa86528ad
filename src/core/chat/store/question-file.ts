/** Where the file of a question lies, and the ways to read it. No reading throws for what is on disk. */
import { closeSync, constants, fstatSync, openSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { errorCode } from '../../../shared/basics/error-code'
import { isRecord } from '../../../shared/basics/is-record'
import { parseJson } from '../../../shared/basics/parse-json'
import type { QuestionView } from '../../../shared/question/view'
import { assertId, isChatQuestionId } from './question-id'

export const CHAT_DIRECTORY = 'chat'
export const QUESTION_FILE = 'question.json'

/** "absent" is for a file that does not exist and for nothing else: sync takes it as a deletion. */
export type QuestionReadOutcome =
  | { readonly state: 'absent' }
  | { readonly state: 'unreadable'; readonly errorKind: string }
  | { readonly state: 'view'; readonly view: QuestionView }

export type QuestionFileStat = { readonly mtimeMs: number; readonly size: number }

export type QuestionWithStat = { readonly view: QuestionView; readonly stat: QuestionFileStat }

export class ChatWriteError extends Error {
  constructor(
    /** True: the new file is in place but may not survive a loss of power. False: the old one is untouched. */
    readonly installed: boolean,
    cause: unknown,
  ) {
    super(installed ? 'chat_snapshot_installed_durability_unknown' : 'chat_snapshot_not_installed', { cause })
  }
}

export function questionFilePath(root: string, questionId: string): string {
  assertId(questionId)
  return join(root, questionId, QUESTION_FILE)
}

/** The names in the root that have the form of an id. */
export function questionIdsIn(root: string): string[] {
  try {
    return readdirSync(root).filter(isChatQuestionId)
  } catch {
    // There is no root before the first question.
    return []
  }
}

export function readQuestion(root: string, questionId: string): QuestionReadOutcome {
  const path = questionFilePath(root, questionId)
  try {
    return parseQuestion(readRegularFile(path).text, questionId)
  } catch (error) {
    const code = errorCode(error) ?? ''
    if (code === 'ENOENT') return { state: 'absent' }
    return { state: 'unreadable', errorKind: /^[A-Z0-9_]+$/.test(code) ? code : 'readFailed' }
  }
}

export function readQuestionWithStat(root: string, questionId: string): QuestionWithStat | null {
  try {
    const { text, stat } = readRegularFile(questionFilePath(root, questionId))
    const outcome = parseQuestion(text, questionId)
    return outcome.state === 'view' ? { view: outcome.view, stat } : null
  } catch {
    // Callers that need the reason ask `readQuestion`.
    return null
  }
}

/** Both through one descriptor, so that a replacement in between cannot pair the stat with another content. */
function readRegularFile(path: string): { readonly text: string; readonly stat: QuestionFileStat } {
  // Opening a named pipe, and reading one or a device, would wait for ever.
  const file = openSync(path, constants.O_RDONLY | constants.O_NONBLOCK)
  try {
    const stats = fstatSync(file)
    // For a folder the reading itself gives the system's code.
    if (!stats.isFile() && !stats.isDirectory()) throw new Error('Not a regular file')
    return { text: readFileSync(file, 'utf8'), stat: { mtimeMs: stats.mtimeMs, size: stats.size } }
  } finally {
    closeSync(file)
  }
}

function parseQuestion(text: string, questionId: string): QuestionReadOutcome {
  const value = parseJson(text)
  if (value === undefined) return { state: 'unreadable', errorKind: 'badJson' }
  return isView(value) && value.questionId === questionId
    ? { state: 'view', view: value }
    : { state: 'unreadable', errorKind: 'badShape' }
}

/** Enough to take a file as a question at all. Only `validateCommonSaved` vouches for the rest of the type. */
export function isView(value: unknown): value is QuestionView {
  return (
    isRecord(value) &&
    typeof value.questionId === 'string' &&
    typeof value.title === 'string' &&
    Array.isArray(value.versions) &&
    [value.run, value.snapshot].every((part) => typeof part === 'object' && part !== null)
  )
}
