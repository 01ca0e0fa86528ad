/** The named styles of a Word file: what they say of the numbers of paragraphs, and of how words look. */
import type { RunLook } from './run-look'

/** What a paragraph says of its own number. What it leaves out comes from its style. */
export type ParagraphNumber = { style?: string; list?: string; level?: number }

export type Style = ParagraphNumber & { readonly id: string; readonly look: RunLook; basedOn?: string }

/** The longest chain of styles that build on each other. */
const MAX_CHAIN = 20

export class Styles {
  constructor(private readonly byId: ReadonlyMap<string, Style>) {}

  /** The style and those that it builds on, the nearest first. */
  chainOf(id: string | undefined): Style[] {
    const chain: Style[] = []
    let style = this.byId.get(id ?? '')
    while (style && chain.push(style) < MAX_CHAIN) style = this.byId.get(style.basedOn ?? '')
    return chain
  }

  lookOf(id: string | undefined): RunLook {
    return this.chainOf(id).reduceRight<RunLook>((look, style) => Object.assign(look, style.look), {})
  }
}
