/**
 * Texts with a least and a greatest length in UTF-16 units, the measure of every limit in this program. The
 * schema library's own `min` and `max` count code points, and so let twice as much through.
 */
import { z } from 'zod'

type TextBounds = { readonly min?: number; readonly max?: number }

/** `text` is a schema with the steps that come before the measuring, such as trimming. */
export function boundedText({ min, max }: TextBounds, text: z.ZodString = z.string()): z.ZodString {
  const measured = text.check(({ value: input, issues }) => {
    const found = { origin: 'string', inclusive: true, input, continue: true } as const
    if (min !== undefined && input.length < min) issues.push({ ...found, code: 'too_small', minimum: min })
    if (max !== undefined && input.length > max) issues.push({ ...found, code: 'too_big', maximum: max })
  })
  // A model is shown the bounds in the JSON Schema of its reply.
  return measured.meta({
    ...(min !== undefined && { minLength: min }),
    ...(max !== undefined && { maxLength: max }),
  })
}
