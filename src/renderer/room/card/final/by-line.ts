/** The line above an answer that says how it came about, and how far it was checked. */
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import { reviewOfText, standsAsWritten } from '../../../../shared/rules/deep-answer'
import { templateSeatName } from '../../../answer/model/seats'
import { adoptedStatements, isClaimless } from '../../../selectors/version'
import type { Translate } from '../../../texts/i18n'
import { claimWord } from '../../../texts/labels/checks'

export function byLine(t: Translate, view: QuestionView, version: VersionState): string {
  const { answer } = version
  if (answer === null) return ''
  if (answer.tier === 'single') {
    return t('chat.by.single', { seat: templateSeatName(view, version, answer.organizer, 'answer') })
  }

  if (isClaimless(version)) return t('chat.tier.quick')
  if (standsAsWritten(version.answer)) return t('chat.by.deepUnorganised')
  const org = templateSeatName(view, version, answer.organizer, 'organize')
  if (answer.tier === 'quick') {
    const claim = claimWord(t, version)
    const confirmed = adoptedStatements(version).length
    if (confirmed > 0) return t('chat.cq.by', { n: confirmed, claim, org })
    return answer.planUsed === 'organizer'
      ? t('chat.by.quick', { claim, org })
      : t('chat.by.quickHostDefault', { claim })
  }

  switch (reviewOfText(version, answer)) {
    case 'approved': {
      const rev = templateSeatName(view, version, answer.reviewer, 'review')
      return t('chat.by.deep', { org, rev, n: new Set(answer.citedSourceIds).size })
    }
    case 'open_items':
      return t('chat.by.deepOpen', { org, n: answer.reservations.length })
    default:
      return t('chat.by.deepMissing', { org })
  }
}
