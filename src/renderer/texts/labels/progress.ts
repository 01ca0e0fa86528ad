/** The words for how far a question has come: tiers, stages, steps, phases and what a seat is doing. */
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionTier, SeatPhase } from '../../../shared/question/vocabulary'
import type { SeatStateRow } from '../../selectors/seat-rows'
import type { AnswerStage, StopKind } from '../../selectors/stages'
import type { Translate } from '../i18n'

const PHASE_KEYS = Object.freeze({
  initial: 'chat.phase.initial',
  respond: 'chat.phase.respond',
  cross_check: 'chat.phase.crossCheck',
  evidence: 'chat.phase.evidence',
  source_confirm: 'chat.cq.phase',
  organize: 'chat.phase.organize',
  incremental_review: 'chat.phase.review',
  revise: 'chat.phase.revise',
} as const satisfies Record<SeatPhase, string>)

const FIRST_STEPS: readonly SeatPhase[] = ['initial', 'cross_check', 'organize']

export function tierName(t: Translate, tier: QuestionTier): string {
  return t(`chat.tier.${tier === 'deep' || tier === 'single' ? tier : 'quick'}`)
}

export function phaseName(t: Translate, phase: SeatPhase): string {
  return t(PHASE_KEYS[phase])
}

export function stepName(t: Translate, step: number): string {
  return phaseName(t, FIRST_STEPS[step] ?? 'incremental_review')
}

/** The title of version `n`; `checked` says that every first answer in it was checked. */
export function stageTitle(
  t: Translate,
  stage: AnswerStage,
  n: number,
  checked: boolean,
  stop: StopKind | null,
  tier?: QuestionTier,
): string {
  if (stage === 'final' && n > 1) return t('chat.answer.title.finalVersion', { n })
  if (stage === 'oneSeat' && checked) return t('chat.answer.title.oneSeatChecked')
  if (stage !== 'stopped') return t(`chat.answer.title.${stage}`)
  if (stop === 'interrupted') return t('chat.answer.title.interrupted')
  if (tier === 'single') return t('chat.answer.title.singleStopped')
  if (checked && tier === 'quick') return t('chat.answer.title.detailsUnfinished')
  return t(checked ? 'chat.answer.title.organizeUnfinished' : 'chat.answer.title.stopped')
}

/** The name of a part that each answer has, so that a list of the page's parts tells them apart. */
export function partName(t: Translate, part: string, { snapshot }: VersionState): string {
  const { questionVersion: n } = snapshot
  return n > 1 ? t('chat.answer.partOfVersion', { part, n }) : part
}

export function seatStateText(t: Translate, row: SeatStateRow, peer: string): string {
  const state = row.state === 'checked' ? checkedState(row) : row.state
  const n = row.state === 'checked' ? row.judged : row.peerClaims
  return t(`chat.seat.state.${state}`, { peer, n, k: row.toVerify })
}

function checkedState({ judged, toVerify, withConclusion }: SeatStateRow) {
  if (judged === 0 && toVerify === 0) return 'checkedNothing'
  return withConclusion ? 'checkedWithConclusion' : 'checked'
}
