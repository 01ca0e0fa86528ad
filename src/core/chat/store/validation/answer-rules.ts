/** The rules for what the seats and the organiser wrote: claims, summaries, decisions, syntheses, answers. */
import { itemsOf } from '../../../../shared/basics/items-of'
import {
  ASSUMPTION_ORIGINS,
  type DecisionConditions,
  FACT_BASES,
} from '../../../../shared/question/answer/decision-conditions'
import type { KeptObjection, SynthesisParagraph } from '../../../../shared/question/answer/deep-synthesis'
import { CLAIM_KINDS, type ClaimQuote, type Summary } from '../../../../shared/question/answer/first-answer'
import type { ShownEdit } from '../../../../shared/question/checks'
import { shownEdit } from './edit-rules'
import { all, each, ifPresent, inside, items, must, type Rule, unlessNull, when } from './rules'
import { quoteKind, sourceOrigin } from './statement-rules'
import {
  boolean,
  both,
  integerIn,
  is,
  list,
  listOf,
  nullable,
  oneOf,
  optional,
  record,
  shaped,
  slot,
  text,
  texts,
} from './values'

export const claim = all(
  must('claim_shape', {
    claimId: text,
    text,
    scope: text,
    uncertainty: text,
    kind: oneOf(...CLAIM_KINDS),
    evidenceIds: texts,
    essential: boolean,
    quotes: list,
  }),
  inside({ quotes: each(must<ClaimQuote>('claim_quote', { sourceId: text, text, kind: quoteKind })) }),
)

export const summary = ifPresent(
  must<Summary>('summary_shape', { lead: text, points: list }),
  inside({ points: each(must('summary_point', { heading: text, text })) }),
)

const rowId = must('decision_row_id', { rowId: optional(text) })

export const decisionConditions = ifPresent(
  unlessNull(
    must<DecisionConditions>('decision_shape', {
      facts: list,
      assumptions: list,
      whenToChange: list,
      recommendation: record,
      stillToConfirm: texts,
    }),
    inside({
      facts: each(
        must('decision_fact_row', {
          text,
          basis: oneOf(...FACT_BASES, 'unsupported'),
          evidenceIds: texts,
          declaredBasis: optional(oneOf(...FACT_BASES)),
        }),
      ),
      assumptions: each(
        must('decision_assumption_row', { text, origin: oneOf(...ASSUMPTION_ORIGINS), whyItMatters: text }),
      ),
      recommendation: must('decision_recommendation', { text, goal: text, reasons: texts }),
      whenToChange: each(
        must('decision_when_to_change', {
          condition: text,
          change: text,
          basis: text,
          precise: boolean,
          calculationEvidenceIds: texts,
          thresholdWithoutBasis: optional(boolean),
          original: optional(shaped({ condition: text, change: text })),
        }),
      ),
    }),
    inside({
      facts: each(rowId),
      assumptions: each(rowId),
      recommendation: rowId,
      whenToChange: each(rowId),
    }),
  ),
)

const pairOfTexts = both(texts, (pair) => itemsOf(pair).length === 2)

const kept = optional(
  listOf(shaped<KeptObjection>({ objection: text, reason: text, settle: optional(nullable(text)) })),
)

const news = optional(nullable(text))

/** What a synthesis and an answer have in common. */
const answerParts = inside({
  summary,
  decisionConditions,
  paragraphs: ifPresent(
    items(
      'answer_paragraphs_not_array',
      must<SynthesisParagraph>('answer_paragraph_row', {
        text,
        claimIds: texts,
        sourceIds: texts,
        correctionOf: optional(texts),
      }),
    ),
  ),
  equivalentClaims: must('answer_equivalent_claims', optional(listOf(pairOfTexts))),
  revision: ifPresent(
    must('answer_revision', {
      of: text,
      paragraphs: list,
      decisionConditions: boolean,
      summary: optional(boolean),
      news: optional(boolean),
      kept,
    }),
    inside({ paragraphs: each(must('answer_revision_paragraph', { index: integerIn(1), reason: text })) }),
  ),
})

export const synthesis = (check: string, questionVersion: unknown): Rule =>
  unlessNull(
    must(check, {
      questionVersion: is(questionVersion),
      text,
      usedClaimIds: texts,
      citeSourceIds: texts,
      modelProvidedLinks: texts,
      news,
    }),
    answerParts,
  )

export const reviews = (questionVersion: unknown): Rule =>
  items(
    'reviews_not_array',
    must('review_row', {
      questionVersion: is(questionVersion),
      reviewer: slot,
      textHash: text,
      newFacts: texts,
      changedConditions: texts,
      disagreementAsConsensus: texts,
    }),
  )

const singleAnswer = all(
  must('answer_single', { conclusion: text, claims: list }),
  inside({ claims: each(claim) }),
)

const deepAnswer = must('answer_deep', {
  text,
  textHash: text,
  usedClaimIds: texts,
  reservations: texts,
  review: oneOf('approved', 'open_items', 'missing'),
  replyFrom: optional(listOf(slot, 2)),
  news,
  kept,
})

const quickItems = each(
  must('answer_quick_item', {
    claimId: text,
    text,
    scope: text,
    uncertainty: text,
    evidenceIds: texts,
    otherFindings: list,
    equivalentClaimIds: optional(texts),
  }),
  inside({ source: sourceOrigin }),
)

const quickAnswer = all(
  must('answer_quick_lists', { sections: list, disagreements: list, omitted: list }),
  must('answer_quick_reply', { summaryFrom: optional(listOf(slot, 2)) }),
  inside({
    summaryEdits: ifPresent(
      items('answer_quick_edits_not_array', must<ShownEdit>('answer_quick_edit', shownEdit)),
    ),
  }),
  inside({ sections: each(must('answer_quick_section', { items: list })) }),
  inside({ sections: each(inside({ items: quickItems })), disagreements: quickItems, omitted: quickItems }),
)

export const answer = (questionVersion: unknown, tier: unknown): Rule =>
  unlessNull(
    must('answer_shape', {
      questionVersion: is(questionVersion),
      tier: is(tier),
      organizer: slot,
      citedSourceIds: texts,
      modelProvidedLinks: texts,
      page: optional(boolean),
    }),
    answerParts,
    when(shaped({ tier: is('single') }), singleAnswer),
    when(shaped({ tier: is('deep') }), deepAnswer),
    when(shaped({ tier: is('quick') }), quickAnswer),
  )
