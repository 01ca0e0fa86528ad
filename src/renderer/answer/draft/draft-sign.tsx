/** Stands above a text that may still change. It takes no room, so nothing moves when it goes. */
import { useTranslation } from '../../texts/i18n'
import './draft-sign.css'

export function DraftSign() {
  const { t } = useTranslation()
  return <p className="draft-sign note">{t('chat.reply.isDraft')}</p>
}
