/** A sign inserted from a font of symbols is stored as its place in that font. Without it "5 μg" would read "5 g". */

/** The font "Symbol", as runs of signs by the place of their first. */
const SYMBOL_RUNS = [
  [0x20, ' !∀#∃%&∋()∗+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼'],
  [0xa0, '€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊⟨®©™∑'],
] as const
const UNKNOWN_SIGN = '\ufffd'

/** `attributes`: those of a "sym" element, as written. A sign of any other font at least shows that it is there. */
export function symbolSign(attributes: string): string {
  const written = /\bchar=["'](?:[0f]0)?([\da-f]{2})["']/i.exec(attributes)?.[1]
  if (written === undefined || !/\bfont=["']Symbol["']/.test(attributes)) return UNKNOWN_SIGN
  const place = Number.parseInt(written, 16)
  const [first, signs] = SYMBOL_RUNS.findLast(([start]) => start <= place) ?? SYMBOL_RUNS[0]
  return signs[place - first] ?? UNKNOWN_SIGN
}
