/** What the look of words says in an OpenDocument text. It stands in their style, which is defined before them. */
import type { XmlToken } from '../../containers/xml-tokens'
import { inLook, type Look } from '../look'

const STYLED = new Set(['text:p', 'text:h', 'text:span', 'text:note'])

export class TextLooks {
  private readonly fonts = new Map<string, string | undefined>()
  /** What a style leaves out is as in the text around. */
  private readonly styles = new Map<string, Look>()
  private style = ''
  /** Of each open element, the innermost last. */
  private readonly open: Look[] = []

  /** To be told of every tag, from the start of the content on. */
  meet({ name, attrs, close, self }: XmlToken): void {
    // A name of several words stands in quotes.
    if (name === 'style:font-face')
      this.fonts.set(attrs.get('style:name') ?? '', attrs.get('svg:font-family')?.replace(/^'|'$/g, ''))
    else if (name === 'style:style') this.style = close ? '' : (attrs.get('style:name') ?? '')
    else if (name === 'style:text-properties') {
      if (this.style) this.styles.set(this.style, this.lookOf(attrs))
    } else if (STYLED.has(name) && !self) {
      const around = this.open.at(-1)
      if (close) this.open.pop()
      // A note stands inside the span that raises its sign.
      else if (name === 'text:note') this.open.push({})
      else this.open.push({ ...around, ...this.styles.get(attrs.get('text:style-name') ?? '') })
    }
  }

  /** The text as it stands in the open elements. */
  shown(text: string): string {
    return inLook(text, this.open.at(-1))
  }

  private lookOf(attrs: XmlToken['attrs']): Look {
    const position = attrs.get('style:text-position')
    const strike = attrs.get('style:text-line-through-style')
    const font = attrs.get('style:font-name')
    return {
      ...(position !== undefined && { raised: isRaised(position) }),
      ...(strike !== undefined && { struck: strike !== 'none' }),
      ...(font !== undefined && { font: this.fonts.get(font) ?? font }),
    }
  }
}

/** "super 58%", or a height such as "33% 58%". */
function isRaised(position: string): boolean {
  return position.startsWith('super') || Number.parseFloat(position) > 0
}
