/** The words for a web source and for the statements that seats drew from one. */
import { ownValue } from '../../../shared/own-value'
import type { SeatIdentity } from '../../../shared/question/identity'
import type { QuoteMatchStatus, SourceRecord, SupportVerdict } from '../../../shared/question/sources'
import type { StatementContribution, StatementOrigin } from '../../../shared/question/statements'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { citeText } from '../../selectors/links'
import { CITATION_TEXTS } from '../bundles/sources'
import type { Translate } from '../i18n'

const ADDRESS_REFUSAL_KEYS = Object.freeze({
  ip_loopback: 'refusalLoopback',
  ip_link_local: 'refusalLinkLocal',
  ip_private: 'refusalPrivate',
} as const)

type SeatNamer = (slot: SeatSlot, identity?: SeatIdentity) => string

/** The text of "http_error" takes the record's HTTP status as `status`. */
export function fetchStatusKey({ status, refusal }: Pick<SourceRecord, 'status' | 'refusal'>) {
  const byProxy = status === 'blocked' && refusal === 'proxy_fake_ip'
  return `sources.fetch.${byProxy ? 'blocked_proxy_fake_ip' : status}` as const
}

export function quoteStatusKey(status: QuoteMatchStatus) {
  return `sources.quote.${status}` as const
}

export function supportKey(verdict?: SupportVerdict | null) {
  return `sources.support.${verdict ?? 'unjudged'}` as const
}

/** Why the safety rules refused an address; null where there is nothing to add to "refused". */
export function refusalText(t: Translate, refusal: string | undefined): string | null {
  const key = ownValue(ADDRESS_REFUSAL_KEYS, refusal ?? '')
  return key === undefined ? null : t(`chat.source.${key}`)
}

export function statementReason(t: Translate, reason: string): string {
  return t(`chat.cq.reason.${isStatementReason(reason) ? reason : 'invalid_statement'}`)
}

function isStatementReason(reason: string): reason is keyof typeof CITATION_TEXTS.cq.reason {
  return Object.hasOwn(CITATION_TEXTS.cq.reason, reason)
}

/** Where an adopted statement came from: three lines for each statement that was united into it. */
export function sourceOriginText(t: Translate, origin: StatementOrigin, name: SeatNamer): string[] {
  const original = originalsText(origin, name) || t('chat.cq.noOriginal')
  const contributions: readonly StatementContribution[] = origin.contributions?.length
    ? origin.contributions
    : [{ ...origin, text: '' }]
  return contributions.flatMap((each) => {
    const author = name(each.author, each.authorIdentity)
    const confirmer = name(each.confirmer, each.confirmerIdentity)
    const sources = each.sourceIds.map(citeText).join(' ')
    return [
      t('chat.cq.origin', { sources, author, confirmer, original }),
      `${each.statementId}: ${each.text}`,
      `${t('chat.cq.confirm')}: ${confirmer}: ${each.reason}`,
    ]
  })
}

function originalsText({ originals, originalText }: StatementOrigin, name: SeatNamer): string | null {
  if (originals === undefined) return originalText
  return originals.map(({ claimId, owner, text }) => `${claimId} · ${name(owner)}: ${text}`).join('\n')
}
