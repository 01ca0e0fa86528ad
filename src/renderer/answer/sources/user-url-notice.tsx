/** Tells the user which of the addresses they wrote were not read, why, and what they can do instead. */
import { SITE_REFUSAL_STATUSES } from '../../../shared/question/sources'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { type UnreadUserUrl, unreadUserUrls } from '../../selectors/sources/reading'
import { type Translate, useTranslation } from '../../texts/i18n'
import { dotted } from '../../texts/labels/dotted'
import { fetchOutcomeText } from '../../texts/labels/sources'

type Props = { readonly view: QuestionView; readonly version: VersionState }

export function UserUrlNotice({ view, version }: Props) {
  const { t } = useTranslation()
  const rows = unreadUserUrls(view, version)
  // Without unread addresses nothing is drawn, not even the heading.
  if (rows.length === 0) return null
  return (
    <div className="stack">
      <p className="label">{t('chat.source.userUrlsUnread')}</p>
      <ul className="stack">
        {rows.map((row) => (
          <li key={row.url}>
            <code>{row.url}</code>
            <p className="note is-warn">{whyUnread(t, row)}</p>
          </li>
        ))}
      </ul>
    </div>
  )
}

/**
 * The order of the checks matters. An address over the limit is explained by the limit whether or
 * not it has a source, and the null check must come before the record is read.
 */
function whyUnread(t: Translate, { why, source, limit }: UnreadUserUrl): string {
  if (why === 'over_limit') return t('chat.source.userUrlOverLimit', { n: limit })
  if (source === null) return t('chat.source.userUrlNotRead')
  const { record } = source
  // This status has a text of its own, which stands in place of the outcome and the added hint
  // below.
  if (record.status === 'blocked_by_site') return t('chat.source.userUrlPaste')
  const siteRefused = SITE_REFUSAL_STATUSES.some((status) => status === record.status)
  // The second part is false unless the status is one of the site refusals, so for other failures
  // only the outcome is told.
  return dotted(t, [fetchOutcomeText(t, record), siteRefused && t('chat.source.userUrlPasteMore')])
}
