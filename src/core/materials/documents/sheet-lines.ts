/** How a spreadsheet is written out, whatever its format. Nothing is ever calculated. */

export type StoredCell = { readonly ref: string; readonly formula?: string; readonly value?: string }

export function sheetLine(sheet: string): string {
  return `[sheet] ${sheet}`
}

export function cellLine(sheet: string, { ref, formula, value }: StoredCell): string {
  const content =
    formula === undefined ? (value ?? '') : `formula=${formula}; cached=${value ?? 'UNCALCULATED'}`
  return `[${sheet}!${ref}] ${content}`
}
