/** The check summary: whether the seats agree, and how the answer was checked and written. */
import { SEAT_SLOTS } from '../../../shared/question/vocabulary'
import { classNames } from '../../controls/class-names'
import { Sections } from '../../controls/field-lists'
import { StateText } from '../../controls/signs'
import { useTranslation } from '../../texts/i18n'
import { Lines, ModelFallbacks, type VersionProps } from './parts'
import { checkLine, sourcesLines, verdictLine, writingLine } from './summary-lines'

export function Summary({ view, version }: VersionProps) {
  const { t } = useTranslation()
  // A falsy verdict draws no state line at all, so the panel then starts with the model fallbacks.
  const verdict = verdictLine(t, view, version)
  // A seat for which checkLine returns null or undefined becomes an empty array, which flatMap
  // drops, so it leaves no gap. The lines that remain keep the order of SEAT_SLOTS.
  const checks = SEAT_SLOTS.flatMap((reviewer) => checkLine(t, view, version, reviewer) ?? [])
  // With no line from either source of checks the row still stands and holds this one text instead
  // of an empty list.
  const checksRow = <Lines lines={checks.length > 0 ? checks : [t('chat.summary.checkNotStarted')]} />
  // Null here leaves the writing row out, label included, whereas the other three rows are drawn
  // for every version.
  const writing = writingLine(t, view, version)
  const sourcesRow = <Lines lines={sourcesLines(t, view, version)} />
  return (
    <>
      {verdict && (
        <StateText state={verdict.warn ? 'warn' : 'ok'} className={classNames(verdict.warn && 'is-warn')}>
          {verdict.text}
        </StateText>
      )}
      <ModelFallbacks view={view} />
      <Sections
        rows={[
          [t('chat.summary.row.checks'), checksRow],
          ...(writing === null ? [] : [[t('chat.summary.row.writing'), writing] as const]),
          [t('chat.summary.row.sources'), sourcesRow],
          [t('chat.summary.row.answers'), t('chat.summary.independent')],
        ]}
      />
      <p className="note">{t('chat.summary.caveat')}</p>
    </>
  )
}
