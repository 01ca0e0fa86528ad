/** A question in the room, as far as its saved state can be trusted. */
import { Notice } from '../../controls/notice'
import { withPlainReferences } from '../../selectors/plain-references'
import { useTranslation } from '../../texts/i18n'
import type { Draft } from '../drafts'
import { unreadableReason } from '../shown-question'
import { ChatStream, type StreamProps } from './chat-stream'
import { ChatDegraded } from './degraded'
import { useBegunOn } from './use-begun-on'

type Props = StreamProps & { readonly draft: Draft }

export function ShownQuestion({ draft, ...props }: Props) {
  const { t } = useTranslation()
  useBegunOn(props.view, draft)
  const { degraded } = props.view
  const reason = unreadableReason(props.view)
  if (reason === null) return <ChatStream {...props} view={withPlainReferences(props.view)} />
  if (degraded === undefined) return <Notice tone="warn">{t(`chat.restart.reason.${reason}`)}</Notice>
  return <ChatDegraded degraded={degraded} reason={reason} />
}
