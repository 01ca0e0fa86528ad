/** The only way from an answer to a web page: the main process opens it in the system's browser. */
import { Children, isValidElement, type MouseEvent, type ReactNode, use } from 'react'
import { noLinks, otherHost } from '../../selectors/sources/links'
import { httpUrl } from '../../selectors/sources/source-addresses'
import { invoke } from '../../state/bridge'
import { LinkScope } from '../../state/question/link-scope'
import './chat-link.css'

const MIDDLE_BUTTON = 1

type LinkProps = {
  readonly url: string | null | undefined
  readonly className?: string
  readonly title?: string
  readonly children: ReactNode
}

/** Without an http or https address, only the children are drawn. */
export function ChatLink({ url, className = 'chat-link', title, children }: LinkProps) {
  const address = httpUrl(url)
  if (address === null) return children

  const open = (event: MouseEvent) => {
    event.preventDefault()
    // A refused address leaves the link as it was; there is nothing the reader could do about it.
    invoke('shell.open', { url: address }).catch(() => {})
  }
  return (
    <a
      className={className}
      href={address}
      title={title ?? address}
      rel="noreferrer"
      onClick={open}
      // Left alone, a middle click would load the page in a window of the application's own browser.
      onAuxClick={(event) => event.button === MIDDLE_BUTTON && open(event)}
    >
      {children}
    </a>
  )
}

type ProseLinkProps = { readonly label: ReactNode; readonly target: string; readonly entity: boolean }

/**
 * A link that a model wrote. It leads somewhere only when it names a page that the question fetched. Where its text names
 * another host than it opens, that one stands behind it.
 */
export function ChatProseLink({ label, target, entity }: ProseLinkProps) {
  const url = use(LinkScope)(target)
  const host = url === null ? null : otherHost(textOf(label), url)
  return (
    <>
      <ChatLink url={url} className={entity ? 'chat-entity' : 'chat-link'}>
        {/* An address in the text must not be a link of its own inside this one. */}
        {url === null ? label : <LinkScope value={noLinks}>{label}</LinkScope>}
      </ChatLink>
      {host !== null && <bdi> ({host})</bdi>}
    </>
  )
}

/** What is written in a label, its marks left out. */
function textOf(label: ReactNode): string {
  return Children.toArray(label)
    .map((part) => {
      if (!isValidElement<Partial<ProseLinkProps & LinkProps>>(part)) return String(part)
      return textOf(part.props.label ?? part.props.children)
    })
    .join('')
}
