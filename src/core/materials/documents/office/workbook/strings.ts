/** The strings of a workbook, which its cells name by their place in one long list. */
import { raisedDigits } from '../../../../../shared/basics/raised-digits'
import type { Steps } from '../../../../tasks/steps'
import { find } from '../../../containers/long-text'
import { ANY_PREFIX, ElementScan, textRuns, withoutElements } from '../../../containers/xml-elements'
import { decodeXml } from '../../../containers/xml-text'
import { ExtractionError } from '../../../read-errors'
import { MAX_CELL_CHARS } from '../../sheets-text'

/** Nearly all strings are written like this, which spares them a scan. */
const USUAL_TEXT = /^<t(?: xml:space="preserve")?>([^<]*)<\/t>$/
/** A search that began at the bare word would go on to the end of the text each time that it stands there. */
const RAISED = new RegExp(`<${ANY_PREFIX}vertAlign\\s[^<>]{0,512}superscript`)

/** Gives a list piece by piece, until `take` answers that it has enough; false when the list is too long. */
type ReadList = (take: (xml: string) => Steps<boolean>) => Promise<boolean>

/** The strings at the wanted places of the list, which is read as far as the last of them. */
export async function neededStrings(wanted: ReadonlySet<number>, readList: ReadList): Promise<string[]> {
  const strings: string[] = []
  let place = 0
  let left = wanted.size
  function* take(xml: string): Steps<boolean> {
    const scan = new ElementScan(xml, 'si', { withInner: true })
    for (let item = yield* scan.next(); item; item = yield* scan.next()) {
      if (wanted.has(place)) {
        strings[place] = yield* stringText(item.inner ?? '')
        if (--left === 0) return true
      }
      place++
    }
    return false
  }
  // Without its string a cell would show the number of the place.
  if (left > 0 && !(await readList(take))) throw new ExtractionError('ATTACHMENT_EXTRACTION_LIMIT')
  return strings
}

/** How a word is spoken, which Japanese workbooks tell beside it, is left out. */
export function* stringText(xml: string): Steps<string> {
  const usual = USUAL_TEXT.exec(xml)?.[1]
  if (usual !== undefined) return unescaped(yield* decodeXml(usual))
  const shown = yield* withoutElements(xml, 'rPh')
  if (!(yield* find(shown, RAISED))) return unescaped(yield* textRuns(shown))
  const pieces: string[] = []
  const runs = new ElementScan(shown, 'r', { withInner: true })
  for (let run = yield* runs.next(); run; run = yield* runs.next()) {
    const inner = run.inner ?? ''
    const text = unescaped(yield* textRuns(inner))
    pieces.push((yield* find(inner, RAISED)) ? raisedDigits(text) : text)
  }
  return pieces.join('')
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
