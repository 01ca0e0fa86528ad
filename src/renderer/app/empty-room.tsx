/** The sheet before anything has been asked. */
import { useTranslation } from 'react-i18next'
import './empty-room.css'

/**
 * The path is the overlap of the two circles: with radius 28 and centres 30 apart they cross at x
 * = 44, at 5.36 and 47.28 below that, so a moved circle needs a new path.
 */
export function EmptyRoom() {
  const { t } = useTranslation()
  return (
    <>
      <h1 className="empty-room__title">{t('chat.newQuestion')}</h1>
      <div className="sheet">
        <div className="empty-room">
          <svg viewBox="0 0 88 58" aria-hidden="true">
            <circle cx="29" cy="29" r="28" />
            <circle cx="59" cy="29" r="28" />
            <path d="M44 5.36a28 28 0 0 1 0 47.28a28 28 0 0 1 0-47.28z" />
          </svg>
          <p>{t('chat.empty')}</p>
        </div>
      </div>
    </>
  )
}
