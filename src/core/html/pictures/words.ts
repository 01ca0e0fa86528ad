/** The words of titles, descriptions and file names, in a form in which a picture and a subject can be compared. */

const TEXT_CHARS = 1200
const MIN_WORD = 3
/** From this length on, a word also matches one that begins with it. */
const MIN_STEM = 5

/** Words that never tie a picture to a subject. */
const STOP =
  wordList(`the and for are was were with from that this these those what who whom why how when where
  which its his her hers their our your you all any not but has have had does did into about over after before more
  most new now today latest news home page pages official website site www com org net gov edu html htm php aspx
  index image images img photo photos picture pictures jpg jpeg png webp gif svg width height format large medium
  small original thumb thumbnail crop resize size quality max min file files upload uploads default logo icon banner
  header hero preview share social card static assets media content wiki wikipedia`)

/** Sizes and formats, which say nothing of what a file shows. */
const NEUTRAL =
  wordList(`opengraph width height format jpeg jpg png webp gif original large medium small max min
  crop resize size quality auto fit scaled cropped edited`)

/** Letters that no decomposition takes apart. */
const FOLDED: ReadonlyMap<string, string> = new Map(
  Object.entries({ ø: 'o', æ: 'ae', œ: 'oe', ß: 'ss', ł: 'l', đ: 'd', ı: 'i', þ: 'th' }),
)

const CJK = /[\u4e00-\u9fff\u3400-\u4dbf\u3040-\u30ff\uac00-\ud7af]/
const ACCENTS = /[\u0300-\u036f]/g

export function wordList(words: string): ReadonlySet<string> {
  return new Set(words.split(/\s+/))
}

/** Words of three letters or more, in lower case and without accents; of CJK text, each pair of neighbours. */
export function wordsOf(text: string, dropStop: boolean): Set<string> {
  const words = new Set<string>()
  let word = ''
  let previous = ''
  const endWord = () => {
    if (word.length >= MIN_WORD && !(dropStop && STOP.has(word))) words.add(word)
    word = ''
  }

  for (const character of plainCharacters(text)) {
    const lower = character.toLowerCase()
    if (hasCase(character)) {
      if (/[A-Z]/.test(character) && hasCase(previous) && previous === previous.toLowerCase()) endWord()
      word += FOLDED.get(lower) ?? lower
    } else {
      endWord()
      if (CJK.test(character) && CJK.test(previous)) words.add(previous + character)
    }
    previous = character
  }
  endWord()
  return words
}

function* plainCharacters(text: string): Iterable<string> {
  for (const character of text.slice(0, TEXT_CHARS)) {
    yield* CJK.test(character) ? character : character.normalize('NFKD').replace(ACCENTS, '')
  }
}

function hasCase(character: string): boolean {
  return character.toLowerCase() !== character.toUpperCase()
}

export function sharesWord(words: ReadonlySet<string>, others: ReadonlySet<string>): boolean {
  const stems = [...others]
  return [...words].some(
    (word) => others.has(word) || stems.some((other) => beginAlike(word, other, MIN_STEM)),
  )
}

/** Whether both have at least that length, and one begins with the other. */
export function beginAlike(one: string, other: string, length: number): boolean {
  return one.length >= length && other.length >= length && (one.startsWith(other) || other.startsWith(one))
}

/** A description up to where it names the photographer. */
export function withoutCredit(alt: string): string {
  const credit = alt.search(/credit|©|copyright/i)
  return credit === -1 ? alt : alt.slice(0, credit)
}

/** Percent-decoded, or as it is when that fails. */
export function decodeSegment(segment: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    return segment
  }
}

/** An address up to its query or fragment. */
export function pathPart(address: string): string {
  return address.split(/[?#]/, 1)[0] ?? ''
}

/** The name of the file that an address names, without its ending. */
export function fileStem(address: string): string {
  const path = pathPart(address)
  const name = decodeSegment(path.slice(path.lastIndexOf('/') + 1))
  const dot = name.lastIndexOf('.')
  return dot > 0 && name.length - dot <= 6 ? name.slice(0, dot) : name
}

export function fileWords(address: string): string[] {
  return [...wordsOf(fileStem(address), false)].filter((word) => !NEUTRAL.has(word))
}

export function letterName(address: string): string {
  return fileWords(address).join('')
}
