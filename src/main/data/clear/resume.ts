/**
 * Finishes a clear that an earlier run began. It asks nothing and stops nothing: the marker decides.
 *
 * The application starts after it whatever became of it, and the user fills the same places again. So a whole
 * clear is resumed once only; what is tried again at later starts is what can hold nothing of the user's.
 */
import { basename } from 'node:path'
import type { ClearResult } from '../../../shared/ipc/answers'
import { carryOut, type RemovalPorts } from './execute-clear'
import { type ClearItemId, type ClearItemResult, hasFailed, isClearItemId } from './items'
import { type PendingClearMarker, readMarker, removeMarker, writeMarker } from './marker'
import { asideCopiesOf, removeTrees } from './removals'
import {
  buildClearTargets,
  type ClearTarget,
  type DataControlConfig,
  isAsideDirectory,
  isRejected,
  rejectedItems,
} from './targets'

export type ResumePorts = RemovalPorts & {
  readonly randomId: () => string
  /** Records one line. Must not throw. */
  readonly say: (line: string) => void
  /** Given at the start, when the browser comes up beside the clear and makes its folders for crash dumps. */
  readonly whenWindowsPrepared?: () => Promise<void>
}

export type ResumeResult = ClearResult | { readonly status: 'none' }

const RETRIED_AT_EVERY_START: readonly ClearItemId[] = ['logs', 'last-breath', 'crash-dumps', 'web-storage']

/** Whether the marker covers only what can hold nothing of the user's. */
export function isShortened({ itemIds }: PendingClearMarker): boolean {
  return itemIds.every((id) => RETRIED_AT_EVERY_START.includes(id))
}

export async function resumeClear(
  ports: ResumePorts,
  config: DataControlConfig,
  labels: { readonly configRejected: string },
): Promise<ResumeResult> {
  const { userData } = config
  const targets = buildClearTargets(config)
  const reading = await readMarker(ports.fs, userData)
  if (reading.kind !== 'ok') await removeOldCopies(ports, userData, targets)
  if (reading.kind === 'none') return { status: 'none' }
  // A later start might read it, and would then clear all that the user makes from now on.
  if (reading.kind === 'unreadable' && (await removeMarker(ports.fs, userData)) === null) {
    ports.say('clear recovery gave up a marker that it could not read')
  }
  if (reading.kind !== 'ok') return { status: 'failed', phase: 'resume', items: [] }
  if (isRejected(targets)) {
    ports.say(labels.configRejected)
    return { status: 'failed', phase: 'resume', items: rejectedItems(targets) }
  }

  const { marker } = reading
  const shortened = isShortened(marker)
  // No marker lists the other targets, and by now they hold the consent and the sync state of later runs.
  const covered = shortened ? targets.filter(({ id }) => isClearItemId(id)) : targets
  await ports.whenWindowsPrepared?.()
  const result = await carryOut({ ...ports, userData, targets: covered, marker })
  const failures = result.items.filter(hasFailed)
  tellOf(ports, failures)
  if (result.status === 'partial') await shortenMarker(ports, userData, marker, failures)
  if (result.status === 'partial' || shortened) await removeOldCopies(ports, userData, targets)
  return result
}

async function shortenMarker(
  { fs, randomId, say }: ResumePorts,
  userData: string,
  marker: PendingClearMarker,
  failures: readonly ClearItemResult[],
): Promise<void> {
  const itemIds = RETRIED_AT_EVERY_START.filter((id) => failures.some((item) => item.id === id))
  const rewrite = () => writeMarker(fs, userData, { ...marker, itemIds, renamed: [] }, randomId)
  const remove = async () => (await removeMarker(fs, userData)) === null
  // Either way is better than a whole marker that stays.
  const [first, second] = itemIds.length > 0 ? [rewrite, remove] : [remove, rewrite]
  if (!(await first()) && !(await second())) say('clear recovery could not shorten its marker')
}

/** A set-aside folder can only hold what a confirmed clear covered, so it needs no marker to be removed. */
async function removeOldCopies(ports: ResumePorts, userData: string, targets: readonly ClearTarget[]) {
  const tests = targets.filter(isAsideDirectory).map(({ path }) => asideCopiesOf(basename(path)))
  if (tests.length === 0) return
  const item = await removeTrees(ports.fs, 'aside-copies', userData, (name) => tests.some((is) => is(name)))
  if (hasFailed(item)) tellOf(ports, [item])
}

function tellOf({ say }: ResumePorts, failures: readonly ClearItemResult[]): void {
  for (const { id, reason } of failures) say(`clear recovery could not remove ${id}: ${reason}`)
}
