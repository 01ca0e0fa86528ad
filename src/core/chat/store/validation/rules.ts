/**
 * What the tables of this folder are made of. A rule looks at one value and throws the refusal with its code
 * word. Rules run in the order written, and the first that fails decides; none changes anything.
 */
import { itemsOf } from '../../../../shared/basics/items-of'
import type { RestoreRefusalReason } from '../../../../shared/question/view'
import { refuseRestore } from './refusal'
import { type Fields, fieldsOf, list, record, type Shape, shaped, type Test } from './values'

export type Rule = (value: unknown) => void

export function must<Saved = Fields>(
  check: string,
  expected: Test | Shape<Saved>,
  reason: RestoreRefusalReason = 'state_unreadable',
): Rule {
  const test = typeof expected === 'function' ? expected : shaped(expected)
  return (value) => {
    if (!test(value)) refuseRestore(reason, check)
  }
}

export function all(...rules: readonly Rule[]): Rule {
  return (value) => {
    for (const rule of rules) rule(value)
  }
}

/** A rule for each named field, also for one that is absent. */
export function inside(rules: Readonly<Record<string, Rule>>): Rule {
  const fields = Object.entries(rules)
  return (value) => {
    for (const [name, rule] of fields) rule(fieldsOf(value)[name])
  }
}

/** A rule that depends on the fields of the record it looks at. */
export function given(ruleFor: (fields: Fields) => Rule): Rule {
  return (value) => ruleFor(fieldsOf(value))(value)
}

export function when(test: Test, ...rules: readonly Rule[]): Rule {
  const rule = all(...rules)
  return (value) => {
    if (test(value)) rule(value)
  }
}

export function ifPresent(...rules: readonly Rule[]): Rule {
  return when((value) => value !== undefined, ...rules)
}

/** An absent value is not spared. */
export function unlessNull(...rules: readonly Rule[]): Rule {
  return when((value) => value !== null, ...rules)
}

/** For the items of a value whose being a list is another rule's matter. */
export function each(...rules: readonly Rule[]): Rule {
  const rule = all(...rules)
  return (value) => {
    for (const item of itemsOf(value)) rule(item)
  }
}

/** As `each`, for a rule that depends on the item's place. */
export function eachAt(ruleFor: (index: number, items: readonly unknown[]) => Rule): Rule {
  return (value) => {
    const items = itemsOf(value)
    for (const [index, item] of items.entries()) ruleFor(index, items)(item)
  }
}

/** A list, or the refusal `check`; then the rules for each item. */
export function items(check: string, ...rules: readonly Rule[]): Rule {
  return all(must(check, list), each(...rules))
}

/** A record, or the refusal `check`; then a rule for the value under each key. */
export function entries(check: string, ruleFor: (key: string) => Rule): Rule {
  return all(must(check, record), (value) => {
    for (const [key, entry] of Object.entries(fieldsOf(value))) ruleFor(key)(entry)
  })
}
