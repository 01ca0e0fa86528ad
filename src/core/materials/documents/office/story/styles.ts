/** The named styles of a Word file: what they say of the numbers of paragraphs, and of how words look. */
import { styleChain } from '../../style-chain'
import type { RunLook } from './run-look'

/** What a paragraph says of its own number. What it leaves out comes from its style. */
export type ParagraphNumber = { style?: string; list?: string; level?: number }

export type Style = ParagraphNumber & { readonly id: string; readonly look: RunLook; basedOn?: string }

export class Styles {
  constructor(private readonly byId: ReadonlyMap<string, Style>) {}

  chainOf(id: string | undefined): readonly Style[] {
    return styleChain(this.byId, id)
  }

  lookOf(id: string | undefined): RunLook {
    return this.chainOf(id).reduceRight<RunLook>((look, style) => Object.assign(look, style.look), {})
  }
}
