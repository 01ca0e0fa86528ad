/** A sign inserted from a font of symbols is stored as its place in that font. Without it "5 μg" would read "5 g". */

/** By font, runs of signs by the place of their first. Of Wingdings those with which forms, lists and arrows are written. */
// biome-ignore format: a table
const RUNS: readonly (readonly [font: string, ...runs: (readonly [first: number, signs: string])[]])[] = [
  ['Symbol',
    [0x20, ' !∀#∃%&∋()∗+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼'],
    [0xa0, '€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓◊⟨®©™∑']],
  ['Wingdings',
    [0x20, ' '], [0x4a, '☺'], [0x4c, '☹'], [0x6c, '●'], [0x6e, '■☐☐'], [0x71, '❑❒'], [0x76, '❖'], [0x78, '☒'],
    [0xa0, ' ○'], [0xa7, '▪☐'], [0xd8, '➢'], [0xdf, '←→↑↓'], [0xfb, '✗✓☒☑']],
  ['Wingdings 2', [0x20, ' '], [0x4f, '✗✓☒☑☒☒'], [0xa0, ' '], [0xa3, '☐']],
  ['Webdings', [0x20, ' '], [0x61, '✓'], [0x63, '☐'], [0x67, '■'], [0x72, '✗'], [0xa0, ' ']],
]
/** A pattern for the beginning of such a font's name as an attribute. */
export const QUOTED_FONT = '"(?:Symbol|Wingdings|Webdings)'
/** The signs by their places. */
const FONTS: ReadonlyMap<string | null | undefined, ReadonlyMap<number, string>> = new Map(
  RUNS.map(([font, ...runs]) => [
    font,
    new Map(runs.flatMap(([first, signs]) => Array.from(signs, (sign, at) => [first + at, sign] as const))),
  ]),
)
const UNKNOWN_SIGN = '\ufffd'

const TYPED = /[\x20-\xff\uf020-\uf0ff]/g
/** Nobody types more in such a font. To change a whole file at once would hold the event loop. */
const MAX_TYPED = 10_000

/** The font, if its letters stand for signs. */
export function symbolFont(font: string | undefined): string | null {
  return font !== undefined && FONTS.has(font) ? font : null
}

/** A text as it is shown in its font. Word keeps the letters of such a font as its places in an area without letters. */
export function typedSigns(text: string, font: string | null | undefined): string {
  if (!FONTS.has(font) || text.length > MAX_TYPED) return text
  return text.replace(TYPED, (letter) => symbolSign(font, (letter.charCodeAt(0) & 0xff).toString(16)))
}

/**
 * A sign that a PDF names by its place in that area. Where its font was missing it is drawn in another one, and is most
 * likely a tick or a bullet.
 */
export function drawnSign(place: string, font: string): string {
  const family = font.replace(/^[A-Z]{6}\+/, '')
  const known = [...FONTS.keys()].findLast((name) => name && family.startsWith(name.replace(' ', '')))
  const signs = [known, 'Wingdings', 'Symbol'].map((name) => FONTS.get(name)?.get(place.charCodeAt(0) & 0xff))
  return signs.find((sign) => sign !== undefined) ?? place
}

/**
 * `written`: its place in hexadecimal digits. Beyond the places of a font of symbols, it is a character of Unicode. A
 * sign that is not known at least shows that it is there.
 */
export function symbolSign(font: string | null | undefined, written: string): string {
  const [, digits] = /^(?:[0f]0)?([\da-f]{2})$/i.exec(written) ?? []
  if (digits) return FONTS.get(font)?.get(Number.parseInt(digits, 16)) ?? UNKNOWN_SIGN
  const character = /^[\da-f]{3,4}$/i.test(written) ? String.fromCodePoint(Number.parseInt(written, 16)) : ''
  return /[\p{L}\p{N}\p{P}\p{S}]/u.test(character) ? character : UNKNOWN_SIGN
}
