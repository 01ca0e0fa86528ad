/** What the other seat holds against a seat's reply: against all of it, and each change that is not in it. */
import { foldSpace } from '../../../shared/basics/fold-space'
import type { AuthorsWord, ShownEdit } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot, type SeatSlot } from '../../../shared/question/vocabulary'
import { cutDown } from '../../../shared/rules/corrections/cut-down'
import { withoutCellEnds, withoutMarks } from '../../../shared/rules/corrections/marks'
import { IN_TEXT } from '../../../shared/rules/edits'
import { BARE_URL, ENTITY_LINK } from '../../selectors/sources/links'
import type { Translate } from '../../texts/i18n'
import { correctionNotes } from '../bodies/row-notes'
import { seatProduct, templateSeatName } from './seats'
import type { ChosenVerdict } from './verdict'

/** Below one of two replies, which stand as they were written. */
export function objectionsTo(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  verdict: ChosenVerdict,
): string[] {
  // The other reply says in full what the changes would say.
  const reasons = changesBelow(t, view, version, verdict, (_, reviewer) => reviewer)
  return reasons.length > 0 ? reasons : objectionToAll(t, view, version, verdict.slot)
}

export function objectionToAll(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  slot: SeatSlot,
): string[] {
  const check = version.conclusionChecks?.[slot]
  if (!check?.finding || check.mark === 'agreed') return []
  const { checkableReason, proposedCorrection } = check.finding
  const reviewer = templateSeatName(view, version, otherSlot(slot), 'check')
  return [`${reviewer}${t('chat.colon')}${checkableReason}`, ...correctionNotes(t, proposedCorrection)]
}

/** Each change that the reply's author did not agree to, or that found no place, with the reasons of both. */
export function changesBelow(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  { slot, edits }: ChosenVerdict,
  headOf = (edit: ShownEdit, reviewer: string) => wishText(t, edit, reviewer),
): string[] {
  const author = seatProduct(view, version, slot)
  const reviewer = seatProduct(view, version, otherSlot(slot), 'check')
  const said = new Set<string>()
  const isNew = (reason: string) => {
    const words = foldSpace(reason).toLowerCase()
    const known = words === '' || said.has(words)
    said.add(words)
    return !known
  }
  return edits
    .filter(({ kind }) => !IN_TEXT.has(kind))
    .flatMap((edit) => {
      const head = headOf(edit, reviewer)
      const reason = edit.reason.trim() || (head === reviewer ? quotable(edit.text) : '')
      const told = isNew(reason) ? head + t('chat.colon') + reason : head
      if (told === reviewer) return []
      const reply = authorsReply(t, author, edit.word, isNew)
      if (reply === '') return told
      if (told === head) return told + t('chat.semicolon') + reply
      const [stop = ''] = STOP.exec(told) ?? []
      return `${told} ${reply}${STOP.test(reply) ? '' : stop}`
    })
}

const STOP = /[.。]$/

/** Empty where the author has not spoken. A reason that is said already is not said again. */
export function authorsReply(
  t: Translate,
  author: string,
  word: AuthorsWord | undefined,
  isNew: (reason: string) => boolean = (reason) => reason !== '',
): string {
  // Whoever was not heard in time counts as unsure, but never said so.
  if (word === undefined || (word.right === 'unsure' && word.reason === '')) return ''
  const said = t(`chat.reply.${WORD_KEYS[word.right]}`, { author })
  return word.right !== 'text' && isNew(word.reason) ? said + t('chat.colon') + word.reason : said
}

const WORD_KEYS = Object.freeze({
  passage: 'disagrees',
  text: 'agrees',
  unsure: 'unsure',
} as const satisfies Record<AuthorsWord['right'], string>)

function wishText(t: Translate, { passage, text }: ShownEdit, reviewer: string): string {
  const { start, end, fresh } = cutDown(passage, text)
  if (text.trim() === '') return t('chat.reply.wouldDrop', { reviewer, passage: quotable(passage) })
  const isAddition = start === end
  if (isAddition || passage === '') return t('chat.reply.wouldAdd', { reviewer, text: quotable(fresh) })
  return t('chat.reply.wouldWrite', { reviewer, text: quotable(text), passage: quotable(passage) })
}

const QUOTED_MAX = 160

/** The first line, without marks. An address that did not enter the reply is not repeated: it may be a trap. */
export function quotable(words: string): string {
  const [line = ''] = words.trim().split('\n', 1)
  const plain = withoutMarks(withoutCellEnds(line.replace(ENTITY_LINK, '$1')))
  const isCut = plain.length > QUOTED_MAX
  const shown = isCut ? plain.slice(0, QUOTED_MAX).replace(/\s+\S*$/, '') : plain.replace(/[.。]$/, '')
  const quoted = isCut || line !== words.trim() ? `${shown}…` : shown
  return quoted.replace(BARE_URL, '[…]')
}
