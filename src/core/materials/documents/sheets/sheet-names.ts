/** How a workbook's sheets are named: each above its text, and all in the notes, which are seen where the text is cut. */

const LISTED = Object.freeze({ most: 20, chars: 100 })

export function underSheetName(name: string | null, text: string): string {
  return name === null ? text : `[sheet] ${name}\n${text}`
}

/** Those that have text, one below the other, with the notes on them. */
export function joinedSheets(sheets: readonly { readonly name: string | null; readonly text: string }[]): {
  readonly body: string
  readonly notes: readonly string[]
} {
  const written = sheets.filter(({ text }) => text !== '')
  return {
    body: written.map(({ name, text }) => underSheetName(name, text)).join('\n\n'),
    notes: sheetsNote(written.flatMap(({ name }) => name ?? [])),
  }
}

/** None for a workbook of one sheet. */
export function sheetsNote(names: readonly string[]): readonly string[] {
  return names.length > 1 ? [`Sheets: ${listedNames(names)}.`] : []
}

export function listedNames(names: readonly string[]): string {
  const listed = names.slice(0, LISTED.most).map((name) => JSON.stringify(name.slice(0, LISTED.chars)))
  const more = names.length - listed.length
  return listed.join(', ') + (more > 0 ? ` and ${more} more` : '')
}
