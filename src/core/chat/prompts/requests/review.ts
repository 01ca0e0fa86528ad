/** The request in which the seat that did not write a deep synthesis reviews it against the checked claims. */
import type { DeepSynthesis, SynthesisRevision } from '../../../../shared/question/answer/deep-synthesis'
import type { ChatBudget } from '../../../../shared/question/budget'
import type { CheckedClaim, CrossCheckRecord } from '../../../../shared/question/checks'
import type { QuestionSnapshot } from '../../../../shared/question/snapshot'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import type { SeatSourceEntry } from '../../answer/sources/source-registry'
import type { SeatRequest } from '../../seat-request'
import { DEPTH_B1_LINES } from '../analysis-lines'
import { base, when } from './base'
import { analysesOf, depthInputs, numbered, type SynthesisWriting } from './synthesis-writing'

const CHECKS = Object.freeze([
  'facts not present in the checked claims (newFacts)',
  'a condition, number or uncertainty changed from the claims (changedConditions)',
  'a disagreement written as consensus (disagreementAsConsensus)',
])

const REVIEW_AFRESH =
  'The earlier review does not carry over: review the whole synthesis, the unchanged parts included, and look hardest at the changed parts.'

/** The reviewer echoes `hash`, which binds its review to this exact synthesis. */
export function incrementalReviewRequest(
  snapshot: QuestionSnapshot,
  reviewer: SeatSlot,
  synthesis: DeepSynthesis,
  hash: string,
  checked: readonly CheckedClaim[],
  crossChecks: readonly CrossCheckRecord[],
  sources: readonly SeatSourceEntry[],
  budget: ChatBudget,
  writing: SynthesisWriting = {},
): SeatRequest {
  const lines = incrementalReviewLines(hash, synthesis.revision, {
    structured: synthesis.structure !== undefined,
    depth: depthInputs(snapshot, writing),
  })
  return {
    ...base(snapshot, reviewer, 'incremental_review', budget, sources, lines),
    synthesis: synthesis.revision === undefined ? synthesis : numbered(synthesis),
    checked,
    crossChecks,
    ...analysesOf(snapshot, writing),
  }
}

export function incrementalReviewLines(
  hash: string,
  revision: SynthesisRevision | undefined,
  { structured, depth }: { readonly structured: boolean; readonly depth: boolean },
): string[] {
  const checks = [...CHECKS, ...when(depth, 'depth the synthesis lost (depthLost)')]
  return [
    ...(structured ? structuredReviewHead(hash, revision) : paragraphReviewHead(hash, revision)),
    `Rows with replacedBy are original audit context, never fact inputs; source-confirmed rows are accepted facts. Check exactly ${depth ? 'four' : 'three'} things and nothing else: ${checks.join('; ')}.`,
    'An insight, connection, prioritisation or merged proposal that is drawn from the checked claims and labelled as a view is not a new fact. A factual assertion (a name, a number, a date, an event) that no checked claim carries is still reported under newFacts, also when it stands inside a labelled view.',
    ...when(depth, DEPTH_B1_LINES.changedConditionsScope, DEPTH_B1_LINES.depthLost),
    ...when(structured, DEPTH_B1_LINES.rowsCheck),
    'Empty lists mean the synthesis is faithful. Do not re-answer the question.',
  ]
}

export function structuredReviewHead(hash: string, revision?: SynthesisRevision): string[] {
  const task = reviewTask(
    'its structure (the thesis, every insight, proposal, risk and disagreement, the sequence and the top three)',
    hash,
  )
  if (revision === undefined) return [task]
  const changed = listOfChanges(revision.items?.map((item) => item.id) ?? [], revision)
  return [
    task,
    `This synthesis revises one reviewed before; synthesis.revision.items lists what changed (${changed}; items named by their id). ${REVIEW_AFRESH}`,
  ]
}

function paragraphReviewHead(hash: string, revision?: SynthesisRevision): string[] {
  const task = reviewTask('its summary (lead and every point), its text', hash)
  if (revision === undefined) return [task]
  const paragraphs = revision.paragraphs.map(({ index }) => `paragraph ${index}`)
  const changed = listOfChanges([...paragraphs, ...when(revision.summary === true, 'summary')], revision)
  return [
    task,
    `This synthesis revises a text reviewed before; synthesis.revision lists what changed (${changed}; paragraphs numbered by their index). ${REVIEW_AFRESH}`,
  ]
}

function reviewTask(body: string, hash: string): string {
  return `Review the synthesis - ${body}, its decisionConditions and its citeSourceIds - identified by the hash ${hash}, and echo that hash as textHash.`
}

function listOfChanges(parts: readonly string[], revision: SynthesisRevision): string {
  return [...parts, ...when(revision.decisionConditions, 'decisionConditions')].join(', ') || 'nothing listed'
}
