/**
 * Puts the values that a drawing declares in its DOCTYPE, such as a style called "&st0;", where it refers to them. The
 * safe copy has no declarations, and a renderer draws nothing of a file that refers to what is not declared.
 */
import type { Steps } from '../../../tasks/steps'
import { endOfNext, find, mapPieces } from '../../containers/long-text'
import { rewrite } from './rewrite'

/** A few lines of declarations can stand for gigabytes. */
const MOST = Object.freeze({ names: 10_000, characters: 4_000_000 })
const DECLARATION = /<!ENTITY\s{1,99}([^\s<>&;%"']{1,256})\s{1,99}(["']?)/
/** A declaration, the first element, or what may hold something that only looks like them: a comment, or quotes. */
const IN_FRONT = new RegExp(`${DECLARATION.source}|<!--|<\\?|["']|<[^!?]`)
const ENDS: Readonly<Record<string, RegExp>> = Object.freeze({
  '<!--': /-->/,
  '<?': /\?>/,
  '"': /"/,
  "'": /'/,
})
const REFERENCE = /&[^\s<>&;%"'#]{1,256};/
/** As part of a value, these end neither the attribute nor the section that it is put in. */
const MARKS: Readonly<Record<string, string>> = Object.freeze({ '"': '&#34;', "'": '&#39;', '>': '&gt;' })

/** Where values are declared, it also leaves out all that stands in front of the drawing. */
export function* withDeclaredValues(xml: string): Steps<string> {
  const { values, end } = yield* declaredValues(xml)
  if (values.size === 0) return xml
  let added = 0
  return yield* rewrite(xml.slice(end), REFERENCE, function* ({ start, end, text }) {
    const value = values.get(text.slice(1, -1)) ?? null
    if (value === null || added + value.length > MOST.characters) return undefined
    const instead = yield* withoutMarks(value)
    added += instead.length
    return { start, end, instead }
  })
}

/** By name; null for a value that could bring in more than its own letters. */
function* declaredValues(xml: string): Steps<{ values: Map<string, string | null>; end: number }> {
  const values = new Map<string, string | null>()
  for (let at = 0; ; yield) {
    const found = yield* find(xml, IN_FRONT, at)
    if (!found) return { values: new Map(), end: xml.length }
    const [, name, quote] = DECLARATION.exec(found.text) ?? []
    const ending = ENDS[quote ?? found.text]
    if (!ending && !name) return { values, end: found.start }
    at = ending ? yield* endOfNext(xml, ending, found.end) : found.end
    // Of two declarations of a name, the first counts.
    if (!name || values.has(name) || values.size === MOST.names) continue
    const value = xml.slice(found.end, at - 1)
    const isPlain = ending !== undefined && !value.includes('<') && !value.includes('&')
    values.set(name, isPlain ? value : null)
  }
}

function* withoutMarks(value: string): Steps<string> {
  const pieces = yield* mapPieces(value, /./s, (piece) =>
    piece.replace(/["'>]/g, (mark) => MARKS[mark] ?? mark),
  )
  return pieces.join('')
}
