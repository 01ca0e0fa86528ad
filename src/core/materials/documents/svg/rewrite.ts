/** One pass from left to right that cuts or replaces stretches of a text. */
import type { Steps } from '../../../tasks/steps'
import { type Found, find, TextBuilder } from '../../containers/long-text'

export type Cut = { readonly start: number; readonly end: number; readonly instead?: string }

/**
 * `decide` says what goes at each match. Where nothing does, the search goes on right after the match, and not
 * after what was judged harmless: a quote or bracket opened there could hide a real reference.
 */
export function* rewrite(
  text: string,
  pattern: RegExp,
  decide: (match: Found) => Steps<Cut | undefined>,
): Steps<string> {
  const kept = new TextBuilder()
  let copied = 0
  let match = yield* find(text, pattern)
  while (match) {
    const cut = yield* decide(match)
    if (cut) {
      kept.add(text.slice(copied, cut.start) + (cut.instead ?? ''))
      copied = cut.end
    }
    yield
    match = yield* find(text, pattern, Math.max(match.end, copied))
  }
  if (copied === 0) return text
  kept.add(text.slice(copied))
  return kept.text()
}
