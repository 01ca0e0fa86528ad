/** A whole text of a model. One line has a small grammar of its own; several lines are Markdown. */
import { DOUBT_SIGN } from '../../../shared/markdown/doubt-lines'
import { writtenIn } from '../../../shared/rules/written-in'
import { inOrder } from '../../controls/in-order'
import { hasOneLine, type ProseLine, readLine } from './blocks'
import { inline, type ProseProps, type RenderCite } from './inline'
import { MarkdownProse } from './markdown-prose'
import './prose.css'

/** A letter and a small line look like one whatever their length. */
const OF_BLOCKS = ['>', DOUBT_SIGN]

export function ChatProse(props: ProseProps) {
  const { text, renderCite } = props
  return (
    <div lang={writtenIn(text)} className="chat-prose">
      {hasOneLine(text) && !OF_BLOCKS.some((sign) => text.trimStart().startsWith(sign)) ? (
        drawLine(readLine(text), renderCite)
      ) : (
        <MarkdownProse {...props} />
      )}
    </div>
  )
}

function drawLine({ kind, lines }: ProseLine, renderCite?: RenderCite) {
  const drawn = inOrder(lines, (line) => inline(line, true, renderCite))
  switch (kind) {
    case 'heading':
    case 'paragraph':
      return (
        <p dir="auto" className={kind === 'heading' ? 'chat-prose__heading' : undefined}>
          {kind === 'heading' ? <b>{drawn}</b> : drawn}
        </p>
      )
    case 'bullets':
    case 'numbered': {
      const List = kind === 'bullets' ? 'ul' : 'ol'
      return (
        <List dir="auto" className={`chat-prose__${kind}`}>
          {inOrder(drawn, (line) => (
            <li>{line}</li>
          ))}
        </List>
      )
    }
  }
}
