import { ownValue } from './own-value'

export type PlaceholderValues = Readonly<Record<string, string | number>>

/** Replaces each `{name}` of a copy table's text. A placeholder without a value stays as it stands. */
export function fillPlaceholders(text: string, values: PlaceholderValues): string {
  return text.replace(/\{(\w+)\}/g, (whole, name: string) => String(ownValue(values, name) ?? whole))
}
