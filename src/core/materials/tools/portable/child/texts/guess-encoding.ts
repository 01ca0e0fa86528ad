/** The child's job that tells a text's encoding by the words that it would make. */
import { readFileSync } from 'node:fs'
import iconv from 'iconv-lite'
import { detectAll } from 'jschardet'
import { decodeText, fileCharset } from '../../../../../html/charset'

const EASTERN = ['gb18030', 'big5', 'shift_jis', 'euc-kr', 'euc-jp']
/** What the programs of Chinese, Western and other Windows systems export, and those of older Macs and Unix systems. */
const CANDIDATES = [
  ...EASTERN,
  'windows-1252',
  'windows-1250',
  'windows-1251',
  'windows-1254',
  'mac-roman',
  'koi8-r',
  'windows-1253',
  'windows-1255',
  'windows-1256',
  'tis-620',
  'iso-8859-2',
]
/** What a command prompt writes, and a spreadsheet program as "CSV (MS-DOS)". */
const OF_DOS = ['cp850', 'cp852', 'cp866']
/** Taken unless another is clearly likelier: a few letters prove little, and most files are in one of these. */
const COMMON = ['gb18030', 'windows-1252']
const CLEARLY = 0.8
/** The first, which more files are in, is taken in place of the second if it is at least this share as likely. */
const PREFERRED = [
  ['windows-1250', 'iso-8859-2', 0.995],
  ['cp850', 'cp852', CLEARLY],
  ['cp850', 'big5', CLEARLY],
  ['windows-1255', 'koi8-r', CLEARLY],
  // A few Japanese words would also be Russian ones in capitals.
  ['shift_jis', 'ibm866', 0.5],
] as const

/** What the detector says of Windows-1252 when it is asked of nothing else and knows nothing of the text. */
const UNFOUNDED = 0.1

/** A table with fewer words than these is no East Asian text to the detector, however often they stand there. */
const FEW = 6

const LATIN = '\\p{Script=Latin}'
const OTHER = '[\\p{Script=Cyrillic}\\p{Script=Greek}\\p{Script=Hebrew}\\p{Script=Arabic}\\p{Script=Thai}]'
const EAST_ASIAN = '[\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\\p{Script=Hangul}]'
const IN_WORD = '[\\p{L}\\p{M}]'
const LARGE = '[^\\0-\\x7f\\P{Lu}]'
/** German lists in capitals keep this one small. */
const SMALL = '[^\\0-\\x7f\\P{Ll}ß]'
/** Apostrophes, dashes and dots may stand between letters. */
const SIGN = '[^\\0-\\x7f\\p{L}\\p{M}\\u00a0\\u00ad·’–—…]'
/** Any one encoding of single bytes makes characters of every text; these are what the wrong one makes. */
const ODD_PATTERNS = [
  // Two alphabets in one word, or a letter of another one alone.
  `${LATIN}(?=${OTHER})|${OTHER}(?=${LATIN})|(?<!${IN_WORD})${OTHER}(?!${IN_WORD})`,
  // A capital inside a word.
  `\\p{Ll}(?=${LARGE})|\\p{L}(?=${LARGE}\\p{Ll})`,
  // A pound or yen sign, which the encodings of Central Europe make a letter.
  '[ŁĄĽ](?= ?\\d)',
  // Signs in a row, which are halves of Chinese characters.
  '[\\u00a1-\\u00bf](?=[\\u00a1-\\u00bf])',
]
const ODD = new RegExp(ODD_PATTERNS.join('|'), 'gu')
/** Only where a text looks like one of DOS: people do write "it´s", "N°A5", "10µF" and "W/m²K". */
const ODD_BESIDE_DOS = new RegExp(
  [
    ...ODD_PATTERNS,
    `${SMALL}(?=\\p{Lu})`,
    // A sign inside a word, or behind one where it only stands before.
    `[${LATIN}\\p{Script=Cyrillic}](?=${SIGN}\\p{L}|[‚„ˆ˜ƒ•¡¿¢£¤¥])`,
    '[œśťú](?= ?\\d)',
    // "Straße"
    '(?<=[Ss]tra)[^ß](?=e)',
    // The lines of a frame, which other encodings make letters.
    '([ÄÍƒÕДНдмΔΝฤอ])(?=\\1\\1)',
  ].join('|'),
  'gu',
)
/** What Windows makes of the letters and frames of DOS, and of "Città", "quantità" and "Straße". */
const LIKE_DOS =
  /[\x80-\x9f\ufffd]|(?<=\p{L})[€‚ƒ„†‡ˆ‰‹“”˜™›¡¢£¤¥§©«¾](?=\p{L})|(?<=\p{L})[‚„ˆ¡¢¤](?![\p{L}\d])|(?<=\b(?:citt|et)|[lrtv]it|ersit)…|(?<=stra)á(?=e)|œ(?=\d)|(?<![a-z])([ÄÍ])(?=\1\1)|[\xa0-\xaf](?=[^\0-\x7f])/giu
const WITHIN_LATIN = new RegExp(`${LATIN}(?=${EAST_ASIAN}+${LATIN})`, 'gu')
/** German words in capitals keep "ß" small. Words of one or two letters are mostly initials and units. */
const IN_CAPITALS = /(?<!\p{L})[\p{Lu}ß]{3,}(?!\p{L})/gu
/** A letter that Turkish lacks. The text is in another language then, whose small "I" has a dot. */
const NOT_TURKISH = /[^\0-\x7f\P{L}ÇĞİÖŞÜçğıöşü]/u
/** Polish has "ń" before consonants only. Before a vowel it is a Spanish "ñ". */
const IMPOSSIBLE = /[\x80-\x9f\ufffd\ue000-\uf8ff]|ń(?=[aeiouáéíóú])/gi
const BEYOND_ASCII = /[^\0-\x7f]/gu

type Reading = { readonly charset: string; readonly confidence: number; readonly text: string }

export function guessEncoding({ path }: { readonly path: string }): string | null {
  return likeliestEncoding(readFileSync(path))
}

/** Null when the text makes sense in no encoding. */
export function likeliestEncoding(sample: Uint8Array): string | null {
  const whole = likeliest(sample)
  const words = whole && EASTERN.includes(whole) ? null : fewWords(sample)
  const eastern = words && likeliest(words)
  // A Western word in capitals may pass for Chinese too, but some of its letters stay Latin.
  const isEastern =
    words && eastern && EASTERN.includes(eastern) && !/[a-z]/i.test(decodeText(words, eastern))
  return isEastern ? eastern : whole
}

/** Each word once, if a few stand there again and again; else null. What parts them is never half of a character. */
function fewWords(sample: Uint8Array): Buffer | null {
  const words = Buffer.from(sample)
    .toString('latin1')
    .split(/[\0-/:-?]+/)
  // "°C" and "µF" in a list of measurements would be one Chinese character, too.
  const beyondAscii = words.filter((word) => /[\x80-\xff]/.test(word) && !/^\d*[°ºµ][A-Z]{1,2}$/i.test(word))
  const known = new Set(beyondAscii)
  const isRepeated = known.size < FEW && beyondAscii.length > 2 * known.size
  return isRepeated ? Buffer.from([...known].join('\n'), 'latin1') : null
}

function likeliest(sample: Uint8Array): string | null {
  const western = decodeText(sample, 'windows-1252')
  if (count(western, LIKE_DOS) * 5 >= count(western, BEYOND_ASCII)) {
    const ofDos = likeliestOf(sample, [...CANDIDATES, ...OF_DOS], ODD_BESIDE_DOS)
    // Windows makes signs of the letters of older Macs, too, so their texts look like ones from DOS.
    if (ofDos !== null && /^(cp|ibm|mac)/.test(ofDos)) return ofDos
  }
  return likeliestOf(sample, CANDIDATES, ODD)
}

function likeliestOf(sample: Uint8Array, detectEncodings: string[], odd: RegExp): string | null {
  const sensible = sensibleReadings(sample, detectEncodings, odd)
  const isChinese = sensible.some(({ charset }) => charset === 'gb18030')
  const japanese = decodeText(sample, 'shift_jis')
  if (!isChinese && !isFrequentInBig5(sample) && makesSense(japanese, odd) && hasKatakana(japanese))
    return 'shift_jis'

  let [best] = sensible
  if (best === undefined) return null
  for (const [usual, rare, share] of PREFERRED) {
    const other = sensible.find(({ charset }) => charset === usual)
    if (best.charset === rare && other && other.confidence >= share * best.confidence) best = other
  }
  const { charset, confidence, text } = best
  // Signs within words have spoken against the common ones already.
  const enough = charset === 'cp850' ? confidence : CLEARLY * confidence
  const common = sensible.find(
    (each) => COMMON.includes(each.charset) && (each.confidence >= enough || each.text === text),
  )
  return (common ?? best).charset
}

/** The likeliest first. */
function sensibleReadings(sample: Uint8Array, detectEncodings: string[], odd: RegExp): readonly Reading[] {
  const sensible = detectAll(sample, { detectEncodings, minimumThreshold: 0 })
    .flatMap(({ encoding, confidence }) => {
      const charset = fileCharset(encoding === 'MacRoman' ? 'macintosh' : encoding)
      const text = charset && decodeText(sample, charset)
      if (!encoding || !charset || !text || !makesSense(text, odd)) return []
      const small = inSmallLetters(text, charset)
      if (small === text) return [{ charset, confidence, text }]
      return [{ charset, confidence: confidenceIn(encoding, iconv.encode(small, charset)), text }]
    })
    .sort((one, other) => other.confidence - one.confidence)
  // Western lists in capitals would have Chinese characters between Latin letters. A product may be called "V领T恤", too:
  // then only Mac Roman makes sense beside, as of nearly everything.
  const unmixed = sensible.filter(({ text }) => isRare(text, WITHIN_LATIN))
  return unmixed.some(({ charset }) => charset !== 'macintosh') ? unmixed : sensible
}

function confidenceIn(encoding: string, bytes: Uint8Array): number {
  const [found] = detectAll(bytes, { detectEncodings: [encoding], minimumThreshold: 0 })
  return found && found.confidence !== UNFOUNDED ? found.confidence : 0
}

/**
 * The detector knows a language by its small letters, so words in capitals are written small. But "PDF" and "EUR" among
 * words that are small already would pass for English ones, and stay as they are.
 */
function inSmallLetters(text: string, charset: string): string {
  const isAllCapitals = !/(?!ß)\p{Ll}/u.test(text)
  const language = charset === 'windows-1254' && !NOT_TURKISH.test(text) ? 'tr' : 'en'
  return text.replace(IN_CAPITALS, (word) =>
    isAllCapitals || /[^A-Z]/.test(word) ? word.toLocaleLowerCase(language) : word,
  )
}

function makesSense(text: string, odd: RegExp): boolean {
  // The sample may end within a character.
  return count(text, IMPOSSIBLE) * 50 <= count(text, BEYOND_ASCII) && isRare(text, odd)
}

/**
 * Japanese banks write half-width letters, which the detector does not know. A voicing mark stands only behind some of
 * them. The letters up to ｿ are signs in the encodings whose letters the others are.
 */
function hasKatakana(text: string): boolean {
  const marks = count(text, /[ﾞﾟ]/g)
  const marked = count(text, /[ｳｶ-ﾄﾊ-ﾎ]ﾞ|[ﾊ-ﾎ]ﾟ/g)
  return marks > 0 && marks === marked && count(text, /[ｦ-ｿ]/g) * 6 >= count(text, /[ｦ-ﾝ]/g)
}

/**
 * Whether the text may be a list from Taiwan, which has few rare characters. The bytes of "管" are also a half-width letter
 * with its voicing mark.
 */
function isFrequentInBig5(sample: Uint8Array): boolean {
  // The sample may end within a character.
  return /^(?:[\0-\x7f]|[\xa1-\xc6][\x40-\xfe])*[\xa1-\xc6]?$/.test(Buffer.from(sample).toString('latin1'))
}

function isRare(text: string, pattern: RegExp): boolean {
  return count(text, pattern) * 3 < count(text, BEYOND_ASCII)
}

function count(text: string, pattern: RegExp): number {
  return text.match(pattern)?.length ?? 0
}
