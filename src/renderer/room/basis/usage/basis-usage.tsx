/** The usage section: what was asked of the seats, how long it took, and what it used. */
import { type SectionRow, Sections } from '../../../controls/field-lists'
import { phasesOf } from '../../../selectors/version'
import { useTranslation } from '../../../texts/i18n'
import { searchLines } from '../../../texts/labels/usage'
import { Lines, type VersionProps } from '../parts'
import { Params } from './params'
import { ChatRunEvidence } from './run-evidence'
import { timeLines } from './time-lines'
import './usage.css'

export function ChatBasisUsage({ view, version }: VersionProps) {
  const { t } = useTranslation()
  // The clock is read while rendering, so the times are as fresh as the last render. Nothing here
  // sets a timer to move them on.
  const times = timeLines(t, view, version, Date.now())
  const searches = searchLines(t, view, phasesOf(view, version))
  // The time row always stands, and the searches row joins it only if searchLines returned
  // something, so that no label stands beside an empty list. The elements carry keys because they
  // sit in arrays.
  const rows: SectionRow[] = [[t('chat.summary.row.time'), <Lines key="time" lines={times} />]]
  if (searches.length > 0) rows.push([t('chat.usage.searches'), <Lines key="searches" lines={searches} />])
  return (
    <>
      <Params view={view} version={version} />
      <Sections rows={rows} />
      <div className="stack">
        <h3 className="label">{t('chat.usage.table')}</h3>
        <ChatRunEvidence view={view} version={version} />
      </div>
    </>
  )
}
