/** A schema for replies that may come in several forms. */
import { z } from 'zod'

/** Reads any value with the schema that `pick` chooses from it; that schema's issues keep their paths. */
export function checkBy<Schema extends z.ZodType>(pick: (reply: unknown) => Schema) {
  return z.unknown().transform((reply, context): z.output<Schema> => {
    const read = pick(reply).safeParse(reply)
    if (read.success) return read.data
    for (const { path, message } of read.error.issues) context.addIssue({ code: 'custom', path, message })
    return z.NEVER
  })
}
