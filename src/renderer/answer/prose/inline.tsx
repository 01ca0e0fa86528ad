/** A line of a model's text: bold, emphasis, code, links and cites are drawn, and all else is text. */
import type { ComponentProps, ReactNode } from 'react'
import { writtenIn } from '../../../shared/rules/written-in'
import { BARE_URL } from '../../../shared/web-addresses'
import { inOrder } from '../../controls/in-order'
import { citeText, splitCites, trimBareUrl } from '../../selectors/sources/links'
import { useLanguage } from '../../texts/i18n'
import { ChatProseLink } from '../sources/chat-link'
import { type MarkdownNode, readMarks } from './markdown'
import './prose.css'

export type RenderCite = (sourceId: string) => ReactNode

export type ProseProps = { readonly text: string; readonly renderCite?: RenderCite }

/** Without `renderCite` a cite reads as its number in brackets, or stays as written when `cites` is off. */
export function inline(text: string, cites = true, renderCite?: RenderCite): ReactNode {
  const drawn = drawMarks(readMarks(text), renderCite ?? (cites ? citeText : (id) => `[${id}]`))
  return <Written lang={writtenIn(text)}>{drawn}</Written>
}

/** Marks a text that is not in the window's language. */
function Written({ lang, children }: Pick<ComponentProps<'span'>, 'lang' | 'children'>) {
  const language = useLanguage()
  return lang === undefined || lang === language ? children : <span lang={lang}>{children}</span>
}

export function drawMarks(nodes: readonly MarkdownNode[], renderCite: RenderCite = citeText): ReactNode[] {
  return inOrder(nodes, (node) => drawMark(node, renderCite))
}

export function withBreaks(lines: readonly ReactNode[]): ReactNode {
  return inOrder(lines, (line, place) => (
    <>
      {place > 0 && <br />}
      {line}
    </>
  ))
}

function drawMark({ token, children }: MarkdownNode, renderCite: RenderCite): ReactNode {
  const inside = () => drawMarks(children, renderCite)
  switch (token.type) {
    case 'text':
      return citesAndAddresses(token.content, renderCite)
    case 'softbreak':
    case 'hardbreak':
      return <br />
    case 'strong_open':
      return <strong>{inside()}</strong>
    case 'em_open':
      return <em>{inside()}</em>
    case 's_open':
      return <s>{inside()}</s>
    case 'code_inline':
      // Code keeps its direction inside Arabic or Hebrew words.
      return (
        <code className="chat-prose__code" dir="ltr">
          {token.content}
        </code>
      )
    case 'link_open':
      return (
        <ChatProseLink label={inside()} target={attribute(token, 'href')} entity={token.info !== 'auto'} />
      )
    case 'image':
      return <ChatProseLink label={token.content} target={attribute(token, 'src')} entity />
    default:
      return inside()
  }
}

/** A cite with the signs that no line may begin with. Behind a button the browser would end one all the same. */
const CITE_AND_STOP = /(\[S\d{1,4}\][\p{Po}\p{Pe}\p{Pf}]{1,3})/u

function citesAndAddresses(text: string, renderCite: RenderCite): ReactNode[] {
  return inOrder(text.split(CITE_AND_STOP), (piece, place) => {
    const drawn = inOrder(splitCites(piece), (part) =>
      'cite' in part ? renderCite(part.cite) : withAddresses(part.text),
    )
    return place % 2 === 1 ? <span className="chat-prose__cited">{drawn}</span> : drawn
  })
}

function withAddresses(text: string): ReactNode {
  const pieces: ReactNode[] = []
  let done = 0
  // The words behind an address, which its pattern takes in, may hold another one.
  const next = () => {
    BARE_URL.lastIndex = done
    return BARE_URL.exec(text)
  }
  for (let match = next(); match !== null; match = next()) {
    const { url } = trimBareUrl(match[0])
    pieces.push(text.slice(done, match.index), <ChatProseLink label={url} target={url} entity={false} />)
    done = match.index + url.length
  }
  return done === 0 ? text : inOrder([...pieces, text.slice(done)], (piece) => piece)
}

function attribute(token: MarkdownNode['token'], name: string): string {
  return String(token.attrGet(name) ?? '')
}
