/** Tables that have one entry for each member of a closed set. */

/** The names under which the table has its entries, in its order. */
export function keysOf<Key extends string>(table: Readonly<Record<Key, unknown>>): readonly Key[] {
  // The type cannot tell that there are no others; a table written out in full has none.
  return Object.keys(table) as Key[]
}

/** `keys` must hold every member of its type: the type promises an entry for each. */
export function tableOf<Key extends string, Value>(
  keys: readonly Key[],
  entryOf: (key: Key) => Value,
): Readonly<Record<Key, Value>> {
  const entries = keys.map((key) => [key, entryOf(key)] as const)
  return Object.freeze(Object.fromEntries(entries) as Record<Key, Value>)
}
