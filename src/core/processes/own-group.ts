/** The process group that this process belongs to. Node cannot tell it, so `ps` is asked, once. */
import { execFileSync } from 'node:child_process'
import { messageOf } from '../../shared/basics/message-of'
import { ownGroupInProcFiles, procFilesCanStandIn } from './proc-files'
import { reportProcessGroupFault } from './signal-reports'
import { toolEnvironment } from './tool-environment'

const OWN_GROUP_RETRY_MS = 30_000
const PS_TIMEOUT_MS = 5_000

let known: number | undefined
let nextAttemptAt = 0

/** Undefined where there are no groups, and for half a minute after an attempt that failed. */
export function ownProcessGroupId(): number | undefined {
  if (known !== undefined || process.platform === 'win32' || Date.now() < nextAttemptAt) return known
  nextAttemptAt = Date.now() + OWN_GROUP_RETRY_MS
  try {
    known = askForOwnGroup()
  } catch (error) {
    const detail = messageOf(error)
    reportProcessGroupFault({ event: 'own_group_unreadable', scope: 'ownProcessGroupId', detail })
  }
  return known
}

function askForOwnGroup(): number {
  const output = printedGroup().trim()
  const group = Number(output)
  if (Number.isSafeInteger(group) && group > 0) return group
  throw new Error(`unparseable ps output: ${output.slice(0, 120) || '(empty)'}`)
}

function printedGroup(): string {
  try {
    return execFileSync('/bin/ps', ['-o', 'pgid=', '-p', String(process.pid)], {
      encoding: 'utf8',
      timeout: PS_TIMEOUT_MS,
      env: toolEnvironment(),
    })
  } catch (error) {
    if (procFilesCanStandIn(error)) return ownGroupInProcFiles()
    throw error
  }
}
