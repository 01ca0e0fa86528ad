/** Tells a change as it reads in its sentence. Of the marks only those of code stay, in which every sign counts. */
import { sentenceAround } from '../basics/sentences'
import { LINE_MARK } from './marks'
import { type Change, type Placed, versionsOf } from './placing'
import { endsInCode, withoutCellEnds } from './quoting'
import { plainWords } from './sheet'

/** Joined, the words before the passage, the passage and the words behind it are the sentence. */
type Sentence = Change & { readonly around: readonly [before: string, behind: string] }

export function inSentence(place: Placed): Sentence {
  const { sheet, whole } = place
  const [passage, text] = versionsOf(place, whole)
  const left = plainWords(sheet, 0, whole.start)
  const [before, behind] = sentenceAround(left + passage + plainWords(sheet, whole.end), {
    start: left.length,
    end: left.length + passage.length,
  })
  const isInCode = (at: number) =>
    sheet.regions.some(({ kind, start, end }) => kind === 'code' && start < at && at < end)
  /** The sentence may be a line of a block of code, or begin or end within a command. */
  const codeMark = (words: string, at: number) => (endsInCode(words) === isInCode(at) ? '' : '`')
  const first = before.trimStart().replace(LINE_MARK, '')
  const [last = ''] = behind.trimEnd().split('\n', 1)
  const isRow = before.trimStart().startsWith('|') || last.endsWith('|')
  const cells = (words: string) => (isRow ? words.replace(/ ?\| ?/g, ' ') : words)
  const inRow = (words: string) => (isRow && words.includes('|') ? withoutCellEnds(`|${words}|`) : words)
  return {
    passage: inRow(passage),
    text: inRow(text),
    around: [codeMark(first, whole.start) + cells(first), cells(last) + codeMark(last, whole.end)],
  }
}
