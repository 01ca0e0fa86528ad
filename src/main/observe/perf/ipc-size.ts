/**
 * Estimates how large a result is on its way to the window, from samples: the estimate runs on the path of
 * every request, so its cost does not grow with the result.
 */
import { isRecord } from '../../../shared/basics/is-record'

const VISIT_LIMIT = 512
const DEPTH_LIMIT = 6
const SAMPLED_KEYS = 32
const QUICK_ELEMENTS = 4
const SAMPLED_ELEMENTS = 32
/** A list that seems smaller than this is not looked at again. */
const QUICK_SIZE_LIMIT = 262_144
/** Up to this length the number of characters stands for the number of bytes. */
const EXACT_TEXT_FROM = 1_024

type Budget = { visits: number }

/** The estimated size in bytes; 0 for what is neither text nor an object, or cannot be read. */
export function estimateIpcBytes(result: unknown): number {
  if (typeof result === 'string') return textBytes(result)
  if (typeof result !== 'object' || result === null) return 0
  try {
    return walk(result, 0, { visits: VISIT_LIMIT })
  } catch {
    return 0
  }
}

function textBytes(text: string): number {
  return text.length > EXACT_TEXT_FROM ? Buffer.byteLength(text) : text.length
}

function walk(value: unknown, depth: number, budget: Budget): number {
  if (value === undefined || value === null) return 1
  if (typeof value === 'string') return textBytes(value)
  if (typeof value === 'number') return 8
  if (typeof value === 'boolean') return 1
  if (typeof value !== 'object') return 0
  if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) return value.byteLength

  if (budget.visits === 0 || depth >= DEPTH_LIMIT) return 0
  budget.visits -= 1
  if (Array.isArray(value)) return listBytes(value, depth, budget)
  return isPlainRecord(value) ? recordBytes(value, depth, budget) : 0
}

function recordBytes(record: Readonly<Record<string, unknown>>, depth: number, budget: Budget): number {
  const keys = Object.keys(record)
  const entryBytes = (index: number): number => {
    const key = keys[index] ?? ''
    return key.length + walk(record[key], depth + 1, budget)
  }
  return sample(keys.length, SAMPLED_KEYS, budget, entryBytes) ?? 2
}

function listBytes(list: readonly unknown[], depth: number, budget: Budget): number {
  if (list.length === 0) return 2
  const elementBytes = (index: number): number => walk(list[index], depth + 1, budget)
  const quick = sample(list.length, QUICK_ELEMENTS, budget, elementBytes) ?? 0
  if (list.length <= QUICK_ELEMENTS || quick < QUICK_SIZE_LIMIT) return quick
  return sample(list.length, SAMPLED_ELEMENTS, budget, elementBytes) ?? quick
}

/**
 * The size of `length` items, scaled up from at most `limit` of them spread evenly; null when there are none
 * or no visit is left.
 */
function sample(
  length: number,
  limit: number,
  budget: Budget,
  bytesAt: (index: number) => number,
): number | null {
  const count = Math.min(length, limit)
  let visited = 0
  let bytes = 0
  while (visited < count && budget.visits > 0) {
    bytes += bytesAt(Math.floor((visited * length) / count))
    visited += 1
  }
  return visited === 0 ? null : Math.round((bytes * length) / visited)
}

function isPlainRecord(value: object): value is Readonly<Record<string, unknown>> {
  const prototype: unknown = Object.getPrototypeOf(value)
  return isRecord(value) && (prototype === Object.prototype || prototype === null)
}
