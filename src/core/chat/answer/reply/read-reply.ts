/** How the host reads a seat's reply in the form that it asked for. */
import type { z } from 'zod'
import type { ReadIssue } from './invalid-reply'

/**
 * No honest reply holds as many values. To check more takes too long, and when most of them are amiss, it
 * exhausts the stack.
 */
const VALUES_MAX = 10_000

/** The record that the reply holds, or what is amiss with it. Never throws. */
export function readReply<Schema extends z.ZodType>(
  schema: Schema,
  reply: unknown,
): { success: true; data: z.output<Schema> } | { success: false; issues: readonly ReadIssue[] } {
  if (holdsTooMuch(reply)) {
    return { success: false, issues: [{ path: [], message: `more than ${VALUES_MAX} values` }] }
  }
  const read = schema.safeParse(reply)
  return read.success ? read : { success: false, issues: read.error.issues }
}

function holdsTooMuch(reply: unknown): boolean {
  const values = [reply]
  for (const value of values) {
    if (typeof value !== 'object' || value === null) continue
    const inner: readonly unknown[] = Array.isArray(value) ? value : Object.values(value)
    if (values.length + inner.length > VALUES_MAX) return true
    values.push(...inner)
  }
  return false
}
