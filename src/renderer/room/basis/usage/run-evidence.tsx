/** The table of a version's seat calls: their times, tokens and cost as the vendors reported them. */
import type { PhaseRow } from '../../../../shared/question/timing'
import { inOrder } from '../../../controls/in-order'
import { cutByRestart } from '../../../selectors/timing'
import { type UsageSum, usageOfCall } from '../../../selectors/usage'
import { phasesOf } from '../../../selectors/version'
import { type Translate, useTranslation } from '../../../texts/i18n'
import { dotted } from '../../../texts/labels/dotted'
import { seconds } from '../../../texts/labels/figures'
import { phaseName } from '../../../texts/labels/progress'
import type { VersionProps } from '../parts'

/**
 * The order here is the order of the columns, in the head and in the body alike. Each name also
 * ends two translation keys, and the record in Call is typed by this list, so a new name needs
 * both texts and a value there.
 */
const FIGURES = ['firstToken', 'firstText', 'elapsed', 'output', 'cost'] as const

export function ChatRunEvidence({ view, version }: VersionProps) {
  const { t } = useTranslation()
  return (
    <>
      <table className="chat-evidence" aria-label={t('chat.usage.table')}>
        <thead>
          <tr>
            <th scope="col">{t('chat.evidence.col.phase')}</th>
            {FIGURES.map((figure) => (
              <th key={figure} scope="col" title={t(`chat.evidence.${figure}`)}>
                {t(`chat.evidence.col.${figure}`)}
              </th>
            ))}
          </tr>
        </thead>
        {inOrder(phasesOf(view, version), (call) => (
          <Call call={call} />
        ))}
      </table>
      <p className="note">
        {[t('chat.evidence.legend'), t('chat.evidence.scope'), t('chat.evidence.caveat')].join(' ')}
      </p>
    </>
  )
}

/**
 * Draws one call as a table body of its own with two rows: the figures, and below them a muted
 * line on the models and on how exact the sums are.
 */
function Call({ call }: { readonly call: PhaseRow }) {
  const { t } = useTranslation()
  const missing = t('chat.evidence.notReported')
  const output = usageOfCall(call, 'output')
  const cost = usageOfCall(call, 'costUsd')
  // Null stands for a figure that was not reported and is replaced by the text in missing when the
  // cell is drawn. A cost of 0.0123 is written as USD 0.012300, since small calls would vanish
  // with fewer decimals.
  const figures: Record<(typeof FIGURES)[number], string | null> = {
    firstToken: secondsInto(call, call.firstTokenAt),
    firstText: secondsInto(call, call.firstUsefulAt),
    elapsed: durationText(t, call),
    output: sumText(output, String),
    cost: sumText(cost, (usd) => `USD ${usd.toFixed(6)}`),
  }
  return (
    <tbody>
      <tr>
        <th scope="row">{dotted(t, [call.slot, phaseName(t, call.phase)])}</th>
        {FIGURES.map((figure) => (
          <td
            key={figure}
            className={figure === 'elapsed' && cutByRestart(call) ? 'chat-evidence__unknown' : undefined}
          >
            {figures[figure] ?? missing}
          </td>
        ))}
      </tr>
      <tr>
        <td colSpan={FIGURES.length + 1} className="is-muted">
          {dotted(t, [
            `${t('chat.evidence.requested')} ${call.identity?.requestedModelId || missing}`,
            `${t('chat.summary.reported')} ${reportedModels(t, call) || missing}`,
            [output, cost].some((sum) => sum?.precision === 'atLeast') && t('chat.evidence.knownPart'),
            [output, cost].some((sum) => sum?.precision === 'atMost') && t('chat.evidence.atMost'),
          ])}
        </td>
      </tr>
    </tbody>
  )
}

/**
 * Turns a point in time into the time since the call began: a start at 1000 and a first token at
 * 3500 hand 2500 ms to seconds. Only null counts as missing.
 */
function secondsInto(call: PhaseRow, at: number | null): string | null {
  return at === null ? null : seconds(at - call.startedAt)
}

/**
 * The restart is asked about first, so a call that it cut gets the unknown text whatever its
 * outcome says. A call that is no longer running but has no end time gives null.
 */
function durationText(t: Translate, call: PhaseRow): string | null {
  if (cutByRestart(call)) return t('chat.restart.consumptionUnknown')
  return call.outcome === 'running' ? t('chat.summary.inProgress') : secondsInto(call, call.endedAt)
}

/**
 * Marks how far a sum can be relied on: 1200 is written as 1200 when exact, 1200+ when it is a
 * lower bound and ≤ 1200 when it is an upper one.
 */
function sumText(sum: UsageSum | null, written: (value: number) => string): string | null {
  if (sum === null) return null
  const value = written(sum.value)
  return { exact: value, atLeast: `${value}+`, atMost: `≤ ${value}` }[sum.precision]
}

/**
 * Without turns the models come from the usage rows, with empty names dropped and repeats merged:
 * a, an empty name and a again give just a. With turns each one is listed, counted from 1, even if
 * the model repeats. No model at all gives an empty string, which the caller catches with ||.
 */
function reportedModels(t: Translate, { turns = [], usage }: PhaseRow): string {
  if (turns.length === 0) return [...new Set(usage.flatMap((row) => row.model || []))].join(', ')
  return turns
    .map((turn, place) =>
      t('chat.evidence.turnModel', {
        turn: place + 1,
        model: turn.reportedModels.join(', ') || t('chat.evidence.notReported'),
      }),
    )
    .join('; ')
}
