/** What is unsettled about a reply that stands alone, in words, since nobody need open anything to learn of a doubt. */
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { SEAT_SLOTS } from '../../../shared/question/vocabulary'
import { isReviewed, standsAsWritten } from '../../../shared/rules/deep-answer'
import { pointsBelow } from '../../../shared/rules/dispute'
import { closedUserPages } from '../../selectors/sources/reading'
import { isAnalysisClipped, landedSlots } from '../../selectors/version'
import type { Translate } from '../../texts/i18n'
import { noWebText } from '../../texts/labels/sources'
import { pointLines } from './objections'
import { heldPoints } from './verdict'

/** Without `warn` it is a limit of the answer rather than a doubt about something in it. */
export type Doubt = {
  readonly text: string
  readonly warn: boolean
  /** It quotes the other reply, which can be opened whole. */
  readonly isRival?: boolean
}

export function doubtsOf(t: Translate, view: QuestionView, version: VersionState): Doubt[] {
  const { answer, notices } = version
  const points = isReviewed(answer) ? [] : pointsBelow(heldPoints(view, version))
  const hasRival = points[0]?.kind === 'rival'
  const isUnmerged = standsAsWritten(answer) && landedSlots(version).length > 1
  const isClipped = answer?.tier === 'single' && isAnalysisClipped(version, answer.organizer)
  return [
    ...pointLines(t, view, version, points).map((text, place) => ({
      text,
      warn: true,
      isRival: hasRival && place === 0,
    })),
    ...(isUnmerged ? [{ text: t('chat.reply.notMerged'), warn: false }] : []),
    ...(isClipped ? [{ text: t('chat.detail.single.clipped'), warn: false }] : []),
    ...webLimits(t, view, version).map((text) => ({ text, warn: false })),
    ...(notices.includes('source_text_trimmed') ? [{ text: t('chat.reply.trimmed'), warn: false }] : []),
  ]
}

/** If a page that the user named was not opened, the line about that page tells already that the web was off. */
function webLimits(t: Translate, view: QuestionView, version: VersionState): string[] {
  const n = closedUserPages(view, version).length
  if (n > 0) return [t('chat.reply.notOpened', { n })]
  const web = needsWeb(version) ? noWebText(t, view, version) : null
  return web === null ? [] : [web]
}

/** A letter or a sum needs no page. */
function needsWeb({ initial }: VersionState): boolean {
  return SEAT_SLOTS.some((slot) =>
    initial[slot]?.claims.some(({ kind, evidenceIds }) => kind === 'fact' && evidenceIds.length === 0),
  )
}
