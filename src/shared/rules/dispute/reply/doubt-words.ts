/**
 * What the small line under disputed words says, each seat behind its name. No word of ours stands there, so that it reads
 * well in any language.
 */
import { LINE_MARK } from '../../../markdown/marks'
import { inOneParagraph, withoutTags } from '../../../markdown/quoting'
import type { ShownEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { citingRemark } from '../../claim-ids'
import type { DisputedPlace, Voices } from './disputed-places'
import { newWords } from './edited-sentences'

/** Of the sentence so many letters are told before what is new, and of the whole so many. */
const BEFORE_MAX = 100
const WORDS_MAX = 400

const IS_ENDED = /[.!?…:;。！？：；][*~)）"”’“‘」]*$/u

/**
 * What the reviewer would do otherwise, and why. Under its careful version only why; where both versions could do harm, why
 * each of them says what it says, and what to do for whoever has gone by the old one.
 */
export function viewsOn(
  version: VersionState,
  words: string,
  { matter, kind, told }: DisputedPlace,
  { author, reviewer, idOf }: Voices,
  isChinese: boolean,
): string[] {
  const why = (reason = '') => inOneParagraph(citingRemark(version, reason, idOf))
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
  const [colon, blank, stop] = isChinese ? ['：', '', '。'] : [': ', ' ', '.']
  return views.flatMap(([speaker, ...said]) => {
    const sentences = said.filter(Boolean).map((each) => (IS_ENDED.test(each) ? each : each + stop))
    return sentences.length > 0 ? speaker + colon + withoutTags(sentences.join(blank)) : []
  })
}

/**
 * The changed sentence as the reviewer would write it. Where something else in it changes too, only the new words: it would
 * seem to say what it has itself put right.
 */
export function wishedWords(wished: ShownEdit, edits: readonly ShownEdit[]): string {
  const { passage, text, around = ['', ''] } = wished
  const own = sentenceOf(wished)
  const isAlone = !edits.some((other) => {
    const words = other === wished ? '' : sentenceOf(other)
    return words !== '' && (own.includes(words) || words.includes(own))
  })
  const edit = { passage: inOneLine(passage), text: inOneLine(text) }
  const words = newWords({ edits: [edit], gaps: isAlone ? around : ['', ''] }, BEFORE_MAX, WORDS_MAX)
  // Of a sentence that would go, only the reason is told.
  return words.startsWith('~~') ? '' : words
}

/** Items that were not sentences are parted all the same. */
function inOneLine(words: string): string {
  if (!words.includes('\n')) return words
  const lines = words.split('\n').map((line) => line.replace(LINE_MARK, '').trim())
  return lines
    .filter(Boolean)
    .join('; ')
    .replace(/(?<=[.!?:;,。！？：；，]); /g, ' ')
}

/** With the words around a change; empty where it has no place. */
function sentenceOf({ passage, around }: ShownEdit): string {
  return around ? around.join(passage) : ''
}
