/** What the pages put right or add, told below replies that nobody organised: their own words stay as they were. */
import type { AnswerClaim } from '../../../shared/question/answer/first-answer'
import type { VersionState } from '../../../shared/question/version-state'
import { adoptedStatements } from '../../selectors/version'
import type { Translate } from '../../texts/i18n'

export function putRightLines(t: Translate, version: VersionState): string[] {
  const { answer } = version
  const { replyFrom = null } = answer?.tier === 'deep' ? answer : {}
  if (replyFrom === null) return []
  return adoptedStatements(version).map(({ claim, source }) => {
    const text = withCites(claim)
    const old = source?.originals?.find(({ owner }) => replyFrom.includes(owner))?.text
    return old === undefined ? t('chat.reply.fromPage', { text }) : t('chat.reply.putRight', { text, old })
  })
}

export function withCites({ text, evidenceIds }: AnswerClaim): string {
  return [text, ...evidenceIds.map((id) => `[${id}]`)].join(' ')
}
