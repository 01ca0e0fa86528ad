/** A link to another place in the same answer. It moves the stream and the focus, never the page's address. */
import type { MouseEvent, ReactNode } from 'react'
import type { DetailState } from '../detail-state'

type JumpLinkProps = {
  readonly detail: DetailState
  readonly to: string
  readonly className?: string
  readonly children: ReactNode
}

export function JumpLink({ detail, to, className = 'chat-link', children }: JumpLinkProps) {
  const jump = (event: MouseEvent) => {
    event.preventDefault()
    detail.jump(to)
  }
  return (
    <a className={className} href={`#${detail.idOf(to)}`} onClick={jump}>
      {children}
    </a>
  )
}
