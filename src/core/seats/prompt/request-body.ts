/**
 * The request bodies of the two dialects. The prompt holds everything, the form of the reply included, so that
 * every vendor is asked in the same way.
 */
import type { VendorDialect } from '../vendors/vendor-api'

type BodyFacts = {
  readonly model: string
  readonly prompt: string
  readonly maxOutputTokens: number
  /** The web searches offered; none at 0. */
  readonly searches: number
  /** What the model has written of a turn that its vendor paused; the Anthropic dialect only. */
  readonly written?: readonly unknown[]
}

export function requestBody(dialect: VendorDialect, facts: BodyFacts) {
  return dialect === 'openai-responses' ? openAiBody(facts) : anthropicBody(facts)
}

export function anthropicBody({ model, prompt, maxOutputTokens, searches, written = [] }: BodyFacts) {
  return {
    model,
    max_tokens: maxOutputTokens,
    stream: true,
    messages: [
      { role: 'user', content: prompt },
      ...(written.length > 0 ? [{ role: 'assistant', content: written }] : []),
    ],
    ...(searches > 0
      ? { tools: [{ type: 'web_search_20250305', name: 'web_search', max_uses: searches }] }
      : {}),
  }
}

export function openAiBody({ model, prompt, maxOutputTokens, searches }: BodyFacts) {
  return {
    model,
    input: prompt,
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
