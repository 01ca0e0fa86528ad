/** Field types that the inputs of several areas share. */
import { z } from 'zod'
import { boundedText } from '../../basics/bounded-text'

export const emptyInput = z.strictObject({})

/** Any text that can name a question; the chat service itself decides whether it is a question id. */
export const questionIdField = boundedText({ min: 1, max: 128 })

export const questionInput = z.strictObject({ questionId: questionIdField })
