/** What an answer lacks or was short of: the web, room for all findings and pages, or the organiser's work. */
import type { NoticeCode, VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import { templateSeatName } from '../../../answer/model/seats'
import { UserUrlNotice } from '../../../answer/sources/user-url-notice'
import { Notice } from '../../../controls/notice'
import { unreadUserUrls } from '../../../selectors/sources/reading'
import { hardCapOfView, hasPage, isUnchecked } from '../../../selectors/version'
import { useTranslation } from '../../../texts/i18n'
import { noWebText } from '../../../texts/labels/sources'

const NOTICES = [
  { code: 'findings_capped', key: 'chat.notice.findingsCapped', tone: undefined },
  { code: 'source_text_trimmed', key: 'chat.notice.sourceTextTrimmed', tone: undefined },
  { code: 'revision_not_done', key: 'chat.notice.revisionNotDone', tone: 'warn' },
  { code: 'organizer_not_in_time', key: 'chat.notice.organizerNotInTime', tone: 'warn' },
  { code: 'organizer_unfinished', key: 'chat.notice.organizerUnfinished', tone: 'warn' },
] as const satisfies readonly { code: NoticeCode; key: string; tone: 'warn' | undefined }[]

const UNCHECKED = {
  code: 'cross_check_incomplete',
  key: 'chat.notice.crossCheckIncomplete',
  tone: 'warn',
} as const

export function AnswerNotices({
  view,
  version,
}: {
  readonly view: QuestionView
  readonly version: VersionState
}) {
  const { t } = useTranslation()
  const noted = noticesOf(version)
  // A reply that stands alone tells these right below it.
  const isTold = hasPage(version)
  const web = isTold ? null : noWebText(t, view, version)
  const unread = isTold ? [] : unreadUserUrls(view, version)
  if (web === null && noted.length === 0 && unread.length === 0) return null

  const organiser = {
    seat: templateSeatName(view, version, version.organizer, 'organize'),
    s: Math.round(hardCapOfView(view) / 1000),
  }
  return (
    <div className="stack">
      {web !== null && <Notice>{web}</Notice>}
      {unread.length > 0 && (
        <div className="notice is-warn">
          <UserUrlNotice view={view} version={version} />
        </div>
      )}
      {noted.map(({ code, key, tone }) => (
        <Notice key={code} tone={tone}>
          {t(key, organiser)}
        </Notice>
      ))}
    </div>
  )
}

/** That an answer was not even checked says more than why nobody organised it. */
function noticesOf(version: VersionState) {
  if (isUnchecked(version)) return [UNCHECKED]
  return NOTICES.filter(({ code }) => version.notices.includes(code))
}
