/** Cuts a stream of server-sent events into its lines and hands on the data of each. */
import { SeatFailure } from '../seat-failure'
import { STREAM_LIMITS } from './stream-turn'

const DATA = 'data:'

/** Every character is looked at once, however small the pieces are in which a line comes. */
export class DataLines {
  private unfinished = ''

  constructor(private readonly onData: (payload: string) => void) {}

  push(piece: string): void {
    let start = 0
    for (let end = piece.indexOf('\n'); end !== -1; end = piece.indexOf('\n', start)) {
      const line = this.unfinished + piece.slice(start, end)
      this.unfinished = ''
      start = end + 1
      this.read(line)
    }
    this.unfinished += piece.slice(start)
    checkLength(this.unfinished)
  }

  /** The stream has ended: what is left is a line too. */
  end(): void {
    this.read(this.unfinished)
    this.unfinished = ''
  }

  private read(line: string): void {
    checkLength(line)
    // Names, ids, comments and blank lines of events tell nothing that their data does not.
    if (line.startsWith(DATA)) this.onData(line.slice(DATA.length).trim())
  }
}

function checkLength(line: string): void {
  if (line.length > STREAM_LIMITS.lineChars) {
    throw new SeatFailure('failed', 'stream_line_too_long', { retryable: false })
  }
}
