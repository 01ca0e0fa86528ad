/** Word keeps its text in pieces, in whatever order they were written. */
import iconv from 'iconv-lite'
import { raisedDigits } from '../../../../../../../shared/basics/raised-digits'
import { typedSigns } from '../../../../../documents/symbol-font'
import { type CharacterFormat, characterFormats, firstEndingAfter, type Stretch } from './formats'

/** Some of the text, which lies in one place of the main stream. */
export type Piece = {
  /** The number of its first character in the whole text. */
  readonly from: number
  readonly text: string
  readonly place: number
  readonly bytesPerCharacter: number
}

export const CELL_END = '\x07'
/** Where the main stream tells the place of the list. */
const LIST = 0x1a2
const QUICK_SAVE = 1
/** A flag in the place of a piece. */
const ONE_BYTE = 0x40000000

export function piecesOf(main: Buffer, table: Buffer): readonly Piece[] {
  const characters = characterFormats(main, table)
  let at = main.readUInt32LE(LIST)
  // Their formats come first.
  while (table.readUInt8(at) === QUICK_SAVE) at += 3 + table.readUInt16LE(at + 1)
  const list = table.subarray(at + 5, at + 5 + table.readUInt32LE(at + 1))
  const count = Math.floor((list.length - 4) / 12)
  return Array.from({ length: count }, (_, number) => {
    const from = list.readUInt32LE(4 * number)
    const to = list.readUInt32LE(4 * (number + 1))
    const stored = list.readUInt32LE(4 * (count + 1) + 8 * number + 2)
    const bytesPerCharacter = stored & ONE_BYTE ? 1 : 2
    const place = bytesPerCharacter === 1 ? (stored & ~ONE_BYTE) / 2 : stored
    const end = place + bytesPerCharacter * (to - from)
    // Without the second limit a small file could claim the same bytes over and over.
    if (to < from || to > main.length || end > main.length)
      throw new Error('the text is damaged or cut short')
    const bytes = main.subarray(place, end)
    const text = bytesPerCharacter === 1 ? iconv.decode(bytes, 'cp1252') : bytes.toString('utf16le')
    return formatted({ from, text, place, bytesPerCharacter }, characters)
  })
}

/** The piece as it is shown, each character in its place. */
function formatted(piece: Piece, characters: readonly Stretch<CharacterFormat>[]): Piece {
  const { place, bytesPerCharacter } = piece
  const shown: string[] = []
  let done = 0
  for (let at = firstEndingAfter(characters, place); at < characters.length; at++) {
    const stretch = characters[at]
    if (!stretch || stretch.start >= place + bytesPerCharacter * piece.text.length) break
    const start = Math.max(done, (stretch.start - place) / bytesPerCharacter)
    const end = Math.max(start, (stretch.end - place) / bytesPerCharacter)
    shown.push(piece.text.slice(done, start), asShown(piece.text.slice(start, end), stretch.format))
    done = end
  }
  return { ...piece, text: shown.join('') + piece.text.slice(done) }
}

function asShown(text: string, { deleted, raised, sign, symbolFont }: CharacterFormat): string {
  const gap = (part: string) => '\0'.repeat(part.length)
  // The columns stay, whatever was deleted.
  if (deleted) return text.split(CELL_END).map(gap).join(CELL_END)
  if (sign) return text.replaceAll('(', sign)
  const letters = symbolFont ? typedSigns(text, symbolFont) : text
  return raised ? raisedDigits(letters) : letters
}
