/**
 * What a reply can have cost at most, for the replies of which the vendor never told it. The bounds stay above what
 * any vendor bills, so that no spending hides from the dollar line, and close enough that a few replies cut short do
 * not use that line up.
 */

export const BOUND_RATES = Object.freeze({
  /** Models read prose in words and parts of words, and tables almost character by character. */
  tokensPerLetter: 0.5,
  tokensPerOtherCharacter: 1,
  /** The largest picture that a model looks at in full. */
  tokensPerPicture: 5_000,
  /** The results of one web search; about twice what the vendors' own examples show. */
  tokensPerSearch: 15_000,
  /** Well above the fastest listed model, thinking included. */
  outputTokensPerSecond: 300,
  /** How long a vendor may go on writing before it learns that nobody listens. */
  unheardMs: 2_000,
})

export function promptTokensAtMost(prompt: string, pictures: number): number {
  const letters = lettersAndBlanksIn(prompt)
  return (
    Math.ceil(letters * BOUND_RATES.tokensPerLetter) +
    (prompt.length - letters) * BOUND_RATES.tokensPerOtherCharacter +
    pictures * BOUND_RATES.tokensPerPicture
  )
}

/** Of the letters those of ASCII only: other scripts take more tokens. */
function lettersAndBlanksIn(text: string): number {
  let count = 0
  for (let index = 0; index < text.length; index += 1) {
    const code = text.charCodeAt(index)
    // The two cases of a letter differ in this one bit.
    const letter = code | 0x20
    if (code === 0x20 || (letter >= 0x61 && letter <= 0x7a)) count += 1
  }
  return count
}

/** After each search the model reads its prompt again, together with what was found. */
export function searchedTokensAtMost(promptTokens: number, searches: number): number {
  return searches * (promptTokens + BOUND_RATES.tokensPerSearch)
}

/** Of a reply that ran for that long, and of which that much text arrived; the thinking before it is not streamed. */
export function outputTokensAtMost(limit: number, ranMs: number, characters: number): number {
  const seconds = (Math.max(0, ranMs) + BOUND_RATES.unheardMs) / 1_000
  const written = Math.max(characters, Math.ceil(seconds * BOUND_RATES.outputTokensPerSecond))
  return Math.min(limit, written)
}
