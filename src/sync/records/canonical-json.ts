/** JSON in the one form that every device writes: equal data gives equal text, and so an equal hash. */
import { isRecord } from '../../shared/basics/is-record'

/** Members in the order of their keys' UTF-16 code units, and no white space: RFC 8785. */
export function canonicalStringify(value: unknown): string {
  if (Array.isArray(value)) return `[${Array.from(value, canonicalStringify).join(',')}]`
  if (!isRecord(value)) return JSON.stringify(value) ?? 'null'
  // A sorted copy handed to JSON.stringify would not do: an object lists keys such as "9" and "10" by number.
  const members = Object.keys(value)
    .filter((key) => value[key] !== undefined)
    .sort()
    .map((key) => `${JSON.stringify(key)}:${canonicalStringify(value[key])}`)
  return `{${members.join(',')}}`
}
