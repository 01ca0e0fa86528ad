/** The text layer of a page, as far as it is what a person sees there. */
import { sumOf } from '../../../../../../shared/basics/sum-of'
import { filledPage, isFilled, type PageText } from '../../../filled-form'
import { textInOrder } from '../../../page-layout/aligned-text'
import { type Placed, turned } from '../../../page-layout/places'
import { withAccents } from './accents'
import { withSignsInPlace } from './late-signs'
import { withLigaturesTurned } from './ligatures'
import type { Pdfium } from './pdfium-memory'
import { type Letter, TextLayer } from './text-layer'

const RIGHT_TO_LEFT = /[\p{Script=Hebrew}\p{Script=Arabic}]/u
/** The engine turns the brackets of such a text round, though most programs have already done so. */
const TURNED_BRACKETS = /(?<!\S)\)(?=\S)([^()\n]*)(?<=\S)\((?![^\s\p{P}])/gu

/** What the engine gives for a hyphen at a line's end, and for the line end. */
const LAST_HYPHEN = '\u0002'

/** `placed`: what was filled in or typed over the page. */
export function pageText(engine: Pdfium, page: number, placed: readonly Placed[]): PageText {
  const layer = new TextLayer(engine, page)
  try {
    const stretches = layer.isLegible ? turnedAlike(layer.visibleCharacters()) : []
    if (!isFilled(placed)) return { text: tidy(ownText(stretches)) }
    const shown = engine.FPDFPage_GetRotation(page)
    const turn = commonestTurn(stretches.filter(runsAlong(placed))) ?? (4 - shown) % 4
    const isAside = (stretch: readonly Letter[]) => stretch[0]?.quarters !== turn
    // The engine runs through a text that is shown upside down from its end.
    const quarters = (turn + shown) % 4 === 2 ? shown : 4 - turn
    const characters = asShown(asWritten(stretches.filter((stretch) => !isAside(stretch)).flat()), quarters)
    const { text, filledIn } = filledPage(characters, asShown(placed, quarters))
    const aside = ownText(stretches.filter(isAside))
    return { text: tidy(aside ? `${text}\n${aside}` : text), ...(filledIn && { filledIn: tidy(filledIn) }) }
  } finally {
    layer.close()
  }
}

function asShown(placed: readonly Placed[], quarters: number): readonly Placed[] {
  return placed.flatMap(({ text, box: stored }) => {
    const box = turned(stored, quarters)
    if (text !== LAST_HYPHEN) return { text, box }
    return ['-', '\n'].map((part) => ({ text: part, box }))
  })
}

/** Fields are longer than high. So a note up the side of a short form does not count, though it may have more letters. */
function runsAlong(fields: readonly Placed[]): (stretch: readonly Letter[]) => boolean {
  const width = sumOf(fields, ({ box: [left, , right] }) => right - left)
  const height = sumOf(fields, ({ box: [, bottom, , top] }) => top - bottom)
  return ([letter]) => (letter && letter.quarters % 2 === 1 ? height > width / 2 : width > height / 2)
}

/** Most letters of a form stand as its lines run. Undefined for a page without letters. */
function commonestTurn(stretches: readonly (readonly Letter[])[]): number | undefined {
  const counts = new Map<number, number>()
  for (const { text, quarters } of stretches.flat())
    if (text.trim() !== '') counts.set(quarters, (counts.get(quarters) ?? 0) + 1)
  return [...counts].sort(([, a], [, b]) => b - a)[0]?.[0]
}

function ownText(stretches: readonly (readonly Letter[])[]): string {
  return stretches
    .map((stretch) => textInOrder(asWritten(asShown(stretch, 4 - (stretch[0]?.quarters ?? 0)))))
    .join('\n')
}

/** What stands on its side has lines of its own. */
function turnedAlike(letters: readonly Letter[]): readonly (readonly Letter[])[] {
  const stretches: Letter[][] = []
  for (const letter of letters) {
    const stretch = stretches.at(-1)
    const isTurned = letter.text.trim() !== '' && letter.quarters !== stretch?.[0]?.quarters
    if (stretch && !isTurned) stretch.push(letter)
    else stretches.push([letter])
  }
  return stretches
}

/** Letters that the page draws in several parts, or several in one. */
function asWritten(characters: readonly Placed[]): readonly Placed[] {
  return withSignsInPlace(withAccents(withLigaturesTurned(characters)))
}

/** Control characters are glyphs without a meaning. */
function tidy(text: string): string {
  return (RIGHT_TO_LEFT.test(text) ? text.replace(TURNED_BRACKETS, '($1)') : text)
    .replace(/\r\n?/g, '\n')
    .replace(/[^\P{Cc}\n\t]/gu, '')
}
