/** A seat's first answer to a version: its reply with the ids and the evidence that the host grants its claims. */
import type { DecisionConditions } from '../../../../shared/question/answer/decision-conditions'
import type { AnswerClaim, ClaimQuote, FirstAnswer } from '../../../../shared/question/answer/first-answer'
import type { ChatBudget } from '../../../../shared/question/budget'
import type { Diagnostic } from '../../../../shared/question/diagnostic'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import { extractUrls } from '../../../../shared/web-addresses'
import { type InitialReply, initialReplySchema } from '../../../seats/reply/initial'
import { invalidReply } from '../../../seats/reply/invalid-reply'
import { readReply } from '../../../seats/reply/read-reply'
import { DEPTH_LIMITS } from '../depth-limits'
import { summaryDiagnostics, summaryText } from '../summary'
import { decisionTexts, validateDecisionConditions, withRowIds } from './decision-conditions'
import { missingDimensions } from './missing-dimensions'

/** What a reader of replies knows about the material that may be cited. */
export type CitationContext = {
  /** The ids of the question's materials and of the sources that were fetched and are still there. */
  readonly citable: ReadonlySet<string>
  /** The ids of all registered sources, whatever became of their fetch. */
  readonly registeredIds: ReadonlySet<string>
  /** Whether the address, in any written form, is one of a fetched source. */
  readonly isFetchedUrl: (address: string) => boolean
  /** What the user wrote: the question, the facts and the later messages. */
  readonly userText: string
}

/** Reads a first answer, in its form or in plain words. No answer, and one "reply_invalid", where it is neither. */
export function parseInitialAnswer(
  reply: unknown,
  slot: SeatSlot,
  questionVersion: number,
  budget: ChatBudget,
  citations: CitationContext,
): { answer: FirstAnswer | null; diagnostics: Diagnostic[] } {
  const inForm = typeof reply === 'string' ? { summary: { lead: reply, points: [] }, claims: [] } : reply
  const read = readReply(initialReplySchema, inForm)
  if (!read.success) return { answer: null, diagnostics: [invalidReply(slot, read.issues)] }
  const diagnostics: Diagnostic[] = []
  const answer = buildAnswer(read.data, slot, questionVersion, budget, citations, diagnostics)
  return { answer, diagnostics }
}

/** The answer that a read reply gives; what was dropped or is amiss goes to `diagnostics`. */
export function buildAnswer(
  reply: InitialReply,
  slot: SeatSlot,
  questionVersion: number,
  budget: ChatBudget,
  citations: CitationContext,
  diagnostics: Diagnostic[],
): FirstAnswer {
  const claims = keptClaims(reply.claims, slot, budget, diagnostics).map(
    (claim, index): AnswerClaim => ({
      claimId: claimId(slot, index + 1, questionVersion),
      text: claim.text,
      kind: claim.kind,
      scope: claim.scope,
      evidenceIds: filterEvidence(claim.evidenceIds, citations, slot, diagnostics),
      quotes: filterQuotes(claim.quotes, citations, slot, diagnostics),
      uncertainty: claim.uncertainty,
      essential: claim.essential,
      ...(claim.dimension === null ? {} : { dimension: claim.dimension }),
    }),
  )

  if (budget.tier === 'deep') {
    const missing = missingDimensions(claims)
    if (missing.length > 0) {
      diagnostics.push({ code: 'depth_dimension_missing', slot, detail: missing.join(', ') })
    }
  }

  let decisionConditions: DecisionConditions | null = null
  if (reply.decisionConditions !== null) {
    const checked = validateDecisionConditions(
      reply.decisionConditions,
      citations.citable,
      slot,
      citations.userText,
    )
    decisionConditions = withRowIds(checked.conditions, slot, questionVersion)
    diagnostics.push(...checked.diagnostics)
  }

  const analysis = analysisOf(reply.analysis, budget, slot, diagnostics)
  const { summary } = reply
  const answer: FirstAnswer = {
    slot,
    questionVersion,
    conclusion: summary === undefined ? (reply.conclusion ?? '') : summaryText(summary),
    ...(summary === undefined ? {} : { summary }),
    claims,
    candidateUrls: [...new Set(reply.candidateUrls)],
    modelProvidedLinks: [],
    decisionConditions,
    ...(analysis === null ? {} : { analysis }),
  }
  // Only in the deep tier the summary is a short one; elsewhere it is the reply.
  if (summary !== undefined && budget.tier === 'deep') diagnostics.push(...summaryDiagnostics(summary, slot))

  const modelProvidedLinks = unfetchedLinks(answerTexts(answer), citations, slot, diagnostics)
  return { ...answer, modelProvidedLinks }
}

/** The addresses that the texts write and the host did not fetch, each once. */
export function unfetchedLinks(
  texts: readonly string[],
  citations: Pick<CitationContext, 'isFetchedUrl'>,
  slot: SeatSlot,
  diagnostics: Diagnostic[],
): string[] {
  const written = new Set(texts.flatMap(extractUrls))
  const links = [...written].filter((address) => !citations.isFetchedUrl(address))
  for (const address of links) {
    diagnostics.push({ code: 'model_provided_link_not_fetched', slot, detail: address })
  }
  return links
}

function keptClaims(
  claims: InitialReply['claims'],
  slot: SeatSlot,
  budget: ChatBudget,
  diagnostics: Diagnostic[],
): InitialReply['claims'] {
  const { min, max } = budget.claims
  const found = `${claims.length} claims; the ${budget.tier} tier`
  if (claims.length > max) {
    diagnostics.push({ code: 'claim_count_clipped', slot, detail: `${found} keeps the first ${max}` })
    return claims.slice(0, max)
  }
  // A quick answer may be a text that was asked for, which claims nothing.
  if (claims.length < min && budget.tier !== 'quick') {
    diagnostics.push({ code: 'claim_count_below_min', slot, detail: `${found} expects at least ${min}` })
  }
  return claims
}

/** The free-form analysis as it is kept: none in the quick tier, and none that is blank. */
export function analysisOf(
  analysis: string | undefined,
  budget: Pick<ChatBudget, 'tier'>,
  slot: SeatSlot,
  diagnostics: Diagnostic[],
): string | null {
  if (budget.tier === 'quick') return null
  const text = analysis?.trim() ?? ''
  if (text === '') return null
  const max = DEPTH_LIMITS.analysisMaxChars
  if (text.length <= max) return text
  diagnostics.push({
    code: 'analysis_clipped',
    slot,
    detail: `${text.length} characters; kept the first ${max}`,
  })
  return clipped(text, max)
}

/** How much of the room may stay empty for a text to end with a paragraph, or at least with a line. */
const CLIP_SLACK = 0.25

function clipped(text: string, max: number): string {
  const earliest = max * (1 - CLIP_SLACK)
  const end = ['\n\n', '\n'].map((gap) => text.lastIndexOf(gap, max)).find((at) => at >= earliest)
  return text.slice(0, end ?? (endsInsideCharacter(text, max) ? max - 1 : max)).trimEnd()
}

function endsInsideCharacter(text: string, end: number): boolean {
  return (text.codePointAt(end - 1) ?? 0) > 0xffff
}

/** The ids that may stand as evidence, each once. */
export function filterEvidence(
  evidenceIds: readonly string[],
  citations: CitationContext,
  slot: SeatSlot,
  diagnostics: Diagnostic[],
): string[] {
  return [...new Set(evidenceIds)].filter((id) => {
    if (citations.citable.has(id)) return true
    const code = citations.registeredIds.has(id) ? 'evidence_not_fetched' : 'unknown_evidence_id'
    diagnostics.push({ code, slot, detail: id })
    return false
  })
}

/** The quotes of registered sources and of the user's files. */
export function filterQuotes(
  quotes: readonly ClaimQuote[],
  citations: CitationContext,
  slot: SeatSlot,
  diagnostics: Diagnostic[],
): ClaimQuote[] {
  return quotes.filter((quote) => {
    if (citations.registeredIds.has(quote.sourceId) || citations.citable.has(quote.sourceId)) return true
    diagnostics.push({ code: 'unknown_evidence_id', slot, detail: quote.sourceId })
    return false
  })
}

/** The id of the claim at a position, counted from 1. */
export function claimId(slot: SeatSlot, position: number, questionVersion: number): string {
  return `${slot}.c${position}.v${questionVersion}`
}

export function claimIds(answer: FirstAnswer): Set<string> {
  return new Set(answer.claims.map((claim) => claim.claimId))
}

/** Every text that the seat wrote in its answer. */
export function answerTexts(answer: FirstAnswer): string[] {
  return [
    answer.conclusion,
    ...answer.claims.flatMap((claim) => [claim.text, claim.scope, claim.uncertainty]),
    ...decisionTexts(answer.decisionConditions),
    ...(answer.analysis === undefined ? [] : [answer.analysis]),
  ]
}
