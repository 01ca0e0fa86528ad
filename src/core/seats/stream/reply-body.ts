/** Reads the bytes of a vendor's reply as text: strictly while it answers, leniently when it refuses. */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { abortError } from '../call/abort'
import { SeatBridgeError } from '../transport/seat-transport'

/**
 * After this many bytes the reader lets the event loop go on. A reply that is all there at once would
 * otherwise be read to its end without a break.
 */
const BREATH_BYTES = 128 * 1024

type Bytes = ReadableStream<Uint8Array>

/**
 * The text of the stream, in pieces that are never empty. Throws the abort error once the signal aborts,
 * "bad_encoding" for bytes that are not UTF-8, and the stream's own error. Closes the stream however it ends.
 */
export async function* decoded(stream: Bytes | null, signal: AbortSignal): AsyncGenerator<string, void> {
  if (stream === null) return
  const reader = stream.getReader()
  const cancel = () => {
    // A stream that has failed cannot be cancelled any more, and need not be.
    reader.cancel().catch(() => {})
  }
  if (signal.aborted) cancel()
  signal.addEventListener('abort', cancel, { once: true })
  try {
    const decoder = new TextDecoder('utf-8', { fatal: true })
    let sinceBreath = 0
    for (
      let chunk = await readChunk(reader, signal);
      chunk !== null;
      chunk = await readChunk(reader, signal)
    ) {
      for (let start = 0; start < chunk.length; start += BREATH_BYTES) {
        const part = chunk.subarray(start, start + BREATH_BYTES)
        const text = strictly(() => decoder.decode(part, { stream: true }))
        if (text !== '') yield text
        sinceBreath += part.length
        if (sinceBreath < BREATH_BYTES) continue
        sinceBreath = 0
        await nextTurn()
      }
    }
    // Gives no more text, but refuses a reply that ends inside a character.
    strictly(() => decoder.decode())
  } finally {
    signal.removeEventListener('abort', cancel)
    cancel()
  }
}

/** The next chunk, or null at the end. */
async function readChunk(
  reader: ReadableStreamDefaultReader<Uint8Array>,
  signal: AbortSignal,
): Promise<Uint8Array | null> {
  try {
    const { done, value } = await reader.read()
    // Cancelling ends a pending read as if the reply were complete.
    if (!signal.aborted) return done ? null : value
  } catch (error) {
    if (!signal.aborted) throw error
  }
  throw abortError()
}

function strictly(decode: () => string): string {
  try {
    return decode()
  } catch {
    throw new SeatBridgeError('bad_encoding')
  }
}

const ERROR_TEXT_MAX_BYTES = 8 * 1024

/** The beginning of a refusal's text, as far as it can be read. Closes the stream. */
export async function boundedText(stream: Bytes | null): Promise<string> {
  if (stream === null) return ''
  const reader = stream.getReader()
  const decoder = new TextDecoder()
  let text = ''
  try {
    for (let read = 0; read < ERROR_TEXT_MAX_BYTES; ) {
      const { done, value } = await reader.read()
      if (done) break
      read += value.length
      text += decoder.decode(value, { stream: true })
    }
  } catch {
    // What has arrived is all that the refusal tells.
  }
  reader.cancel().catch(() => {})
  return text
}
