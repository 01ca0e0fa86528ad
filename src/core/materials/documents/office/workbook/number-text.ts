/** A stored number as a reader needs it: a day count as an ISO date, and every other one with all its digits. */
import type { NumberKind } from './cell-formats'
import { withWords } from './format-words'

const DAY_MS = 86_400_000
/** Day 0 of the two calendars, the older of which counts a 29 February 1900 that never was. */
const EPOCHS = Object.freeze({ 1900: Date.UTC(1899, 11, 30), 1904: Date.UTC(1904, 0, 1) })
const PHANTOM_DAY = 60
/** The end of the year 9999, after which programs show no date either. */
const DAYS = 2_958_466
/** In a cell that shows a weekday, a smaller value is the number of that weekday. */
const FIRST_DATE = 8

export type Calendar = keyof typeof EPOCHS

export function numberText(stored: string, format: NumberKind, calendar: Calendar): string {
  const value = Number(stored)
  if (stored.trim() === '' || !Number.isFinite(value)) return stored
  const digits = allDigits(stored)
  switch (format.kind) {
    case 'plain':
      return digits
    case 'moment':
      return value >= 0 && value < DAYS ? momentText(value, calendar) : digits
    case 'weekday':
      return value >= FIRST_DATE && value < DAYS ? momentText(value, calendar) : digits
    case 'duration':
      return Math.abs(value) < DAYS ? durationText(value) : digits
    case 'percentage':
      return `${digits} (${hundredfold(digits)}%)`
    case 'currency':
      return `${digits} ${format.sign}`
    case 'worded':
      return withWords(digits, format.words)
    case 'padded':
      return padded(digits, format.places)
  }
}

function padded(digits: string, places: string): string {
  const length = places.replace(/[ -]/g, '').length
  if (!/^\d+$/.test(digits) || digits.length >= length) return digits
  const all = digits.padStart(length, '0')
  let at = 0
  return `${digits} (${places.replace(/[0#]/g, () => all.charAt(at++))})`
}

/**
 * Programs write a binary fraction with 17 digits, in which 39.99 stands as "39.990000000000002". The shortest text
 * for the same number is what was typed. A longer one comes from a program that counts otherwise, and stays.
 * Other programs write a whole number as "2026.0".
 */
function allDigits(written: string): string {
  const stored = written.replace(/\.0+$/, '')
  if (stored.length <= 15 && !/e/i.test(stored)) return stored
  const [mantissa = '', exponent] = stored.trim().split(/e/i)
  const digits = mantissa.replace(/\D/g, '').replace(/^0+/, '').length
  const isBinary = exponent !== undefined || (mantissa.includes('.') && digits > 15)
  return isBinary && digits <= 17 ? String(Number(stored)) : stored
}

/** Moves the point in the written number, since a multiplication would make 7.000000000000001 % of 0.07. */
function hundredfold(digits: string): number {
  const [mantissa, exponent = 0] = digits.split('e')
  return Number(`${mantissa}e${Number(exponent) + 2}`)
}

function momentText(value: number, calendar: Calendar): string {
  const ms = Math.round(value * DAY_MS)
  const shift = calendar === 1900 && value < PHANTOM_DAY ? DAY_MS : 0
  const text = new Date(EPOCHS[calendar] + shift + ms).toISOString().replace(/(?:\.000)?Z$/, '')
  const [day = '', time = ''] = text.split('T')
  if (ms < DAY_MS) return time
  return time === '00:00:00' ? day : text
}

/** The other way round: what an older workbook stores for a date, a time of day or a span of time. */
export function dayCount(moment: string): string {
  const days = (Date.parse(`${moment.trim()}Z`) - EPOCHS[1900]) / DAY_MS
  if (Number.isNaN(days)) return moment
  return String(days < PHANTOM_DAY + 1 ? days - 1 : days)
}

/** Hours go on past 24, as in "[h]:mm:ss". */
function durationText(value: number): string {
  const ms = Math.round(Math.abs(value) * DAY_MS)
  const time = new Date(ms % 3_600_000)
    .toISOString()
    .slice(14)
    .replace(/(?:\.000)?Z$/, '')
  return `${value < 0 ? '-' : ''}${String(Math.floor(ms / 3_600_000)).padStart(2, '0')}:${time}`
}
