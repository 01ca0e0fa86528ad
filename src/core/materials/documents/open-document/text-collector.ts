/** Gathers the text of a cell or a paragraph, in which OpenDocument writes white space as elements. */
import { withStrikes } from '../../../html/struck-words'
import type { Steps } from '../../../tasks/steps'
import { assertWithinOutput } from '../../containers/bounded-lines'
import { TextBuilder } from '../../containers/long-text'
import type { XmlToken } from '../../containers/xml-tokens'
import { Comments } from './comments'
import { TextLooks } from './text-looks'

const MAX_SPACES = 100
const CHARACTERS_PER_STEP = 65_536

export class TextCollector {
  private builder = new TextBuilder()
  private readonly looks = new TextLooks()
  readonly comments = new Comments()

  /** To be told of everything, also of what belongs to no text. */
  meet(token: XmlToken): void {
    this.looks.meet(token)
    this.comments.meet(token)
  }

  add(token: XmlToken): void {
    if (this.comments.isOpen) return
    const piece = this.looks.shown(pieceOf(token))
    if (!piece) return
    assertWithinOutput(this.builder.length + piece.length)
    this.builder.add(piece)
  }

  /** What was gathered since the last time, without the line feeds at its end. */
  *take(): Steps<string> {
    const text = withStrikes(this.builder.text())
    this.builder = new TextBuilder()
    let end = text.length
    while (text[end - 1] === '\n') {
      if (--end % CHARACTERS_PER_STEP === 0) yield
    }
    return text.slice(0, end)
  }
}

export function isParagraph({ name }: XmlToken): boolean {
  return name === 'text:p' || name === 'text:h'
}

/** An attribute that counts something: a whole number from 1 to `most`, whatever the file says. */
export function countIn({ attrs }: XmlToken, attribute: string, most: number): number {
  return Math.min(Math.max(Math.trunc(Number(attrs.get(attribute))) || 1, 1), most)
}

function pieceOf(token: XmlToken): string {
  if (token.close) return isParagraph(token) ? '\n' : ''
  switch (token.name) {
    case 'text:s':
      return ' '.repeat(countIn(token, 'text:c', MAX_SPACES))
    case 'text:tab':
      return '\t'
    case 'text:line-break':
      return '\n'
    default:
      return token.text
  }
}
