/**
 * Whether a quote that occurs in a page really stands there. Cut out of a longer word, a larger number or a
 * negation, it would say something that the page does not.
 */
import { isCjk } from '../../../shared/basics/characters'
import type { MatchText } from './match-text'

/** What stands before a quote that says the opposite of its page, in scripts that do not set words apart. */
const NEGATION = new RegExp(
  [
    '[不未非无無没沒否别別勿莫毋弗]',
    '(?:ไม่(?:ได้|เคย|มี|ใช่|ควร|อาจ|ต้อง|สามารถ)?|มิ(?:ได้|ใช่|ควร|อาจ)|อย่า)',
    '(?:មិន|ពុំ|កុំ|គ្មាន)(?:បាន|មែន|មាន|អាច|ទាន់)?',
  ]
    .map((negation) => `${negation}$`)
    .join('|'),
)
/** The same where words stand apart, in the languages that most pages are in: "not", and "no longer". */
const NEGATION_WORD =
  /(?:^|[^\p{L}'])(?:no|not|never|neither|nor|cannot|without|\p{L}+n['’]t|nicht|nie|niemals|ohne|kein(?:e[mnrs]?)?|niet|geen|pas|jamais|sans|aucune?|non|nunca|não|sem|не|нет|без)(?: (?:longer|yet|mehr|plus|más|mais|più))? $/iu
const NEGATION_CHARS = 12
/** The line above an article often ends so. */
const DATE = /(?:\d{4}([-./])\d{1,2}\1\d{1,2}|日)\s*(?:\d{1,2}[:：]\d{2}(?:[:：]\d{2})?\s*)?$/
/** Nothing before an empty line, the bar of a table cell or the mark of struck words belongs to what follows it. */
const SET_APART = /(?:\n\s*\n|(?:^|\s)\||~~)\s*$/
/** "3.2" at the start of a line, and apart from what follows. */
const CLAUSE_NUMBER = /\n[^\S\n]*\d{1,3}(?:\.\d{1,3})+\s+$/
const LEAD_CHARS = 40
const CJK_MULTIPLIER = /[十百千万萬亿億兆]/
const SEPARATORS = /[.,]/
const NUMBER_MARKS = /[-.,:/]/
const THAI_OR_KHMER = /[\p{Script=Thai}\p{Script=Khmer}]/u
const SIGNS = /[-+±]/
/** What parts two words, unlike a hyphen, although the folded page shows it as one. */
export const DASH = /[—―]/
/** Or the power that it is raised to. */
const PER_UNIT = /[%‰‱^]/
const COMPARATORS = /[<>~≤≥≦≧⩽⩾∼≃≅≈≲≳]/

/** The characters at one end of an occurrence: its last two, and the next two of the page. Empty for none. */
type Edge = {
  readonly within: string
  readonly own: string
  readonly beside: string
  readonly beyond: string
  /** The one beside is a hyphen only in the folded page. */
  readonly besideDash: boolean
}

/** For the occurrence from `found` to before `end` in the folded page. */
export function edgesHold(snapshot: string, page: MatchText, found: number, end: number): boolean {
  const { text, map } = page
  const splitsCluster = map[found - 1] === map[found] || map[end] === map[end - 1]
  if (splitsCluster) return false
  if ([found, end + 2].some((place) => lineBreakBefore(snapshot, page, place) === 'in_word')) return false

  const before = codePointBefore(text, found)
  const start = {
    within: text.charAt(found + 1),
    own: characterAt(text, found),
    beside: before,
    beyond: codePointBefore(text, found - before.length),
    besideDash: isDashAt(snapshot, page, found - 1),
  }
  const finish = {
    within: text.charAt(end - 2),
    own: codePointBefore(text, end),
    beside: characterAt(text, end),
    beyond: characterAt(text, end + 1),
    besideDash: isDashAt(snapshot, page, end),
  }
  if (cutsFinish(finish)) return false

  const startsAt = map[found] ?? 0
  const leadFrom = Math.max(0, startsAt - LEAD_CHARS)
  const lead = (leadFrom === 0 ? '\n' : '') + snapshot.slice(leadFrom, startsAt)
  if (SET_APART.test(lead)) return true
  // "It will not—and cannot—lower the rents" denies it across the dash.
  const foldedLead = text.slice(Math.max(0, found - NEGATION_CHARS), found).replace(/-$/, ' ')
  // "No 10" is a house.
  const isNegated =
    !isNumber(start.own) && (isUnspaced(start.own) ? NEGATION : NEGATION_WORD).test(foldedLead)
  return !isNegated && (!cutsStart(start) || followsWholeNumber(lead, start))
}

/** Whether a quote without spaces between its words follows a number that nothing after it can be a part of. */
function followsWholeNumber(lead: string, { own }: Edge): boolean {
  return isUnspaced(own) && !CJK_MULTIPLIER.test(own) && (DATE.test(lead) || CLAUSE_NUMBER.test(lead))
}

function cutsStart(edge: Edge): boolean {
  const { own, beside, beyond } = edge
  if (isUnspaced(own)) return isNumber(beside)
  if (cutsWord(edge) || cutsAtMark(edge)) return true
  if (!isNumber(own)) return false
  // ".5" is a number, but ",5" is one only after another digit.
  const continuesNumber = beside === '.' || (beside === ',' && isNumber(beyond))
  return continuesNumber || SIGNS.test(beside) || COMPARATORS.test(beside === ' ' ? beyond : beside)
}

function cutsFinish(edge: Edge): boolean {
  const { own, beside, beyond } = edge
  if (cutsWord(edge) || cutsAtMark(edge)) return true
  if (!isNumber(own)) return false
  // What follows a number in Thai or Khmer may well be its "million".
  const isMultiplied = CJK_MULTIPLIER.test(beside) || THAI_OR_KHMER.test(beside)
  return isMultiplied || PER_UNIT.test(beside) || (SEPARATORS.test(beside) && isNumber(beyond))
}

function cutsWord({ own, beside, beyond, besideDash }: Edge): boolean {
  const isHyphen = beside === '-' && !besideDash
  return (isWordPart(own) && isWordPart(beside)) || (isLetter(own) && isHyphen && isLetter(beyond))
}

/** As "–10 minutes" is cut out of "5–10 minutes", and ".5 percent" out of "2.5 percent". */
function cutsAtMark({ within, own, beside }: Edge): boolean {
  return NUMBER_MARKS.test(own) && isNumber(within) && isNumber(beside)
}

/** Whether the character at a place of the folded page is a dash, and no hyphen. */
export function isDashAt(snapshot: string, { map }: MatchText, place: number): boolean {
  return DASH.test(snapshot.charAt(map[place] ?? -1))
}

export type LineBreak = 'in_word' | 'between_words'

/** How a hyphen or dash ends the line just before a place of the folded page; null when none does. */
export function lineBreakBefore(snapshot: string, { text, map }: MatchText, place: number): LineBreak | null {
  if (text.slice(place - 2, place) !== '- ') return null
  const lineEnd = snapshot.slice(map[place - 2], map[place])
  // An empty line ends more than a line.
  if (lineEnd.split('\n').length !== 2) return null
  const isHyphen = /^[-\u2010]/.test(lineEnd)
  return isHyphen && isLetter(codePointBefore(text, place - 2)) && isLetter(characterAt(text, place))
    ? 'in_word'
    : 'between_words'
}

/** The whole character that ends just before `at`; empty at the start. */
export function codePointBefore(text: string, at: number): string {
  const pair = characterAt(text, at - 2)
  return pair.length === 2 ? pair : text.charAt(at - 1)
}

function characterAt(text: string, at: number): string {
  const codePoint = text.codePointAt(at)
  return codePoint === undefined ? '' : String.fromCodePoint(codePoint)
}

/** A letter of a script that does not set words apart. */
function isUnspaced(character: string): boolean {
  return isCjk(character.codePointAt(0) ?? 0) || (THAI_OR_KHMER.test(character) && !isNumber(character))
}

function isWordPart(character: string): boolean {
  return /[\p{L}\p{N}\p{M}]/u.test(character) && !isUnspaced(character)
}

function isLetter(character: string): boolean {
  return /\p{L}/u.test(character) && !isUnspaced(character)
}

function isNumber(character: string): boolean {
  return /\p{N}/u.test(character)
}
