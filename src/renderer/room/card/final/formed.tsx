/** How an answer was reached: the preliminary answer, what the cross-check found, and the time of every call. */
import type { PhaseRow } from '../../../../shared/question/timing'
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import { SEAT_SLOTS } from '../../../../shared/question/vocabulary'
import { inOrder } from '../../../controls/in-order'
import { bothFoundNothing, findingRows } from '../../../selectors/findings'
import { prelimOf } from '../../../selectors/preliminary'
import { cutByRestart, phaseElapsedMs, wasCutByRestart } from '../../../selectors/timing'
import { phasesOf } from '../../../selectors/version'
import { type Translate, useTranslation } from '../../../texts/i18n'
import { seconds } from '../../../texts/labels/figures'
import { phaseName } from '../../../texts/labels/progress'
import { sourceSeatName } from '../../../texts/labels/seat-names'
import { Lines } from '../../basis/parts'
import { checkLine } from '../../basis/summary-lines'
import { Findings } from '../../blocks/findings'
import { Prelim } from '../../blocks/prelim'

/**
 * Both values go on unchanged to the parts below, so the check outcome, the preliminary answer and
 * the times all speak of the same version.
 */
type Props = { readonly view: QuestionView; readonly version: VersionState }

/**
 * A version of the tier `single` gets the times alone; the other tiers get the preliminary answer
 * and the check outcome before them. A restart that cut the run short is told above the list,
 * since the rows there may then be incomplete.
 */
export function Formed({ view, version }: Props) {
  const { t } = useTranslation()
  return (
    <div className="chat-formed">
      {version.snapshot.tier !== 'single' && (
        <>
          <PrelimBeforeCheck view={view} version={version} />
          <section className="stack">
            <h3 className="label">{t('chat.formed.findings')}</h3>
            <CheckOutcome view={view} version={version} />
          </section>
        </>
      )}
      <section className="stack">
        <h3 className="label">{t('chat.formed.timing')}</h3>
        {wasCutByRestart(view, version) && <p className="note">{t('chat.restart.previousIncomplete')}</p>}
        <ul className="chat-formed__timing">
          {inOrder(phasesOf(view, version), (row) => (
            <li>{timingText(t, view, row)}</li>
          ))}
        </ul>
      </section>
    </div>
  )
}

/** The open findings; without any, the all-clear or else what each check came to. */
function CheckOutcome({ view, version }: Props) {
  const { t } = useTranslation()
  const findings = findingRows(view, version)
  // The order of these three cases matters: an open finding is shown before the all-clear is even
  // asked for, so the two can't stand side by side.
  if (findings.length > 0) return <Findings view={view} version={version} rows={findings} />
  if (bothFoundNothing(version)) return <p>{t('chat.finding.none')}</p>
  // A seat without a line falls back to an empty array, which `flatMap` drops. If only one of the
  // seats has something to tell, the list has one entry and no gap.
  return <Lines lines={SEAT_SLOTS.flatMap((reviewer) => checkLine(t, view, version, reviewer) ?? [])} />
}

/** The answer that came first, as it stood before the cross-check. */
function PrelimBeforeCheck({ view, version }: Props) {
  const prelim = prelimOf(version)
  // Without a preliminary answer nothing is drawn here, not even a heading.
  if (prelim === null) return null
  const { slot, answer, points } = prelim
  // The check belongs to the seat whose answer is shown. It may be undefined, as the checks are
  // optional, and is handed on like that.
  const check = version.conclusionChecks?.[slot]
  return (
    <Prelim
      view={view}
      version={version}
      slot={slot}
      conclusion={answer.conclusion}
      points={points}
      when="before"
      check={check}
    />
  )
}

function timingText(t: Translate, view: QuestionView, row: PhaseRow): string {
  const seat = sourceSeatName(view, row.slot, row.identity)
  const phase = phaseName(t, row.phase)
  // This has to come before the time is worked out: a row that the restart cut gets words in the
  // place of a figure, and so never reaches the fallback to 0 below.
  if (cutByRestart(row)) return [seat, phase, t('chat.restart.consumptionUnknown')].join(' · ')
  // A phase without a known time is written as 0 seconds.
  return t('chat.formed.timingRow', { seat, phase, s: seconds(phaseElapsedMs(row) ?? 0) })
}
