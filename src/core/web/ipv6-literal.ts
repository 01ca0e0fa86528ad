/** IPv6 addresses as texts. */

export type Ipv6Groups = readonly [number, number, number, number, number, number, number, number]

/** The eight 16-bit groups of a literal, with or without brackets; null for any other text. */
export function ipv6Groups(host: string): Ipv6Groups | null {
  const bare = host
    .trim()
    .toLowerCase()
    .replace(/^\[|\]$/g, '')
  if (bare.includes('%') || !bare.includes(':')) return null

  const sides = withHexQuad(bare)
    .split('::')
    .map((side) => (side === '' ? [] : side.split(':')))
  const written = sides.flat()
  if (!written.every((group) => /^[0-9a-f]{1,4}$/.test(group))) return null
  // Without a gap eight groups are written; a gap stands for one group at least here.
  if (sides.length > 2 || (sides.length === 1 ? written.length !== 8 : written.length > 7)) return null

  const gap = new Array<string>(8 - written.length).fill('0')
  const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0, g = 0, h = 0] = [
    ...(sides[0] ?? []),
    ...gap,
    ...(sides[1] ?? []),
  ].map((group) => Number.parseInt(group, 16))
  return [a, b, c, d, e, f, g, h]
}

/** A dotted quad at the end as two groups. One that is not in its plain decimal form stays, and is no group. */
function withHexQuad(text: string): string {
  const start = text.lastIndexOf(':') + 1
  const parts = text.slice(start).split('.')
  if (parts.length !== 4 || !parts.every((part) => /^(?:0|[1-9][0-9]{0,2})$/.test(part))) return text
  const [a = 0, b = 0, c = 0, d = 0] = parts.map(Number)
  if (Math.max(a, b, c, d) > 255) return text
  return `${text.slice(0, start)}${(a * 256 + b).toString(16)}:${(c * 256 + d).toString(16)}`
}

export function ipv6Text(groups: readonly number[]): string {
  return groups.map((group) => group.toString(16)).join(':')
}
