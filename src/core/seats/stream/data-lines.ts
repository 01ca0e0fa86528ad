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
      if (this.unfinished === '') {
        this.read(piece, start, end)
      } else {
        this.unfinished += piece.slice(start, end)
        this.end()
      }
      start = end + 1
    }
    this.unfinished += piece.slice(start)
    checkLength(this.unfinished.length)
  }

  /** The stream, or the line, has ended. */
  end(): void {
    this.read(this.unfinished)
    this.unfinished = ''
  }

  /** Reads the line that stands there in the text. */
  private read(text: string, start = 0, end = text.length): void {
    checkLength(end - start)
    // Names, ids, comments and blank lines of events tell nothing that their data does not.
    if (text.startsWith(DATA, start)) this.onData(text.slice(start + DATA.length, end).trim())
  }
}

function checkLength(length: number): void {
  if (length > STREAM_LIMITS.lineChars) {
    throw new SeatFailure('failed', 'stream_line_too_long', { retryable: false })
  }
}
