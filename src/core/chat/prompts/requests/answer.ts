/** The requests in which a seat answers the user: the question itself, or a message added to it. */
import type { FirstAnswer } from '../../../../shared/question/answer/first-answer'
import type { ChatBudget } from '../../../../shared/question/budget'
import type { QuestionSnapshot, UserMessage } from '../../../../shared/question/snapshot'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import { DEPTH_LIMITS } from '../../answer/depth-limits'
import type { SeatSourceEntry } from '../../answer/sources/source-registry'
import type { SeatRequest } from '../../seat-request'
import { DEPTH_B1_LINES } from '../analysis-lines'
import { answerDepthLines, DEEP_SOURCE_FLOOR_LINE } from '../depth-lines'
import { LINES } from '../lines'
import { SYNTHESIS_PARTS } from '../synthesis-lines'
import { base, fewestClaims, when } from './base'
import { numberedPartsLines } from './numbering'

const SUMMARY_FIRST = 'Give summary first, as {lead, points:[{heading,text}]}.'
const KEEP_CONDITIONS =
  'Keep conditions and uncertainty in the summary, and do not repeat it in a conclusion field.'

export function initialRequest(
  snapshot: QuestionSnapshot,
  slot: SeatSlot,
  budget: ChatBudget,
  sources: readonly SeatSourceEntry[] = [],
  shape?: 'legacy',
): SeatRequest {
  const lines = answerLines(snapshot, budget, shape === 'legacy')
  return { ...base(snapshot, slot, 'initial', budget, sources, lines), ...(shape && { replyShape: shape }) }
}

export function respondRequest(
  snapshot: QuestionSnapshot,
  slot: SeatSlot,
  budget: ChatBudget,
  previousAnswer: FirstAnswer | null,
  message: UserMessage,
  sources: readonly SeatSourceEntry[] = [],
  shape?: 'legacy',
): SeatRequest {
  const lines = [...respondLines(message), ...answerLines(snapshot, budget, shape === 'legacy')]
  return {
    ...base(snapshot, slot, 'respond', budget, sources, lines),
    previousAnswer,
    ...(shape && { replyShape: shape }),
  }
}

export function respondLines(message: UserMessage): string[] {
  return [
    `The user added message ${message.id}. Respond to it first: what you understood, how you handle it, and which claim ids of previousAnswer it affects (what your seat answered before, perhaps by another model; the user may have read the other seat's answer instead). unresolved is shown to the user: a question that only they can answer, put to them, or null.`,
    LINES.userFactIsCondition,
    'Then return your answer for this question version, written for the user and whole in itself. A reply that claims nothing, as to a word of thanks, has no claims.',
    LINES.changes,
  ]
}

/** `legacy` is the reply shape without an analysis, in which a single seat answers like a quick one. */
export function answerLines(snapshot: QuestionSnapshot, budget: ChatBudget, legacy: boolean): string[] {
  const web = snapshot.web === 'on'
  const numbering = numberedPartsLines(snapshot)
  if (snapshot.tier === 'deep') {
    return [
      LINES.independent,
      LINES.formulas,
      claimShape(snapshot, budget),
      ...when(!legacy, DEPTH_B1_LINES.analysis),
      LINES.decisionSection,
      ...numbering,
      ...answerDepthLines(snapshot.tier),
      ...when(web, LINES.proposePages, DEEP_SOURCE_FLOOR_LINE),
      ...when(web && !legacy, DEPTH_B1_LINES.searchedFirst),
    ]
  }
  const lines =
    snapshot.tier === 'single' && !legacy
      ? [singleAnswerLine(snapshot, budget), ...numbering]
      : [LINES.independent, claimShape(snapshot, budget), ...numbering, ...answerDepthLines(snapshot.tier)]
  return [LINES.formulas, ...lines, ...when(web, LINES.proposePages, LINES.searchLead)]
}

export function claimShape(snapshot: QuestionSnapshot, budget: ChatBudget): string {
  if (budget.tier !== 'deep') {
    return [
      SUMMARY_FIRST,
      'Use the shortest faithful answer: a number, phrase, sentence, up to five sentences, or a lead plus 2-5 points with short headings when there are at least three independent matters.',
      'A text that the user asked for (a letter, code, a table) stands whole, in Markdown, in the text of one point, and the lead says in a few words what it is.',
      KEEP_CONDITIONS,
      `Then give ${claimRange(snapshot, budget)} checkable claims that decide the answer (kind fact / calculation / assumption / recommendation, scope, evidenceIds, uncertainty in words without invented confidence percentages, essential). scope and uncertainty are shown under the claim: leave them empty where they only repeat it or the question.`,
      ...when(
        snapshot.tier === 'quick',
        'The host shows there which claims were checked, and on which page, so say of general knowledge only what stays doubtful after a check.',
      ),
    ].join(' ')
  }
  return [
    SUMMARY_FIRST,
    'summary.lead carries the thesis: one sentence that takes a position and answers the question directly.',
    SYNTHESIS_PARTS.thesis,
    'summary.points are the three to five insights that matter most, each under a short heading; a question the user numbered in parts keeps its numbered points.',
    KEEP_CONDITIONS,
    `Then give ${claimRange(snapshot, budget)} checkable claims that decide the answer — a fact is checked against its origin, a view on its reasoning — (kind fact / calculation / assumption / recommendation / insight / proposal, scope, evidenceIds, uncertainty in words without invented confidence percentages, essential).`,
  ].join(' ')
}

export function singleAnswerLine(snapshot: QuestionSnapshot, budget: ChatBudget): string {
  return [
    'You are the only one answering: write the answer you would give alone.',
    SUMMARY_FIRST,
    'The lead is the answer in one or two sentences; the points are its key points under short headings, or none when the lead says it all.',
    `Then write analysis: the full answer in free-form Markdown, as developed and structured as the question deserves (the host keeps at most ${DEPTH_LIMITS.analysisMaxChars} characters); a narrow factual question gets a short one, never padding.`,
    'Cite a registered source as a placeholder like [S1] right after the fact it supports, and say plainly what you are unsure of.',
    `Then give ${claimRange(snapshot, budget)} checkable claims (kind fact / calculation / assumption / recommendation / insight / proposal, scope, evidenceIds, quotes, uncertainty in words without invented confidence percentages, essential).`,
    'A fact or a calculation states its origin; an assumption, recommendation, insight or proposal is your own view and is never presented as a sourced fact.',
  ].join(' ')
}

function claimRange(snapshot: QuestionSnapshot, budget: ChatBudget): string {
  return `${fewestClaims(snapshot, budget)}-${budget.claims.max}`
}
