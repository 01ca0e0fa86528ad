/** The marks inside a line of a model's text: bold, emphasis, code, links and cites. All else is text, and drawn as text. */
import type { ReactNode } from 'react'
import { inOrder } from '../../controls/in-order'
import {
  BARE_URL,
  citesAsText,
  citeText,
  ENTITY_LINK,
  splitCites,
  trimBareUrl,
} from '../../selectors/sources/links'
import { ChatProseLink } from '../sources/chat-link'
import { MULTIPLICATION } from './blocks'
import './prose.css'

export type RenderCite = (sourceId: string) => ReactNode

export type ProseProps = { readonly text: string; readonly renderCite?: RenderCite }

const BOLD = new RegExp(String.raw`(?!${MULTIPLICATION})\*\*(?!\s)([^\n]+?)\*\*`, 'u')
const EMPHASIS = new RegExp(
  String.raw`(?!${MULTIPLICATION})\*(?![\s\p{Po}\p{Pe}\p{Pf}])([^*\n]+)(?<!\s)(?!${MULTIPLICATION})\*`,
  'u',
)

/**
 * Where two marks begin at one place, the earlier in this list wins. The scan stays linear: a bold or code mark
 * can search to the end in vain only when it is the last of its kind, emphasis looks no further than the next star,
 * and the links are bounded.
 */
const MARKS = [BOLD, EMPHASIS, /`([^`]+)`/, ENTITY_LINK, BARE_URL]
const TOKEN = anyOf(MARKS)
const TOKEN_CITES = anyOf([...MARKS, /\[(S\d{1,4})\]/])

/** Without `renderCite` a cite reads as its number in brackets, or stays as written when `cites` is off. */
export function inline(text: string, cites = true, renderCite?: RenderCite): ReactNode[] {
  const line = cites && !renderCite ? citesAsText(text) : text
  return withMarks(line, renderCite ? TOKEN_CITES : TOKEN, (mark) => drawMark(mark, renderCite))
}

/** Draws a text whose other marks have been read already: only its cites and bare addresses. */
export function citesAndAddresses(text: string, renderCite?: RenderCite): ReactNode[] {
  return inOrder(splitCites(text), (part) => {
    if ('cite' in part) return renderCite ? renderCite(part.cite) : citeText(part.cite)
    return withMarks(part.text, BARE_URL, ([address]) => drawAddress(address))
  })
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
  [whole, bold, emphasis, code, label, target, cite]: RegExpExecArray,
  renderCite?: RenderCite,
): ReactNode {
  if (bold) return <strong>{inline(bold, false, renderCite)}</strong>
  if (emphasis) return <em>{inline(emphasis, false, renderCite)}</em>
  if (code) return inlineCode(code)
  if (label && target) return <ChatProseLink label={label} target={target} entity />
  if (cite) return renderCite?.(cite)
  return drawAddress(whole)
}

/** Code keeps its direction inside Arabic or Hebrew words. */
export function inlineCode(code: string): ReactNode {
  return (
    <code className="chat-prose__code" dir="ltr">
      {code}
    </code>
  )
}

function drawAddress(written: string): ReactNode {
  const { url, rest } = trimBareUrl(written)
  return (
    <>
      <ChatProseLink label={url} target={url} entity={false} />
      {rest}
    </>
  )
}

function withMarks(
  text: string,
  pattern: RegExp,
  drawMatch: (match: RegExpExecArray) => ReactNode,
): ReactNode[] {
  const pieces: ReactNode[] = []
  let done = 0
  for (const match of text.matchAll(pattern)) {
    if (done < match.index) pieces.push(text.slice(done, match.index))
    pieces.push(drawMatch(match))
    done = match.index + match[0].length
  }
  if (done < text.length) pieces.push(text.slice(done))
  return inOrder(pieces, (piece) => piece)
}

function anyOf(patterns: readonly RegExp[]): RegExp {
  return new RegExp(patterns.map(({ source }) => source).join('|'), 'gu')
}
