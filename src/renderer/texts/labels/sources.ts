/** The words for a web source and for the statements that seats drew from one. */
import { ownValue } from '../../../shared/basics/own-value'
import type { SeatIdentity } from '../../../shared/question/identity'
import type { QuoteMatchStatus, SourceRecord } from '../../../shared/question/sources'
import type {
  StatementContribution,
  StatementDecision,
  StatementOrigin,
} from '../../../shared/question/statements'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { citeText } from '../../selectors/sources/links'
import { citedAddress, hostOf } from '../../selectors/sources/source-addresses'
import { listedSources, type SourceItem } from '../../selectors/sources/source-items'
import type { ShownVerdict } from '../../selectors/sources/source-tones'
import { CITATION_TEXTS } from '../bundles/sources'
import type { Translate } from '../i18n'
import { dotted } from './dotted'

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

export function fetchStatusText(t: Translate, record: SourceRecord): string {
  return t(fetchStatusKey(record), { status: record.httpStatus ?? '' })
}

/** How the fetch ended, and for an address that the safety rules refused, which kind of address it was. */
export function fetchOutcomeText(t: Translate, record: SourceRecord): string {
  const refusal = record.status === 'blocked' ? refusalText(t, record.refusal) : null
  return dotted(t, [fetchStatusText(t, record), refusal])
}

export function quoteStatusKey(status: QuoteMatchStatus) {
  return `sources.quote.${status}` as const
}

export function supportKey(verdict?: ShownVerdict | null) {
  return `sources.support.${verdict ?? 'unjudged'}` as const
}

/** Why the safety rules refused an address; null where there is nothing to add to "refused". */
export function refusalText(t: Translate, refusal: string | undefined): string | null {
  const key = ownValue(ADDRESS_REFUSAL_KEYS, refusal ?? '')
  return key === undefined ? null : t(`chat.source.${key}`)
}

/** Why the version's facts were not checked on the web; null when they could be. */
export function noWebText(t: Translate, view: QuestionView, { snapshot }: VersionState): string | null {
  if (snapshot.web === 'off') return t('sources.notice.network_disabled')
  // The network may be back by the next message.
  const sources = view.sources.filter(({ record }) => record.registeredAtVersion === snapshot.questionVersion)
  const isOffline = listedSources({ sources }).some(({ record }) => record.status === 'offline')
  return isOffline ? t('sources.notice.offline') : null
}

/** What the program says of a source: the site it was read from comes first, then who brought it in. */
export function sourceSub(t: Translate, item: SourceItem, nameOf: (slot: SeatSlot) => string): string {
  return dotted(t, [
    hostOf(citedAddress(item.source.record)),
    item.userWritten && t('chat.source.userWritten'),
    namedByText(t, item, nameOf),
    item.used === false && t('chat.source.unused'),
  ])
}

function namedByText(
  t: Translate,
  { citedBy, proposedBy }: SourceItem,
  nameOf: (slot: SeatSlot) => string,
): string | null {
  const [citing] = citedBy
  const [proposing] = proposedBy
  if (citedBy.length > 1) return t('chat.source.citedBoth')
  if (citing !== undefined) return t('chat.source.citedBy', { seat: nameOf(citing) })
  return proposing === undefined ? null : t('chat.source.proposedBy', { seat: nameOf(proposing) })
}

export function statementReason(t: Translate, reason: string): string {
  return t(`chat.cq.reason.${isStatementReason(reason) ? reason : 'invalid_statement'}`)
}

/** Why a statement was not adopted, with the confirmer's words; null for one that was. */
export function notAdoptedText(t: Translate, { reason, confirmation }: StatementDecision): string | null {
  if (reason === null) return null
  const confirmerWords = confirmation?.reason ? t('chat.colon') + confirmation.reason : ''
  return t('chat.cq.notAdopted', { reason: statementReason(t, reason) + confirmerWords })
}

function isStatementReason(reason: string): reason is keyof typeof CITATION_TEXTS.cq.reason {
  return Object.hasOwn(CITATION_TEXTS.cq.reason, reason)
}

/** Where an adopted statement came from: three lines for each statement that was united into it. */
export function sourceOriginText(t: Translate, origin: StatementOrigin, name: SeatNamer): string[] {
  const original = originalsText(t, origin, name) || t('chat.cq.noOriginal')
  const contributions: readonly StatementContribution[] = origin.contributions?.length
    ? origin.contributions
    : [{ ...origin, text: '' }]
  return contributions.flatMap((each) => {
    const author = name(each.author, each.authorIdentity)
    const confirmer = name(each.confirmer, each.confirmerIdentity)
    const sources = each.sourceIds.map(citeText).join(' ')
    return [
      t('chat.cq.origin', { sources, author, confirmer, original }),
      ...(each.text === '' ? [] : [each.text]),
      [t('chat.cq.confirm'), confirmer, each.reason].join(t('chat.colon')),
    ]
  })
}

function originalsText(
  t: Translate,
  { originals, originalText }: StatementOrigin,
  name: SeatNamer,
): string | null {
  if (originals === undefined) return originalText
  return originals.map(({ owner, text }) => name(owner) + t('chat.colon') + text).join('\n')
}
