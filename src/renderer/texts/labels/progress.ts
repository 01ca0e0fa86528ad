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

/** The title of version `n`. `checked`: every first answer in it was checked. `organised`: one answer was made of them. */
export function stageTitle(
  t: Translate,
  stage: AnswerStage,
  n: number,
  checked: boolean,
  stop: StopKind | null,
  tier?: QuestionTier,
  organised = false,
): string {
  if (stage === 'final' && n > 1) return t('chat.answer.title.finalVersion', { n })
  if (stage === 'oneSeat' && checked) return t('chat.answer.title.oneSeatChecked')
  if (stage !== 'stopped') return t(`chat.answer.title.${stage}`)
  if (stop === 'interrupted' || stop === 'diskFull') return t(`chat.answer.title.${stop}`)
  if (tier === 'single') return t('chat.answer.title.singleStopped')
  if (organised) return t('chat.answer.title.reviewUnfinished')
  if (checked && tier === 'quick') return t('chat.answer.title.detailsUnfinished')
  return t(checked ? 'chat.answer.title.organizeUnfinished' : 'chat.answer.title.stopped')
}

/** The name of a part that each answer has, so that a list of the page's parts tells them apart. */
export function partName(t: Translate, part: string, { snapshot }: VersionState): string {
  const { questionVersion: n } = snapshot
  return n > 1 ? t('chat.answer.partOfVersion', { part, n }) : part
}

export function seatStateText(t: Translate, row: SeatStateRow, peer: string): string {
  const { state, peerClaims, judged, toVerify } = row
  if (state === 'checking' && peerClaims === 0) return t('chat.seat.state.checkingAnswer', { peer })
  if (state !== 'checked') return t(`chat.seat.state.${state}`, { peer, n: peerClaims })
  const text = t(`chat.seat.state.${checkedState(row)}`, { peer, n: judged })
  return toVerify === 0 ? text : t('chat.seat.state.toVerify', { text, k: toVerify })
}

function checkedState({ peerClaims, judged, toVerify, withConclusion }: SeatStateRow) {
  if (judged === 0) return peerClaims > 0 && toVerify === 0 ? 'checkedNothing' : 'checkedAnswer'
  return withConclusion ? 'checkedWithConclusion' : 'checked'
}
