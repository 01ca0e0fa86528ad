/** The organiser's requests: the plan of a quick answer, the deep synthesis, and its revision after a review. */
import type { DeepSynthesis, SynthesisReview } from '../../../../shared/question/answer/deep-synthesis'
import type { FirstAnswer } from '../../../../shared/question/answer/first-answer'
import type { ChatBudget } from '../../../../shared/question/budget'
import type { CheckedClaim, CrossCheckRecord } from '../../../../shared/question/checks'
import type { QuestionSnapshot } from '../../../../shared/question/snapshot'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import type { SeatSourceEntry } from '../../answer/sources/source-registry'
import type { SeatRequest } from '../../seat-request'
import { DEPTH_B1_LINES } from '../analysis-lines'
import { DEPTH_LINES } from '../depth-lines'
import { LINES } from '../lines'
import { synthesisDepthLines } from '../synthesis-lines'
import { base, when } from './base'
import { numberedPartsLines } from './numbering'
import {
  analysesOf,
  depthInputs,
  numbered,
  type SynthesisShape,
  type SynthesisWriting,
} from './synthesis-writing'

export type RevisionMode = 'patch' | 'full'

const SOURCE_CONFIRMED_LINE =
  'Source-confirmed checked rows carry source provenance. Prefer these exact texts to replaced originals; replaced claims are audit context, never facts. Retain unresolved disagreements.'
const REVISION_SOURCE_RULE =
  'Source-confirmed rows are accepted facts. Rows with replacedBy are original audit context and must not be rewritten as facts.'

export function organizeRequest(
  snapshot: QuestionSnapshot,
  organizer: SeatSlot,
  checked: readonly CheckedClaim[],
  crossChecks: readonly CrossCheckRecord[],
  sources: readonly SeatSourceEntry[],
  budget: ChatBudget,
  writing: SynthesisWriting = {},
): SeatRequest {
  const { shape = 'structure' } = writing
  const deep = snapshot.tier === 'deep'
  const lines = deep ? deepWritingLines(snapshot, shape, writing) : quickPlanLines(LINES.organizeQuick)
  return {
    ...base(snapshot, organizer, 'organize', budget, sources, [...lines, SOURCE_CONFIRMED_LINE]),
    checked,
    crossChecks,
    ...(deep && { synthesisShape: shape }),
    ...analysesOf(snapshot, writing),
  }
}

/** Asks for the quick plan while the checks still run, so that the answer need not wait for it. */
export function organizeEarlyRequest(
  snapshot: QuestionSnapshot,
  organizer: SeatSlot,
  answers: readonly FirstAnswer[],
  sources: readonly SeatSourceEntry[],
  budget: ChatBudget,
): SeatRequest {
  const lines = quickPlanLines(LINES.organizeQuickEarly)
  return { ...base(snapshot, organizer, 'organize', budget, sources, lines), answers }
}

function quickPlanLines(task: string): string[] {
  return [task, DEPTH_B1_LINES.groupTitles, LINES.equivalentClaims]
}

export function deepWritingLines(
  snapshot: QuestionSnapshot,
  shape: SynthesisShape,
  writing: SynthesisWriting = {},
  isRevision = false,
): string[] {
  const inputs = when(depthInputs(snapshot, writing), DEPTH_B1_LINES.synthesisInputs)
  const decision = when(!isRevision, LINES.decisionSection)
  const searched = when(snapshot.web === 'on', searchLeadFor(shape))
  if (shape === 'structure') {
    return [
      LINES.organizeDeepStructure,
      LINES.formulas,
      ...inputs,
      DEPTH_B1_LINES.structure,
      DEPTH_B1_LINES.structureTags,
      LINES.equivalentClaims,
      ...decision,
      DEPTH_LINES.deepDecisionScope,
      ...numberedPartsLines(snapshot, 'structure'),
      ...searched,
    ]
  }
  return [
    LINES.organizeDeep,
    LINES.formulas,
    ...inputs,
    LINES.paragraphs,
    LINES.equivalentClaims,
    ...decision,
    ...synthesisDepthLines(snapshot.tier),
    ...numberedPartsLines(snapshot, 'summary'),
    ...searched,
  ]
}

export function searchLeadFor(shape: SynthesisShape): string {
  return shape === 'structure' ? DEPTH_B1_LINES.searchedStructure : DEPTH_B1_LINES.searchedHeaded
}

/** A synthesis that is one text has no parts for a patch to name. A structure has its derived paragraphs. */
export function revisionModeFor(synthesis: DeepSynthesis): RevisionMode {
  return synthesis.paragraphs?.length ? 'patch' : 'full'
}

export function reviseRequest(
  snapshot: QuestionSnapshot,
  organizer: SeatSlot,
  synthesis: DeepSynthesis,
  review: SynthesisReview,
  checked: readonly CheckedClaim[],
  crossChecks: readonly CrossCheckRecord[],
  sources: readonly SeatSourceEntry[],
  budget: ChatBudget,
  mode: RevisionMode = revisionModeFor(synthesis),
  writing: SynthesisWriting = {},
): SeatRequest {
  const { shape = 'structure', hostItems = [] } = writing
  const asPatch = mode === 'patch'
  const lines = [
    REVISION_SOURCE_RULE,
    LINES.revise,
    ...(asPatch
      ? patchLines(snapshot, synthesis, writing)
      : deepWritingLines(snapshot, shape, writing, true)),
    ...when(hostItems.length > 0, DEPTH_B1_LINES.hostItems),
  ]
  return {
    ...base(snapshot, organizer, 'revise', budget, sources, lines),
    synthesis: asPatch ? numbered(synthesis) : synthesis,
    review,
    checked,
    crossChecks,
    mode,
    ...(!asPatch && { synthesisShape: shape }),
    ...analysesOf(snapshot, writing),
    ...(hostItems.length > 0 && { hostItems }),
  }
}

function patchLines(
  snapshot: QuestionSnapshot,
  synthesis: DeepSynthesis,
  writing: SynthesisWriting,
): string[] {
  return [
    synthesis.structure === undefined ? LINES.revisePatch : DEPTH_B1_LINES.structurePatch,
    ...when(depthInputs(snapshot, writing), DEPTH_B1_LINES.revisionInputs),
    ...when(snapshot.tier === 'deep', DEPTH_LINES.deepDecisionScope),
  ]
}
