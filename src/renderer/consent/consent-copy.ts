/** Picks the consent wording, fills it in, and names the vendors that it covers. */
import { parseUrl } from '../../shared/basics/parse-url'
import { tableOf } from '../../shared/basics/tables'
import { PRODUCT_NAME } from '../../shared/product'
import type { Language } from '../../shared/question/vocabulary'
import { SEAT_VENDORS, type SeatVendor, VENDORS } from '../../shared/seats/vendors'
import { onThisDevice } from '../texts/labels/platform'
import { COPY_ENTRIES, ROW2_VARIANTS } from './copy-entries'

type CopyKey = keyof typeof COPY_ENTRIES | 'dialog.row2'

const ROW2: keyof typeof ROW2_VARIANTS = 'withAttachments'

const ROW_NUMBERS = [1, 2, 3, 4, 5, 6, 7, 8] as const
export type RowNumber = (typeof ROW_NUMBERS)[number]

/** What is known about the sending that is asked for. A row is left out only when it surely does not apply. */
export type ConsentContext = { readonly twoSeat?: boolean; readonly web?: boolean }

/** The vendors as the wording names them. Nothing can be allowed for one that it does not cover. */
const VENDOR_ENTRIES = tableOf(SEAT_VENDORS, (vendor) => VENDORS[vendor].consent)

export type VendorView = { readonly id: SeatVendor; readonly name: string; readonly policyUrl: string }

export function copyText(key: CopyKey, language: Language, row2 = ROW2): string {
  const entry = key === 'dialog.row2' ? ROW2_VARIANTS[row2] : COPY_ENTRIES[key]
  if (entry === undefined) throw new Error(`unknown consent copy key: ${key}`)
  return entry[language]
}

export function productName(language: Language): string {
  return PRODUCT_NAME.trim() || copyText('placeholder.appName', language)
}

export function fill(text: string, language: Language, vendors = ''): string {
  return onThisDevice(text.replaceAll('{DEVICE}', copyText('placeholder.device', language)))
    .replaceAll('{APP_NAME}', () => productName(language))
    .replaceAll('{VENDOR_LIST}', () => vendors)
}

/** Undefined for a vendor without consent wording. */
export function vendorView(id: SeatVendor, language: Language): VendorView | undefined {
  const entry = VENDOR_ENTRIES[id]
  if (entry === null || entry[language].trim() === '') return undefined
  if (parseUrl(entry.policyUrl)?.protocol !== 'https:') return undefined
  return { id, name: entry[language], policyUrl: entry.policyUrl }
}

export function joinNames(names: readonly string[], language: Language): string {
  if (language === 'zh') return names.join('、')
  return names.length <= 2 ? names.join(' and ') : `${names.slice(0, -1).join(', ')} and ${names.at(-1)}`
}

export function vendorList(providers: readonly SeatVendor[], language: Language): string {
  const names = providers.flatMap((id) => vendorView(id, language)?.name ?? [])
  return joinNames(names, language)
}

export function visibleRows({ twoSeat = true, web = true }: ConsentContext = {}): readonly RowNumber[] {
  return ROW_NUMBERS.filter((row) => (row !== 3 || twoSeat) && (row !== 4 || web))
}

export function renderRow(row: RowNumber, language: Language): string {
  return fill(copyText(`dialog.row${row}`, language), language)
}

export function renderTitle(providers: readonly SeatVendor[], language: Language): string {
  const vendors = vendorList(providers, language)
  if (vendors === '') return copyText('dialog.copyPending', language)
  return fill(copyText('dialog.title', language), language, vendors)
}
