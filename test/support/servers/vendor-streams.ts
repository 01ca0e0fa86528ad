/** The events in which the two dialects stream one answer. */
import type { VendorDialect } from '../../../src/core/vendors/vendor-api'

/**
 * One description for both dialects: answerEvents settles the cut-off and the pieces, then each
 * builder puts in its own defaults for what is left out.
 */
export type Answer = {
  /** The answer's text, or a value that is written as JSON. */
  readonly text?: string
  /**
   * Counts only when `text` is absent; with neither of them the answer's text is "null".
   */
  readonly json?: unknown
  /** How many pieces the text comes in. */
  readonly pieces?: number
  readonly model?: string
  /** `input` counts all input tokens, the cached ones included. */
  readonly usage?: {
    readonly input?: number
    readonly cached?: number
    /**
     * Not part of `input`. With input 100, cached 30 and cacheWrite 20, the Anthropic events
     * report 70, 30 and 20 side by side, while the OpenAI ones report 120 input tokens with 30 and
     * 20 as details of them.
     */
    readonly cacheWrite?: number
    readonly output?: number
  }
  /** In the words of the Anthropic dialect. */
  readonly stopReason?: string
  /** Web searches of the vendor, before the answer. It refuses what goes beyond the request's own limit. */
  readonly searches?: readonly {
    readonly id: string
    readonly results?: readonly Page[]
    /**
     * The Anthropic events then carry an error block in place of the results; the OpenAI ones a
     * completed call without its action, and so without sources.
     */
    readonly refused?: true
  }[]
  /** Pages that the answer cites. */
  readonly citations?: readonly (Page & { readonly quote?: string })[]
}

/**
 * Output tokens of an answer that names none. The cut-off and both builders share it, so the
 * length that is measured against the limit is also the one reported.
 */
const OUTPUT = 50

type Page = { readonly url: string; readonly title?: string; readonly encrypted_content?: string }

/** An event, and whether it carries a piece of the answer's text. */
type AnswerEvent = { readonly payload: { readonly type: string }; readonly isPiece: boolean }

/** `limit` is the request's own for the tokens of the reply, and cuts a longer one off. */
export function answerEvents(
  dialect: VendorDialect,
  whole: Answer,
  limit = Number.POSITIVE_INFINITY,
): readonly AnswerEvent[] {
  // A request without a limit can arrive here as NaN. The comparison is then false, and the answer
  // stays whole.
  const output = whole.usage?.output ?? OUTPUT
  const isTooLong = output > limit
  // The cut-off overrides a scripted stop reason, and the reported output becomes the limit
  // itself.
  const answer: Answer = isTooLong
    ? { ...whole, usage: { ...whole.usage, output: limit }, stopReason: 'max_tokens' }
    : whole
  const fullText = whole.text ?? JSON.stringify(whole.json ?? null)
  // Cuts the text in proportion to the tokens: of 200 characters at 50 output tokens, a limit of
  // 20 leaves 80. JSON is cut as text too, so it may no longer parse.
  const text = isTooLong ? fullText.slice(0, Math.floor((fullText.length * limit) / output)) : fullText
  const pieces = cut(text, answer.pieces ?? 1)
  return dialect === 'openai-responses' ? openAiEvents(answer, text, pieces) : anthropicEvents(answer, pieces)
}

/**
 * Rounding the size up can give fewer pieces than asked for: 10 characters in 6 pieces have size 2
 * and make 5. An empty text gives none, so no event is then marked as a piece.
 */
function cut(text: string, count: number): readonly string[] {
  const size = Math.max(1, Math.ceil(text.length / count))
  const pieces: string[] = []
  for (let start = 0; start < text.length; start += size) pieces.push(text.slice(start, start + size))
  return pieces
}

/**
 * For events that a sender must not count when it pauses, paces or breaks off after a number of
 * pieces.
 */
const plain = <Payload extends { readonly type: string }>(payload: Payload): AnswerEvent => ({
  payload,
  isPiece: false,
})

function anthropicEvents(answer: Answer, pieces: readonly string[]): readonly AnswerEvent[] {
  const { input = 100, cached = 0, cacheWrite = 0, output = OUTPUT } = answer.usage ?? {}
  // Advances while the returned array is built from top to bottom, so the order of its entries
  // matters. Each search takes two blocks; after two searches the text block has index 4, which
  // its deltas and its stop share.
  let index = 0
  const block = (content: { readonly type: string }): AnswerEvent[] => [
    plain({ type: 'content_block_start', index, content_block: content }),
    plain({ type: 'content_block_stop', index: index++ }),
  ]
  return [
    plain({
      type: 'message_start',
      message: {
        id: 'msg_1',
        type: 'message',
        role: 'assistant',
        model: answer.model ?? 'claude-stand-in',
        usage: {
          input_tokens: input - cached,
          cache_read_input_tokens: cached,
          cache_creation_input_tokens: cacheWrite,
          output_tokens: 1,
        },
      },
    }),
    plain({ type: 'ping' }),
    ...(answer.searches ?? []).flatMap(({ id, results = [], refused }) => [
      ...block(typed('server_tool_use', { id, name: 'web_search', input: {} })),
      ...block(
        typed('web_search_tool_result', {
          tool_use_id: id,
          content: refused
            ? typed('web_search_tool_result_error', { error_code: 'max_uses_exceeded' })
            : results.map((page) => typed('web_search_result', page)),
        }),
      ),
    ]),
    plain({ type: 'content_block_start', index, content_block: { type: 'text', text: '' } } as const),
    ...pieces.map((text) => ({
      payload: { type: 'content_block_delta', index, delta: { type: 'text_delta', text } },
      isPiece: true,
    })),
    ...(answer.citations ?? []).map(({ url, title, quote }) =>
      plain({
        type: 'content_block_delta',
        index,
        delta: {
          type: 'citations_delta',
          citation: { type: 'web_search_result_location', url, title, cited_text: quote },
        },
      }),
    ),
    plain({ type: 'content_block_stop', index }),
    plain({
      type: 'message_delta',
      delta: { stop_reason: answer.stopReason ?? 'end_turn' },
      usage: { output_tokens: output },
    }),
    plain({ type: 'message_stop' }),
  ]
}

/**
 * Stop reasons that make an OpenAI response incomplete. Any other, or none, finds nothing here and
 * ends as completed.
 */
const INCOMPLETE_REASONS: ReadonlyMap<string | undefined, string> = new Map([
  ['max_tokens', 'max_output_tokens'],
  ['refusal', 'content_filter'],
])

/**
 * Needs the whole text besides its pieces, because the finished message repeats what the deltas
 * streamed.
 */
function openAiEvents(answer: Answer, text: string, pieces: readonly string[]): readonly AnswerEvent[] {
  const { input = 100, cached = 0, cacheWrite = 0, output = OUTPUT } = answer.usage ?? {}
  const model = answer.model ?? 'gpt-stand-in'
  const reason = INCOMPLETE_REASONS.get(answer.stopReason)
  // Built once for both the streamed items and the final output, so the two agree. The added event
  // sets the action to undefined, which JSON leaves out.
  const searches = (answer.searches ?? []).map(({ id, refused, results = [] }) => {
    const sources = results.map(({ url }) => typed('url', { url }))
    return typed('web_search_call', {
      id,
      status: 'completed',
      ...(refused ? {} : { action: typed('search', { sources }) }),
    })
  })
  // This dialect's citations carry no quote; only the Anthropic events pass it on.
  const annotations = (answer.citations ?? []).map(({ url, title }) => typed('url_citation', { url, title }))
  const message = typed('message', { content: [typed('output_text', { text, annotations })] })
  return [
    plain({ type: 'response.created', response: { id: 'resp_1', model } }),
    ...searches.flatMap((item) => [
      plain({
        type: 'response.output_item.added',
        item: { ...item, status: 'in_progress', action: undefined },
      }),
      plain({ type: 'response.output_item.done', item }),
    ]),
    ...pieces.map((delta) => ({ payload: { type: 'response.output_text.delta', delta }, isPiece: true })),
    ...annotations.map((annotation) => plain({ type: 'response.output_text.annotation.added', annotation })),
    plain({ type: 'response.output_item.done', item: message }),
    plain({
      type: reason === undefined ? 'response.completed' : 'response.incomplete',
      response: {
        id: 'resp_1',
        model,
        incomplete_details: reason === undefined ? null : { reason },
        output: [...searches, message],
        usage: {
          input_tokens: input + cacheWrite,
          input_tokens_details: { cached_tokens: cached, cache_write_tokens: cacheWrite },
          output_tokens: output,
        },
      },
    }),
  ]
}

/**
 * The fields are spread last, so a `type` among them would win over the argument.
 */
function typed<Fields extends object>(type: string, fields: Fields): Fields & { readonly type: string } {
  return { type, ...fields }
}
