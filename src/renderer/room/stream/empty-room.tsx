/** The sheet before anything has been asked: two rings and what they share, or one ring in the single tier. */
import { useTranslation } from '../../texts/i18n'
import './empty-room.css'

export function EmptyRoom({ single }: { readonly single: boolean }) {
  const { t } = useTranslation()
  return (
    <div className="empty-room">
      <svg viewBox="0 0 88 58" aria-hidden="true">
        {single ? (
          <circle cx="44" cy="29" r="28" />
        ) : (
          <>
            <circle cx="29" cy="29" r="28" />
            <circle cx="59" cy="29" r="28" />
            <path d="M44 5.36a28 28 0 0 1 0 47.28a28 28 0 0 1 0-47.28z" />
          </>
        )}
      </svg>
      <p>{t(single ? 'chat.emptySingle' : 'chat.empty')}</p>
    </div>
  )
}
