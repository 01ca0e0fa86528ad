/**
 * Which part of a prompt the vendor is asked to keep, for a few minutes. Writing it down costs a quarter more than
 * reading it, and each later reading a tenth or less.
 */
import type { QuestionTier } from '../../../shared/question/vocabulary'
import type { VendorEndpoint } from '../../vendors/vendor-api'
import type { SeatPrompt } from './render-request'

/** The mark stands at its end. */
export type MarkedPart = keyof SeatPrompt

type MarkedSeat = { readonly endpoint: Pick<VendorEndpoint, 'dialect'>; readonly takesCacheMark: boolean }

type MarkedCall = {
  readonly prompt: SeatPrompt
  readonly tier: QuestionTier
  /** Those offered. */
  readonly searches: number
}

/** Of so few some are never made, and then the mark would cost more than it saves. */
const SEARCHES_WITHOUT_MARK = 2

export function markedPart(
  { endpoint, takesCacheMark }: MarkedSeat,
  { prompt, tier, searches }: MarkedCall,
): MarkedPart | null {
  if (!takesCacheMark) return null
  if (prompt.materials !== '') return 'materials'
  // Without any mark Claude reads everything anew after each search. GPT marks the end of a prompt by itself.
  const isClaude = endpoint.dialect === 'anthropic-messages'
  return isClaude && tier === 'deep' && searches > SEARCHES_WITHOUT_MARK ? 'text' : null
}
