/** Makes broken copies of good input, the same ones for the same seed. */

/** Gives a number from 0 up to 1 with each call. */
export type Random = () => number

export function seededRandom(seed: number): Random {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

const ODD_TEXTS = [
  '',
  '\0',
  '\ud800',
  '\u2028',
  '{',
  '"',
  '[S1]',
  '1,2,3',
  'https://',
  '9'.repeat(400),
  '汉字',
]
const ODD_VALUES = [null, true, -1, 0.5, 1e300, [], {}, [[]], ...ODD_TEXTS]

/** The text with a stretch of it cut out, doubled, or replaced by something odd. */
function mangledText(text: string, random: Random): string {
  const start = Math.floor(random() * text.length)
  const end = start + Math.floor(random() * (text.length - start))
  const stretch = text.slice(start, end)
  const instead = random() < 0.3 ? stretch + stretch : pick(ODD_TEXTS, random)
  return text.slice(0, start) + instead + text.slice(end)
}

/** The JSON value with one value somewhere inside it changed, lost or moved under the key "__proto__". */
export function mangledValue(value: unknown, random: Random): unknown {
  const isText = typeof value === 'string'
  if (isText && random() < 0.5) return mangledText(value, random)
  if (isText || typeof value !== 'object' || value === null || random() < 0.1) return pick(ODD_VALUES, random)
  if (Array.isArray(value)) {
    const chosen = Math.floor(random() * value.length)
    return value.map((item, index) => (index === chosen ? mangledValue(item, random) : item))
  }
  const copy = new Map<string, unknown>(Object.entries(value))
  const key = pick([...copy.keys()], random)
  if (key === undefined) return value
  const fate = random()
  if (fate < 0.2) copy.delete(key)
  else copy.set(key, mangledValue(copy.get(key), random))
  if (fate < 0.1) copy.set('__proto__', { [key]: Object.getOwnPropertyDescriptor(value, key)?.value })
  return Object.fromEntries(copy)
}

export function pick<T>(list: readonly T[], random: Random): T | undefined {
  return list[Math.floor(random() * list.length)]
}
