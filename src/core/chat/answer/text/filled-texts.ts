/** Gathers texts from records whose fields may be empty, null or absent. */

export type MaybeText = string | null | undefined

export function filledTexts(texts: readonly MaybeText[]): string[] {
  return texts.filter((text): text is string => typeof text === 'string' && text !== '')
}
