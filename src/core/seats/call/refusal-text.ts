/** The text in which a vendor says why it refuses. */
import type { SeatTransportResponse } from '../transport/seat-transport'
import { type After, afterMs } from './wait'

/** The refusal's text; empty when it cannot be read, or not within that time. */
export async function boundedRefusalText(
  response: Pick<SeatTransportResponse, 'text'>,
  ms: number,
  after: After = afterMs,
): Promise<string> {
  let cancel = () => {}
  const late = new Promise<string>((resolve) => {
    cancel = after(ms, () => resolve(''))
  })
  try {
    return await Promise.race([response.text(), late])
  } catch {
    return ''
  } finally {
    cancel()
  }
}
