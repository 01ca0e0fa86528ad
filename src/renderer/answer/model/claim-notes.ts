/** The small words under a claim or a paragraph: its limits, whose correction it took, who organised it. */
import type { DeepAnswer } from '../../../shared/question/answer/deep-synthesis'
import type { AnswerClaim } from '../../../shared/question/answer/first-answer'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot } from '../../../shared/question/vocabulary'
import { standsAsWritten } from '../../../shared/rules/deep-answer'
import { checkedById } from '../../selectors/version'
import type { Translate } from '../../texts/i18n'
import { templateSeatName } from './seats'

/** A model's way of leaving a field empty, such as not_applicable. */
const BARE_IDENTIFIER = /^[A-Za-z][A-Za-z0-9]*(?:_[A-Za-z0-9]+)+$/

/** The claim's scope and uncertainty, where they say something that its text does not. */
export function claimExtras(claim: Pick<AnswerClaim, 'text' | 'scope' | 'uncertainty'>): string[] {
  return [...new Set([claim.scope, claim.uncertainty])].filter(
    (extra) => extra.trim() !== '' && !BARE_IDENTIFIER.test(extra.trim()) && !claim.text.includes(extra),
  )
}

export function paragraphCorrections(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  { correctionOf = [] }: { readonly correctionOf?: readonly string[] },
): string[] {
  const checked = checkedById(version)
  const texts = correctionOf
    .flatMap((claimId) => checked.get(claimId) ?? [])
    .filter(({ findings }) => findings.some(({ proposedCorrection }) => proposedCorrection !== null))
    .map(({ owner }) =>
      t('chat.tpl.adopted', {
        seat: templateSeatName(view, version, otherSlot(owner), 'check'),
        owner: templateSeatName(view, version, owner),
      }),
    )
  return [...new Set(texts)]
}

/** Who wrote a deep answer, and whether the other seat reviewed this very text. */
export function synthesisLine(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  { organizer, reviewer, review }: DeepAnswer,
): string {
  if (standsAsWritten(version.answer)) return t('chat.by.deepUnorganised')
  return t('chat.tpl.synthesis', {
    owner: templateSeatName(view, version, organizer, 'organize'),
    reviewer: templateSeatName(view, version, reviewer, 'review'),
    status: t(review === 'approved' ? 'chat.tpl.reviewed' : 'chat.tpl.unreviewed'),
  })
}
