/** The text in which a vendor says why it refuses. */
import { type After, afterMs, resultWithin } from '../../tasks/after'
import type { SeatTransportResponse } from '../transport/seat-transport'

/** The refusal's text; empty when it cannot be read, or not within that time. */
export async function boundedRefusalText(
  response: Pick<SeatTransportResponse, 'text'>,
  ms: number,
  after: After = afterMs,
): Promise<string> {
  try {
    return (await resultWithin(ms, response.text(), after)) ?? ''
  } catch {
    return ''
  }
}
