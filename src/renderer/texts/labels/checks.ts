/** The words for what the checks came to: marks, verdicts, findings, reservations, and the reasons for a change. */
import { ownValue } from '../../../shared/basics/own-value'
import type { CheckFinding, CheckVerdict, ClaimMark } from '../../../shared/question/checks'
import type { UserMessage } from '../../../shared/question/snapshot'
import type { VersionState } from '../../../shared/question/version-state'
import { itemText } from '../../../shared/rules/deep-answer'
import { allJudged } from '../../selectors/version'
import type { Translate } from '../i18n'

const MARK_KEYS = Object.freeze({
  agreed: 'agreed',
  one_sided: 'oneSided',
  conditional: 'conditional',
  unsupported: 'unsupported',
  disputed: 'disputed',
} as const satisfies Record<ClaimMark, string>)

const VERDICT_KEYS = Object.freeze({
  supported: 'supported',
  incorrect: 'incorrect',
  unsupported: 'unsupported',
  conditional: 'conditional',
  not_checked: 'notChecked',
} as const satisfies Record<CheckVerdict, string>)

const ISSUE_KEYS = Object.freeze({
  calculation: 'calculation',
  fact: 'fact',
  premise: 'premise',
  missing_condition: 'missingCondition',
  scope: 'scope',
  evidence: 'evidence',
} as const)

/** `owner` names the seat that made the claim. */
export function markLabel(t: Translate, mark: ClaimMark, owner: string): string {
  const key = ownValue(MARK_KEYS, mark)
  return key === undefined ? '' : t(`chat.mark.${key}`, { seat: owner })
}

const STAND_KEYS = Object.freeze({
  agreed: 'chat.tpl.agrees',
  one_sided: 'chat.tpl.unjudged',
  conditional: 'chat.tpl.agreesOnCondition',
  unsupported: 'chat.tpl.doubts',
  disputed: 'chat.tpl.disagrees',
} as const satisfies Record<ClaimMark, string>)

/** What the other seat makes of a claim or a conclusion, to stand behind its name. */
export function standText(t: Translate, mark: ClaimMark): string {
  return t(STAND_KEYS[mark])
}

export function verdictText(
  t: Translate,
  verdict: CheckVerdict | null | undefined,
  reviewer: string,
): string {
  return t(`chat.pop.verdict.${ownValue(VERDICT_KEYS, verdict ?? '') ?? 'none'}`, { seat: reviewer })
}

/** What the claims of an answer are called as a whole. */
export function claimWord(t: Translate, version: VersionState): string {
  return t(`chat.by.claim.${allJudged(version) ? 'checked' : 'unchecked'}`)
}

/** Of a finding that the answer has settled, only what it was about: there is nothing left to verify. */
export function findingHead(t: Translate, { summary, issueType }: CheckFinding, settled = false): string {
  if (settled) return summary ?? ''
  if (summary) return t('chat.finding.head', { summary })
  return t(`chat.finding.issue.${ownValue(ISSUE_KEYS, issueType ?? '') ?? 'other'}`)
}

/** A reservation is stored behind a code for its kind. Whatever that is, its words are an objection. */
export function reservationText(t: Translate, reservation: string, reviewer: string): string {
  const text = itemText(reservation)
  return text === reservation ? text : t('chat.deep.objects', { reviewer, text })
}

/** Seats name the user's messages by their ids, which the user never sees. */
export function userMessageWords(t: Translate, additions: readonly UserMessage[], text: string): string {
  return text.replace(/\bu\d{1,3}\b/g, (id) => {
    const place = additions.findIndex((message) => message.id === id)
    return place < 0 ? id : t('chat.change.userMessage', { n: place + 1 })
  })
}
