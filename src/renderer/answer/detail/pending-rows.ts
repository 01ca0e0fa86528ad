/** The rows that stand in for the detail of a deep answer while it is taking shape. */
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { SEAT_SLOTS } from '../../../shared/question/vocabulary'
import { webStatus } from '../../selectors/sources/reading'
import type { AnswerStage } from '../../selectors/stages'
import { bothChecked, landedSlots } from '../../selectors/version'
import type { Translate } from '../../texts/i18n'
import { dotted } from '../../texts/labels/dotted'
import { seatProduct } from '../model/seats'
import type { SectionKey } from './layout'

/** A row that is ready can be opened already. */
export type PendingRow = { readonly key: SectionKey; readonly state: string; readonly ready: boolean }

export function pendingRows(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  stage: AnswerStage,
): PendingRow[] {
  const merging = stage === 'organizing'
  const checking = stage === 'checking'
  const checked = bothChecked(version)
  const work = merging
    ? t('chat.detail.pending.merging', { seat: seatProduct(view, version, version.organizer, 'organize') })
    : checking && t('chat.detail.pending.checking')
  const checks = checked
    ? t('chat.detail.pending.checksDone')
    : (checking || merging) && t('chat.detail.pending.checksRunning')
  const plans = dotted(t, [...proposedParts(t, view, version), work || answeringPart(t, view, version)])
  const basis = dotted(t, [sourcesPart(t, view, version), checks])
  return [
    { key: 'plans', state: plans, ready: false },
    { key: 'risks', state: work || t('chat.detail.pending.afterAnswers'), ready: false },
    {
      key: 'dispute',
      state: t(`chat.detail.pending.${merging ? 'sideBySide' : 'afterChecks'}`),
      ready: false,
    },
    { key: 'order', state: t('chat.detail.pending.afterSynthesis'), ready: false },
    { key: 'basis', state: basis || t('chat.detail.pending.later'), ready: checked },
    ...rawRows(t, view, version),
  ]
}

function answeringPart(t: Translate, view: QuestionView, version: VersionState): string | null {
  const [one, other] = SEAT_SLOTS.filter((slot) => version.initial[slot] === undefined)
  if (one === undefined) return null
  return other === undefined
    ? t('chat.detail.pending.answeringOne', { seat: seatProduct(view, version, one) })
    : t('chat.detail.pending.answering')
}

function proposedParts(t: Translate, view: QuestionView, version: VersionState): string[] {
  return SEAT_SLOTS.flatMap((slot) => {
    const n = version.initial[slot]?.claims.filter(({ kind }) => kind === 'proposal').length ?? 0
    return n === 0 ? [] : [t('chat.detail.pending.proposed', { seat: seatProduct(view, version, slot), n })]
  })
}

function sourcesPart(t: Translate, view: QuestionView, version: VersionState): string | null {
  if (version.snapshot.web !== 'on') return null
  const n = view.sources.filter(({ record }) => record.status === 'fetched').length
  const m = webStatus(view, version).reduce((sum, { pending }) => sum + pending, 0)
  if (m > 0) return t('chat.detail.pending.sourcesMore', { n, m })
  return n > 0 ? t('chat.detail.pending.sources', { n }) : null
}

function rawRows(t: Translate, view: QuestionView, version: VersionState): PendingRow[] {
  const [first, second] = landedSlots(version)
  if (first === undefined) return []
  const state =
    second === undefined
      ? t('chat.detail.pending.rawOne', { seat: seatProduct(view, version, first) })
      : t('chat.detail.pending.rawBoth')
  return [{ key: 'raw', state, ready: true }]
}
