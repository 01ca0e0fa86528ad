/** The JSON of a message. Texts as long as those of pictures become JSON only when their turn comes. */
import { randomUUID } from 'node:crypto'

/** What goes at once. */
const SHORT_LENGTH = 128 * 1024
/** Memory for larger texts takes longer to get than to fill. */
const SLICE_LENGTH = 48 * 1024
/** Pictures lie no deeper in a message, and to look further would cost every message time. */
const LEVELS = 4

/**
 * One text for a short message, slices for a long one. What becomes of the message afterwards changes neither.
 * Throws when it holds something that is no data.
 */
export function messageSlices(message: unknown): string | Iterable<string> {
  if (!hasLongText(message, LEVELS)) {
    const text = JSON.stringify(message)
    return text.length <= SHORT_LENGTH ? text : slicesOf(text)
  }
  const longTexts: string[] = []
  const place = randomUUID()
  const withPlaces = JSON.stringify(message, (_, value: unknown) => {
    if (!isLongText(value)) return value
    longTexts.push(value)
    return place
  })
  return filledSlices(withPlaces.split(place), longTexts)
}

function* filledSlices(between: readonly string[], longTexts: readonly string[]): Iterable<string> {
  for (const [at, text] of between.entries()) {
    yield* slicesOf(text)
    for (const slice of slicesOf(longTexts[at] ?? '')) yield JSON.stringify(slice).slice(1, -1)
  }
}

function slicesOf(text: string): readonly string[] {
  const count = Math.ceil(text.length / SLICE_LENGTH)
  return Array.from({ length: count }, (_, at) => text.slice(at * SLICE_LENGTH, (at + 1) * SLICE_LENGTH))
}

function hasLongText(value: unknown, levels: number): boolean {
  if (typeof value !== 'object' || value === null || levels === 0) return isLongText(value)
  for (const key in value) {
    if (hasLongText((value as Record<string, unknown>)[key], levels - 1)) return true
  }
  return false
}

function isLongText(value: unknown): value is string {
  return typeof value === 'string' && value.length > SHORT_LENGTH
}
