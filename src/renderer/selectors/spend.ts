/** What a version used, and what its automatic steps say while they run or wait. */
import { sumOf, sumOrNull } from '../../shared/basics/sum-of'
import type { AutoState, VersionState } from '../../shared/question/version-state'
import type { QuestionView } from '../../shared/question/view'
import type { SeatSlot } from '../../shared/question/vocabulary'
import { phasesOf } from './version'

/** `usd` is null when no call reported a cost. */
export type VersionSpend = { readonly usd: number | null; readonly output: number }

const CHANGED = ['shorter_reasoning', 'no_new_search', 'fewer_points', 'shortest_reply'] as const

export type AutoLine = {
  /** How often the version went on by itself. */
  readonly n: number
  readonly changed: readonly (typeof CHANGED)[number][]
  readonly usd: number | null
}

export type AutoWait = {
  /** This engine never waits for a "vendor", but a stored question may say so. */
  readonly kind: NonNullable<AutoState['waiting']>['kind'] | 'vendor'
  readonly since: number
  readonly seats: readonly SeatSlot[]
  readonly resetsAt?: number
}

export function spentOf(view: QuestionView, version: VersionState): VersionSpend {
  const usage = phasesOf(view, version).flatMap((row) => row.usage)
  const costs = usage.flatMap((row) => row.costUsd ?? [])
  return {
    usd: sumOrNull(costs),
    output: sumOf(usage, (row) => row.output ?? 0),
  }
}

export function seatSearches(view: QuestionView, version: VersionState, slot: SeatSlot): number {
  return phasesOf(view, version).flatMap((row) => (row.slot === slot && row.webSearches) || []).length
}

/** Whom the slot's calls were paid to, the first one first. `atMost` says that a vendor has not told all that it billed. */
export function slotSpend(view: QuestionView, version: VersionState, slot: SeatSlot) {
  const paid = phasesOf(view, version).filter((row) => row.slot === slot && row.usage.length > 0)
  return {
    payees: paid.flatMap(({ identity }) => identity ?? []),
    atMost: paid.some(({ usage }) => usage.some((row) => row.bound)),
  }
}

export function autoLineOf(view: QuestionView, version: VersionState): AutoLine | null {
  const auto = activeAuto(view, version)
  if (auto === undefined || auto.n < 1) return null
  const changed = auto.changed.flatMap((token) => CHANGED.filter((known) => known === token))
  return { n: auto.n, changed, usd: spentOf(view, version).usd }
}

export function autoWaitOf(view: QuestionView, version: VersionState): AutoWait | null {
  const waiting = activeAuto(view, version)?.waiting
  if (waiting === undefined) return null
  const { kind, since, slots, resetsAt } = waiting
  return { kind, since, seats: slots, ...(resetsAt === undefined ? {} : { resetsAt }) }
}

function activeAuto(view: QuestionView, { auto }: VersionState): AutoState | undefined {
  return view.run.status === 'running' && !auto?.userStopped ? auto : undefined
}
