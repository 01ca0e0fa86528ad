/** What is said about a claim beside its text. Both quick layouts and the copied text take their words from here. */
import type { QuickItem } from '../../../shared/question/answer/quick-answer'
import type { CheckedClaim, ClaimMark } from '../../../shared/question/checks'
import type { StatementOrigin } from '../../../shared/question/statements'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot, type SeatSlot } from '../../../shared/question/vocabulary'
import { endOf, type MarkGroupItem } from '../../../shared/rules/quick-groups'
import { belowWords } from '../../../shared/rules/summaries'
import { citeText } from '../../selectors/sources/links'
import { fileQuotes } from '../../selectors/sources/located-quotes'
import { checkedById, settledClaims } from '../../selectors/version'
import type { Translate } from '../../texts/i18n'
import { sourceSeatName } from '../../texts/labels/seat-names'
import { notAdoptedText } from '../../texts/labels/sources'
import { claimExtras } from '../model/claim-notes'
import { templateSeatName } from '../model/seats'
import { doubtOnClaim } from '../model/verdict'

/** The checked claims behind a row, and what the row cites for them. */
type RowClaims = {
  readonly own: CheckedClaim | null
  readonly peer: CheckedClaim | null
  readonly claimIds: readonly string[]
  readonly evidenceIds: readonly string[]
}

type Objection = { readonly reason: string; readonly proposedCorrection: string | null }

export function rowClaims(version: VersionState, { entry, paired }: MarkGroupItem): RowClaims {
  const checked = checkedById(version)
  const peer = paired === null ? null : (checked.get(paired) ?? null)
  return {
    own: checked.get(entry.claimId) ?? null,
    peer,
    claimIds: peer === null ? [entry.claimId] : [entry.claimId, peer.claim.claimId],
    evidenceIds: [...entry.evidenceIds, ...(peer?.claim.evidenceIds ?? [])],
  }
}

/** Who said it. A source statement names the model that wrote it, which may have left the seat since. */
export function authorName(
  view: QuestionView,
  version: VersionState,
  { owner, source }: { readonly owner: SeatSlot; readonly source?: StatementOrigin },
): string {
  return source ? sourceSeatName(view, owner, source.authorIdentity) : templateSeatName(view, version, owner)
}

/** The scope and the doubts that the row's claims state of themselves. */
export function rowExtras({ own, peer }: RowClaims): string[] {
  if (own === null) return []
  return [...new Set([...claimExtras(own.claim), ...(peer === null ? [] : claimExtras(peer.claim))])]
}

/** What the claims of a row quote from the user's files, each passage with the name of its file. */
export function quoteNotes(
  t: Translate,
  version: VersionState,
  ...entries: readonly (Pick<CheckedClaim, 'claim'> | null)[]
): string[] {
  const claims = entries.flatMap((entry) => entry?.claim ?? [])
  return fileQuotes(version, claims).map(({ title, text }) => t('chat.quick.fileQuote', { title, text }))
}

/** Where an adopted source statement came from, in one line; no line for any other row. */
export function originNotes(t: Translate, view: QuestionView, { source }: QuickItem): string[] {
  if (source === undefined) return []
  return [
    t('chat.cq.origin', {
      sources: source.sourceIds.map(citeText).join(' '),
      author: sourceSeatName(view, source.author, source.authorIdentity),
      confirmer: sourceSeatName(view, source.confirmer, source.confirmerIdentity),
      original: source.originalText ?? t('chat.cq.supplement'),
    }),
  ]
}

/** What the check held against a row: its condition, the objection, and why a correction from a source is not in its place. */
export function checkNotes(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  entry: QuickItem,
): string[] {
  const { qualifier, dispute } = entry
  const seat = templateSeatName(view, version, otherSlot(entry.owner), 'check')
  const end = endOf(entry, settledClaims(version))
  const isTakenBack = end === 'kept'
  // Nothing is left in the answer that it would correct.
  const objected = dispute && end === 'dropped' ? { ...dispute, proposedCorrection: null } : dispute
  const isHeld = objected && !isTakenBack
  const doubt = isHeld ? doubtOnClaim(view, version, entry.claimId) : undefined
  return [
    ...(isTakenBack ? [t('chat.quick.takenBack', { seat, reason: dispute?.reason ?? qualifier ?? '' })] : []),
    ...(qualifier && !isTakenBack ? [t('chat.quick.condition', { text: qualifier })] : []),
    ...(doubt ? [t('chat.reply.unsure', { author: seat }) + t('chat.colon') + doubt.reason] : []),
    ...(isHeld && !doubt ? objection(t, seat, entry.mark, objected) : []),
    ...refusedCorrections(t, version, entry.claimId),
  ]
}

export function objection(
  t: Translate,
  seat: string,
  mark: ClaimMark,
  { reason, proposedCorrection }: Objection,
): string[] {
  const key = mark === 'unsupported' ? 'chat.quick.unsupportedBy' : 'chat.quick.disputedBy'
  return [t(key, { seat, reason }), ...correctionNotes(t, proposedCorrection)]
}

export function correctionNotes(t: Translate, proposedCorrection: string | null): string[] {
  return proposedCorrection ? [t('chat.quick.correction', { text: belowWords(proposedCorrection) })] : []
}

function refusedCorrections(t: Translate, version: VersionState, claimId: string): string[] {
  return (version.sourceDecisions ?? [])
    .filter(({ statement }) => statement.replaces === claimId)
    .flatMap((decision) => notAdoptedText(t, decision) ?? [])
}
