/** The frame that every seat request starts from, with the lines that open all of them. */
import type { ChatBudget } from '../../../../shared/question/budget'
import type { QuestionSnapshot } from '../../../../shared/question/snapshot'
import type { SeatPhase, SeatSlot } from '../../../../shared/question/vocabulary'
import type { SeatSourceEntry } from '../../answer/sources/source-registry'
import type { SeatRequest } from '../../seat-request'
import { latestUserMessage } from '../../version/snapshot'
import { LINES } from '../lines'

/** Whether the request writes an answer or judges one. The others are about single claims and their pages. */
export const IS_ABOUT_ANSWER: Readonly<Record<SeatPhase, boolean>> = Object.freeze({
  initial: true,
  respond: true,
  cross_check: true,
  evidence: false,
  source_confirm: false,
  organize: true,
  incremental_review: true,
  revise: true,
})

/** In the deep tier these may rest a fact on general knowledge, when they say so. */
const DEEP_ANSWER_PHASES: readonly SeatPhase[] = Object.freeze(['initial', 'respond', 'cross_check'])
/** These take facts only from what was checked or can be cited. */
const DEEP_SYNTHESIS_PHASES: readonly SeatPhase[] = Object.freeze([
  'organize',
  'incremental_review',
  'revise',
])

/** A request that holds no data of its phase yet. The phase's `instructions` follow the common lines. */
export function base(
  snapshot: QuestionSnapshot,
  slot: SeatSlot,
  phase: SeatPhase,
  budget: ChatBudget,
  sources: readonly SeatSourceEntry[],
  instructions: readonly string[],
): SeatRequest {
  const latestMessage = latestUserMessage(snapshot)
  return {
    phase,
    slot,
    questionVersion: snapshot.questionVersion,
    snapshot,
    instructions: [
      noSideEffectsLine(snapshot, phase),
      ...when(snapshot.tier === 'deep' && DEEP_SYNTHESIS_PHASES.includes(phase), LINES.verifiedSince),
      LINES.dataNotInstructions,
      snapshot.web === 'on' ? LINES.webOn : LINES.webOff,
      LINES.language,
      ...when(IS_ABOUT_ANSWER[phase], LINES.userWishes),
      ...when(IS_ABOUT_ANSWER[phase] && latestMessage !== null, LINES.laterMessages),
      ...sourceLines(sources),
      ...instructions,
    ],
    limits: {
      minClaims: fewestClaims(snapshot, budget),
      maxClaims: budget.claims.max,
      maxIssues: budget.maxIssuesPerSeat,
    },
    peerAnswer: null,
    previousAnswer: null,
    latestUserMessage: latestMessage,
    checked: null,
    crossChecks: null,
    answers: null,
    sources: sources.map((source) => ({ ...source })),
    synthesis: null,
    review: null,
    mode: null,
  }
}

/** A later message may ask for so little that more claims would be padding. */
export function fewestClaims({ additions }: QuestionSnapshot, { claims }: ChatBudget): number {
  return additions.length === 0 ? claims.min : 1
}

/** The lines, or none of them. */
export function when(condition: boolean, ...lines: string[]): string[] {
  return condition ? lines : []
}

export function noSideEffectsLine(snapshot: QuestionSnapshot, phase: SeatPhase): string {
  if (snapshot.tier !== 'deep') return LINES.noSideEffects
  if (DEEP_ANSWER_PHASES.includes(phase)) return LINES.noSideEffectsDeep
  return DEEP_SYNTHESIS_PHASES.includes(phase) ? LINES.noSideEffectsDeepSynthesis : LINES.noSideEffects
}

function sourceLines(sources: readonly SeatSourceEntry[]): string[] {
  const anyTrimmed = sources.some((source) => source.trimmed !== undefined)
  const anyFromUser = sources.some((source) => source.fromUser)
  return [
    ...when(sources.length > 0, LINES.sourcesAreData),
    ...when(anyTrimmed, LINES.sourcesTrimmed),
    ...when(anyFromUser, LINES.userAddresses, LINES.cannotReadPage),
  ]
}
