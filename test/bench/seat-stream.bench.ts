/**
 * How long a seat takes to read a long streamed reply, against splitting and parsing the same events alone,
 * and how long it keeps the event loop to itself meanwhile.
 */
import { ApiSeat } from '../../src/core/seats/api-seat'
import { createDirectTransport } from '../../src/core/seats/transport/direct-transport'
import { DEFAULT_ENDPOINTS } from '../../src/core/vendors/vendor-catalogue'
import { recordedMarks, seatRequest } from '../support/questions/seat-request'
import { answerEvents } from '../support/servers/vendor-streams'
import { measuredOnce } from './measured'
import { holdRow, median, type Row } from './rows'

const EVENTS = 50_000
const ROUNDS = 9
const NETWORK_CHUNK = 64 * 1024

export async function run(): Promise<Row[]> {
  const reply = longReply()
  const chunks = chunksOf(reply)
  const alone: number[] = []
  const seat: number[] = []
  const held: number[] = []
  let heap = 0
  for (let round = 0; round < ROUNDS; round += 1) {
    // Baseline and seat take turns within each round, so a slow spell of the machine falls on both
    // medians.
    alone.push((await measuredOnce(() => splitAndParse(reply))).took)
    const before = process.memoryUsage().heapUsed
    const reading = await measuredOnce(() => readBySeat(chunks))
    seat.push(reading.took)
    held.push(reading.held)
    // The worst round counts. Garbage not yet collected is included, and a collection during the
    // reading can make the difference negative, which the starting 0 absorbs.
    heap = Math.max(heap, process.memoryUsage().heapUsed - before)
  }
  return [
    { name: 'reply', value: reply.length / 1e6, unit: 'MB' },
    { name: 'splitting and parsing alone', value: median(alone), unit: 'ms' },
    { name: 'read by a seat', value: median(seat), unit: 'ms' },
    { name: 'seat against alone', value: median(seat) / median(alone), unit: 'times', limit: 2 },
    holdRow('read by a seat', median(held)),
    { name: 'heap grown', value: heap / 1e6, unit: 'MB', limit: 100 },
  ]
}

/** A long but ordinary first answer, in as many events as it has pieces. */
function longReply(): string {
  const sentence = 'The river is long, and its length depends on where one lets it begin. '
  // The claims carry the weight: 1,200 of them with 350 + 70 characters of sentences are 504,000
  // characters, so each of the 50,000 pieces holds somewhat more than ten. The reply is many tiny
  // events rather than a few big ones.
  const answer = {
    summary: {
      lead: sentence.repeat(4),
      points: Array.from({ length: 8 }, (_, index) => ({
        heading: `Point ${index}`,
        text: sentence.repeat(4),
      })),
    },
    claims: Array.from({ length: 1200 }, () => ({
      text: sentence.repeat(5),
      kind: 'fact',
      scope: sentence,
      evidenceIds: [],
      quotes: [],
      uncertainty: '',
      essential: false,
    })),
    candidateUrls: [],
  }
  return answerEvents('anthropic-messages', { json: answer, pieces: EVENTS })
    .map(({ payload }) => `event: ${payload.type}\ndata: ${JSON.stringify(payload)}\n\n`)
    .join('')
}

/**
 * Cuts by bytes without regard to lines, so an event can begin in one chunk and end in the next,
 * as on a network. The chunks are views of one buffer and copy nothing.
 */
function chunksOf(text: string): readonly Uint8Array[] {
  const bytes = Buffer.from(text)
  const chunks: Uint8Array[] = []
  for (let start = 0; start < bytes.length; start += NETWORK_CHUNK) {
    chunks.push(bytes.subarray(start, start + NETWORK_CHUNK))
  }
  return chunks
}

/**
 * The event lines and the blank ones are skipped, and JSON.parse accepts the space that is left
 * after the colon.
 */
function splitAndParse(reply: string): void {
  for (const line of reply.split('\n')) {
    if (line.startsWith('data:')) JSON.parse(line.slice('data:'.length))
  }
}

/**
 * Seat, transport and stream are new for each call, since a stream can be read only once; the
 * rounds share nothing but the chunks.
 */
async function readBySeat(chunks: readonly Uint8Array[]): Promise<void> {
  const seat = new ApiSeat({
    slot: 'A',
    vendor: 'anthropic',
    model: 'model-x',
    displayName: 'Model X',
    transport: createDirectTransport({
      endpoints: DEFAULT_ENDPOINTS,
      keyFor: () => `sk-${'0123456789abcdef'.repeat(6)}`,
      fetch: async () => ({ status: 200, headers: new Headers(), body: streamOf(chunks) }),
    }),
  })
  const { marks } = recordedMarks()
  await seat.call(seatRequest(), marks, new AbortController().signal)
}

/**
 * Hands out one chunk per pull, so the reader sets the pace. Running past the last index gives
 * undefined, which closes the stream; an empty list closes at the first pull.
 */
function streamOf(chunks: readonly Uint8Array[]): ReadableStream<Uint8Array> {
  let next = 0
  return new ReadableStream({
    pull: (controller) => {
      const chunk = chunks[next]
      next += 1
      if (chunk === undefined) controller.close()
      else controller.enqueue(chunk)
    },
  })
}
