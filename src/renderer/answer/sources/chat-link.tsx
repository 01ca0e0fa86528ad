/** The only way from an answer to a web page: the main process opens it in the system's browser. */
import { type MouseEvent, type ReactNode, use } from 'react'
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

/** A link that a model wrote. It leads somewhere only when it names a page that the question fetched. */
export function ChatProseLink({ label, target, entity }: ProseLinkProps) {
  const resolve = use(LinkScope)
  return (
    <ChatLink url={resolve(target)} className={entity ? 'chat-entity' : 'chat-link'}>
      {label}
    </ChatLink>
  )
}
