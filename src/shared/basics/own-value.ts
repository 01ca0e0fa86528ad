/** The record's own entry under a name from outside; a name such as "constructor" finds only what was put there. */
export function ownValue<Value>(record: Readonly<Record<string, Value>>, name: string): Value | undefined {
  return Object.hasOwn(record, name) ? record[name] : undefined
}
