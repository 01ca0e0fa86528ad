/** Draws Markdown with the window's own elements. No markup of the text reaches the page, and no picture is loaded. */
import { memo, type ReactNode, use, useMemo, useState } from 'react'
import { inOrder } from '../../controls/in-order'
import { StateText } from '../../controls/signs'
import { LinkScope } from '../../state/question/link-scope'
import { type CopiedText, copiedText } from '../copy/copied-text'
import { CodeBlock } from './code-block'
import { GrowingMarkdown } from './growing-markdown'
import { drawMarks, type ProseProps, type RenderCite } from './inline'
import type { MarkdownNode } from './markdown'
import { Table } from './prose-table'
import { TableBlock, TextBlock } from './text-block'

type Drawing = {
  readonly renderCite: RenderCite | undefined
  readonly copied: (nodes: readonly MarkdownNode[]) => CopiedText
  readonly inQuote?: true
}

export function MarkdownProse({ text, renderCite }: ProseProps) {
  const [reader] = useState(() => new GrowingMarkdown())
  const nodes = useMemo(() => reader.read(text), [reader, text])
  return inOrder(nodes, (node) => <Block node={node} renderCite={renderCite} />)
}

/** While a text grows, only its last block is drawn again. */
const Block = memo(
  ({ node, renderCite }: { readonly node: MarkdownNode; readonly renderCite: RenderCite | undefined }) => {
    const resolve = use(LinkScope)
    return draw(node, { renderCite, copied: (some) => copiedText(some, resolve) })
  },
)

function drawAll(nodes: readonly MarkdownNode[], drawing: Drawing): ReactNode {
  return inOrder(nodes, (node) => draw(node, drawing))
}

function draw(node: MarkdownNode, drawing: Drawing): ReactNode {
  const { token, children } = node
  const { renderCite, copied } = drawing
  const inside = () => drawAll(children, drawing)
  // What stands in a list or a quote reads in the direction of the whole.
  const dir = token.level === 0 ? 'auto' : undefined
  switch (token.type) {
    case 'paragraph_open':
      return <p dir={dir}>{inside()}</p>
    case 'doubt_open':
      return (
        <p dir={dir} className="chat-prose__doubt">
          <StateText state="warn">{inside()}</StateText>
        </p>
      )
    case 'heading_open':
      return (
        <p dir={dir} className="chat-prose__heading" data-level={token.markup.length}>
          <b>{inside()}</b>
        </p>
      )
    case 'bullet_list_open':
      return (
        <ul dir={dir} className="chat-prose__bullets">
          {inside()}
        </ul>
      )
    case 'ordered_list_open':
      return (
        <ol dir={dir} className="chat-prose__numbered" start={Number(token.attrGet('start') ?? 1)}>
          {inside()}
        </ol>
      )
    case 'list_item_open':
    case 'li_open':
    case 'task_open':
      return (
        <li
          className={token.type === 'task_open' ? 'chat-prose__task' : undefined}
          value={token.attrGet('value') ?? undefined}
        >
          {inside()}
        </li>
      )
    case 'blockquote_open':
      if (drawing.inQuote) return <blockquote className="chat-prose__quote">{inside()}</blockquote>
      return (
        <TextBlock copied={() => copied(children)}>
          {drawAll(children, { ...drawing, inQuote: true })}
        </TextBlock>
      )
    case 'hr':
      return <hr className="chat-prose__rule" />
    case 'fence':
    case 'code_block':
      return <CodeBlock code={token.content.replace(/\n$/, '')} language={token.info.trim()} />
    case 'table_open': {
      const [head = [], ...rows] = children.map((row) => row.children)
      const align = head.map(({ token: { info } }) => info || undefined)
      const drawCell = (cell: MarkdownNode) =>
        drawMarks(
          cell.children.flatMap((line) => line.children),
          renderCite,
        )
      return (
        <TableBlock copied={() => copied([node])}>
          <Table head={head} rows={rows} align={align} drawCell={drawCell} />
        </TableBlock>
      )
    }
    case 'inline':
      return drawMarks(children, renderCite)
    default:
      return inside()
  }
}
