/** What the workbook itself says: which sheets there are, where they lie, and how it counts days. */
import type { Steps } from '../../../../tasks/steps'
import { ElementScan } from '../../../containers/xml-elements'
import type { XmlStartTag } from '../../../containers/xml-start-tag'
import type { RelatedParts } from '../related-parts'
import type { Calendar } from './number-text'

export type ListedSheet = { readonly name: string; readonly part: string; readonly isHidden: boolean }

export function* listedSheets(xml: string, related: RelatedParts): Steps<ListedSheet[]> {
  const sheets: ListedSheet[] = []
  const scan = new ElementScan(xml, 'sheet')
  for (let tag = yield* scan.next(); tag; tag = yield* scan.next()) {
    const name = tag.attributes.get('name') ?? ''
    const isHidden = /hidden$/i.test(tag.attributes.get('state') ?? '')
    sheets.push({ name, part: partOfSheet(tag, related), isHidden })
  }
  return sheets
}

function partOfSheet({ attributes }: XmlStartTag, related: RelatedParts): string {
  const id = [...attributes].find(([name]) => name.endsWith(':id'))?.[1]
  const part = id === undefined ? undefined : related.byId(id)
  return part ?? related.usual(`worksheets/sheet${attributes.get('sheetId') ?? ''}.xml`)
}

/** Workbooks from old Macs count their days from 1904. */
export function* calendarOf(workbook: string): Steps<Calendar> {
  const properties = yield* new ElementScan(workbook, 'workbookPr').next()
  return isSet(properties, 'date1904') ? 1904 : 1900
}

/** Whether the formulas were surely calculated. Scripts say nothing of it, or ask for it to be done on opening. */
export function* isCalculated(workbook: string): Steps<boolean> {
  const properties = yield* new ElementScan(workbook, 'calcPr').next()
  return properties !== undefined && !isSet(properties, 'fullCalcOnLoad')
}

function isSet(tag: XmlStartTag | undefined, attribute: string): boolean {
  return /^(?:1|true)$/.test(tag?.attributes.get(attribute) ?? '')
}
