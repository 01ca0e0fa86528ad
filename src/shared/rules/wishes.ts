/** What a change that is not in a reply asks for, in words that can be quoted beside or below it. */
import type { AnswerEdit } from '../question/checks'
import { withoutAddresses } from '../web-addresses'
import { cutDown } from './corrections/cut-down'
import { withoutCellEnds, withoutMarks } from './corrections/marks'
import type { ChangePoint } from './points'

export type Wish = {
  readonly kind: 'wouldAdd' | 'wouldDrop' | 'wouldWrite'
  readonly passage: string
  readonly text: string
}

/** Of a change, and of what would follow from it further on, unless that stands beside its passage. */
export function wishesOf({ edit, consequences }: ChangePoint): readonly [Wish, ...Wish[]] {
  const further = consequences.filter(({ kind, text }) => kind === 'below' && text.trim() !== '')
  return [wishOf(edit), ...further.map(wishOf)]
}

function wishOf({ passage, text }: AnswerEdit): Wish {
  const { start, end, fresh } = cutDown(passage, text)
  const isAddition = passage === '' || start === end
  const kind = text.trim() === '' ? 'wouldDrop' : isAddition ? 'wouldAdd' : 'wouldWrite'
  return { kind, passage: quotable(passage), text: quotable(kind === 'wouldAdd' ? fresh : text) }
}

const QUOTED_MAX = 160

/** The first line, without marks. An address that did not enter the reply is not repeated: it may be a trap. */
export function quotable(words: string): string {
  const [line = ''] = words.trim().split('\n', 1)
  const plain = withoutMarks(withoutCellEnds(withoutAddresses(line)))
  const isCut = plain.length > QUOTED_MAX
  const shown = isCut ? plain.slice(0, QUOTED_MAX).replace(/\s+\S*$/, '') : plain.replace(/[.。]$/, '')
  return isCut || line !== words.trim() ? `${shown}…` : shown
}
