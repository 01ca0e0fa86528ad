/** The marks inside a line of a model's text: bold, code, links and cites. All else is text, and drawn as text. */
import type { ReactNode } from 'react'
import { inOrder } from '../../controls/in-order'
import { BARE_URL, citesAsText, ENTITY_LINK, trimBareUrl } from '../../selectors/sources/links'
import { ChatProseLink } from '../sources/chat-link'
import './prose.css'

export type RenderCite = (sourceId: string) => ReactNode

/**
 * Where two marks begin at one place, the earlier in this list wins. The scan stays linear: a bold or code mark
 * can search to the end in vain only when it is the last of its kind, and the links are bounded.
 */
const MARKS = [/\*\*([^\n]+?)\*\*/, /`([^`]+)`/, ENTITY_LINK, BARE_URL]
const TOKEN = anyOf(MARKS)
const TOKEN_CITES = anyOf([...MARKS, /\[(S\d{1,4})\]/])

/** Without `renderCite` a cite reads as its number in brackets, or stays as written when `cites` is off. */
export function inline(text: string, cites = true, renderCite?: RenderCite): ReactNode[] {
  const line = cites && !renderCite ? citesAsText(text) : text
  const pieces: ReactNode[] = []
  let done = 0
  for (const mark of line.matchAll(renderCite ? TOKEN_CITES : TOKEN)) {
    if (done < mark.index) pieces.push(line.slice(done, mark.index))
    pieces.push(drawMark(mark, renderCite))
    done = mark.index + mark[0].length
  }
  if (done < line.length) pieces.push(line.slice(done))
  return inOrder(pieces, (piece) => piece)
}

export function withBreaks(lines: readonly ReactNode[]): ReactNode {
  return inOrder(lines, (line, place) => (
    <>
      {place > 0 && <br />}
      {line}
    </>
  ))
}

function drawMark(
  [whole, bold, code, label, target, cite]: RegExpExecArray,
  renderCite?: RenderCite,
): ReactNode {
  if (bold) return <strong>{inline(bold, false, renderCite)}</strong>
  if (code) return <code className="chat-prose__code">{code}</code>
  if (label && target) return <ChatProseLink label={label} target={target} entity />
  if (cite) return renderCite?.(cite)
  const { url, rest } = trimBareUrl(whole)
  return (
    <>
      <ChatProseLink label={url} target={url} entity={false} />
      {rest}
    </>
  )
}

function anyOf(patterns: readonly RegExp[]): RegExp {
  return new RegExp(patterns.map(({ source }) => source).join('|'), 'g')
}
