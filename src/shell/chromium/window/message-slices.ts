/** The JSON of a message. Texts as long as those of pictures become JSON only when their turn comes. */
import { randomUUID } from 'node:crypto'

const SLICE_LENGTH = 128 * 1024
/** Pictures lie no deeper in a message, and to look further would cost every message time. */
const LEVELS = 4

/**
 * One text for a short message, slices for a long one. What becomes of the message afterwards changes neither.
 * Throws when it holds something that is no data.
 */
export function messageSlices(message: unknown): string | Generator<string> {
  if (!hasLongText(message, LEVELS)) {
    const text = JSON.stringify(message)
    return text.length <= SLICE_LENGTH ? text : slicesOf(text)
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

function* filledSlices(between: readonly string[], longTexts: readonly string[]): Generator<string> {
  for (const [at, text] of between.entries()) {
    yield* slicesOf(text)
    for (const slice of slicesOf(longTexts[at] ?? '')) yield JSON.stringify(slice).slice(1, -1)
  }
}

function* slicesOf(text: string): Generator<string> {
  for (let from = 0; from < text.length; from += SLICE_LENGTH) yield text.slice(from, from + SLICE_LENGTH)
}

function hasLongText(value: unknown, levels: number): boolean {
  if (typeof value !== 'object' || value === null || levels === 0) return isLongText(value)
  for (const key in value) {
    if (hasLongText((value as Record<string, unknown>)[key], levels - 1)) return true
  }
  return false
}

function isLongText(value: unknown): value is string {
  return typeof value === 'string' && value.length > SLICE_LENGTH
}
