/**
 * Strikes the words through that were only taken out of a sentence: "docker system prune -a" would hide that "--volumes"
 * went.
 */
import { cutDown } from '../../../markdown/cut-down'
import { LINE_MARK } from '../../../markdown/marks'
import { endsInCode, shortened } from '../../../markdown/quoting'
import type { ShownEdit } from '../../../question/checks'
import { type EditedSentence, newWords } from '../reply/edited-sentences'

/** A line in the window has two rows. */
const BEFORE_MAX = 40

/** The new words of the sentence, with those that are gone struck through. */
export function changedWords(sentence: EditedSentence, before = BEFORE_MAX): string {
  return struck(newWords({ ...sentence, edits: sentence.edits.map(withGone) }, before)).trim()
}

/** These signs stand around the words that are gone until the rest of the sentence has lost its marks. */
const [GONE, END] = ['\u{e000}', '\u{e001}']

function withGone(edit: ShownEdit): ShownEdit {
  const { passage, text } = edit
  const { start, end, fresh } = cutDown(passage, text)
  const gone = passage.slice(start, end)
  // In code a sign alone can do harm: the "~/" of a command that deletes.
  const isMissed = endsInCode(passage.slice(0, start)) ? /\S/ : /[\p{L}\p{N}]/u
  if (/[\p{L}\p{N}]/u.test(fresh) || !isMissed.test(gone)) return edit
  // A whole line goes with its end, or with that of the one before it.
  const [, ended = '', words = ''] = /^(\n*)([\s\S]*?)\n*$/.exec(gone) ?? []
  const old = start === 0 || ended ? words.replace(LINE_MARK, '') : words
  return { ...edit, text: passage.slice(0, start) + ended + GONE + old + END + fresh + passage.slice(end) }
}

function struck(words: string): string {
  const [first = '', ...rest] = words.split(GONE)
  return rest.reduce((read, piece) => {
    const [gone = '', behind = ''] = piece.split(END)
    const mark = endsInCode(read) ? '`' : ''
    // Between a word and a comma or a bracket the marks would mark nothing.
    const [lead = ''] = /^[\s,;:，；：、]*/.exec(gone) ?? []
    const [end = ''] = /\s*$/.exec(gone) ?? []
    const old = shortened(gone.slice(lead.length), gone.length).replace(/^[(（](.+)[)）]$/, '$1')
    if (old === '') return read + behind
    return `${read}${mark}${lead}~~${mark}${old}${mark}~~${end}${mark}${behind}`.replaceAll('``', '')
  }, first)
}
