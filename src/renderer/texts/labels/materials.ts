/** The words for an attached file: why it was refused, and how much of its text and pictures each seat saw. */
import { ownValue } from '../../../shared/basics/own-value'
import {
  CHAT_MATERIAL_ARCHIVE_EXTENSIONS,
  CHAT_MATERIAL_DOCUMENT_EXTENSIONS,
  CHAT_MATERIAL_IMAGE_EXTENSIONS,
  CHAT_MATERIAL_LIMITS,
  CHAT_MATERIAL_TEXT_EXTENSIONS,
  CHAT_PICTURE_LIMITS,
} from '../../../shared/material-limits'
import type { MaterialView } from '../../../shared/question/materials'
import type { QuestionView } from '../../../shared/question/view'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { slotsOf } from '../../selectors/version'
import type { Translate } from '../i18n'
import { grouped } from './figures'
import { isMac } from './platform'
import { seatShort } from './seat-names'

/** The refusals whose text takes no value. */
const PLAIN_REASON_KEYS = Object.freeze({
  folder: 'folder',
  path_invalid: 'pathInvalid',
  unreadable: 'unreadable',
  empty: 'empty',
  extraction_limit: 'extractionLimit',
  extraction_timeout: 'extractionTimeout',
  extraction_no_text: 'extractionNoText',
  extraction_failed: 'extractionFailed',
  extractor_unavailable: 'extractorUnavailable',
  disk_full: 'diskFull',
  legacy_unreadable: 'legacyUnreadable',
  encrypted: 'encrypted',
  resave_needed: 'resaveNeeded',
  image_undecodable: 'imageUndecodable',
  picture_total_too_large: 'pictureTotalTooLarge',
  picture_too_large: 'pictureTooLarge',
  picture_strip_failed: 'pictureStripFailed',
  picture_unreadable: 'pictureUnreadable',
} as const)

/** Three of those texts speak of a Mac, which is not true on other systems. */
const REASON_KEYS_ELSEWHERE = Object.freeze({
  ...PLAIN_REASON_KEYS,
  legacy_unreadable: 'elsewhere.legacyUnreadable',
  resave_needed: 'elsewhere.resaveNeeded',
  image_undecodable: 'elsewhere.imageUndecodable',
} as const)

const DOC_KINDS = Object.freeze({
  pdf: 'pdf',
  html: 'html',
  htm: 'html',
  pages: 'iwork',
  key: 'iwork',
  numbers: 'iwork',
} as const)

const READABLE_EXTENSIONS = [
  ...CHAT_MATERIAL_TEXT_EXTENSIONS,
  ...CHAT_MATERIAL_DOCUMENT_EXTENSIONS,
  ...CHAT_MATERIAL_IMAGE_EXTENSIONS,
  ...CHAT_MATERIAL_ARCHIVE_EXTENSIONS,
]

/** Chinese counts large numbers in this unit. */
const WAN = 10_000

/** The empty text for a reason that this version does not know. */
export function materialReason(t: Translate, reason: string | null | undefined, bytes = 0): string {
  const overLimit = (limit: number) => ({
    size: bytes < 1 ? t('chat.material.sizeUnknown') : grouped(bytes),
    limit: grouped(limit),
    limitMb: limit / 1_000_000,
  })
  switch (reason) {
    case 'unsupported_type':
      return t('chat.material.reason.unsupportedType', { formats: READABLE_EXTENSIONS.join(', ') })
    case 'too_many':
      return t('chat.material.reason.tooMany', { max: CHAT_MATERIAL_LIMITS.maxFiles })
    case 'too_large':
      return t('chat.material.reason.tooLarge', overLimit(CHAT_MATERIAL_LIMITS.maxFileBytes))
    case 'total_too_large':
      return t('chat.material.reason.totalTooLarge', overLimit(CHAT_MATERIAL_LIMITS.legacyTotalBytes))
    case 'picture_too_many':
      return t('chat.material.reason.pictureTooMany', { max: CHAT_PICTURE_LIMITS.legacyPictures })
    default: {
      const keys = isMac() ? PLAIN_REASON_KEYS : REASON_KEYS_ELSEWHERE
      const key = ownValue<(typeof keys)[keyof typeof keys]>(keys, reason ?? '')
      return key === undefined ? '' : t(`chat.material.reason.${key}`)
    }
  }
}

/** What follows an accepted material's name. Each note brings its own leading blank or bracket. */
export function materialNotes(t: Translate, view: QuestionView, material: MaterialView): string {
  const cut = material.truncated && material.seatChars !== undefined
  const { A, B } = material.pictureSeats ?? {}
  const isSameForBoth = typeof A === 'number' && A === B && isPdfWithWholeText(material)
  return [
    isPartlyRead(material) ? t('chat.material.partialTag') : '',
    cut ? cutNote(t, view, material, view.tier === 'single') : '',
    ...(isSameForBoth
      ? [picturesNote(t, material, 'A', t('chat.material.bothAis'))]
      : slotsOf(view).flatMap((slot) => {
          const seat = seatShort(view, slot)
          return [imageNote(t, material, slot, seat), picturesNote(t, material, slot, seat)]
        })),
  ].join('')
}

/** The pictures of a PDF are images of its pages. A scan's text is only what could be recognised on them. */
function isPdfWithWholeText(material: MaterialView): boolean {
  const { extension, chars, truncated, extraction } = material
  // The text recognition is named behind the reader.
  const isScan = chars === 0 || extraction?.includes('+') === true
  return extension.toLowerCase() === 'pdf' && !truncated && !isPartlyRead(material) && !isScan
}

function isPartlyRead({ partial, seatChars, truncated, extractionLimitations = [] }: MaterialView): boolean {
  if (partial !== undefined || seatChars !== undefined) return partial === true
  // Saved before those two fields existed: only the cut and the reader's own words tell.
  return truncated || extractionLimitations.some((line) => /\b(?:unread|were not read)\b/i.test(line))
}

function imageNote(t: Translate, material: MaterialView, slot: SeatSlot, seat: string): string {
  const received = material.imageSeats?.[slot]
  if (received === 'text') return t('chat.material.imageTextOnly', { seat })
  return received === 'none' ? t('chat.material.imageNone', { seat }) : ''
}

function picturesNote(t: Translate, material: MaterialView, slot: SeatSlot, seat: string): string {
  const seen = material.pictureSeats?.[slot]
  const received = material.imageSeats?.[slot]
  // What is said of a picture goes for its parts.
  if (received !== undefined && received !== 'image') return ''
  if (seen === 'text') return t('chat.material.picturesTextOnly', { seat })
  const total = material.pictures?.length ?? 0
  if (seen === undefined || seen >= total) return ''
  if (received === 'image')
    return t(seen === 0 ? 'chat.material.partsNone' : 'chat.material.partsSeen', { seat, seen, total })
  if (isPdfWithWholeText(material))
    return t(seen === 0 ? 'chat.material.pagesNone' : 'chat.material.pagesSeen', { seat, seen })
  const kind = docKindWord(t, material.extension)
  return kind === null
    ? t('chat.material.picturesSeen', { seat, seen, total })
    : t('chat.material.docPicturesPartial', { seat, kind, seen })
}

export function docKindWord(t: Translate, extension: string): string | null {
  const kind = ownValue(DOC_KINDS, extension.toLowerCase())
  return kind === undefined ? null : t(`chat.material.docKind.${kind}`)
}

/** A whole percentage; or the characters, where the share is below one per cent or cannot be told. */
type Share = { readonly pct: number } | { readonly form: 'Tiny' | 'Amount'; readonly chars: number }

/** How much of a cut material each seat saw. */
export function cutNote(t: Translate, view: QuestionView, material: MaterialView, single: boolean): string {
  const [first, second] = [shareOf(material, 'A'), shareOf(material, 'B')]
  if (single) {
    return 'pct' in first
      ? t('chat.material.cutSingle', first)
      : t(`chat.material.cutSingle${first.form}`, { amount: readAmount(t, first.chars) })
  }
  const seats = { a: seatShort(view, 'A'), b: seatShort(view, 'B') }
  return 'pct' in first && 'pct' in second
    ? t('chat.material.cutPair', { ...seats, aPct: first.pct, bPct: second.pct })
    : t('chat.material.cutPairShares', {
        ...seats,
        aShare: shareText(t, first),
        bShare: shareText(t, second),
      })
}

function shareOf(material: MaterialView, slot: SeatSlot): Share {
  const chars = material.seatChars?.[slot] ?? 0
  if (chars === 0) return { pct: 0 }
  const base = shareBase(material)
  if (base === null) return { form: 'Amount', chars }
  // Multiplied first: 100 × (29 / 100) is just below 29.
  const pct = Math.min(100, Math.floor((100 * chars) / Math.max(1, base)))
  return pct < 1 ? { form: 'Tiny', chars } : { pct }
}

/** The length of the whole text; null when the file was read in part only, or its length was not noted. */
function shareBase({ sourceChars, chars, bytes, extraction, partial }: MaterialView): number | null {
  if (sourceChars !== undefined) return Math.max(sourceChars, chars)
  if (partial) return null
  if (chars <= CHAT_MATERIAL_LIMITS.maxSnapshotChars) return chars
  return extraction === null && bytes >= chars ? bytes : null
}

function shareText(t: Translate, share: Share): string {
  return 'pct' in share
    ? t('chat.material.shareSeen', share)
    : t(`chat.material.share${share.form}`, { amount: readAmount(t, share.chars) })
}

function readAmount(t: Translate, chars: number): string {
  if (chars < WAN) return t('chat.material.amountChars', { chars: grouped(chars) })
  return t('chat.material.amountWan', {
    wan: Math.round(chars / WAN),
    chars: grouped(Math.round(chars / 1000) * 1000),
  })
}
