/** Searching, cutting and joining texts of many millions of characters, a short stretch at a time. */
import type { Steps } from '../../tasks/steps'

const STRETCH = 65_536
/** The most characters that a pattern given to `find` may look at for one match. */
const REACH = 2_048
const PIECES_PER_JOIN = 4_096

export type Found = { readonly start: number; readonly end: number; readonly text: string }

/** The first match at or after `from`. The pattern is neither global nor sticky, and does not look behind. */
export function* find(text: string, pattern: RegExp, from = 0): Steps<Found | undefined> {
  for (let at = from; at < text.length; at += STRETCH) {
    const match = pattern.exec(text.slice(at, at + STRETCH + REACH))
    if (match && match.index < STRETCH) {
      const start = at + match.index
      return { start, end: start + match[0].length, text: match[0] }
    }
    yield
  }
  return undefined
}

/** The position after the first match, or the end of the text. */
export function* endOfNext(text: string, pattern: RegExp, from: number): Steps<number> {
  return (yield* find(text, pattern, from))?.end ?? text.length
}

/** The match of a sticky pattern at exactly this position. */
export function matchAt(text: string, pattern: RegExp, at: number): RegExpExecArray | null {
  pattern.lastIndex = at
  return pattern.exec(text)
}

/** Changes the text piece by piece. It is cut only in front of a match of `boundary`. */
export function* mapPieces<Piece>(
  text: string,
  boundary: RegExp,
  change: (piece: string) => Piece,
): Steps<Piece[]> {
  if (text.length <= STRETCH) return [change(text)]
  const pieces: Piece[] = []
  for (let at = 0; at < text.length; ) {
    const end = (yield* find(text, boundary, at + STRETCH))?.start ?? text.length
    pieces.push(change(text.slice(at, end)))
    at = end
    yield
  }
  return pieces
}

/** Joins as it goes, since joining a million small pieces at the end would take too long. */
export class TextBuilder {
  private readonly joined: string[] = []
  private pieces: string[] = []
  length = 0

  add(piece: string): void {
    this.length += piece.length
    if (this.pieces.push(piece) < PIECES_PER_JOIN) return
    this.joined.push(this.pieces.join(''))
    this.pieces = []
  }

  text(): string {
    return this.joined.concat(this.pieces).join('')
  }
}
