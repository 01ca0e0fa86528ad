/** Where automatic resume is on: starts again, after a restart, the questions that were going on by themselves. */
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord } from '../../../../shared/basics/is-record'
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import { type After, afterMsInBackground } from '../../../tasks/after'
import { isChatQuestionId } from '../../store/question-id'
import { newAuto } from '../../version/auto-state'
import { continueCheck } from '../controls/run-controls'
import type { ChatServiceDeps } from '../deps'
import { storedView } from '../reads'
import { readValid } from '../revive'
import type { ServiceCore } from '../service-core'

export const AUTO_RESUME_FILE = 'chat-auto-resume.json'
export const AUTO_REVIVE_DELAY_MS = 4_000

/** A question that brings the application down must not do so at every start. */
const FUSE = Object.freeze({ windowMs: 600_000, restarts: 2 })
const CAUSE_MAX_CHARS = 120

/**
 * Ids come from two sides, the list that the last shutdown left and the offers made by the
 * recovery, and meet in one set, so that an id named by both is not queued twice. One timer serves
 * them together. After `close` no id is taken in any more, and a drain under way ends before its
 * next start.
 */
export class AutoRevive {
  private readonly file: string
  private readonly pending = new Set<string>()
  private cancelDrain: (() => void) | null = null
  private closed = false

  constructor(
    userData: string,
    private readonly start: (questionId: string) => Promise<unknown>,
    private readonly log: ChatServiceDeps['log'],
    private readonly delayMs = AUTO_REVIVE_DELAY_MS,
    private readonly after: After = afterMsInBackground,
  ) {
    this.file = join(userData, AUTO_RESUME_FILE)
    for (const questionId of this.takeSaved()) this.enqueue(questionId)
  }

  offer(questionId: string, version: VersionState | undefined): void {
    if (goesOnByItself(version)) this.enqueue(questionId)
  }

  enqueue(questionId: string): void {
    if (this.closed || !isChatQuestionId(questionId)) return
    this.pending.add(questionId)
    // The timer armed by the first id takes along those that come before it fires. The callback
    // clears the field before it drains, so that an id arriving during the drain arms a new timer.
    this.cancelDrain ??= this.after(this.delayMs, () => {
      this.cancelDrain = null
      void this.drain()
    })
  }

  /** Keeps the ids for the next start. */
  remember(questionIds: readonly string[]): void {
    // A list that cannot be written costs only the automatic restart, so the failure is logged and
    // the shutdown that calls this goes on.
    try {
      if (questionIds.length > 0) writeFileSync(this.file, JSON.stringify({ questionIds }))
    } catch {
      this.log('chat auto resume list not written')
    }
  }

  close(): void {
    // The flag is needed beside the cancelled timer: a drain that has already begun has no timer
    // left to cancel, and reads the flag before each start.
    this.closed = true
    this.cancelDrain?.()
    this.pending.clear()
  }

  private takeSaved(): readonly string[] {
    try {
      const text = readFileSync(this.file, 'utf8')
      // Removed before it is parsed, so that a damaged list is not met again at the next start.
      rmSync(this.file, { force: true })
      const saved: unknown = JSON.parse(text)
      const ids = isRecord(saved) ? saved['questionIds'] : null
      return Array.isArray(ids) ? ids.filter((id) => typeof id === 'string') : []
    } catch {
      // Without the list the questions wait for the user.
      return []
    }
  }

  private async drain(): Promise<void> {
    // Loops over a copy, since ids leave the set, and others may join it, while a start is
    // awaited. A start that fails is logged and does not hold up the next one.
    for (const questionId of [...this.pending]) {
      if (this.closed) return
      this.pending.delete(questionId)
      await this.start(questionId).catch((error: unknown) => {
        const cause = error instanceof Error ? error.message.slice(0, CAUSE_MAX_CHARS) : 'unknown'
        this.log('chat auto resume not started', { questionId, cause })
      })
    }
  }
}

/**
 * False without a version. A version without `auto` does go on, as only an explicit `userStopped:
 * true` speaks against it.
 */
export function goesOnByItself(version: VersionState | null | undefined): boolean {
  return version?.committed === false && version.auto?.userStopped !== true
}

export function autoResumeFuseBlown(times: readonly number[], now: number): boolean {
  return recent(times, now).length >= FUSE.restarts
}

/** The question with this restart noted in its newest version; null when that has nothing left to do. */
export function stampAutoRestart(
  stored: QuestionView,
  now: number,
): { readonly view: QuestionView; readonly blown: boolean } | null {
  const newest = stored.versions.at(-1)
  if (newest === undefined || newest.committed) return null
  // An earlier `held` is dropped here and set again only if the fuse is blown now, so a hold does
  // not outlast the restarts that caused it.
  const { held: _, ...before } = newest.auto ?? newAuto(now)
  const restarts = recent(before.restarts ?? [], now)
  // With restarts noted at 0 and 100_000, a start at 200_000 finds both within the window: blown,
  // and it is not added. A start at 650_000 finds only the second, goes ahead, and leaves
  // [100_000, 650_000].
  const blown = autoResumeFuseBlown(restarts, now)
  const auto = blown
    ? { ...before, restarts, held: 'restart_fuse' as const }
    : { ...before, restarts: [...restarts, now] }
  return { view: { ...stored, versions: [...stored.versions.slice(0, -1), { ...newest, auto }] }, blown }
}

export async function reviveByItself(
  service: ServiceCore,
  questionId: string,
): Promise<{ readonly started: boolean }> {
  const { store, deps } = service
  service.assertAvailable(questionId)
  const stamp = service.live.has(questionId)
    ? null
    : stampAutoRestart(readValid(service, questionId), service.now())
  try {
    // The note must be on disk before the run begins, or a restart that kills the process would
    // leave no trace for the fuse to count. If it cannot be written, nothing is started.
    if (stamp !== null) store.write(stamp.view)
  } catch {
    deps.log('chat restart record not rewritten', { questionId })
    return { started: false }
  }
  // A null stamp leads here too: `continueCheck` then gives the answer for a question that is live
  // already or has nothing left to do.
  if (!stamp?.blown) return await continueCheck(service, questionId)
  deps.log('chat auto resume held by the restart fuse', { questionId })
  service.push('chat.updated', { questionId, view: storedView(service, stamp.view) })
  return { started: false }
}

/**
 * Times later than `now`, as after a clock was set back, are dropped; one that is exactly
 * `windowMs` old still counts.
 */
function recent(times: readonly number[], now: number): number[] {
  return times.filter((time) => time <= now && now - time <= FUSE.windowMs)
}
