/** The sites that an answer rests on, as a row of links. */
import { ArrowUpRight } from 'lucide-react'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { answerCitedSourceIds } from '../../../shared/rules/chat-answer-media'
import { Icon } from '../../controls/icon'
import { hostOf, sourcePageUrl } from '../../selectors/sources/source-addresses'
import { useTranslation } from '../../texts/i18n'
import { ChatLink } from '../sources/chat-link'
import './source-chips.css'

const MOST_CHIPS = Object.freeze({ deep: 4, quick: 2, single: 2 })

type CitedPage = { readonly url: string; readonly host: string }

export function ChatAnswerSourceChips({
  view,
  version,
}: {
  readonly view: QuestionView
  readonly version: VersionState
}) {
  const { t } = useTranslation()
  if (version.snapshot.web !== 'on' || version.answer === null) return null
  const pages = firstPageOfEachSite(view, version)
  if (pages.length === 0) return null
  const shown = pages.slice(0, MOST_CHIPS[version.answer.tier])
  const more = pages.length - shown.length
  return (
    <p className="row">
      <span className="label">{t('chat.media.sources')}</span>
      {shown.map(({ url, host }) => (
        <ChatLink key={host} url={url} className="source-chip">
          <span className="truncate">{host}</span>
          <Icon of={ArrowUpRight} />
        </ChatLink>
      ))}
      {more > 0 && <span className="source-chip">{t('chat.media.more', { n: more })}</span>}
    </p>
  )
}

function firstPageOfEachSite(view: QuestionView, version: VersionState): CitedPage[] {
  const byHost = new Map<string, CitedPage>()
  for (const sourceId of answerCitedSourceIds(version)) {
    const record = view.sources.find((source) => source.record.sourceId === sourceId)?.record
    if (record?.status !== 'fetched') continue
    const url = sourcePageUrl(record)
    const host = hostOf(url)
    if (url !== null && !byHost.has(host)) byHost.set(host, { url, host })
  }
  return [...byHost.values()]
}
