/** IPv4 addresses as texts: every form that URL parsers and resolvers still read, and the one that is shown. */

/**
 * The unsigned 32-bit value of a literal in the liberal forms: one to four parts, each decimal, octal with a
 * leading zero or hexadecimal, the last one filling what the others leave. Null for any other text.
 */
export function parseIpv4Literal(host: string): number | null {
  const parts = host.split('.')
  if (parts.length > 1 && parts.at(-1) === '') parts.pop()
  if (parts.length > 4) return null

  const numbers = parts.map(ipv4Part)
  const last = numbers.pop() ?? null
  if (last === null || last >= 256 ** (4 - numbers.length)) return null
  let value = last
  for (const [index, number] of numbers.entries()) {
    if (number === null || number > 255) return null
    value += number * 256 ** (3 - index)
  }
  return value
}

function ipv4Part(part: string): number | null {
  if (/^0x[0-9a-f]*$/i.test(part)) return part.length === 2 ? 0 : Number.parseInt(part.slice(2), 16)
  if (/^0[0-7]+$/.test(part)) return Number.parseInt(part, 8)
  return /^(?:0|[1-9][0-9]*)$/.test(part) ? Number(part) : null
}

export function ipv4Text(value: number): string {
  return [24, 16, 8, 0].map((shift) => (value >>> shift) & 0xff).join('.')
}
