/** The text layer of a page, as far as it is what a person sees there. */
import {
  filledPage,
  isCutWithinLines,
  isFilled,
  type PageText,
  type Placed,
  textByPlaces,
  turned,
} from '../../../filled-form'
import { hasAccents, withAccents } from './accents'
import { hasLigatures, withLigaturesTurned } from './ligatures'
import type { Pdfium } from './pdfium-memory'
import { type Letter, TextLayer } from './text-layer'

const RIGHT_TO_LEFT = /[\p{Script=Hebrew}\p{Script=Arabic}]/u
/** The engine turns the brackets of such a text round, though most programs have already done so. */
const TURNED_BRACKETS = /(?<!\S)\)(?=\S)([^()\n]*)(?<=\S)\((?![^\s\p{P}])/gu

/** What the engine gives for a hyphen at a line's end: in a whole text, and as a character. The line end is in it. */
const HYPHEN = Object.freeze({ inText: '\ufffe', alone: '\u0002' })

/** Where the engine cuts lines into letters, a few may stay together. */
const LETTERS_LEFT = 3

/** `placed`: what was filled in or typed over the page. */
export function pageText(engine: Pdfium, page: number, placed: readonly Placed[]): PageText {
  const layer = new TextLayer(engine, page)
  try {
    const quarters = engine.FPDFPage_GetRotation(page)
    if (!isFilled(placed)) {
      return { text: layer.isLegible ? tidy(textOfColumns(layer, quarters) ?? ownText(layer)) : '' }
    }
    const characters = layer.isLegible ? asShown(asWritten(layer.visibleCharacters()), quarters) : []
    const { text, filledIn } = filledPage(characters, asShown(placed, quarters))
    return { text: tidy(text), ...(filledIn && { filledIn: tidy(filledIn) }) }
  } finally {
    layer.close()
  }
}

function asShown(placed: readonly Placed[], quarters: number): readonly Placed[] {
  return placed.map(({ text, box }) => ({
    text: text.replace(HYPHEN.alone, '-'),
    box: turned(box, quarters),
  }))
}

/**
 * The engine takes narrow columns far apart for writing that runs downwards, and ends the line behind nearly every
 * letter. Null for any other page; only few are worth the look at each character.
 */
function textOfColumns(layer: TextLayer, quarters: number): string | null {
  const lines = layer.text.split('\r\n')
  if (lines.filter(({ length }) => length <= LETTERS_LEFT).length * 2 < lines.length) return null
  const upright: Letter[] = []
  const onSide: Letter[] = []
  let current = upright
  for (const character of layer.visibleCharacters()) {
    if (character.text.trim() !== '') current = (character.quarters + quarters) % 4 === 0 ? upright : onSide
    current.push(character)
  }
  const characters = asShown(asWritten(upright), quarters)
  if (!isCutWithinLines(characters)) return null
  const aside = asWritten(onSide).map(({ text }) => text)
  return `${textByPlaces(characters)}\n${aside.join('')}`.trimEnd()
}

function ownText(layer: TextLayer): string {
  const { text, isTypeset } = layer
  const isCut = layer.hasTextOutside()
  if (!isCut && !isTypeset && !hasAccents(text) && !hasLigatures(text)) return text
  return asWritten(isCut ? layer.visibleCharacters() : layer.characters())
    .map((character) => character.text)
    .join('')
}

/** Letters that the page draws in several parts, or several in one. */
function asWritten(characters: readonly Placed[]): readonly Placed[] {
  return withAccents(withLigaturesTurned(characters))
}

/** Control characters are glyphs without a meaning. */
function tidy(text: string): string {
  return (RIGHT_TO_LEFT.test(text) ? text.replace(TURNED_BRACKETS, '($1)') : text)
    .replaceAll(HYPHEN.inText, '-\n')
    .replaceAll(HYPHEN.alone, '-\n')
    .replace(/\r\n?/g, '\n')
    .replace(/[^\P{Cc}\n\t]/gu, '')
}
