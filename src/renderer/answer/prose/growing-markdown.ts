/**
 * Reads a text that grows, as while a seat writes it. Once a block has begun, nothing changes those before it: they are
 * read once and stay the same objects, so that the page need not draw them again.
 */
import { withLineFeeds } from './blocks'
import { type MarkdownNode, readMarkdown } from './markdown'

export class GrowingMarkdown {
  /** The finished blocks, and the text that they were read from. */
  private nodes: readonly MarkdownNode[] = []
  private text = ''

  read(written: string): readonly MarkdownNode[] {
    const text = withLineFeeds(written)
    if (!text.startsWith(this.text)) {
      this.nodes = []
      this.text = ''
    }
    const rest = text.slice(this.text.length)
    const read = readMarkdown(rest)
    const last = read.at(-1)
    const line = last?.token.map?.[0] ?? 0
    if (last === undefined || line === 0) return [...this.nodes, ...read]
    this.nodes = [...this.nodes, ...read.slice(0, -1)]
    this.text += `${rest.split('\n', line).join('\n')}\n`
    return [...this.nodes, last]
  }
}
