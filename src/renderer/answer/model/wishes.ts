/** How the other seat would have the reply that is read, in its own words. */
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot } from '../../../shared/question/vocabulary'
import { changedWords } from '../../../shared/rules/dispute/notes/gone-words'
import type { Point } from '../../../shared/rules/dispute/notes/points'
import { bySentence } from '../../../shared/rules/dispute/reply/edited-sentences'
import { beginningOf, wishOf } from '../../../shared/rules/dispute/reply/wishes'
import type { Translate } from '../../texts/i18n'
import { seatProduct } from './seats'

/** Few sentences are cut, and none before what is new in it. */
const BEFORE_MAX = 100

export function wishLines(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  points: readonly Point[],
): string[] {
  const [first] = points
  if (first === undefined) return []
  const reviewer = seatProduct(view, version, otherSlot(first.slot), 'check')
  const rivals = points.flatMap((point) => (point.kind === 'rival' ? beginningOf(point.summary) : []))
  const changes = points.flatMap((point) =>
    point.kind === 'change' ? [point.edit, ...point.consequences] : [],
  )
  return [
    ...rivals.map((text) => t('chat.reply.rival', { reviewer, text })),
    ...bySentence(changes).flatMap((sentence) => {
      const [edit, another] = sentence.edits
      if (edit === undefined) return []
      const { kind, ...words } = wishOf(edit)
      // With one change alone, the other seat would seem to say what the next one replaces.
      return another !== undefined || kind === 'wouldWrite'
        ? t('chat.reply.wouldSay', { reviewer, text: changedWords(sentence, BEFORE_MAX) })
        : t(`chat.reply.${kind}`, { reviewer, ...words })
    }),
  ]
}
