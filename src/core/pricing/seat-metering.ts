/** Adds up what one seat spent in one version of a question. */
import type { SeatIdentity } from '../../shared/question/identity'
import type { PhaseRow, TimingReport } from '../../shared/question/timing'
import type { UsageRow } from '../../shared/question/usage'
import type { SeatSlot } from '../../shared/question/vocabulary'
import { seatAccessModesOf } from '../../shared/seats/seat-providers'
import { ceilingCostUsd, ceilingPriced } from './ceiling-price'
import { costUsd, listedPrice } from './listed-price'

export type SeatMetering = {
  readonly outputTokens: number
  /** Null when nothing was billed per token, and when anything billed could not be priced. */
  readonly usd: number | null
  /** Whether anything billed could not be priced. */
  readonly unmetered: boolean
  /** What could be priced. */
  readonly pricedUsd: number
  /** Whether a part of it was a model's without a known price, counted as dearer than every listed one. */
  readonly atCeiling: boolean
}

type Billed = Pick<SeatIdentity, 'vendor' | 'billing'>

/** Whether the user pays the seat's vendor for every token. */
export function billedPerToken(identity: Billed | null | undefined): boolean {
  if (identity === null || identity === undefined) return false
  if (identity.billing !== undefined) return identity.billing === 'api'
  const accessModes = seatAccessModesOf(identity.vendor)
  return accessModes.length > 0 && accessModes.every((access) => access === 'api')
}

/** What one attempt cost; null when that cannot be told. */
export function entryCostUsd(vendor: string, modelId: string, row: UsageRow): number | null {
  if (row.unmetered === true) return null
  const { input = 0, output = 0, cached = 0, cacheWrite } = row
  if (input + output + cached + (cacheWrite ?? 0) === 0) return 0
  const tokens = { input, output, cached, cacheWrite }
  const price = listedPrice(vendor, modelId)
  if (price !== null) return costUsd(price, tokens)
  return ceilingPriced(vendor, modelId) ? ceilingCostUsd(tokens) : null
}

/** Calls that started before `since` do not count. */
export function seatMeteringOf(
  report: TimingReport,
  questionVersion: number,
  slot: SeatSlot,
  since = Number.NEGATIVE_INFINITY,
): SeatMetering {
  const current = identityOf(report, slot)
  let outputTokens = 0
  let pricedUsd = 0
  let billed = false
  let unmetered = false
  let atCeiling = false

  for (const call of report.phases) {
    if (call.questionVersion !== questionVersion || call.slot !== slot || call.startedAt < since) continue
    const payer = payerOf(call, current)
    const paid = billedPerToken(payer)
    for (const row of call.usage) {
      outputTokens += row.output ?? 0
      if (payer === null || !paid) continue
      billed = true
      const requested = call.identity?.requestedModelId ?? current?.requestedModelId ?? ''
      const model = billedModel(payer.vendor, row.model, requested)
      const cost = entryCostUsd(payer.vendor, model, row)
      if (cost === null) unmetered = true
      else pricedUsd += cost
      if (cost && listedPrice(payer.vendor, model) === null) atCeiling = true
    }
  }
  return { outputTokens, usd: billed && !unmetered ? pricedUsd : null, unmetered, pricedUsd, atCeiling }
}

/** The two figures for showing. No caller at present, since the window adds up what the vendors reported. */
export function seatSpendOf(
  ...seat: Parameters<typeof seatMeteringOf>
): Pick<SeatMetering, 'outputTokens' | 'usd'> {
  const { outputTokens, usd } = seatMeteringOf(...seat)
  return { outputTokens, usd }
}

export function identityOf(report: TimingReport, slot: SeatSlot): SeatIdentity | null {
  return report.identities.find((identity) => identity.slot === slot) ?? null
}

/** Vendors may report a name that stands in no price list for a model that does. */
function billedModel(vendor: string, reported: string | undefined, requested: string): string {
  const names = reported === undefined ? [requested] : [reported, requested]
  return (
    names.find((name) => listedPrice(vendor, name) !== null) ??
    names.find((name) => ceilingPriced(vendor, name)) ??
    requested
  )
}

/** Who was paid for a call: the seat that made it, which the user may have switched since. */
function payerOf({ identity }: PhaseRow, current: SeatIdentity | null): Billed | null {
  if (identity === null) return current
  if (identity.billing !== undefined || identity.vendor !== current?.vendor) return identity
  return current
}
