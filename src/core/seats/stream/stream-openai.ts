/** Reads the OpenAI Responses stream. */
import type { SeatCallMarks } from '../call/call-marks'
import {
  CONTENT_REFUSED_DETAIL,
  CONTEXT_TOO_LONG_DETAIL,
  MODEL_UNKNOWN_DETAIL,
} from '../call/classify-refusal'
import type { SeatFailure } from '../seat-failure'
import { httpsSourceUrl, vendorSource } from './found-sources'
import { list, num, obj, type Payload, parse, str } from './stream-payload'
import {
  addFound,
  addFoundAddress,
  addSearch,
  askSearch,
  BILLING_TOKEN,
  type StreamErrorKind,
  type StreamTurn,
  streamFailure,
} from './stream-turn'

type SearchMarks = Pick<SeatCallMarks, 'webSearch'>

/**
 * Reads one payload into the turn; `touched` is called when a web search begins. Throws the seat failure of an
 * error that the vendor reports.
 */
export function readOpenAi(
  payload: string,
  turn: StreamTurn,
  onText: (delta: string) => void,
  marks: SearchMarks,
  touched: () => void,
): void {
  if (payload === '' || payload === '[DONE]') return
  const event = parse(payload)
  switch (event['type']) {
    case 'response.output_text.delta': {
      const delta = str(event['delta'])
      if (delta !== null) onText(delta)
      return
    }
    case 'response.created':
      readModel(obj(event['response']), turn)
      return
    case 'response.output_item.added': {
      turn.written = true
      const id = searchIdOf(obj(event['item']))
      if (id === null) return
      touched()
      askSearch(turn, id)
      return
    }
    case 'response.output_text.annotation.added':
      citationOf(obj(event['annotation']), turn)
      return
    case 'response.output_item.done':
      readFinishedItem(obj(event['item']), turn, marks)
      return
    case 'response.completed':
      readEnd(obj(event['response']), turn, marks)
      return
    case 'response.incomplete': {
      const response = obj(event['response'])
      const stopReason = STOP_REASONS.get(obj(response['incomplete_details'])['reason'])
      if (stopReason === undefined) throw failedResponse('response.incomplete', event, turn)
      readEnd(response, turn, marks)
      turn.stopReason ??= stopReason
      return
    }
    case 'response.failed':
    case 'error':
      throw failedResponse(event['type'], event, turn)
  }
}

/** Why a response is incomplete, in the words of the other dialect. What it holds so far is in the stream. */
const STOP_REASONS: ReadonlyMap<unknown, string> = new Map([
  ['max_output_tokens', 'max_tokens'],
  ['content_filter', 'refusal'],
])

function readEnd(response: Payload, turn: StreamTurn, marks: SearchMarks): void {
  for (const item of list(response['output'])) readFinishedItem(obj(item), turn, marks)
  readModel(response, turn)
  openAiUsage(response, turn)
  turn.terminal = true
}

function failedResponse(type: FailureEvent, event: Payload, turn: StreamTurn): SeatFailure {
  turn.refused = true
  // What a failed response cost is reported with it, and only here.
  openAiUsage(obj(event['response']), turn)
  return failureOf(type, event)
}

function readModel(response: Payload, turn: StreamTurn): void {
  turn.reportedModel = str(response['model']) ?? turn.reportedModel
}

function searchIdOf(item: Payload): string | null {
  return item['type'] === 'web_search_call' ? str(item['id']) : null
}

function readFinishedItem(item: Payload, turn: StreamTurn, marks: SearchMarks): void {
  const id = searchIdOf(item)
  if (id !== null && isSearchMade(item)) {
    if (addSearch(turn, id)) marks.webSearch({ id, query: '' })
    for (const source of list(obj(item['action'])['sources'])) {
      addFoundAddress(turn, httpsSourceUrl(obj(source)['url']))
    }
  }
  if (isRefusal(item)) turn.stopReason = 'refusal'
  annotationsOf(item, turn)
}

function isRefusal({ type, content }: Payload): boolean {
  return type === 'message' && list(content).some((part) => obj(part)['type'] === 'refusal')
}

/**
 * Pages that the model opens are items of this kind too, and so is what it asks for beyond `max_tool_calls`: the vendor
 * ignores that, and lists it without an action.
 */
function isSearchMade({ status, action }: Payload): boolean {
  return status === 'completed' && obj(action)['type'] === 'search'
}

export function annotationsOf(item: Payload, turn: StreamTurn): void {
  if (item['type'] !== 'message') return
  for (const part of list(item['content']).map(obj)) {
    if (part['type'] !== 'output_text') continue
    for (const annotation of list(part['annotations'])) citationOf(obj(annotation), turn)
  }
}

export function citationOf(annotation: Payload, turn: StreamTurn): void {
  const { type, url, title } = annotation
  if (type === 'url_citation') addFound(turn, vendorSource('cited', { url, title }, turn.leak))
}

/** This dialect counts the tokens that it read from its cache or wrote to it into its input; the turn counts them apart. */
export function openAiUsage(response: Payload, turn: StreamTurn): void {
  const reported = obj(response['usage'])
  const input = num(reported['input_tokens'])
  const details = obj(reported['input_tokens_details'])
  const cached = num(details['cached_tokens'])
  const written = num(details['cache_write_tokens'])
  const output = num(reported['output_tokens'])
  if (input !== null) {
    turn.usage.input = Math.max(0, input - (cached ?? 0) - (written ?? 0))
    turn.usage.cacheRead = cached
    turn.usage.cacheCreate = written
  }
  if (output !== null) turn.usage.output = output
  if (input !== null && output !== null) turn.usageFinal = true
}

/** By a part of their codes; the first that fits counts. */
const ERRORS: readonly (readonly [RegExp, StreamErrorKind])[] = [
  [/rate_limit/, { cause: 'quota', token: 'stream_rate_limit' }],
  [/quota/, { cause: 'quota', token: BILLING_TOKEN }],
  [/auth|invalid_api_key/, { cause: 'bad_key', token: 'stream_auth' }],
  [/server_error|overloaded|slow_down/, { cause: 'unreachable', token: 'stream_server_error' }],
  [/model_not_found/, { cause: 'failed', token: MODEL_UNKNOWN_DETAIL }],
  [/context_length/, { cause: 'failed', token: CONTEXT_TOO_LONG_DETAIL }],
  [/invalid_prompt/, { cause: 'refused', token: CONTENT_REFUSED_DETAIL }],
]

type FailureEvent = 'response.failed' | 'response.incomplete' | 'error'

const EVENT_TOKENS: Readonly<Record<FailureEvent, string>> = {
  'response.incomplete': 'stream_incomplete',
  'response.failed': 'stream_failed',
  error: 'stream_error',
}

function failureOf(type: FailureEvent, event: Payload): SeatFailure {
  const reported =
    obj(obj(event['response'])['error'])['code'] ?? obj(event['error'])['code'] ?? event['code'] ?? type
  const code = typeof reported === 'string' ? reported : JSON.stringify(reported)
  const known = ERRORS.find(([pattern]) => pattern.test(code))?.[1]
  return streamFailure(known ?? { cause: 'failed', token: EVENT_TOKENS[type] })
}
