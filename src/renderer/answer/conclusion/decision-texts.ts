/** The words that say what each row of the decision conditions rests on, and who checked them. */
import type {
  AssumptionOrigin,
  DecisionFact,
  DecisionThreshold,
} from '../../../shared/question/answer/decision-conditions'
import type { VersionAnswer, VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { isReviewed } from '../../../shared/rules/deep-answer'
import { citeText, isSourceId } from '../../selectors/sources/links'
import type { Translate } from '../../texts/i18n'
import { templateSeatName } from '../model/seats'

const BASIS_KEYS = Object.freeze({
  source: 'source',
  user_material: 'material',
  user_stated: 'stated',
  calculation: 'calculation',
  unsupported: 'unsupported',
} as const satisfies Record<DecisionFact['basis'], string>)

const ORIGIN_KEYS = Object.freeze({
  user: 'user',
  for_comparison: 'comparison',
  no_evidence: 'noEvidence',
} as const satisfies Record<AssumptionOrigin, string>)

export function basisText(t: Translate, { basis, evidenceIds }: DecisionFact): string {
  return t(`chat.decision.basis.${BASIS_KEYS[basis]}`, { ids: citeList(evidenceIds) })
}

export function originText(t: Translate, origin: AssumptionOrigin): string {
  return t(`chat.decision.origin.${ORIGIN_KEYS[origin]}`)
}

export function thresholdText(t: Translate, row: DecisionThreshold): string {
  if (!row.precise || row.thresholdWithoutBasis) return t('chat.decision.directional')
  return t('chat.decision.precise', { ids: citeList(row.calculationEvidenceIds) || row.basis })
}

export function decisionNote(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  answer: VersionAnswer,
): string {
  if (answer.tier === 'deep') {
    return isReviewed(answer)
      ? t('chat.decision.noteDeep', { seat: templateSeatName(view, version, answer.reviewer, 'review') })
      : t('chat.decision.noteUnreviewed')
  }
  const from = answer.tier === 'quick' ? answer.decisionConditionsFrom : null
  return t('chat.decision.noteQuick', { seat: templateSeatName(view, version, from ?? answer.organizer) })
}

function citeList(evidenceIds: readonly string[]): string {
  return evidenceIds.filter(isSourceId).map(citeText).join(' ')
}
