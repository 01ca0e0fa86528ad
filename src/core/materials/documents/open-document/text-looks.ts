/** What the look of words says in an OpenDocument text. It stands in their style, which is defined before them. */
import type { XmlToken } from '../../containers/xml-tokens'
import { inLook, type Look } from '../look'
import { styleChain } from '../style-chain'

/** The family of the style that an element names. Two of different families may have the same name. */
const FAMILIES: ReadonlyMap<string, string> = new Map([
  ['text:p', 'paragraph'],
  ['text:h', 'paragraph'],
  ['text:span', 'text'],
])
/** What stands in them has no look of the text around, but is hidden with it. */
const APART = new Set(['text:section', 'text:note'])

type ShownLook = Look & { readonly isHidden?: boolean }
/** What a style leaves out is as in the one that it builds on, and else as in the text around. */
type Style = { readonly basedOn: string; look: ShownLook }

export class TextLooks {
  private readonly fonts = new Map<string, string | undefined>()
  private readonly styles = new Map<string, Style>()
  private style: Style | undefined
  /** Of each open element, the innermost last. */
  private readonly open: ShownLook[] = []

  get isHidden(): boolean {
    return this.open.at(-1)?.isHidden === true
  }

  /** To be told of every tag, those of the styles first. */
  meet({ name, attrs, close, self }: XmlToken): void {
    const family = FAMILIES.get(name)
    // A name of several words stands in quotes.
    if (name === 'style:font-face')
      this.fonts.set(attrs.get('style:name') ?? '', attrs.get('svg:font-family')?.replace(/^'|'$/g, ''))
    else if (name === 'style:style') {
      const style = close ? undefined : this.define(attrs)
      this.style = self ? undefined : style
    } else if (name === 'style:text-properties') {
      if (this.style) this.style.look = this.lookOf(attrs)
    } else if (self || !(family || APART.has(name))) return
    else if (close) this.open.pop()
    else if (family)
      this.open.push({ ...this.open.at(-1), ...this.styled(styleKey(family, attrs.get('text:style-name'))) })
    else this.open.push({ isHidden: this.isHidden || attrs.get('text:display') === 'none' })
  }

  /** The text as it is shown in the open elements. */
  shown(text: string): string {
    return this.isHidden ? '' : inLook(text, this.open.at(-1))
  }

  private define(attrs: XmlToken['attrs']): Style {
    const family = attrs.get('style:family')
    const style = { basedOn: styleKey(family, attrs.get('style:parent-style-name')), look: {} }
    this.styles.set(styleKey(family, attrs.get('style:name')), style)
    return style
  }

  private styled(key: string): ShownLook {
    const looks = styleChain(this.styles, key).map(({ look }) => look)
    return Object.assign({}, ...looks.reverse())
  }

  private lookOf(attrs: XmlToken['attrs']): ShownLook {
    const position = attrs.get('style:text-position')
    const strike = attrs.get('style:text-line-through-style')
    const font = attrs.get('style:font-name')
    const display = attrs.get('text:display')
    return {
      ...(position !== undefined && { raised: isRaised(position) }),
      ...(strike !== undefined && { struck: strike !== 'none' }),
      ...(font !== undefined && { font: this.fonts.get(font) ?? font }),
      ...(display !== undefined && { isHidden: display === 'none' }),
    }
  }
}

function styleKey(family = '', name = ''): string {
  return `${family} ${name}`
}

/** "super 58%", or a height such as "33% 58%". */
function isRaised(position: string): boolean {
  return position.startsWith('super') || Number.parseFloat(position) > 0
}
