/** A whole text of a model, drawn block by block. */
import { inOrder } from '../../controls/in-order'
import { type ProseBlock, readProse } from './blocks'
import { inline, type RenderCite, withBreaks } from './inline'
import { ProseTable } from './prose-table'
import './prose.css'

export function ChatProse({ text, renderCite }: { readonly text: string; readonly renderCite?: RenderCite }) {
  return <div className="chat-prose">{inOrder(readProse(text), (block) => drawBlock(block, renderCite))}</div>
}

function drawBlock(block: ProseBlock, renderCite?: RenderCite) {
  const drawLine = (line: string) => inline(line, true, renderCite)
  switch (block.kind) {
    case 'table':
      return <ProseTable table={block.table} renderCite={renderCite} />
    case 'heading':
      return <p className="chat-prose__heading">{drawLine(block.text)}</p>
    case 'paragraph':
      return <p>{withBreaks(block.lines.map(drawLine))}</p>
    case 'bullets':
    case 'numbered':
      return (
        <ul className={`chat-prose__${block.kind}`}>
          {inOrder(block.lines, (line) => (
            <li>{drawLine(line)}</li>
          ))}
        </ul>
      )
  }
}
