/** The figures of a text as they can be compared: the same amount gives the same figure, however it is written. */

const DIGITS = /([$€£¥])?\s?(\d+(?:[.,'’\u00a0\u202f]\d+)*)(?:\s?([\p{L}%°$€£¥]))?/gu
const THOUSANDS = /[.,'’\u00a0\u202f](?=\d{3}(?!\d))/g
/** Read as they are understood: "one" and "一" are rarely amounts. */
const WORDS: readonly (readonly [RegExp, string])[] = [
  ['two|两|二', '2'],
  ['three|三', '3'],
  ['four|四', '4'],
  ['five|五', '5'],
  ['six|六', '6'],
  ['seven|七', '7'],
  ['eight|八', '8'],
  ['nine|九', '9'],
  ['ten|十', '10'],
  ['twelve|十二', '12'],
].map(([words = '', digits = '']) => {
  const [latin, ...han] = words.split('|')
  const counted = '(?=\\s*(?:天|日|年|个|月|周|小时|分钟|次|片|粒|克|毫|公|米|元|块|岁|人|倍))'
  return [
    new RegExp(`\\b${latin}\\b|(?<![一二三四五六七八九十百千万])(?:${han.join('|')})${counted}`, 'giu'),
    digits,
  ]
})
/** Three digits are rarely the same by chance. Fewer say little without what they count. */
const TELLING_DIGITS = 3

export function figuresIn(text: string): string[] {
  const written = WORDS.reduce((given, [word, digits]) => given.replace(word, digits), text)
  return [...written.matchAll(DIGITS)].map(([, currency, amount = '', unit = '']) => {
    const value = amount.replace(THOUSANDS, '').replace(/[,’']/g, '.')
    const isTelling = value.replace(/\D/g, '').length >= TELLING_DIGITS
    return isTelling ? value : `${value}${(currency ?? unit).toLowerCase()}`
  })
}
