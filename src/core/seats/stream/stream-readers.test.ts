import { expect, test } from 'vitest'
import { BOUND_RATES } from '../../pricing/usage-bound'
import { readAnthropic } from './stream-anthropic'
import { readOpenAi } from './stream-openai'
import { newTurn, type OpenReply, type StreamTurn, usageOf } from './stream-turn'

type Dialect = 'anthropic' | 'openai'

function read(dialect: Dialect, events: readonly unknown[], turn = newTurn()) {
  const searches: string[] = []
  const marks = { webSearch: ({ id }: { readonly id: string }) => searches.push(id) }
  const onText = () => {}
  for (const event of events) {
    const payload = typeof event === 'string' ? event : JSON.stringify(event)
    if (dialect === 'anthropic') readAnthropic(payload, turn, onText, marks)
    else readOpenAi(payload, turn, onText, marks, () => {})
  }
  return { turn, searches }
}

/** What may have been used at most where the vendor does not tell. */
const OPEN = { promptTokens: 900, cachesPrompt: false, searches: 0, outputTokens: 600 }
const rowOf = (turn: StreamTurn, open: Partial<OpenReply> = {}) =>
  usageOf(turn.usage, turn.reportedModel, 7, turn.usageFinal ? null : { ...OPEN, ...open })

const started = (usage: object) => ({ type: 'message_start', message: { usage } })
const ended = (usage: object) => ({ type: 'message_delta', delta: {}, usage })
const completed = (usage: object) => ({ type: 'response.completed', response: { usage } })

test.each<[string, Dialect, readonly unknown[], object]>([
  [
    'cache reads belong to the input',
    'anthropic',
    [
      started({ input_tokens: 10, cache_read_input_tokens: 500, cache_creation_input_tokens: 0 }),
      ended({ output_tokens: 300 }),
    ],
    { input: 510, output: 300, cached: 500, cacheWrite: 0 },
  ],
  [
    'the cached part is not counted twice',
    'openai',
    [completed({ input_tokens: 1000, input_tokens_details: { cached_tokens: 800 }, output_tokens: 50 })],
    { input: 1000, output: 50, cached: 800, cacheWrite: 0 },
  ],
  [
    'nor the part that was written to the cache',
    'openai',
    [
      completed({
        input_tokens: 1000,
        input_tokens_details: { cached_tokens: 100, cache_write_tokens: 700 },
        output_tokens: 50,
      }),
    ],
    { input: 300, output: 50, cached: 100, cacheWrite: 700 },
  ],
  [
    'without an input the usage is bounded',
    'anthropic',
    [started({}), ended({ output_tokens: 700 })],
    { input: 900, output: 700, cacheWrite: 0, bound: true },
  ],
  [
    'an input of 0 is none',
    'anthropic',
    [started({ input_tokens: 0, output_tokens: 0 })],
    { input: 900, output: 600, cacheWrite: 0, bound: true },
  ],
  [
    'what is no count is not reported',
    'anthropic',
    [started({ input_tokens: -1 }), ended({ output_tokens: '5' })],
    { input: 900, output: 600, cacheWrite: 0, bound: true },
  ],
])('usage: %s', (_name, dialect, events, row) => {
  expect(rowOf(read(dialect, events).turn)).toEqual({ type: 'usage', ts: 7, ...row })
})

test('the input that a cut reply reported holds, and each search after it reads the prompt again', () => {
  const { turn } = read('anthropic', [started({ input_tokens: 10, cache_creation_input_tokens: 3 })])
  expect(rowOf(turn)).toMatchObject({ input: 10, output: 600, cacheWrite: 3 })
  expect(rowOf(newTurn(), { cachesPrompt: true })).toMatchObject({ input: 0, cacheWrite: 900 })
  const searched = rowOf(turn, { searches: 2 })
  expect(searched?.input).toBe(10 + 2 * (13 + BOUND_RATES.tokensPerSearch))
})

const anthropicError = (type: unknown, message = '') => ({ type: 'error', error: { type, message } })
const failed = (code: unknown) => ({ type: 'response.failed', response: { error: { code } } })

test.each<[Dialect, unknown, string, boolean]>([
  ['anthropic', '[]', '(stream_corrupt) cause=failed', true],
  ['openai', 'null', '(stream_corrupt) cause=failed', true],
  ['anthropic', anthropicError('overloaded_error'), '(stream_overloaded) cause=unreachable', true],
  ['anthropic', anthropicError('rate_limit_error'), '(stream_rate_limit) cause=quota', true],
  ['anthropic', anthropicError('authentication_error'), '(stream_auth) cause=bad_key', false],
  [
    'anthropic',
    anthropicError('invalid_request_error', 'Output blocked by content filtering policy'),
    '(content_refused) cause=refused',
    false,
  ],
  ['anthropic', anthropicError('constructor'), '(stream_error) cause=failed', false],
  ['openai', failed('server_error'), '(stream_server_error) cause=unreachable', true],
  ['openai', failed('slow_down'), '(stream_server_error) cause=unreachable', true],
  ['openai', failed('rate_limit_exceeded'), '(stream_rate_limit) cause=quota', true],
  ['openai', failed('insufficient_quota'), '(stream_billing) cause=quota', false],
  ['openai', failed('context_length_exceeded'), '(http_400_context_too_long) cause=failed', false],
  ['openai', failed('invalid_prompt'), '(content_refused) cause=refused', false],
  ['openai', failed('model_not_found'), '(http_4xx_model_unknown) cause=failed', false],
  ['openai', failed({ toString: 1 }), '(stream_failed) cause=failed', false],
  ['openai', { type: 'response.incomplete' }, '(stream_incomplete) cause=failed', false],
  ['openai', { type: 'error', code: 'invalid_api_key' }, '(stream_auth) cause=bad_key', false],
])('%s: %j fails the turn', (dialect, event, message, retryable) => {
  expect(() => read(dialect, [event])).toThrow(
    expect.objectContaining({ message: expect.stringContaining(message), retryable }),
  )
})

test('a failed response still tells what it cost', () => {
  const turn = newTurn()
  const usage = { input_tokens: 9, output_tokens: 2 }
  expect(() => read('openai', [{ type: 'response.incomplete', response: { usage } }], turn)).toThrow()
  expect(rowOf(turn)).toMatchObject({ input: 9, output: 2, cacheWrite: 0 })
})

test('what says nothing changes nothing', () => {
  const events = ['', '[DONE]', { type: 'ping' }, { type: 'message_start', message: [] }, { type: 5 }]
  expect(read('anthropic', events).turn).toEqual(newTurn())
  expect(read('openai', events).turn).toEqual(newTurn())
})

test('only the vendor’s own web search counts, each search once, and fifty at most', () => {
  const block = (content_block: object) => ({ type: 'content_block_start', content_block })
  const search = (id: unknown, name = 'web_search') => block({ type: 'server_tool_use', name, id })
  const result = (id: string) => block({ type: 'web_search_tool_result', tool_use_id: id, content: [] })
  const { turn, searches } = read('anthropic', [
    search('other', 'code'),
    search(null),
    ...Array.from({ length: 50 }, (_, index) => [search(`s${index}`), result(`s${index}`)]).flat(),
    result('s0'),
  ])
  expect([turn.searchIds.size, turn.searchOver, searches.length]).toEqual([50, false, 50])
  read('anthropic', [search('s50')], turn)
  expect(turn.searchOver).toBe(false)
  read('anthropic', [result('s50')], turn)
  expect([turn.searchIds.size, turn.searchOver]).toEqual([50, true])
})

test('of the search items of a response only finished searches count', () => {
  const item = (id: string, fields: object) => ({
    type: 'response.output_item.done',
    item: { type: 'web_search_call', id, status: 'completed', ...fields },
  })
  const { turn, searches } = read('openai', [
    item('made', { action: { type: 'search', queries: ['nile'] } }),
    item('page', { action: { type: 'open_page' } }),
    item('failed', { status: 'failed', action: { type: 'search' } }),
    ...Array.from({ length: 60 }, (_, index) => item(`ignored${index}`, {})),
  ])
  expect([[...turn.searchIds], turn.searchOver, searches]).toEqual([['made'], false, ['made']])
})

test('sources are kept up to a hundred', () => {
  const content = Array.from({ length: 101 }, (_, index) => ({
    type: 'web_search_result',
    url: `https://example.com/${index}`,
  }))
  const event = { type: 'content_block_start', content_block: { type: 'web_search_tool_result', content } }
  expect(read('anthropic', [event]).turn.found).toHaveLength(100)
})
