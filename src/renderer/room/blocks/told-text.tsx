/** What the user is told of a draft, each time behind a label that says how the draft stands. */
import type { Told } from '../../answer/model/told-of-drafts'
import { closeGaps } from '../../answer/prose/blocks'
import { inline, type RenderCite } from '../../answer/prose/inline'
import { inOrder } from '../../controls/in-order'

type Props = {
  readonly told: readonly Told[]
  /** The user may have to act on it. */
  readonly isGrave: boolean
  readonly renderCite?: RenderCite
}

export function ToldText({ told, isGrave, renderCite }: Props) {
  return inOrder(told, ({ label, news }, place) => {
    const text = inline(news, true, renderCite)
    return (
      <>
        {place > 0 && ' '}
        <b className="is-warn">{inline(label, true, renderCite)}</b>
        {closeGaps(' ', label)}
        {isGrave ? <strong>{text}</strong> : text}
      </>
    )
  })
}
