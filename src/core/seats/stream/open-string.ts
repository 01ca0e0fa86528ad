/** Decodes one string of a JSON text that arrives in pieces, each character once. */

const QUOTATION_MARK = 0x22
const BACKSLASH = 0x5c

export class OpenString {
  private decoded = ''
  private valid = true
  private escaped = false
  /** An escape sequence of which only the beginning has come. */
  private begun = ''
  /** The first half of a surrogate pair whose second half has not come yet. */
  private half = ''

  /** Reads on to the closing quotation mark and returns its index, or the piece's length while there is none. */
  read(piece: string, from: number): number {
    let end = from
    for (; end < piece.length; end += 1) {
      const code = piece.charCodeAt(end)
      if (this.escaped) this.escaped = false
      else if (code === BACKSLASH) this.escaped = true
      else if (code === QUOTATION_MARK) break
    }
    if (this.valid) this.decode(this.begun + piece.slice(from, end))
    return end
  }

  /** The text so far, up to its last complete character; null when it is no valid string. */
  soFar(): string | null {
    return this.valid ? this.decoded : null
  }

  /** The whole text once the closing quotation mark was read; null when it is no valid string. */
  closed(): string | null {
    return this.valid && this.begun === '' ? this.decoded + this.half : null
  }

  private decode(source: string): void {
    const end = completeLength(source)
    this.begun = source.slice(end)
    let text: string
    try {
      text = this.half + JSON.parse(`"${source.slice(0, end)}"`)
    } catch {
      this.valid = false
      return
    }
    // Only the new part is looked at: touching the whole text after every piece would copy it each time.
    const shown = /[\uD800-\uDBFF]$/.test(text.slice(-1)) ? text.length - 1 : text.length
    this.decoded += text.slice(0, shown)
    this.half = text.slice(shown)
  }
}

/** The length of the part that does not end within an escape sequence. */
function completeLength(source: string): number {
  const tail = source.slice(-5)
  const begun = /\\(?:u[0-9a-fA-F]{0,3})?$/.exec(tail)
  if (begun === null) return source.length
  const backslash = source.length - tail.length + begun.index
  let before = backslash
  while (source.charCodeAt(before - 1) === BACKSLASH) before -= 1
  // After an odd number of backslashes, this one is itself escaped.
  return (backslash - before) % 2 === 0 ? backslash : source.length
}
