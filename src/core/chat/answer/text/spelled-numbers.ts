/** Numbers that people write with other signs than figures, as in "二十万", "1万8" and "six", or as a month's name. */
import { englishNumbers } from './english-numbers'

/** Each in the place of its value, and behind them others for the same. */
const DIGITS = '零一二三四五六七八九〇 两'
const UNITS = Object.entries({ 亿: 1e8, 万: 1e4, 千: 1e3, 百: 100, 十: 10 })
const DIGIT = '[零〇一二两三四五六七八九]'
/** "三四万" are 3 to 4万, and "二十五六" 25 to 26. More digits in a row are a year, or the like. */
const RANGE = new RegExp(
  `(?<!${DIGIT}|\\.)((?:${DIGIT}?[十百千万亿]){0,6})(?!零)(${DIGIT})(${DIGIT})(?!${DIGIT})([十百千万亿成]*)`,
  'g',
)
/** "三点五十" and "三点三刻" are times, and so is what stands before "两个人". */
const POINT = new RegExp(`(?<=[零〇一二两三四五六七八九十])点(?!两)(?=${DIGIT}+(?!${DIGIT}|[十刻]))`, 'g')
/** As in "一个半小时" and "两年半". */
const HALF =
  /(?<=[0-9零〇一二两三四五六七八九十])([^\P{Script=Han}零〇一二两三四五六七八九十百千万亿点半]{1,2})半/gu
/** "十分" is "very". */
const NUMBER = /(?<![0-9.,])(?:[0-9]+(?:\.[0-9]+)?|十(?!分(?!钟)))(?:[十百千万亿0-9]|\.(?=[0-9])){0,20}/g

const WORDS = new Intl.Segmenter('zh', { granularity: 'word' })
/** Enough to tell, and quick: the time for a text grows with the square of its length. */
const WORD_CHARS = 4

/** An abbreviation is the beginning of a name. */
const MONTHS = [
  'january januar janvier enero,february februar février febrero,march märz mars marzo,april avril abril',
  'may mai mayo,june juni juin junio,july juli juillet julio,august août agosto,september septembre septiembre',
  'october oktober octobre octubre,november novembre noviembre,december dezember décembre diciembre',
].flatMap((names) => names.split(',').map((each) => ` ${each}`))
const BESIDE_FIGURE =
  /(?<=[0-9]\S{0,2} (?:of |de )?)\p{L}{3,10}(?!\p{L})|(?<!\p{L})\p{L}{3,10}(?=\.? [0-9])/gu

/** In figures. */
export function spelledNumbers(written: string): string[] {
  const text = written
    .replace(/[兩萬億點個時]/g, (character) => '两万亿点个时'.charAt('兩萬億點個時'.indexOf(character)))
    // As "六点一起" does not say 6.1.
    .replace(POINT, (point, at: number, all: string) =>
      all[at + 1] === '一' && beginsWord(all, at + 1) ? point : '.',
    )
    .replace(RANGE, (_, before: string, low: string, high: string, unit: string) => {
      const isNext = DIGITS.indexOf(high) % 10 === (DIGITS.indexOf(low) % 10) + 1
      return `${before}${low}${unit} ${isNext ? before : ''}${high}${unit}`
    })
    .replace(HALF, (half, unit: string, at: number, all: string) =>
      beginsWord(all, at + unit.length) && !all.startsWith('个半月', at) ? half : `.五${unit}`,
    )
  const figures = text
    .replace(/[零〇一二两三四五六七八九]/g, (digit) => String(DIGITS.indexOf(digit) % 10))
    // "四成" are 40 %.
    .replace(/(?<=[1-9])成/g, '十')
  const numbers = new Set<string>(englishNumbers(written).map(String))
  for (const { 0: number, index } of figures.matchAll(NUMBER)) {
    if (text.startsWith(number, index) && !/[^0-9.]/.test(number)) continue
    numbers.add(number)
    // "两千一" are 2100, but "两千一个月" can be 2000 a month.
    if (/[百千万亿][0-9]$/.test(number) && beginsWord(text, index + number.length - 1))
      numbers.add(number.slice(0, -1)).add(number.slice(-1))
  }
  const months = [...new Set(text.match(BESIDE_FIGURE))].flatMap((word) => {
    const month = MONTHS.findIndex((names) => names.includes(` ${word.toLowerCase()}`))
    return month === -1 ? [] : String(month + 1)
  })
  return [...Array.from(numbers, (number) => String(worth(number))), ...months]
}

/** Whether the character is the first of a longer word. */
function beginsWord(text: string, at: number): boolean {
  const [word] = WORDS.segment(text.slice(at, at + WORD_CHARS))
  return word !== undefined && word.segment.length > 1
}

function worth(number: string): number {
  const [unit, size] = UNITS.find(([character]) => number.includes(character)) ?? []
  if (unit === undefined || size === undefined) return Number(number)
  const at = number.lastIndexOf(unit)
  const rest = number.slice(at + 1)
  // "1万8" leaves out its last unit.
  const behind = /^[1-9]$/.test(rest) ? (Number(rest) * size) / 10 : worth(rest)
  return Number(((at === 0 ? 1 : worth(number.slice(0, at))) * size + behind).toPrecision(12))
}
