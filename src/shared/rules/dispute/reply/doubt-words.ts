/**
 * What the small line under disputed words says: the name of an AI, then its own words. The program adds no word, so that the
 * line reads well in any language.
 */
import { LINE_MARK } from '../../../markdown/marks'
import { inOneParagraph, withoutTags } from '../../../markdown/quoting'
import type { ShownEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { citingRemark } from '../../claim-ids'
import type { DisputedPlace, Speakers } from './disputed-places'
import { newWords } from './edited-sentences'

/** How many letters of the sentence are told before what is new in it, and how many in all. */
const BEFORE_MAX = 100
const WORDS_MAX = 400

const IS_ENDED = /[.!?…:;。！？：；][*~)）"”’“‘」]*$/u

/**
 * What the reviewer would write there, and why.
 * - If its version is read as the careful one: only why.
 * - If the reviewer has given its version up, and the author is not sure: why the author is not.
 * - If both versions could do harm: why each AI says what it says, and what a user has to do who has gone by the old words.
 */
export function viewsOn(
  version: VersionState,
  words: string,
  { matter, kind, told }: DisputedPlace,
  { author, reviewer, idOf }: Speakers,
  isChinese: boolean,
): string[] {
  const why = (reason = '') => inOneParagraph(citingRemark(version, reason, idOf))
  // The reviewer has given its version up, and the author is not sure of its own.
  if (matter.held === 'passage') {
    const reason = why(matter.word?.reason)
    return reason && told === 'view' ? [lineOf(author, [reason], isChinese)] : []
  }
  const isHarmful = matter.word?.isTextRisky === true
  const views: readonly (readonly [speaker: string, ...said: string[]])[] = [
    [author, isHarmful ? why(matter.word?.reason) : ''],
    [
      reviewer,
      isHarmful || kind === 'careful' ? '' : words,
      told === 'view' ? why(matter.reason) : '',
      isHarmful ? why(matter.news ?? '') : '',
    ],
  ]
  return views.flatMap(([speaker, ...said]) => {
    const sentences = said.filter(Boolean)
    return sentences.length > 0 ? lineOf(speaker, sentences, isChinese) : []
  })
}

function lineOf(speaker: string, sentences: readonly string[], isChinese: boolean): string {
  const [colon, blank, stop] = isChinese ? ['：', '', '。'] : [': ', ' ', '.']
  const ended = sentences.map((each) => (IS_ENDED.test(each) ? each : each + stop))
  return speaker + colon + withoutTags(ended.join(blank))
}

/**
 * The changed sentence as the reviewer would write it. If another change is made in the same sentence, only the new words:
 * else the reviewer would seem to say what it has put right itself.
 */
export function reviewersWords(wished: ShownEdit, edits: readonly ShownEdit[]): string {
  const { passage, text, around = ['', ''] } = wished
  const own = sentenceOf(wished)
  const isAlone = !edits.some((other) => {
    const words = other === wished ? '' : sentenceOf(other)
    return words !== '' && (own.includes(words) || words.includes(own))
  })
  const edit = { passage: inOneLine(passage), text: inOneLine(text) }
  const words = newWords({ edits: [edit], gaps: isAlone ? around : ['', ''] }, BEFORE_MAX, WORDS_MAX)
  // If the reviewer would leave the sentence out, only its reason is told.
  return words.startsWith('~~') ? '' : words
}

/** The lines of a list are joined with a sign between them. */
function inOneLine(words: string): string {
  if (!words.includes('\n')) return words
  const lines = words.split('\n').map((line) => line.replace(LINE_MARK, '').trim())
  return lines
    .filter(Boolean)
    .join('; ')
    .replace(/(?<=[.!?:;,。！？：；，]); /g, ' ')
}

/** The sentence in which a change stands; empty where it has no place. */
function sentenceOf({ passage, around }: ShownEdit): string {
  return around ? around.join(passage) : ''
}
