/** The strings of a workbook, which its cells name by their place in one long list. */
import { withStrikes } from '../../../../html/struck-words'
import type { Steps } from '../../../../tasks/steps'
import { find } from '../../../containers/long-text'
import { ElementScan, firstInner, textRuns, withoutElements } from '../../../containers/xml-elements'
import { decodeXml } from '../../../containers/xml-text'
import { ExtractionError } from '../../../read-errors'
import { inLook, type Look } from '../../look'
import { MAX_CELL_CHARS } from '../../sheets/sheets-text'
import { ANY_LOOK, fontLook } from './font-look'

/** Nearly all strings are written like this, which spares them a scan. */
const USUAL_TEXT = /^<t(?: xml:space="preserve")?>([^<]*)<\/t>$/

/** Gives a list piece by piece, until `take` answers that it has enough; false when the list is too long. */
type ReadList = (take: (xml: string) => Steps<boolean>) => Promise<boolean>

/** Those at the wanted places of the list, which is read as far as the last of them. */
export async function neededStrings(wanted: ReadonlySet<number>, readList: ReadList): Promise<SharedStrings> {
  const stored: string[] = []
  let place = 0
  let left = wanted.size
  function* take(xml: string): Steps<boolean> {
    const scan = new ElementScan(xml, 'si', { withInner: true })
    for (let item = yield* scan.next(); item; item = yield* scan.next()) {
      if (wanted.has(place)) {
        stored[place] = item.inner ?? ''
        if (--left === 0) return true
      }
      place++
    }
    return false
  }
  // Without its string a cell would show the number of the place.
  if (left > 0 && !(await readList(take))) throw new ExtractionError('ATTACHMENT_EXTRACTION_LIMIT')
  return new SharedStrings(stored)
}

export class SharedStrings {
  /** By place and look. A text of its own for each cell would make gigabytes of one long string. */
  private readonly texts = new Map<string, string>()

  constructor(private readonly stored: readonly string[] = []) {}

  /** The text in the look of its cell; undefined where the list has none. */
  *at(place: number, look: Look | undefined): Steps<string | undefined> {
    const xml = this.stored[place]
    if (xml === undefined) return undefined
    const key = [place, look?.raised, look?.struck, look?.font].join()
    const text = this.texts.get(key) ?? (yield* stringText(xml, look))
    this.texts.set(key, text)
    return text
  }
}

/**
 * How a word is spoken, which Japanese workbooks tell beside it, is left out. `look`: of the cell, which words without a
 * look of their own have too.
 */
export function* stringText(xml: string, look?: Look): Steps<string> {
  const usual = USUAL_TEXT.exec(xml)?.[1]
  if (usual !== undefined) return withStrikes(inLook(unescaped(yield* decodeXml(usual)), look))
  const shown = yield* withoutElements(xml, 'rPh')
  const pieces: string[] = []
  if (look || (yield* find(shown, ANY_LOOK))) {
    const runs = new ElementScan(shown, 'r', { withInner: true })
    for (let run = yield* runs.next(); run; run = yield* runs.next()) {
      const inner = run.inner ?? ''
      const own = yield* firstInner(inner, 'rPr')
      const text = unescaped(yield* textRuns(inner))
      pieces.push(inLook(text, own === undefined ? look : yield* fontLook(own)))
    }
  }
  if (pieces.length === 0) pieces.push(inLook(unescaped(yield* textRuns(shown)), look))
  return withStrikes(pieces.join(''))
}

/**
 * Characters that XML cannot hold. Those that control something say nothing, and mostly precede a line feed. A text that
 * no cell can hold stays as written.
 */
export function unescaped(text: string): string {
  if (text.length > MAX_CELL_CHARS || !text.includes('_x')) return text
  return text.replace(/_x([\dA-F]{4})_/gi, (_, code: string) => {
    const character = String.fromCharCode(Number.parseInt(code, 16))
    return character >= ' ' || character === '\n' || character === '\t' ? character : ''
  })
}
