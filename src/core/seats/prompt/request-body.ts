/**
 * The request bodies of the two dialects. The prompt holds everything, the form of the reply included, so that
 * every vendor is asked in the same way.
 */
import type { VendorDialect } from '../../vendors/vendor-api'
import type { MarkedPart } from './cache-mark'
import type { SeatPrompt } from './render-request'

type BodyFacts = {
  readonly model: string
  readonly prompt: SeatPrompt
  readonly marked: MarkedPart | null
  readonly maxOutputTokens: number
  /** The web searches offered; none at 0. */
  readonly searches: number
  /** What the model has written of a turn that its vendor paused; the Anthropic dialect only. */
  readonly written?: readonly unknown[]
}

export function requestBody(dialect: VendorDialect, facts: BodyFacts) {
  return dialect === 'openai-responses' ? openAiBody(facts) : anthropicBody(facts)
}

export function anthropicBody({ model, prompt, marked, maxOutputTokens, searches, written = [] }: BodyFacts) {
  const mark = { cache_control: { type: 'ephemeral' } }
  return {
    model,
    max_tokens: maxOutputTokens,
    stream: true,
    messages: [
      { role: 'user', content: contentOf(prompt, marked, 'text', mark) },
      ...(written.length > 0 ? [{ role: 'assistant', content: written }] : []),
    ],
    ...(searches > 0
      ? { tools: [{ type: 'web_search_20250305', name: 'web_search', max_uses: searches }] }
      : {}),
  }
}

export function openAiBody({ model, prompt, marked, maxOutputTokens, searches }: BodyFacts) {
  const mark = { prompt_cache_breakpoint: { mode: 'explicit' } }
  const content = contentOf(prompt, marked, 'input_text', mark)
  return {
    model,
    input: typeof content === 'string' ? content : [{ role: 'user', content }],
    stream: true,
    store: false,
    max_output_tokens: maxOutputTokens,
    ...(searches > 0
      ? {
          tools: [{ type: 'web_search' }],
          max_tool_calls: searches,
          // All that a search found, and not only what the answer cites.
          include: ['web_search_call.action.sources'],
        }
      : {}),
  }
}

/** One text, unless a part of it stands apart or has a mark. */
function contentOf({ materials, text }: SeatPrompt, marked: MarkedPart | null, type: string, mark: object) {
  if (materials === '' && marked === null) return text
  return [
    ...(materials === '' ? [] : [{ type, text: materials, ...(marked === 'materials' && mark) }]),
    { type, text, ...(marked === 'text' && mark) },
  ]
}
