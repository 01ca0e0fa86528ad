/** Numbers that people write with other characters than figures, as in "二十万", "1万8" and "四成", or as a month's name. */

/** Each in the place of its value, and behind them others for the same. */
const DIGITS = '零一二三四五六七八九〇 两'
const UNITS = Object.entries({ 亿: 1e8, 万: 1e4, 千: 1e3, 百: 100, 十: 10 })
/** "三四万" are 3 to 4万. More digits in a row are a year, or the like. */
const RANGE = ((digit) =>
  new RegExp(`(?<!${digit})(?!零)(${digit})(${digit})(?!${digit})([十百千万亿成]*)`, 'g'))(
  '[零〇一二两三四五六七八九]',
)
/** "十分" is "very". */
const NUMBER = /(?<![0-9.,])(?:[0-9]+(?:\.[0-9]+)?|十(?!分(?!钟)))[十百千万亿0-9]{0,20}/g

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
    .replace(/[兩萬億]/g, (character) => '两万亿'.charAt('兩萬億'.indexOf(character)))
    .replace(RANGE, '$1$3 $2$3')
  const figures = text
    .replace(/[零〇一二两三四五六七八九]/g, (digit) => String(DIGITS.indexOf(digit) % 10))
    // "四成" are 40 %.
    .replace(/(?<=[1-9])成/g, '十')
  const numbers = new Set<string>()
  for (const { 0: number, index } of figures.matchAll(NUMBER)) {
    if (!text.startsWith(number, index) || /[^0-9.]/.test(number)) numbers.add(number)
  }
  const months = [...new Set(text.match(BESIDE_FIGURE))].flatMap((word) => {
    const month = MONTHS.findIndex((names) => names.includes(` ${word.toLowerCase()}`))
    return month === -1 ? [] : String(month + 1)
  })
  // "两千一" are 2100, but "两千一个月" are 2000 a month.
  const readings = [...numbers].flatMap((number) => [number, number.replace(/(?<=[^0-9.])[0-9]$/, '')])
  return [...readings.map((number) => String(worth(number))), ...months]
}

function worth(number: string): number {
  const [unit, size] = UNITS.find(([character]) => number.includes(character)) ?? []
  if (unit === undefined || size === undefined) return Number(number)
  const at = number.lastIndexOf(unit)
  const rest = number.slice(at + 1)
  // "1万8" leaves out its last unit.
  const behind = /^[1-9]$/.test(rest) ? (Number(rest) * size) / 10 : worth(rest)
  return Math.round((at === 0 ? 1 : worth(number.slice(0, at))) * size + behind)
}
