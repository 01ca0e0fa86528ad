/** The values of numbers in English words, as in "six or seven", "a year and a half" and "two hundred thousand". */

const SMALL = (
  'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen ' +
  'seventeen eighteen nineteen'
).split(' ')
const TENS = 'twenty thirty forty fifty sixty seventy eighty ninety'.split(' ')
const VALUES = new Map([
  ['half', 0.5],
  ...SMALL.map((word, value) => [word, value] as const),
  ...TENS.map((word, place) => [word, 20 + place * 10] as const),
])
const SCALES = new Map(
  Object.entries({ couple: 2, dozen: 12, hundred: 100, thousand: 1e3, million: 1e6, billion: 1e9 }),
)
/** They belong to the number before them. */
const FRACTIONS = new Map([
  ['and a half', 0.5],
  ...SMALL.slice(0, 10).map((word, value) => [`point ${word}`, value / 10] as const),
])

const oneOf = (words: Iterable<string>) => `(?:${[...words].join('|')})(?![a-z])`
const VALUE = oneOf(VALUES.keys())
const SCALE = oneOf(SCALES.keys())
const WORD = `(?:${oneOf(FRACTIONS.keys())}|${VALUE}|${SCALE})`
/** In "which one" it is no number, nor is "million" in "several million" or "1.5 million". */
const BEGINNING = String.raw`(?<![a-z])(?:(?<!(?:any|each|every|no|other|that|the|this|which) (?=one(?! ${SCALE})))${VALUE}|(?<=(?<![a-z])a )${SCALE}|(?<![\d.,])\d{1,3}(?= and a half))`
const NUMBER = new RegExp(`${BEGINNING}(?:(?:[ -]| and (?:a )?| an? )${WORD})*`, 'g')
const PART = new RegExp(String.raw`\d+|${WORD}`, 'g')

/** "two to three hundred" begins at 200. */
const RANGE = new RegExp(`(${VALUE}) (?:or|to) (?=${VALUE}((?: ${SCALE})+))`, 'g')
const BETWEEN = /(?<=(?<![a-z])between [^.,;]{1,40}) and /g
const HALF_BEHIND = new RegExp(
  `(?<![a-z\\d])(an?|${VALUE}|\\d{1,3}) (?!${VALUE})([a-z]+) and a half(?![a-z])`,
  'g',
)
const WEEK_OR_TWO = /(?<![a-z])an? (?=[a-z]+ or two(?![a-z]))/g

export function englishNumbers(written: string): number[] {
  const text = written
    .toLowerCase()
    .replace(/ ?½/g, ' and a half')
    .replace(
      HALF_BEHIND,
      (_, count: string, unit: string) => `${count.replace(/^an?$/, 'one')} and a half ${unit}`,
    )
    .replace(WEEK_OR_TWO, 'one ')
    .replace(BETWEEN, ' to ')
    .replace(RANGE, '$1$2 or ')
  return [...text.matchAll(NUMBER)].flatMap(([number]) => valuesOf(number.match(PART) ?? []))
}

/** Several where one follows the other, as in "six seven". */
function valuesOf(parts: readonly string[]): number[] {
  const values: number[] = []
  let thousands = 0
  let rest = 0
  const end = () => values.push(Number((thousands + rest).toPrecision(12)))
  for (const part of parts) {
    const scale = SCALES.get(part)
    const value = FRACTIONS.get(part) ?? VALUES.get(part) ?? Number(part)
    if (scale !== undefined && scale >= 1000) {
      thousands += (rest || 1) * scale
      rest = 0
    } else if (scale !== undefined) {
      rest = (rest || 1) * scale
    } else if (
      FRACTIONS.has(part) ||
      rest % 100 === 0 ||
      (rest % 100 >= 20 && rest % 10 === 0 && value < 10)
    ) {
      rest += value
    } else {
      end()
      thousands = 0
      rest = value
    }
  }
  end()
  return values
}
