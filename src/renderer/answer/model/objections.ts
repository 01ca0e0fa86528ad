/** What the other seat holds against a seat's reply: against all of it, and each change that is not in it. */
import { foldSpace } from '../../../shared/basics/fold-space'
import type { AuthorsWord, ShownEdit } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot, type SeatSlot } from '../../../shared/question/vocabulary'
import { cutDown } from '../../../shared/rules/corrections/cut-down'
import { withoutMarks } from '../../../shared/rules/corrections/marks'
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
  return [...objectionToAll(t, view, version, verdict.slot), ...changesBelow(t, view, version, verdict)]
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
): string[] {
  const names = {
    author: seatProduct(view, version, slot),
    reviewer: seatProduct(view, version, otherSlot(slot), 'check'),
  }
  const said = new Set<string>()
  const isNew = (reason: string) => {
    const words = foldSpace(reason).toLowerCase()
    const known = words === '' || said.has(words)
    said.add(words)
    return !known
  }
  return edits
    .filter(({ kind }) => !IN_TEXT.has(kind))
    .map((edit) => {
      const { kind, text, reason, word } = edit
      if (kind === 'unplaced') return names.reviewer + t('chat.colon') + (reason.trim() || text)
      const wish = wishText(t, edit, names.reviewer)
      const [told, between] = isNew(reason)
        ? [wish + t('chat.colon') + reason, ' ']
        : [wish, t('chat.semicolon')]
      const reply = word && isNew(word.reason) ? authorsReply(t, names.author, word) : ''
      return reply === '' ? told : told + between + reply
    })
}

/** Empty where the author agrees, or gave no reason. */
export function authorsReply(t: Translate, author: string, { right, reason }: AuthorsWord): string {
  if (right === 'text' || reason === '') return ''
  return t(right === 'unsure' ? 'chat.reply.unsure' : 'chat.reply.disagrees', { author, reason })
}

function wishText(t: Translate, { passage, text }: ShownEdit, reviewer: string): string {
  const { start, end, fresh } = cutDown(passage, text)
  if (text.trim() === '') return t('chat.reply.wouldDrop', { reviewer, passage: quotable(passage) })
  const isAddition = start === end
  if (isAddition || passage === '') return t('chat.reply.wouldAdd', { reviewer, text: quotable(fresh) })
  return t('chat.reply.wouldWrite', { reviewer, text: quotable(text), passage: quotable(passage) })
}

const QUOTED_MAX = 160

/** The first line, without marks. An address that did not enter the reply opens nowhere. */
function quotable(words: string): string {
  const [line = ''] = words.trim().split('\n', 1)
  const plain = withoutMarks(line.replace(ENTITY_LINK, '$1'))
  const isWhole = plain.length <= QUOTED_MAX && line === words.trim()
  return (isWhole ? plain : `${plain.slice(0, QUOTED_MAX).trimEnd()}…`).replace(BARE_URL, '`$&`')
}
