/**
 * Finds many quotes in one text in a single pass, by the method of Aho and Corasick. The time stays in proportion
 * to the text and the quotes together, also for a text and quotes that are made to be confused with each other;
 * looking for one quote after the other does not.
 */

/** Those of the quotes that stand in the text, character for character. */
export function quotesWithin(text: string, quotes: ReadonlySet<string>): Set<string> {
  const beginnings = new Beginnings(quotes)
  const read = beginnings.readIn(text)
  return new Set([...quotes].filter((quote) => read[beginnings.endOf(quote)] === 1))
}

/**
 * The beginnings of all quotes as a tree. Each has a number: 0 is the empty one, and a longer beginning has a
 * higher number than a shorter one.
 */
class Beginnings {
  /** A beginning mostly goes on in one way only. That way is kept here, any other in `#otherWays`. */
  readonly #code: Uint16Array
  readonly #next: Uint32Array
  readonly #otherWays = new Map<number, number>()
  /** For each beginning, the longest other one that it ends with. */
  readonly #shorter: Uint32Array
  readonly #ends = new Map<string, number>()
  #count = 1

  constructor(quotes: ReadonlySet<string>) {
    let size = 1
    for (const quote of quotes) {
      size += quote.length
      this.#ends.set(quote, 0)
    }
    this.#code = new Uint16Array(size)
    this.#next = new Uint32Array(size)
    this.#shorter = new Uint32Array(size)

    // All quotes grow together, character by character: what a beginning ends with is then always there before it.
    let growing = [...quotes]
    for (let length = 0; growing.length > 0; length += 1) {
      growing = growing.filter((quote) => quote.length > length)
      for (const quote of growing) {
        this.#ends.set(quote, this.#grow(this.endOf(quote), quote.charCodeAt(length)))
      }
    }
  }

  /** The number of the whole quote. */
  endOf(quote: string): number {
    return this.#ends.get(quote) ?? 0
  }

  /** 1 at the number of each beginning that stands in the text, else 0. */
  readIn(text: string): Uint8Array {
    const read = new Uint8Array(this.#count)
    read[0] = 1
    let current = 0
    for (let at = 0; at < text.length; at += 1) {
      current = this.#follow(current, text.charCodeAt(at))
      read[current] = 1
    }
    for (let number = this.#count - 1; number > 0; number -= 1) {
      if (read[number] === 1) read[this.#shorter[number] ?? 0] = 1
    }
    return read
  }

  #grow(beginning: number, code: number): number {
    const known = this.#longer(beginning, code)
    if (known !== 0) return known
    const added = this.#count
    this.#count += 1
    if (beginning !== 0) this.#shorter[added] = this.#follow(this.#shorter[beginning] ?? 0, code)
    if (this.#next[beginning] === 0) {
      this.#code[beginning] = code
      this.#next[beginning] = added
    } else {
      this.#otherWays.set(beginning * 0x10000 + code, added)
    }
    return added
  }

  /** The beginning with one more character, or 0 when no quote goes on like that. */
  #longer(beginning: number, code: number): number {
    if (this.#code[beginning] === code) return this.#next[beginning] ?? 0
    return this.#otherWays.get(beginning * 0x10000 + code) ?? 0
  }

  /** The longest beginning that a text ends with, given the one before its last character. */
  #follow(beginning: number, code: number): number {
    let from = beginning
    let longer = this.#longer(from, code)
    while (longer === 0 && from !== 0) {
      from = this.#shorter[from] ?? 0
      longer = this.#longer(from, code)
    }
    return longer
  }
}
