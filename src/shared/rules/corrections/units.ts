/** How amounts are written in the languages that most answers are in: the words for numbers, scales and units. */

const NUMBERS: Readonly<Record<string, string>> = Object.freeze({
  '0.5': 'half halb halbe halben halber demi media medio',
  '1.5': 'anderthalb eineinhalb',
  '2': 'two zwei deux dos',
  '2.5': 'zweieinhalb',
  '3': 'three drei trois tres',
  '3.5': 'dreieinhalb',
  '4': 'four vier quatre cuatro',
  '5': 'five fünf cinq cinco',
  '6': 'six sechs seis',
  '7': 'seven sieben sept siete',
  '8': 'eight acht huit ocho',
  '9': 'nine neun neuf nueve',
  '10': 'ten zehn dix diez',
  '11': 'eleven elf onze',
  '12': 'twelve zwölf douze doce',
  '13': 'thirteen dreizehn treize trece',
  '14': 'fourteen vierzehn quatorze catorce',
  '15': 'fifteen fünfzehn quinze',
  '16': 'sixteen sechzehn',
  '17': 'seventeen siebzehn',
  '18': 'eighteen achtzehn',
  '19': 'nineteen neunzehn',
  '20': 'twenty zwanzig vingt veinte',
  '30': 'thirty dreißig trente treinta',
  '40': 'forty vierzig quarante cuarenta',
  '50': 'fifty fünfzig cinquante cincuenta',
  '60': 'sixty sechzig soixante sesenta',
  '70': 'seventy siebzig setenta',
  '80': 'eighty achtzig ochenta',
  '90': 'ninety neunzig noventa',
  '1st': 'first erste ersten erster erstes premier première primer primera primero',
  '2nd': 'second zweite zweiten zweiter zweites deuxième segundo segunda',
  '3rd': 'third dritte dritten dritter drittes troisième tercer tercera tercero',
  '4th': 'fourth vierte vierten vierter viertes',
  '5th': 'fifth fünfte fünften fünfter fünftes',
  few: 'few several paar einige quelques varios',
})

/** Numbers that say by themselves what they count. */
const TIMES: Readonly<Record<string, string>> = Object.freeze({
  '1': 'once einmal',
  '2': 'twice zweimal',
  '3': 'thrice dreimal',
  '4': 'viermal',
})

/** They count only where they take the place of another amount, or it theirs. */
const ONE = 'one a an ein eine einen einem einer un une una uno'

/**
 * The keys are number literals, which JavaScript turns into plain digits: 1e3 becomes "1000" and
 * 1e12 "1000000000000". So "million" leads to the string "1000000", which has to be made a number
 * before anything is added to it. "百万" and "万亿" are words of their own here, with their whole
 * value, and not products of two signs.
 */
const SCALES: Readonly<Record<string, string>> = Object.freeze({
  1e2: 'hundred hundert 百',
  1e3: 'thousand tausend mille mil 千',
  1e4: '万',
  1e6: 'million millions millionen millón millones mio 百万',
  1e8: '亿',
  1e9: 'bn billion billions milliarde milliarden milliard milliards mrd 十亿',
  1e12: 'trillion trillions 万亿',
})

/**
 * Each month is named by its English word in lower case, whatever the language: "março" is not
 * listed, but "mars" and "marzo" both lead to "march". The table is also spread into the units
 * below, so a new spelling entered here counts in both places.
 */
const MONTHS: Readonly<Record<string, string>> = Object.freeze({
  january: 'january jan januar janvier enero',
  february: 'february feb februar février febrero',
  march: 'march märz mars marzo',
  april: 'april apr avril abril',
  may: 'may mai mayo',
  june: 'june juni juin junio',
  july: 'july juli juillet julio',
  august: 'august aug août agosto',
  september: 'september sep sept septembre septiembre',
  october: 'october oct oktober okt octobre octubre',
  november: 'november nov novembre noviembre',
  december: 'december dec dezember dez décembre diciembre',
})

/** What Chinese puts between a number and the thing counted. */
const COUNTERS = [...'个次片粒颗杯人名位倍种张件折成层楼号点']

/**
 * The key is the one name that all spellings of a unit share, so "Stunden", once in lower case,
 * and "hrs" both come out as "h". MEASURE_OF goes by the same keys: whoever renames one here must
 * rename it there, and the type Record<string, …> will not tell. A counter stands for itself. "°"
 * is kept apart from "°c" and "°f", and "pound" is money, not a weight.
 */
const UNITS: Readonly<Record<string, string>> = Object.freeze({
  ...Object.fromEntries(COUNTERS.map((counter) => [counter, counter])),
  ...MONTHS,
  '€': '€ eur euro euros 欧元',
  $: '$ usd dollar dollars 美元',
  '£': '£ gbp pound pounds pfund 英镑',
  '¥': '¥ cny rmb yuan 元 块',
  '%': '% percent prozent',
  '°': '° degree degrees grad degrés grados 度',
  '°c': '°c ℃ 摄氏度',
  '°f': '°f ℉ 华氏度',
  mm: 'mm millimetre millimetres millimeter millimeters 毫米',
  cm: 'cm centimetre centimetres centimeter centimeters zentimeter 厘米',
  m: 'm metre metres meter meters metern mètre mètres metro metros 米',
  km: 'km kilometre kilometres kilometer kilometers kilometern kilomètres kilómetros 公里 千米',
  ft: 'ft foot feet',
  mile: 'mile miles meile meilen',
  mph: 'mph',
  mg: 'mg milligram milligrams milligramm 毫克',
  g: 'g gram grams gramme grammes gramm gramos 克',
  kg: 'kg kilo kilos kilogram kilograms kilogramm 公斤 千克',
  ml: 'ml millilitre millilitres milliliter milliliters 毫升',
  l: 'l litre litres liter liters litros 升',
  tsp: 'tsp teaspoon teaspoons tl teelöffel',
  tbsp: 'tbsp tablespoon tablespoons el esslöffel',
  cup: 'cup cups tasse tassen',
  pinch: 'pinch pinches prise prisen',
  s: 's sec second seconds sekunde sekunden secondes segundos 秒',
  min: 'min minute minutes minuten minutos 分钟',
  h: 'h hr hrs hour hours stunde stunden heure heures hora horas 小时',
  day: 'day days tag tage tagen jour jours día días 天 日',
  week: 'week weeks woche wochen semaine semaines semana semanas 周 星期',
  month: 'month months monat monate monaten mois mes meses 个月 月',
  year: 'year years jahr jahre jahren ans année années año años 年 岁',
  am: 'am a.m',
  pm: 'pm p.m',
  times: 'time times mal fois veces',
  bar: 'bar',
  psi: 'psi',
  w: 'w watt watts',
  kw: 'kw kilowatt kilowatts',
  kwh: 'kwh',
  mb: 'mb',
  gb: 'gb',
  tb: 'tb',
})

/** One unit as so many of another: "4 g" are "4,000 mg", and two weeks 14 days. */
export const MEASURE_OF: Readonly<Record<string, readonly [base: string, factor: number]>> = Object.freeze({
  mg: ['g', 1e-3],
  kg: ['g', 1e3],
  ml: ['l', 1e-3],
  mm: ['m', 1e-3],
  cm: ['m', 1e-2],
  km: ['m', 1e3],
  min: ['s', 60],
  h: ['s', 3600],
  day: ['s', 86_400],
  week: ['s', 604_800],
  kw: ['w', 1e3],
})

/**
 * Turns a table inside out: the entry "2" with "two zwei deux dos" becomes four pairs that all
 * lead to "2". Words are parted at single blanks, so a name of two words cannot be entered, and a
 * doubled blank would add an empty word. Within one table a word should stand under one key only,
 * as a later pair replaces an earlier one.
 */
function byWord(table: Readonly<Record<string, string>>): ReadonlyMap<string, string> {
  // A Map knows only what was put in, whereas a plain object would also answer to an inherited
  // name such as "constructor". The lookup is exact, capitals included.
  return new Map(
    Object.entries(table).flatMap(([key, words]) => words.split(' ').map((word) => [word, key] as const)),
  )
}

/**
 * Not every value is a plain number: "third" gives "3rd" and "several" gives "few", which Number()
 * turns into NaN. The maps overlap, too: "second" is "2nd" here and "s" in UNIT_OF, and "sept" is
 * "7" here and "september" in MONTH_OF.
 */
export const NUMBER_OF = byWord(NUMBERS)
export const TIMES_OF = byWord(TIMES)
/**
 * A set is enough, since each of these words stands for the same number. None of them is in
 * NUMBER_OF.
 */
export const ONE_WORDS: ReadonlySet<string> = new Set(ONE.split(' '))
export const SCALE_OF = byWord(SCALES)
/**
 * Its words are all in UNIT_OF as well, with the same keys; this map tells a month from any other
 * unit.
 */
export const MONTH_OF = byWord(MONTHS)
export const UNIT_OF = byWord(UNITS)
