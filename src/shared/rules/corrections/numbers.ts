/** Numbers as people write them, in the form that a program compares. */

const THOUSANDS = /[.,'’\u00a0\u202f](?<=[1-9]\d*.)(?=\d{3}(?!\d))/g
const FRACTIONS: Readonly<Record<string, number>> = {
  '½': 1 / 2,
  '¼': 1 / 4,
  '¾': 3 / 4,
  '⅓': 1 / 3,
  '⅔': 2 / 3,
  '⅛': 1 / 8,
}

/** "1,417", "1.417" and "1417" are the same, and so are "7½" and "7.5". */
export function plainNumber(written: string): string {
  const fraction = FRACTIONS[written.at(-1) ?? '']
  const digits = fraction === undefined ? written : written.slice(0, -1).trim()
  const plain = digits.replace(THOUSANDS, '').replace(/[,'’]/g, '.')
  return fraction === undefined ? plain : String(Number(plain) + fraction)
}

const HAN_DIGITS = '零一二三四五六七八九'
const HAN_PLACES: Readonly<Record<string, number>> = { 十: 10, 百: 100, 千: 1000 }
const HAN_SCALES: Readonly<Record<string, number>> = { 万: 1e4, 亿: 1e8 }

/** Such as "一百二十". Null for what is no such number. */
export function hanNumber(written: string): string | null {
  let [total, section, digit] = [0, 0, 0]
  for (const letter of written) {
    const place = HAN_PLACES[letter]
    const scale = HAN_SCALES[letter]
    const value = HAN_DIGITS.indexOf(letter.replace('两', '二').replace('〇', '零'))
    if (place !== undefined) {
      section += Math.max(digit, 1) * place
      digit = 0
    } else if (scale !== undefined) {
      total = (total + section + digit) * scale
      section = 0
      digit = 0
    } else if (value !== -1) digit = value
    else return null
  }
  return String(total + section + digit)
}
