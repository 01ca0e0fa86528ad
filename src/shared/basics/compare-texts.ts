/** By UTF-16 code units, which gives the same order on every device and in every language. */
export function compareTexts(a: string, b: string): number {
  return Number(a > b) - Number(a < b)
}
