/** What the members of an Office or OpenDocument file are by their names. */

/** Passed over, whatever refers to them: letters with photos would otherwise count as large. */
export const PICTURES = /\.(?:png|jpe?g|gif|bmp|tiff?|emf|wmf|wdp|svg|webp|heic)$/i

/** What a Word file has inserted is read as another one by this name only. */
export function isWordFile(name: string): boolean {
  return /\.docx$/i.test(name)
}
