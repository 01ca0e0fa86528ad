/** How the host reads a reply of each phase, and of the phases that know more than one form. */
import type { z } from 'zod'
import type { SeatPhase } from '../../../shared/question/vocabulary'
import { checkBy } from './check-by'
import { crossCheckReplySchema, evidenceReplySchema, sourceConfirmReplySchema } from './check-reply'
import { initialReplySchema, responseReplySchema } from './initial'
import { deepSynthesisReplySchema, quickPlanReplySchema } from './organize'
import { isStructuredReply, isStructurePatch } from './reply-shape'
import { deepRevisionReplySchema, incrementalReviewReplySchema, structurePatchSeatSchema } from './revise'
import { deepStructuredSeatSchema } from './structure'

export const REPLY_SCHEMAS = Object.freeze({
  source_confirm: sourceConfirmReplySchema,
  initial: initialReplySchema,
  respond: responseReplySchema,
  cross_check: crossCheckReplySchema,
  evidence: evidenceReplySchema,
  organize: quickPlanReplySchema,
  incremental_review: incrementalReviewReplySchema,
  revise: deepRevisionReplySchema,
} satisfies Record<SeatPhase, z.ZodType>)

/** A whole deep synthesis, in paragraphs or as a structure. */
export const deepSynthesisCheckSchema = checkBy((reply) =>
  isStructuredReply(reply) ? deepStructuredSeatSchema : deepSynthesisReplySchema,
)

/** Any revision: a patch of either form, or a whole synthesis of either form. */
export const deepRevisionCheckSchema = checkBy((reply) => {
  if (isStructurePatch(reply)) return structurePatchSeatSchema
  return isStructuredReply(reply) ? deepStructuredSeatSchema : deepRevisionReplySchema
})
