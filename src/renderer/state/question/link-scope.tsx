/** Tells the prose of an answer which of its links lead to a page that the question fetched. */
import { createContext, type ReactNode, useMemo } from 'react'
import type { QuestionView } from '../../../shared/question/view'
import { type LinkResolver, linkResolver, noLinks } from '../../selectors/sources/links'

export const LinkScope = createContext<LinkResolver>(noLinks)

export function ChatLinkScope({
  view,
  children,
}: {
  readonly view: QuestionView
  readonly children: ReactNode
}) {
  const resolver = useMemo(() => linkResolver(view), [view])
  return <LinkScope value={resolver}>{children}</LinkScope>
}
