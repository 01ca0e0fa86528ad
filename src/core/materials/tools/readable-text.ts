/** Tells a page whose fonts do not say what their glyphs mean. Its text layer is garbage, and its picture is not. */

/** What such fonts give in place of letters; a few stand for bullets and signs on any page. */
const NO_LETTER = /[\ufffd\p{Co}]/gu

/** `unknown`: how many characters of the text are known to be guesses. */
export function isReadable(text: string, unknown = 0): boolean {
  const written = text.replace(/\s+/g, '').length
  const garbage = unknown + (text.match(NO_LETTER)?.length ?? 0)
  return garbage * 3 <= written
}

/**
 * Whether characters that were guessed by their numbers make words. Old typesetters draw each letter as a picture
 * without a name, but number it as everybody does. Other programs number the letters as they come.
 */
export function isWriting(guesses: string): boolean {
  const count = (pattern: RegExp) => guesses.match(pattern)?.length ?? 0
  const letters = count(/[a-z]/g)
  const vowels = count(/[aeiouy]/g)
  return letters * 2 > count(/\S/g) && vowels * 4 > letters && vowels * 5 < letters * 3
}
