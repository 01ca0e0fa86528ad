/** The rules for a version's source statements, and for the origin that an accepted one leaves on a claim. */
import { QUOTE_MATCH_STATUSES } from '../../../../shared/question/sources'
import { isSeatVendor } from '../../../../shared/seats/seat-providers'
import { all, entries, given, ifPresent, inside, items, must, type Rule, unlessNull } from './rules'
import { boolean, is, nullable, number, oneOf, optional, shaped, slot, text, texts } from './values'

/** The version that a record must belong to. */
type Owner = { readonly questionId: unknown; readonly questionVersion: unknown }

export const quoteKind = oneOf('verbatim', 'paraphrase')
export const supportJudgement = oneOf('supports', 'partial', 'not_supported', 'contradicts')

/**
 * The reasons a decision may carry besides null. A word that is not listed here gets the whole
 * file refused with `decision_numbers_reason`, so a new reason must be added here before any file
 * is saved with it.
 */
const statementRefusal = oneOf(
  'no_quote',
  'source_not_fetched',
  'quote_not_located',
  'quote_too_short',
  'quote_paraphrase',
  'number_mismatch',
  'number_unparsed',
  'target_invalid',
  'conflict',
  'confirm_rejected',
  'confirm_missing',
  'stale_version',
  'invalid_statement',
)

/**
 * An absent identity passes, but one that is there must name the slot of the record that holds it,
 * so a statement by one seat cannot carry the identity of the other. `fallback` must be present,
 * if only as null, whereas `access` may be left out. Separate check words tell which part failed.
 */
const identityOf = (owningSlot: unknown): Rule =>
  ifPresent(
    must('identity_shape', {
      slot: is(owningSlot),
      displayName: text,
      requestedModelId: text,
      reportedModelId: text,
      thinking: text,
      cliVersion: text,
      vendor: isSeatVendor,
    }),
    must('identity_fallback', { fallback: nullable(shaped({ from: text, to: text, reason: text })) }),
    must('identity_access', {
      access: optional(
        shaped({
          writesFiles: boolean,
          runsCommands: boolean,
          web: oneOf('none', 'read_only_search'),
          workspace: nullable(text),
        }),
      ),
    }),
  )

/**
 * Quotes as a statement gives them: a source, the text and its kind. `locatedQuotes` below
 * describes the form that a decision holds, with a match status and a place in the source.
 */
const ownQuotes = items(
  'quotes_not_array',
  must('quote_row', { sourceId: text }),
  must('statement_quote_kind', { text, kind: quoteKind }),
)

/**
 * The offsets and the surrounding text may be absent, but `snapshotSha256` must be there, as null
 * if need be. An offset of -1 fails as `quote_offset`, since `number` takes nothing below zero.
 */
const locatedQuotes = items(
  'quotes_not_array',
  must('quote_row', { sourceId: text }),
  must('quote_text', { quote: text, snapshotSha256: nullable(text) }),
  must('quote_status', { status: oneOf(...QUOTE_MATCH_STATUSES) }),
  must('quote_offset', { start: optional(number), end: optional(number) }),
  must('quote_context', { matched: optional(text), before: optional(text), after: optional(text) }),
)

/**
 * The ids must be those of the owning version. If the question's own `questionId` is changed, its
 * statements no longer match and the file fails here with `statement_shape`. The author's slot is
 * tested before the identity is compared with it.
 */
const statement = (owner: Owner): Rule =>
  all(
    must('statement_shape', {
      questionId: is(owner.questionId),
      questionVersion: is(owner.questionVersion),
      statementId: text,
      author: slot,
      text,
      replaces: nullable(text),
    }),
    given(({ author }) => inside({ producer: identityOf(author), quotes: ownQuotes })),
  )

/**
 * `sameAs` must be present and may be null, while `conflictsWith` and `sourceSupport` may be
 * absent altogether. The identity is held against the confirmer, not the author of the statement.
 */
const confirmation = (owner: Owner): Rule =>
  all(
    must('confirmation_shape', {
      questionId: is(owner.questionId),
      questionVersion: is(owner.questionVersion),
      statementId: text,
      statementKey: text,
      reason: text,
      confirmer: slot,
      verdict: oneOf('supported', 'incorrect', 'unsupported'),
      supersedes: texts,
      sameAs: nullable(text),
      receivedAt: number,
    }),
    given(({ confirmer }) => inside({ producer: identityOf(confirmer) })),
    must('confirmation_conflicts', { conflictsWith: optional(texts) }),
    inside({
      sourceSupport: ifPresent(
        items(
          'confirmation_support_not_array',
          must('confirmation_support_row', { sourceId: text, judgement: supportJudgement }),
        ),
      ),
    }),
  )

/**
 * An unconfirmed decision writes `confirmation: null`; leaving the field out is refused with
 * `confirmation_shape`. The members of a merged decision are stricter, as each needs a full
 * confirmation. The empty shape in `decision_member_row` only asks that the member be a record
 * before its parts are looked at.
 */
const decision = (owner: Owner): Rule =>
  all(
    must('decision_numbers_reason', {
      numbers: oneOf('ok', 'none', 'mismatch', 'unparsed'),
      reason: nullable(statementRefusal),
    }),
    inside({
      statement: statement(owner),
      quotes: locatedQuotes,
      confirmation: unlessNull(confirmation(owner)),
      mergedInto: must('decision_merged_into', optional(text)),
      members: ifPresent(
        items(
          'decision_members',
          must('decision_member_row', {}),
          inside({ statement: statement(owner), confirmation: confirmation(owner), quotes: locatedQuotes }),
        ),
      ),
    }),
  )

/** Looks at a version. */
export const statementState = (owner: Owner): Rule =>
  inside({
    sourceStatements: ifPresent(items('source_items_not_array', statement(owner))),
    sourceConfirmations: ifPresent(items('source_items_not_array', confirmation(owner))),
    sourceDecisions: ifPresent(items('source_items_not_array', decision(owner))),
    sourceConfirmationDone: must('source_confirmation_done', optional(boolean)),
    evidence: ifPresent(
      entries('evidence_not_record', (key) =>
        all(
          must('evidence_proposal', () => slot(key)),
          must('evidence_proposal', { candidateUrls: texts, notes: nullable(text) }),
        ),
      ),
    ),
    synthesisInputKey: must('synthesis_input_key', optional(text)),
  })

/**
 * Shared by an origin and by each of its contributions. Both identities are held against the slots
 * named in that same record, so a contribution may have another author than the origin around it.
 */
const authorAndConfirmer = given(({ author, confirmer }) =>
  inside({ authorIdentity: identityOf(author), confirmerIdentity: identityOf(confirmer) }),
)

/**
 * Absent means that the claim has no such origin. Null is not the same and is refused with
 * `origin_shape`. `replaces` and `originalText` work the other way: they must be written, as null
 * when there is nothing to tell.
 */
export const sourceOrigin = ifPresent(
  must('origin_shape', {
    statementId: text,
    author: slot,
    confirmer: slot,
    reason: text,
    sourceIds: texts,
    replaces: nullable(text),
    originalText: nullable(text),
  }),
  authorAndConfirmer,
  must('origin_ids', { mergedStatementIds: optional(texts), replacedClaimIds: optional(texts) }),
  inside({
    originals: ifPresent(
      items('origin_originals_not_array', must('origin_original_row', { claimId: text, owner: slot, text })),
    ),
    contributions: ifPresent(
      items(
        'origin_contributions_not_array',
        must('origin_contribution_row', {
          statementId: text,
          text,
          reason: text,
          author: slot,
          confirmer: slot,
          sourceIds: texts,
        }),
        authorAndConfirmer,
      ),
    ),
  }),
)
