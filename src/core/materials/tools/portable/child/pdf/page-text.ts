/** The text layer of a page, as far as it is what a person sees there. */
import { filledPage, isFilled, type PageText, type Placed, turned } from '../../../filled-form'
import { hasAccents, withAccents } from './accents'
import { hasLigatures, withLigaturesTurned } from './ligatures'
import type { Pdfium } from './pdfium-memory'
import { TextLayer } from './text-layer'

const RIGHT_TO_LEFT = /[\p{Script=Hebrew}\p{Script=Arabic}]/u
/** The engine turns the brackets of such a text round, though most programs have already done so. */
const TURNED_BRACKETS = /(?<!\S)\)(?=\S)([^()\n]*)(?<=\S)\((?![^\s\p{P}])/gu

/** What the engine gives for a hyphen at a line's end: in a whole text, and as a character. The line end is in it. */
const HYPHEN = Object.freeze({ inText: '\ufffe', alone: '\u0002' })

/** `placed`: what was filled in or typed over the page. */
export function pageText(engine: Pdfium, page: number, placed: readonly Placed[]): PageText {
  const layer = new TextLayer(engine, page)
  try {
    if (!isFilled(placed)) return { text: layer.isLegible ? tidy(ownText(layer)) : '' }
    const quarters = engine.FPDFPage_GetRotation(page)
    const asShown = ({ text, box }: Placed) => ({
      text: text.replace(HYPHEN.alone, '-'),
      box: turned(box, quarters),
    })
    const characters = layer.isLegible ? asWritten(layer.visibleCharacters()) : []
    const { text, filledIn } = filledPage(characters.map(asShown), placed.map(asShown))
    return { text: tidy(text), ...(filledIn && { filledIn: tidy(filledIn) }) }
  } finally {
    layer.close()
  }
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
