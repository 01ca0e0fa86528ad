/** The two output streams of a child, kept up to one cap that they share. */

const DEFAULT_MAX_OUTPUT = 1_048_576

type Stream = 'stdout' | 'stderr'

export class CappedOutput {
  readonly #chunks: Record<Stream, Buffer[]> = { stdout: [], stderr: [] }
  #room: number

  constructor(cap: number = DEFAULT_MAX_OUTPUT) {
    this.#room = cap
  }

  /** Keeps as much of the chunk as there is room for, and tells whether that was all of it. */
  add(stream: Stream, chunk: Buffer): boolean {
    const kept = chunk.subarray(0, this.#room)
    if (kept.length > 0) this.#chunks[stream].push(kept)
    this.#room -= kept.length
    return kept.length === chunk.length
  }

  texts(): Record<Stream, string> {
    return {
      stdout: Buffer.concat(this.#chunks.stdout).toString(),
      stderr: Buffer.concat(this.#chunks.stderr).toString(),
    }
  }
}
