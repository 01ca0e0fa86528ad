/** Counting as Word writes it in front of a clause. */

const ROMAN = Object.entries({
  ...{ m: 1000, cm: 900, d: 500, cd: 400, c: 100, xc: 90 },
  ...{ l: 50, xl: 40, x: 10, ix: 9, v: 5, iv: 4, i: 1 },
})
const CHINESE_DIGITS = '零一二三四五六七八九'
const CHINESE_UNITS = ['', '十', '百', '千']
/** No document counts further, and a letter or a Roman thousand would be repeated for each step. */
const MOST = 9_999

/** `format`: the name of a number format in Word. Those that are not known here count in digits. */
export function numeral(count: number, format: string): string {
  switch (format) {
    case 'none':
    case 'bullet':
      return ''
    case 'decimalZero':
      return String(count).padStart(2, '0')
    case 'ordinal':
      return `${count}${ordinalEnding(count)}`
  }
  if (count < 1 || count > MOST) return String(count)
  switch (format) {
    case 'lowerLetter':
      return letters(count)
    case 'upperLetter':
      return letters(count).toUpperCase()
    case 'lowerRoman':
      return roman(count)
    case 'upperRoman':
      return roman(count).toUpperCase()
    case 'chineseCounting':
    case 'chineseCountingThousand':
    case 'taiwaneseCounting':
    case 'taiwaneseCountingThousand':
    case 'japaneseCounting':
      return chinese(count)
    default:
      return String(count)
  }
}

/** After "z" come "aa" and "bb". */
function letters(count: number): string {
  return String.fromCharCode(97 + ((count - 1) % 26)).repeat(Math.ceil(count / 26))
}

function roman(count: number): string {
  let rest = count
  return ROMAN.map(([letter, value]) => {
    const times = Math.floor(rest / value)
    rest -= times * value
    return letter.repeat(times)
  }).join('')
}

function ordinalEnding(count: number): string {
  const endings = { one: 'st', two: 'nd', few: 'rd' } as Partial<Record<Intl.LDMLPluralRule, string>>
  return endings[new Intl.PluralRules('en', { type: 'ordinal' }).select(count)] ?? 'th'
}

/** 12 is "十二", 105 is "一百零五". */
function chinese(count: number): string {
  const digits = [...String(count)].map(Number)
  const words = digits.map((digit, index) =>
    digit === 0 ? '零' : `${CHINESE_DIGITS[digit]}${CHINESE_UNITS[digits.length - 1 - index]}`,
  )
  return words.join('').replace(/零+/g, '零').replace(/零$/, '').replace(/^一十/, '十')
}
