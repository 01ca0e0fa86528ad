/** Markdown as it goes to the clipboard: plain text that reads like the page, and the same as rich text. */
import { escapeHtml } from '../../../shared/basics/escape-html'
import { citesAsText, type LinkResolver } from '../../selectors/sources/links'
import type { MarkdownNode } from '../prose/markdown'

export type CopiedText = { readonly plain: string; readonly html: string }

type Nodes = readonly MarkdownNode[]

export function copiedText(nodes: Nodes, resolve: LinkResolver): CopiedText {
  return { plain: plainText(nodes, resolve), html: richText(nodes, resolve) }
}

/**
 * Works down the tree: each node is drawn from its children, and `gap` goes between sibling
 * blocks. Nested calls fall back to a blank line unless they pass a gap, as list items do.
 */
function plainText(nodes: Nodes, resolve: LinkResolver, gap = '\n\n'): string {
  const draw = ({ token, children }: MarkdownNode): string => {
    const inside = () => plainText(children, resolve)
    switch (token.type) {
      case 'text':
        return citesAsText(token.content)
      case 'softbreak':
      case 'hardbreak':
        return '\n'
      case 'code_inline':
      case 'image':
        return token.content
      case 'fence':
      case 'code_block':
        // The line break that ends the code would otherwise add to the gap after the block. Rich
        // text keeps it inside the `pre`.
        return token.content.trimEnd()
      case 'doubt_open':
        return `▲ ${inside()}`
      case 'link_open': {
        const [label, url] = [inside(), addressOf(token, resolve)]
        // A link whose label is its own address is written once, and one that does not resolve
        // keeps only its label.
        return url === null || url === label ? label : `${label} (${url})`
      }
      case 'bullet_list_open':
        return children.map((item) => itemText('- ', item, resolve)).join('\n')
      case 'ordered_list_open': {
        // Starts one below the first number, since each item adds one before it is written. An
        // item with a `value` resets the count: with a start of 3 and a `value` of 5 on the second
        // item, three items get 3, 5 and 6.
        let number = firstOf(token) - 1
        const numbered = (item: MarkdownNode) => {
          number = Number(item.token.attrGet('value') ?? number + 1)
          return itemText(`${number}. `, item, resolve)
        }
        return children.map(numbered).join('\n')
      }
      // Empty cells are kept, unlike empty blocks, so that later columns stay in their place.
      case 'table_open':
        // Spreadsheets take a tab for the next column.
        return children.map((row) => row.children.map(draw).join('\t')).join('\n')
      default:
        return inside()
    }
  }
  // An `inline` token counts as a block in markdown-it but only wraps running text. Without this
  // exception the gap would be put around it as if it were a paragraph.
  const areBlocks = nodes.some(({ token }) => token.block && token.type !== 'inline')
  if (!areBlocks) return nodes.map(draw).join('')
  // Blocks that draw nothing are dropped first, so they leave no doubled gap.
  return nodes
    .map(draw)
    .filter((text) => text !== '')
    .join(gap)
}

/** Its further lines stand under its first. */
function itemText(mark: string, { children }: MarkdownNode, resolve: LinkResolver): string {
  // The indent is as wide as the mark: two spaces after `- `, four after `10. `. The lookahead
  // passes over empty lines, so blank lines in code get no trailing spaces. Nested lists gain one
  // indent per level, because each outer item indents the finished text of the inner one.
  return mark + plainText(children, resolve, '\n').replace(/\n(?=.)/g, `\n${' '.repeat(mark.length)}`)
}

function richText(nodes: Nodes, resolve: LinkResolver): string {
  const draw = ({ token, children }: MarkdownNode): string => {
    const inside = () => richText(children, resolve)
    switch (token.type) {
      case 'text':
        return escapeHtml(citesAsText(token.content))
      case 'softbreak':
      case 'hardbreak':
        return '<br>'
      case 'code_inline':
        return `<code>${escapeHtml(token.content)}</code>`
      case 'image':
        return escapeHtml(token.content)
      case 'fence':
      case 'code_block':
        return `<pre><code>${escapeHtml(token.content)}</code></pre>`
      case 'hr':
        return '<hr>'
      case 'doubt_open':
        return `<p><small>▲ ${inside()}</small></p>`
      case 'link_open': {
        const url = addressOf(token, resolve)
        return url === null ? inside() : `<a href="${escapeHtml(url)}">${inside()}</a>`
      }
      case 'ordered_list_open':
        return `<ol start="${firstOf(token)}">${inside()}</ol>`
      case 'list_item_open':
      case 'task_open': {
        // Written only where the item carries a number; the others are left to the browser's own
        // count from `start`.
        const number = token.attrGet('value')
        return `<li${number === null ? '' : ` value="${number}"`}>${inside()}</li>`
      }
      case 'table_open': {
        // The first row becomes the header. Cells are drawn from their children, so that a cell's
        // own tag is not written a second time.
        const [head, ...rows] = children.map((row) => row.children)
        const cells = (row: Nodes = [], tag: string) =>
          `<tr>${row.map((cell) => `<${tag}>${richText(cell.children, resolve)}</${tag}>`).join('')}</tr>`
        return `<table>${cells(head, 'th')}${rows.map((row) => cells(row, 'td')).join('')}</table>`
      }
      default:
        // Tokens without a tag, such as the `inline` wrapper, pass on their contents alone.
        return token.tag === '' ? inside() : `<${token.tag}>${inside()}</${token.tag}>`
    }
  }
  return nodes.map(draw).join('')
}

function addressOf(token: MarkdownNode['token'], resolve: LinkResolver): string | null {
  return resolve(String(token.attrGet('href') ?? ''))
}

/**
 * A list without a `start` begins at 1; a written 0 is kept, since `??` replaces only a missing
 * value.
 */
function firstOf(list: MarkdownNode['token']): number {
  return Number(list.attrGet('start') ?? 1)
}
