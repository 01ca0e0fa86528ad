/** Reads a stored timing report so that every reply in it has a price, also one that was cut, in a file of any edition. */
import type { PhaseRow, TimingReport } from '../../shared/question/timing'
import type { UsageRow } from '../../shared/question/usage'
import { outputTokensAtMost, searchedTokensAtMost } from './usage-bound'

/** Of the editions that left the amount of a cut reply open. */
const OPEN_REPLY = Object.freeze({ outputLimit: 16_000, promptTokens: 40_000 })

export function withStoredBounds(report: TimingReport): TimingReport {
  // Older files lack some lists.
  const told = report.phases.flatMap(({ usage = [] }) => usage.map(({ input = 0 }) => input))
  // All prompts of a question hold its files, so its longest one tells how long the others can be.
  const promptTokens = told.reduce((longest, input) => Math.max(longest, input), OPEN_REPLY.promptTokens)
  const phases = report.phases.map((call) => {
    const { openUsage, usage = [], ...rest } = call
    const bounded = usage.map((row) => (row.unmetered === true ? boundOf(row, call, promptTokens) : row))
    // No attempt outlives its process, and nobody has heard what this one used.
    return openUsage === undefined
      ? { ...rest, usage: bounded }
      : { ...rest, usage: [...bounded, openUsage], identity: call.identity ?? seatedThen(report, call) }
  })
  return { ...report, phases }
}

function boundOf({ unmetered: _, ...row }: UsageRow, call: PhaseRow, longestPrompt: number): UsageRow {
  const { input: prompt = longestPrompt, output = 0, cacheWrite = 0 } = row
  const searches = call.webSearches?.length ?? 0
  const ranMs = call.endedAt === null ? Number.POSITIVE_INFINITY : call.endedAt - call.startedAt
  return {
    ...row,
    input: prompt + searchedTokensAtMost(prompt + cacheWrite, searches),
    output: outputTokensAtMost(OPEN_REPLY.outputLimit, ranMs, output),
    cacheWrite,
    bound: true,
  }
}

/** The seat may be switched before the version goes on. */
function seatedThen({ identities }: TimingReport, { slot }: PhaseRow) {
  return identities.find((identity) => identity.slot === slot) ?? null
}
