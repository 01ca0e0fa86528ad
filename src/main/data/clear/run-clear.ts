/** A clear that the user asks for: two confirmations, every writer stilled, the marker, and only then a removal. */
import { resultWithin } from '../../../core/tasks/after'
import type { ClearResult } from '../../../shared/ipc/answers'
import type { MessageBoxAnswer, MessageBoxOptions, ShellRequest } from '../../../shell/shell'
import type { ClearLabels } from '../labels'
import { buildClearConfirmSteps, isConfirmed } from './boxes'
import { carryOut } from './execute-clear'
import { buildMarker, type PendingClearMarker, readMarker, removeMarker, writeMarker } from './marker'
import { isShortened, type ResumePorts } from './resume'
import { buildClearTargets, type DataControlConfig, isRejected, rejectedItems } from './targets'
import { type Freezes, WRITERS } from './write-gates'

export type ClearPorts = ResumePorts & {
  /** Shows one box over the window that sent the request. */
  readonly confirm: (options: MessageBoxOptions, request: ShellRequest) => Promise<MessageBoxAnswer>
  readonly freeze: Freezes
  readonly stopChat: () => Promise<{ readonly stopped: boolean }>
  readonly closeDb: () => void
  readonly relaunch: () => Promise<void>
  readonly quit: () => Promise<void>
  readonly now: () => number
}

type ClearEnding = {
  readonly result: ClearResult
  /** Absent when the clear ended before it touched anything. */
  readonly next?: 'clear-pending' | 'cleared'
}

const STOP_CHAT_DEADLINE_MS = 10_000

export async function runClear(
  ports: ClearPorts,
  config: DataControlConfig,
  labels: ClearLabels,
  request: ShellRequest,
): Promise<ClearEnding> {
  const { fs } = ports
  const { userData } = config
  const targets = buildClearTargets(config)
  if (isRejected(targets)) {
    ports.say(labels.configRejected)
    return { result: { status: 'failed', phase: 'precondition', items: rejectedItems(targets) } }
  }

  const reading = await readMarker(fs, userData)
  const earlier = reading.kind === 'ok' ? reading.marker : null
  const choice = await askTwice(ports, buildClearConfirmSteps(labels, earlier?.deleteKeys ?? true), request)
  if ('status' in choice) return { result: choice }

  const begin = async (): Promise<PendingClearMarker | null> => {
    if (!(await freezeAll(ports.freeze)) || !(await chatStopped(ports, config))) return null
    if (config.chatDbFileName !== null) ports.closeDb()
    const marker = await buildMarker(fs, { targets, earlier, ...choice, stamp: ports.now() })
    if (await writeMarker(fs, userData, marker, ports.randomId)) return marker
    // It may stand although it did not read back, and the user is about to be told that nothing is deleted.
    if (earlier === null || isShortened(earlier)) await removeMarker(fs, userData)
    return null
  }
  // Whatever the failure, the answer is the same: nothing was removed, and what is frozen stays so.
  const marker = await begin().catch(() => null)
  if (marker === null) {
    return { result: { status: 'failed', phase: 'precondition', items: [] }, next: 'clear-pending' }
  }

  const result = await carryOut({ ...ports, userData, targets, marker })
  if (result.status === 'partial') return { result, next: 'clear-pending' }
  // The data is gone even if the application can neither start again nor quit, and the answer must say so.
  await ports.relaunch().catch(() => ports.quit().catch(() => {}))
  return { result, next: 'cleared' }
}

/** The user's choice about the keys, or the answer of a clear that ends here. */
async function askTwice(
  { confirm }: ClearPorts,
  [first, last]: readonly [MessageBoxOptions, MessageBoxOptions],
  request: ShellRequest,
): Promise<{ readonly deleteKeys: boolean } | ClearResult> {
  try {
    if (!isConfirmed(await confirm(first, request))) return { status: 'canceled' }
    const answer = await confirm(last, request)
    return isConfirmed(answer) ? { deleteKeys: answer.checkboxChecked } : { status: 'canceled' }
  } catch {
    return { status: 'failed', phase: 'dialog', items: [] }
  }
}

async function freezeAll(freeze: Freezes): Promise<boolean> {
  for (const writer of WRITERS) {
    if (!(await freeze[writer]()).frozen) return false
  }
  return true
}

/** A stop that comes too late goes on by itself. */
async function chatStopped({ stopChat }: ClearPorts, config: DataControlConfig): Promise<boolean> {
  const { stopChatDeadlineMs: wanted = 0 } = config
  const deadlineMs = Number.isFinite(wanted) && wanted > 0 ? wanted : STOP_CHAT_DEADLINE_MS
  return (await resultWithin(deadlineMs, stopChat()))?.stopped ?? false
}
