/** The words in which the rules describe a value read from a file. Null and absent are different values. */
import { isRecord } from '../../../../shared/basics/is-record'
import { SEAT_SLOTS } from '../../../../shared/question/vocabulary'

export type Test = (value: unknown) => boolean

/**
 * A record by its fields; a field that is not named may be anything. Where the type of a saved record is given, every
 * field of it must be named, so that none is saved unchecked.
 */
export type Shape<Saved = Fields> = Readonly<Record<keyof Saved, Test>>

export type Fields = Readonly<Record<string, unknown>>

/** What is not a record has no fields. */
export function fieldsOf(value: unknown): Fields {
  return isRecord(value) ? value : {}
}

export const record: Test = isRecord
export const list: Test = Array.isArray
export const text: Test = (value) => typeof value === 'string'
export const boolean: Test = (value) => typeof value === 'boolean'
export const signedNumber: Test = Number.isFinite
/** Never negative, like `integer`. */
export const number = numberIn(0)
export const integer = integerIn(0)
export const texts = listOf(text)
export const slot = oneOf(...SEAT_SLOTS)

/** A bound may be another field of the file; one that is no number lets nothing pass. */
export function numberIn(min: unknown, max: unknown = Number.MAX_VALUE): Test {
  if (typeof min !== 'number' || typeof max !== 'number') return () => false
  return (value) => typeof value === 'number' && value >= min && value <= max
}

export function integerIn(min: unknown, max?: unknown): Test {
  return both(Number.isSafeInteger, numberIn(min, max))
}

export function textUpTo(length: number): Test {
  return (value) => typeof value === 'string' && value.length <= length
}

export function matching(pattern: RegExp): Test {
  return (value) => typeof value === 'string' && pattern.test(value)
}

export function is(expected: unknown): Test {
  return (value) => value === expected
}

export function oneOf(...allowed: readonly unknown[]): Test {
  return (value) => allowed.includes(value)
}

/** The same JSON text, the order of keys included. */
export function equalTo(expected: unknown): Test {
  return (value) => JSON.stringify(value) === JSON.stringify(expected)
}

export function not(test: Test): Test {
  return (value) => !test(value)
}

export function both(first: Test, second: Test): Test {
  return (value) => first(value) && second(value)
}

export function optional(test: Test): Test {
  return (value) => value === undefined || test(value)
}

export function nullable(test: Test): Test {
  return (value) => value === null || test(value)
}

export function listOf(test: Test, maxLength = Number.POSITIVE_INFINITY): Test {
  return (value) => Array.isArray(value) && value.length <= maxLength && value.every((item) => test(item))
}

export function shaped<Saved = Fields>(shape: Shape<Saved>): Test {
  const fields = Object.entries<Test>(shape)
  return (value) => isRecord(value) && fields.every(([name, test]) => test(value[name]))
}
