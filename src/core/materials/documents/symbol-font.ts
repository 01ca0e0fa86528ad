/** A sign inserted from a font of symbols is stored as its place in that font. Without it "5 μg" would read "5 g". */

/** The font "Symbol", as runs of signs by the place of their first. */
const SYMBOL_RUNS = [
  [0x20, ' !∀#∃%&∋()∗+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼'],
  [0xa0, '€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊⟨®©™∑'],
] as const
const UNKNOWN_SIGN = '\ufffd'

const TYPED = /[\x20-\xff\uf020-\uf0ff]/g

/** The signs of letters that were typed in the font "Symbol". Word keeps them as its places in an area without letters. */
export function typedSigns(text: string): string {
  return text.replace(TYPED, (letter) => symbolSign('Symbol', (letter.charCodeAt(0) & 0xff).toString(16)))
}

/** `written`: its place in hexadecimal digits. A sign of any other font at least shows that it is there. */
export function symbolSign(font: string | undefined, written: string): string {
  const digits = /^(?:[0f]0)?([\da-f]{2})$/i.exec(written)?.[1]
  if (digits === undefined || font !== 'Symbol') return UNKNOWN_SIGN
  const place = Number.parseInt(digits, 16)
  const [first, signs] = SYMBOL_RUNS.findLast(([start]) => start <= place) ?? SYMBOL_RUNS[0]
  return signs[place - first] ?? UNKNOWN_SIGN
}
