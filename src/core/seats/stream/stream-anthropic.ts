/** Reads the Anthropic Messages stream, which the compatible endpoints of other vendors speak too. */
import type { SeatCallMarks } from '../call/call-marks'
import { CONTENT_REFUSED_DETAIL, isContentRefusal } from '../call/classify-refusal'
import type { SeatFailure } from '../seat-failure'
import { vendorSource } from './found-sources'
import { list, num, obj, type Payload, parse, str } from './stream-payload'
import {
  addFound,
  addSearch,
  askSearch,
  type StreamErrorKind,
  type StreamTurn,
  streamFailure,
} from './stream-turn'

/** Reads one payload into the turn. Throws the seat failure of an error that the vendor reports. */
export function readAnthropic(
  payload: string,
  turn: StreamTurn,
  onText: (delta: string) => void,
  marks: Pick<SeatCallMarks, 'webSearch'>,
): void {
  if (payload === '' || payload === '[DONE]') return
  const event = parse(payload)
  switch (event['type']) {
    case 'content_block_delta':
      readDelta(obj(event['delta']), turn, onText)
      return
    case 'message_start': {
      const message = obj(event['message'])
      turn.reportedModel = str(message['model']) ?? turn.reportedModel
      readUsage(obj(message['usage']), turn)
      return
    }
    case 'content_block_start':
      turn.written = true
      readBlock(obj(event['content_block']), turn, marks)
      return
    case 'message_delta': {
      turn.stopReason = str(obj(event['delta'])['stop_reason']) ?? turn.stopReason
      const usage = obj(event['usage'])
      readUsage(usage, turn)
      if (num(usage['output_tokens']) !== null && turn.usage.input !== null) turn.usageFinal = true
      return
    }
    case 'message_stop':
      turn.terminal = true
      return
    case 'error': {
      const error = obj(event['error'])
      turn.refused = true
      throw streamError(error['type'], error['message'])
    }
  }
}

function readDelta(delta: Payload, turn: StreamTurn, onText: (delta: string) => void): void {
  turn.content.add(delta)
  if (delta['type'] === 'text_delta') {
    const text = str(delta['text'])
    if (text !== null) onText(text)
  } else if (delta['type'] === 'citations_delta') {
    const { type, url, title, cited_text: snippet } = obj(delta['citation'])
    if (type !== 'web_search_result_location') return
    addFound(turn, vendorSource('cited', { url, title, snippet }, turn.leak))
  }
}

function readBlock(block: Payload, turn: StreamTurn, marks: Pick<SeatCallMarks, 'webSearch'>): void {
  turn.content.begin(block)
  if (block['type'] === 'server_tool_use' && block['name'] === 'web_search') {
    const id = str(block['id'])
    if (id !== null) askSearch(turn, id)
  } else if (block['type'] === 'web_search_tool_result') {
    // An error in place of the results, such as for a search beyond `max_uses`. The answer goes on without it.
    if (!Array.isArray(block['content'])) return
    const id = str(block['tool_use_id'])
    if (id !== null && addSearch(turn, id)) marks.webSearch({ id, query: '' })
    for (const result of list(block['content']).map(obj)) {
      if (result['type'] === 'web_search_result') addFound(turn, vendorSource('retrieved', result, turn.leak))
    }
  }
}

function readUsage(reported: Payload, turn: StreamTurn): void {
  const { usage } = turn
  usage.input = num(reported['input_tokens']) ?? usage.input
  usage.cacheRead = num(reported['cache_read_input_tokens']) ?? usage.cacheRead
  usage.cacheCreate = num(reported['cache_creation_input_tokens']) ?? usage.cacheCreate
  usage.output = num(reported['output_tokens']) ?? usage.output
}

const STREAM_ERRORS: ReadonlyMap<unknown, StreamErrorKind> = new Map([
  ['overloaded_error', { cause: 'unreachable', token: 'stream_overloaded' }],
  ['api_error', { cause: 'unreachable', token: 'stream_api_error' }],
  ['timeout_error', { cause: 'unreachable', token: 'stream_api_error' }],
  ['rate_limit_error', { cause: 'quota', token: 'stream_rate_limit' }],
  ['authentication_error', { cause: 'bad_key', token: 'stream_auth' }],
  ['permission_error', { cause: 'bad_key', token: 'stream_permission' }],
  ['invalid_request_error', { cause: 'failed', token: 'stream_invalid_request' }],
])

const GENERIC_STREAM_ERROR: StreamErrorKind = Object.freeze({ cause: 'failed', token: 'stream_error' })

export function streamError(type: unknown, message: unknown): SeatFailure {
  const error = STREAM_ERRORS.get(type) ?? GENERIC_STREAM_ERROR
  // The vendor's filter stops a reply in the middle under the name of a wrong request.
  const isFiltered = error.cause === 'failed' && isContentRefusal(str(message) ?? '')
  return streamFailure(isFiltered ? { cause: 'refused', token: CONTENT_REFUSED_DETAIL } : error)
}
