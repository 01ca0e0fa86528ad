/**
 * The user's dollar line for a seat, and its raises: a version that was held at its line and is continued goes on
 * under the next higher one.
 */
import type { SeatVendor } from '../../shared/seats/seat-providers'
import { DEFAULT_API_SPEND_CAP_USD, MAX_API_SPEND_CAP_USD, validApiSpendCapUsd } from '../../shared/settings'

/** The line where the user's own is not usable, and the step by which a line of 0 is raised. */
export const DEFAULT_SPEND_LINE_USD = DEFAULT_API_SPEND_CAP_USD
/** No line is ever above it. */
export const MAX_SPEND_LINE_USD = MAX_API_SPEND_CAP_USD
const MAX_RAISES = 1_000

export const usableLine = validApiSpendCapUsd

export type UserLines = { readonly usdLineFor?: (vendor: SeatVendor) => number }

/** The line before any raise. */
export function userLineBase({ usdLineFor }: UserLines, vendor: SeatVendor): number {
  const line = usdLineFor?.(vendor)
  return usableLine(line) ? line : DEFAULT_SPEND_LINE_USD
}

/** The line one raise above `line`, in whole cents. */
export function stepLine(base: number, line: number): number {
  const raised = line + (base === 0 ? DEFAULT_SPEND_LINE_USD : base)
  return Math.min(Math.round(raised * 100) / 100, MAX_SPEND_LINE_USD)
}

export function raisedLineUsd(base: number, raises: number): number {
  const steps = Math.min(Math.floor(raises), MAX_RAISES)
  let line = base
  for (let step = 0; step < steps; step += 1) line = stepLine(base, line)
  return line
}

/** The line to offer to a version that has spent that much: the next raise, or the first one above what is spent. */
export function nextLineAbove(base: number, raises: number, spent: number): number {
  let line = raisedLineUsd(base, raises + 1)
  for (let step = 0; step < MAX_RAISES && line <= spent && line < MAX_SPEND_LINE_USD; step += 1) {
    line = stepLine(base, line)
  }
  return line
}

/** How many raises take the line to the target, or as far as it goes. */
export function raisesReaching(base: number, target: number): number {
  let raises = 0
  for (let line = base; raises < MAX_RAISES && line < target && line < MAX_SPEND_LINE_USD; raises += 1) {
    line = stepLine(base, line)
  }
  return raises
}
