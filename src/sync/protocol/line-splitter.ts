/** Cuts a stream of bytes into lines, and refuses a line that is too long before its end arrives. */

const LINE_FEED = 0x0a

type SplitEvent = { readonly type: 'line'; readonly line: string } | { readonly type: 'oversize' }

export class LineSplitter {
  private parts: Buffer[] = []
  private bytes = 0
  private broken = false

  /** The limit counts the line feed too. */
  constructor(private readonly maxLineBytes: number) {}

  /** After one "oversize" nothing more comes out. */
  push(chunk: Buffer): SplitEvent[] {
    const events: SplitEvent[] = []
    for (let from = 0; from < chunk.length && !this.broken; ) {
      const feed = chunk.indexOf(LINE_FEED, from)
      const end = feed === -1 ? chunk.length : feed
      this.parts.push(chunk.subarray(from, end))
      this.bytes += end - from
      from = end + 1
      if (this.bytes + 1 > this.maxLineBytes) {
        this.broken = true
        this.parts = []
        events.push({ type: 'oversize' })
      } else if (feed !== -1) {
        events.push({ type: 'line', line: this.takeLine() })
      }
    }
    return events
  }

  /** Decoded whole, since a chunk may end inside a character. */
  private takeLine(): string {
    const line = Buffer.concat(this.parts, this.bytes).toString('utf8')
    this.parts = []
    this.bytes = 0
    return line
  }
}
