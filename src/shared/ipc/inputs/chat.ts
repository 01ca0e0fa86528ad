/** What the window may send on the question and folder channels. */
import { z } from 'zod'
import { boundedText } from '../../basics/bounded-text'
import { PAGE_MAX_ITEMS } from '../../library'
import { CHAT_MATERIAL_LIMITS } from '../../material-limits'
import { LANGUAGES, QUESTION_KINDS, QUESTION_TIERS, SEAT_SLOTS } from '../../question/vocabulary'
import { SEAT_ACCESS_MODES, SEAT_ENGINES, SEAT_VENDORS } from '../../seats/seat-providers'
import { MESSAGE_MAX_CHARS } from '../limits'
import { emptyInput, questionIdField, questionInput } from './fields'
import { chatFolderIpcSchemas } from './folders'

/**
 * Trimmed first and measured afterwards, so a text of blanks alone is refused as empty and blanks
 * at the ends do not use up the limit. Shared by `chat.ask` and `chat.interject`.
 */
const questionText = boundedText({ min: 1, max: MESSAGE_MAX_CHARS }, z.string().trim())

/**
 * The path is not trimmed, since a file name may begin or end with a blank. Only its length is
 * checked here, not whether there is such a file.
 */
const chatMaterialInputSchema = z.strictObject({ path: boundedText({ min: 1, max: 4_000 }) })

/** The materials of one request. */
export const chatMaterialsInputSchema = z.array(chatMaterialInputSchema).max(CHAT_MATERIAL_LIMITS.maxFiles)

/** Given back as it came with a page. Its time is that of a question's file, which may have any number. */
export const chatCursor = z.strictObject({ updatedAt: z.number(), id: questionIdField })

/**
 * `limit` has no default and must be sent. Without `before` the request carries no cursor.
 */
export const chatListPageInput = z.strictObject({
  limit: z.int().min(1).max(PAGE_MAX_ITEMS),
  before: chatCursor.optional(),
})

/** Whether vendor, access and engine go together is for the chat service to say. */
const replacementSeat = z.strictObject({
  vendor: z.enum(SEAT_VENDORS),
  access: z.enum(SEAT_ACCESS_MODES),
  engine: z.enum(SEAT_ENGINES),
  model: boundedText({ min: 1, max: 200 }, z.string().trim()),
  effort: boundedText({ min: 1, max: 40 }).optional(),
})

/**
 * Spread into `ipcInvokeSchemas`, from which the input types are derived, so a changed field here
 * also changes what the operation receives. The strict objects refuse any key they do not name.
 * Optional fields get no default: an operation must cope with their absence. `materials` may be
 * left out of `chat.ask` and `chat.interject` but not of `chat.prepareMaterials`, though an empty
 * list passes in all three.
 */
export const chatIpcSchemas = {
  'chat.list': emptyInput,
  'chat.listPage': chatListPageInput,
  'chat.get': questionInput,
  'chat.ask': z.strictObject({
    text: questionText,
    tier: z.enum(QUESTION_TIERS),
    kind: z.enum(QUESTION_KINDS).optional(),
    language: z.enum(LANGUAGES).optional(),
    userFacts: z
      .array(boundedText({ min: 1, max: 2_000 }, z.string().trim()))
      .max(20)
      .optional(),
    materials: chatMaterialsInputSchema.optional(),
  }),
  'chat.interject': z.strictObject({
    questionId: questionIdField,
    text: questionText,
    mode: z.enum(['soft', 'hard']).optional(),
    materials: chatMaterialsInputSchema.optional(),
    begunOn: z.enum(SEAT_SLOTS).optional(),
  }),
  'chat.interruptNow': questionInput,
  'chat.switchSeat': z.strictObject({
    questionId: questionIdField,
    slot: z.enum(SEAT_SLOTS),
    seat: replacementSeat,
  }),
  'chat.stop': questionInput,
  'chat.continueCheck': questionInput,
  'chat.wrapUp': questionInput,
  'chat.delete': questionInput,
  'chat.seats': emptyInput,
  'chat.prepareMaterials': z.strictObject({ materials: chatMaterialsInputSchema }),
  'chat.answerImages': z.strictObject({
    questionId: questionIdField,
    questionVersion: z.int().min(1).max(10_000),
  }),
  ...chatFolderIpcSchemas,
} as const
