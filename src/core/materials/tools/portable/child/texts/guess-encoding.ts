/** The child's job that tells a text's encoding by the words that it would make. */
import { readFileSync } from 'node:fs'
import { detectAll } from 'jschardet'
import { decodeText, supportedCharset } from '../../../../../html/charset'

/** What the programs of Chinese, Western and other Windows systems export, and those of older Macs and Unix systems. */
const CANDIDATES = [
  'gb18030',
  'windows-1252',
  'big5',
  'shift_jis',
  'euc-kr',
  'windows-1250',
  'windows-1251',
  'windows-1254',
  'mac-roman',
  'euc-jp',
  'koi8-r',
  'windows-1253',
  'windows-1255',
  'windows-1256',
  'tis-620',
  'iso-8859-2',
]
/** Taken unless another is clearly likelier: a few letters prove little, and most files are in one of these. */
const COMMON = ['gb18030', 'windows-1252']
const CLEARLY = 0.8
/** Both hold the letters of Central Europe, most in the same places. Unless one of the others tells, it is the newer. */
const CENTRAL_EUROPEAN = Object.freeze({ older: 'iso-8859-2', newer: 'windows-1250', alike: 0.995 })

const LARGE = '[\\u00c0-\\u00de\\u0152\\u0160\\u0178\\u017d]'
const LATIN = '\\p{Script=Latin}'
const OTHER = '[\\p{Script=Cyrillic}\\p{Script=Greek}\\p{Script=Hebrew}\\p{Script=Arabic}\\p{Script=Thai}]'
const IN_WORD = '[\\p{L}\\p{M}]'
/** Any one encoding of single bytes makes characters of every text; these are what the wrong one makes. */
const ODD = new RegExp(
  [
    // Two alphabets in one word, or a letter of another one alone.
    `${LATIN}(?=${OTHER})|${OTHER}(?=${LATIN})|(?<!${IN_WORD})${OTHER}(?!${IN_WORD})`,
    // A capital inside a word.
    `\\p{Ll}(?=${LARGE})|\\p{L}(?=${LARGE}\\p{Ll})`,
    // A pound or yen sign, which the encodings of Central Europe make a letter.
    '[ŁĄĽ](?= ?\\d)',
    // Signs in a row, which are halves of Chinese characters.
    '[\\u00a1-\\u00bf](?=[\\u00a1-\\u00bf])',
  ].join('|'),
  'gu',
)
const IMPOSSIBLE = /[\x80-\x9f\ufffd\ue000-\uf8ff]/g
const BEYOND_ASCII = /[^\0-\x7f]/gu

export function guessEncoding({ path }: { readonly path: string }): string | null {
  return likeliestEncoding(readFileSync(path))
}

/** Null when the text makes sense in no encoding. */
export function likeliestEncoding(sample: Uint8Array): string | null {
  const sensible = detectAll(sample, { detectEncodings: CANDIDATES, minimumThreshold: 0 }).flatMap(
    ({ encoding, confidence }) => {
      const charset = supportedCharset(encoding === 'MacRoman' ? 'macintosh' : encoding)
      const text = charset && decodeText(sample, charset)
      return charset && text && makesSense(text) ? [{ charset, confidence, text }] : []
    },
  )
  const [likeliest] = sensible
  if (likeliest === undefined) return null
  const { older, newer, alike } = CENTRAL_EUROPEAN
  const isAlike = (each: typeof likeliest) =>
    each.charset === newer && each.confidence >= alike * likeliest.confidence
  const best = (likeliest.charset === older && sensible.find(isAlike)) || likeliest
  const common = sensible.find(
    ({ charset, confidence, text }) =>
      COMMON.includes(charset) && (confidence >= CLEARLY * best.confidence || text === best.text),
  )
  return (common ?? best).charset
}

function makesSense(text: string): boolean {
  const count = (pattern: RegExp) => text.match(pattern)?.length ?? 0
  const characters = count(BEYOND_ASCII)
  // The sample may end within a character.
  return count(IMPOSSIBLE) * 50 <= characters && count(ODD) * 3 < characters
}
