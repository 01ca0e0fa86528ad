/** What the other seat holds against a seat's reply: against all of it, and each change that found no place in it. */
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot, type SeatSlot } from '../../../shared/question/vocabulary'
import { TOLD_BELOW } from '../../../shared/rules/edits'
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
  return [
    ...objectionToAll(t, view, version, verdict.slot),
    ...changesWithoutPlace(t, view, version, verdict),
  ]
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

export function changesWithoutPlace(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  { slot, edits }: ChosenVerdict,
): string[] {
  const reviewer = seatProduct(view, version, otherSlot(slot), 'check')
  return edits
    .filter(({ kind }) => TOLD_BELOW.has(kind))
    .map(({ kind, passage, text, reason, around: [before, behind] = ['', ''] }) => {
      const said = `${reviewer}${t('chat.colon')}${reason.trim() || text}`
      const sentence = (before + passage + behind).trim()
      return kind === 'denied' ? `${t('chat.detail.quote', { text: sentence })} ${said}` : said
    })
}
