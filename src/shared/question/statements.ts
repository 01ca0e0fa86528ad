/**
 * Facts that a seat states from fetched pages in its cross-check: the records that a statement passes through
 * until it stands in the answer.
 */
import type { SeatIdentity } from './identity'
import type { QuoteKind, QuoteMatch, SupportVerdict } from './sources'
import type { SeatSlot } from './vocabulary'

export type StatementQuote = {
  readonly sourceId: string
  readonly text: string
  /** Always "verbatim" in what a reply gives; a saved statement may say otherwise and is refused. */
  readonly kind: QuoteKind
}

export type SourceStatement = {
  /** The author's slot, ".s", the place in the seat's reply from 1, ".v" and the version. */
  readonly statementId: string
  readonly questionId: string
  readonly questionVersion: number
  readonly author: SeatSlot
  readonly text: string
  /** The other seat's claim that the statement corrects; null for a supplement. */
  readonly replaces: string | null
  readonly quotes: readonly StatementQuote[]
  /** The seat turn that wrote it. */
  readonly producer?: SeatIdentity
}

export type StatementSupport = { readonly sourceId: string; readonly judgement: SupportVerdict }

/** The other seat's verdict on one statement. */
export type StatementConfirmation = {
  readonly statementId: string
  readonly verdict: 'supported' | 'incorrect' | 'unsupported'
  readonly reason: string
  /** A statement of the confirmer's own that says the same. */
  readonly sameAs: string | null
  readonly conflictsWith?: readonly string[]
  /** One row for each page that the statement quotes. */
  readonly sourceSupport?: readonly StatementSupport[]
  /** Claims of the confirmer's own that the statement replaces. */
  readonly supersedes: readonly string[]
  readonly questionId: string
  readonly questionVersion: number
  /** The `statementKey` of the statement as it was sent. */
  readonly statementKey: string
  readonly confirmer: SeatSlot
  /** Milliseconds since the epoch. */
  readonly receivedAt: number
  readonly producer?: SeatIdentity
}

/** Why a statement does not stand in the answer. */
export type StatementRefusal =
  | 'stale_version'
  | 'invalid_statement'
  | 'no_quote'
  | 'target_invalid'
  | 'source_not_fetched'
  | 'quote_paraphrase'
  | 'quote_too_short'
  | 'quote_not_located'
  | 'number_mismatch'
  | 'number_unparsed'
  | 'confirm_missing'
  | 'confirm_rejected'
  | 'conflict'

export type NumberCoverage =
  /** The statement writes no number and no date. */
  'none' | 'ok' | 'mismatch' | 'unparsed'

/** One of several statements that were united because they say the same. */
export type StatementMember = {
  readonly statement: SourceStatement
  readonly confirmation: StatementConfirmation
  readonly quotes: readonly QuoteMatch[]
}

/** The host's decision on one statement. */
export type StatementDecision = {
  readonly statement: SourceStatement
  readonly confirmation: StatementConfirmation | null
  /** The located quotes, in quote order, as far as the check got. */
  readonly quotes: readonly QuoteMatch[]
  readonly numbers: NumberCoverage
  /** Null: accepted. */
  readonly reason: StatementRefusal | null
  /** The statement that this one was united into. */
  readonly mergedInto?: string
  /** On the statement that stands for a union: everything united, itself included. */
  readonly members?: readonly StatementMember[]
}

export type StatementContribution = {
  readonly statementId: string
  readonly author: SeatSlot
  readonly confirmer: SeatSlot
  readonly text: string
  readonly reason: string
  readonly authorIdentity?: SeatIdentity
  readonly confirmerIdentity?: SeatIdentity
  readonly sourceIds: readonly string[]
}

/** Where a checked claim or an item of the answer comes from when an accepted statement made it. */
export type StatementOrigin = {
  readonly statementId: string
  readonly author: SeatSlot
  readonly confirmer: SeatSlot
  /** The confirmer's reason. */
  readonly reason: string
  readonly authorIdentity?: SeatIdentity
  readonly confirmerIdentity?: SeatIdentity
  readonly sourceIds: readonly string[]
  readonly replaces: string | null
  /** The text of the claim that `replaces` names. */
  readonly originalText: string | null
  readonly mergedStatementIds?: readonly string[]
  readonly replacedClaimIds?: readonly string[]
  readonly originals?: readonly {
    readonly claimId: string
    readonly owner: SeatSlot
    readonly text: string
  }[]
  readonly contributions?: readonly StatementContribution[]
}
