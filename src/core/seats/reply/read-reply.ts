/** How the host reads a seat's reply in the form that it asked for. */
import type { z } from 'zod'
import { withCleanTexts } from './clean-texts'
import type { ReadIssue } from './invalid-reply'

/**
 * No honest reply holds as many values, or nests them as deep. To check more takes too long, and when most of them
 * are amiss, it exhausts the stack.
 */
const LIMITS = Object.freeze({ values: 10_000, depth: 100 })

/** The record that the reply holds, or what is amiss with it. Never throws. */
export function readReply<Schema extends z.ZodType>(
  schema: Schema,
  reply: unknown,
): { success: true; data: z.output<Schema> } | { success: false; issues: readonly ReadIssue[] } {
  const excess = excessOf(reply)
  if (excess !== null) return { success: false, issues: [{ path: [], message: excess }] }
  const read = schema.safeParse(withCleanTexts(reply))
  return read.success ? read : { success: false, issues: read.error.issues }
}

function excessOf(reply: unknown): string | null {
  let level: readonly unknown[] = [reply]
  let count = 0
  for (let depth = 0; level.length > 0; depth += 1) {
    count += level.length
    if (count > LIMITS.values) return `more than ${LIMITS.values} values`
    if (depth > LIMITS.depth) return `nested deeper than ${LIMITS.depth}`
    level = level.flatMap((value) =>
      typeof value === 'object' && value !== null ? Object.values(value) : [],
    )
  }
  return null
}
