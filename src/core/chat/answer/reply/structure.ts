/** The organiser's reply with the deep synthesis as a structure. Its items refer to each other by position, from 1. */
import { z } from 'zod'
import type { ItemOrigin } from '../../../../shared/question/answer/deep-structure'
import { SEAT_SLOTS } from '../../../../shared/question/vocabulary'
import { decisionConditionsOrNull, equivalentClaimsReply, filledText, textList, textOrNull } from './pieces'

const positions = z.array(z.int()).default([])

const seatQuoteReplySchema = z.object({ slot: z.enum(SEAT_SLOTS), quote: filledText })

const itemBase = z.object({
  origin: z.enum(['both', 'A', 'B', 'synthesis'] satisfies ItemOrigin[]),
  claimIds: textList,
  sourceIds: textList,
  correctionOf: textList,
  mergeNote: textOrNull,
  seatQuotes: z.array(seatQuoteReplySchema).default([]),
})

export const insightReplySchema = z.object({
  title: filledText,
  text: filledText,
  nature: z.enum(['fact', 'view']),
  ...itemBase.shape,
})

export const riskReplySchema = insightReplySchema

export const proposalReplySchema = z.object({
  name: filledText,
  summary: filledText,
  how: filledText,
  cost: textOrNull,
  precedent: textOrNull,
  firstStep: textOrNull,
  disagreements: positions,
  ...itemBase.shape,
})

const stanceReplySchema = z.object({ slot: z.enum(SEAT_SLOTS), label: filledText, quote: filledText })

export const disagreementReplySchema = z.object({
  question: filledText,
  topic: textOrNull,
  stances: z.array(stanceReplySchema),
  settledBy: filledText,
  claimIds: textList,
  sourceIds: textList,
})

export const stepReplySchema = z.object({
  when: filledText,
  text: filledText,
  proposals: positions,
  sourceIds: textList,
})

const topPickReplySchema = z.object({ proposal: z.int(), reason: filledText })

export const structureReplySchema = z.object({
  thesis: filledText,
  insights: z.array(insightReplySchema).default([]),
  proposals: z.array(proposalReplySchema).default([]),
  risks: z.array(riskReplySchema).default([]),
  disagreements: z.array(disagreementReplySchema).default([]),
  sequence: z.array(stepReplySchema).default([]),
  topThree: z.array(topPickReplySchema).default([]),
})

export const deepStructuredSeatSchema = z.object({
  structure: structureReplySchema,
  usedClaimIds: textList,
  citeSourceIds: textList,
  decisionConditions: decisionConditionsOrNull,
  equivalentClaims: equivalentClaimsReply,
})
