/** All the visible text of a document, with no choice of what matters: for files that the user attaches. */
import { runSteps, type Steps } from '../tasks/steps'
import { decodeEntitySteps } from './entities'
import { MergedCells } from './merged-cells'
import { Notation } from './notation'
import { markupTokens, type ScannedTag } from './tag-scanner'
import { BLOCK_TAGS, separatorOf, tidyTextSteps } from './tidy-text'

const LINE_TAGS: ReadonlySet<string> = new Set([...BLOCK_TAGS, 'nav', 'title', 'caption'])
const CHARS_PER_STEP = 65_536
/** A longer cell is none of a table, but part of a page that is laid out with one. */
const MAX_CELL_CHARS = 1_000

export function wholePageText(html: string): string {
  return runSteps(wholePageTextSteps(html))
}

export function* wholePageTextSteps(html: string): Steps<string> {
  const parts: string[] = []
  const writer = new PageWriter()
  let templates = 0
  let nextPause = CHARS_PER_STEP
  for (const token of markupTokens(html)) {
    if (typeof token === 'number') {
      if (token < nextPause) continue
      nextPause = token + CHARS_PER_STEP
      parts.push(writer.written())
      yield
    } else if ('from' in token) {
      if (templates === 0) writer.add(yield* decodeEntitySteps(html.slice(token.from, token.to)))
    } else if (token.name !== 'template') {
      if (templates === 0) writer.meet(token)
    } else if (token.closing) templates = Math.max(0, templates - 1)
    else if (!token.selfClosing) templates += 1
  }
  return yield* tidyTextSteps([...parts, writer.end()].join(''))
}

/** Keeps the cells of a row on one line, though their markup stands on several and paragraphs stand in them. */
class PageWriter {
  /** They are handed over on the way, so that no single join has millions to do. */
  private readonly pieces: string[] = []
  private readonly notation = new Notation()
  private readonly merged = new MergedCells()
  private inRow = false
  /** Where the open cell begins. */
  private cell: number | null = null

  add(text: string): void {
    const isBetweenCells = this.inRow && this.cell === null && text.trim() === ''
    if (isBetweenCells) this.pieces.push(' ')
    else this.pieces.push(this.notation.write(text))
  }

  /** The end of a cell or a row may be left out. */
  meet(tag: ScannedTag): void {
    const { name, closing } = tag
    const isCell = name === 'td' || name === 'th'
    const formula = this.notation.meet(tag)
    if (formula !== '') this.pieces.push(formula)
    if (isCell || name === 'tr') this.endCell()
    else if (name === 'table' || name === 'pre') this.cell = null
    if (name === 'tr' || name === 'table') this.inRow = name === 'tr' && !closing
    const merged = this.merged.meet(tag)
    if (merged !== '') this.pieces.push(merged)
    if (isCell && !closing) this.cell = this.pieces.length
    this.pieces.push(separatorOf(tag, LINE_TAGS))
  }

  /** Hands over what will not change any more. */
  written(): string {
    // A cell that was open the last time already is too long for a table.
    if (this.cell === 0) this.cell = null
    const text = this.pieces.splice(0, this.cell ?? this.pieces.length).join('')
    if (this.cell !== null) this.cell = 0
    return text
  }

  end(): string {
    this.pieces.push(this.notation.end())
    this.cell = null
    return this.written()
  }

  private endCell(): void {
    if (this.cell === null) return
    const text = this.pieces.splice(this.cell).join('')
    this.pieces.push(text.length > MAX_CELL_CHARS ? text : text.replace(/\s+/g, ' '))
    this.cell = null
  }
}
