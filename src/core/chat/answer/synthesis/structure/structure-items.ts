/**
 * Builds the items of a structured synthesis from a seat's reply. What the reply claims about an item is held
 * against what the host knows: who proposed it, what it rests on, and whether it is a fact.
 */
import type { z } from 'zod'
import type {
  ItemHead,
  ItemOrigin,
  StructureDisagreement,
  StructureInsight,
  StructureProposal,
  StructureStep,
  TopPick,
} from '../../../../../shared/question/answer/deep-structure'
import type { CheckedClaim } from '../../../../../shared/question/checks'
import type { Diagnostic } from '../../../../../shared/question/diagnostic'
import type { SeatSlot } from '../../../../../shared/question/vocabulary'
import { claimNature } from '../../../../../shared/rules/claim-nature'
import type {
  disagreementReplySchema,
  insightReplySchema,
  proposalReplySchema,
  stepReplySchema,
} from '../../../../seats/reply/structure'
import { DEPTH_LIMITS } from '../../depth-limits'
import { carriesAnItem, carriesAStance, locateQuotes, type SeatQuote } from '../seat-quotes'
import { citedSources, claimOwners, correctedClaims, knownClaims } from '../synthesis-checks'
import type { SynthesisContext } from '../synthesis-context'

type InsightReply = z.output<typeof insightReplySchema>
/**
 * The reply's references to other items are left out here and in `StepReply`, because the caller
 * resolves them to ids first and hands those to the builder.
 */
type ProposalReply = Omit<z.output<typeof proposalReplySchema>, 'disagreements'>
type DisagreementReply = z.output<typeof disagreementReplySchema>
type StanceReply = DisagreementReply['stances'][number]
type StepReply = Omit<z.output<typeof stepReplySchema>, 'proposals'>
type HeadReply = Omit<InsightReply, 'title' | 'text' | 'nature'>

/** What the builders know of the version and of the reply they read. */
export type ItemScope = {
  readonly organizer: SeatSlot
  /**
   * The builders append to this shared list, so the order in which they are called is the order of
   * the notes.
   */
  readonly diagnostics: Diagnostic[]
  readonly citable: ReadonlySet<string>
  /** The owner of each checked claim. */
  readonly owners: ReadonlyMap<string, SeatSlot>
  /** The claims that make a fact of what rests on them. */
  readonly factClaims: ReadonlySet<string>
  /**
   * The claims that an item may say it corrects.
   */
  readonly corrected: ReadonlySet<string>
  /** Whether a quote of the reply stands in the seat's first answer. */
  readonly isInAnswer: (quote: SeatQuote) => boolean
  /** Whether a quote of the reply stands in the seat's first answer or its cross-check. */
  readonly isInWords: (quote: SeatQuote) => boolean
}

/** `reply` is the whole structure or patch that the items come from. */
export function itemScope(
  reply: {
    readonly insights: readonly HeadReply[]
    readonly proposals: readonly HeadReply[]
    readonly risks: readonly HeadReply[]
    readonly disagreements: readonly DisagreementReply[]
  },
  organizer: SeatSlot,
  checked: readonly CheckedClaim[],
  context: SynthesisContext,
  diagnostics: Diagnostic[],
): ItemScope {
  // All quotes are gathered first so that each seat's text is searched once for the whole reply.
  // The two lookups know only the quotes collected here and answer false for others, so the
  // builders must be given items of this same reply. Quotes on who proposed an item are held
  // against the first answers, stances against the wider `seatWords`.
  const items = [...reply.insights, ...reply.proposals, ...reply.risks]
  const seatQuotes = items.flatMap((item) => item.seatQuotes)
  const stances = reply.disagreements.flatMap((item) => item.stances)
  return {
    organizer,
    diagnostics,
    citable: context.citable,
    owners: claimOwners(checked),
    factClaims: new Set(checked.filter(isStandingFact).map(({ claim }) => claim.claimId)),
    corrected: correctedClaims(checked),
    isInAnswer: locateQuotes(seatQuotes, context.seatAnswers),
    isInWords: locateQuotes(stances, context.seatWords),
  }
}

/**
 * A claim of a factual kind stops counting once it is disputed, unsupported or replaced by another
 * claim. An item that rests on nothing else then becomes a view.
 */
function isStandingFact({ claim, mark, replacedBy }: CheckedClaim): boolean {
  const isOpen = mark === 'disputed' || mark === 'unsupported'
  return claimNature(claim.kind) === 'fact' && !isOpen && replacedBy === undefined
}

/**
 * The head has to be built first: `natureOf` decides by the claims and sources that are left in
 * it, so an unknown source cannot make an insight a fact.
 */
export function buildInsight(item: InsightReply, id: string, scope: ItemScope): StructureInsight {
  const head = headOf(item, id, [item.title, item.text], scope)
  return { ...head, title: item.title.trim(), text: item.text.trim(), nature: natureOf(item, head, scope) }
}

/** A risk is written like an insight. */
export const buildRisk = buildInsight

/**
 * `disagreementIds` must already be resolved, since nothing here checks them. The optional parts
 * become empty strings for the search for cites, and null in the result when they are blank.
 */
export function buildProposal(
  item: ProposalReply,
  id: string,
  scope: ItemScope,
  disagreementIds: readonly string[],
): StructureProposal {
  const { name, summary, how, cost, precedent, firstStep } = item
  const texts = [name, summary, how, cost ?? '', precedent ?? '', firstStep ?? '']
  return {
    ...headOf(item, id, texts, scope),
    name: name.trim(),
    summary: summary.trim(),
    how: how.trim(),
    cost: trimmedOrNull(cost),
    precedent: trimmedOrNull(precedent),
    firstStep: trimmedOrNull(firstStep),
    disagreementIds,
  }
}

/**
 * A weak disagreement is still built: a quote that is not found or a missing seat leads to a note,
 * not to a refusal.
 */
export function buildDisagreement(
  item: DisagreementReply,
  id: string,
  scope: ItemScope,
): StructureDisagreement {
  const { organizer, diagnostics, citable, owners } = scope
  // One stance for each seat, the first that it was given; later ones of the same seat are
  // dropped.
  const ofEachSeat = new Map<SeatSlot, StanceReply>()
  for (const stance of item.stances) {
    if (!ofEachSeat.has(stance.slot)) ofEachSeat.set(stance.slot, stance)
  }
  const stances = [...ofEachSeat.values()].map((stance) => {
    const { slot, label } = stance
    // The quote must be both long enough and present in the seat's words. If it fails, the stance
    // stays with `verbatim` false, so a reader of the structure can tell it from a proven one.
    const verbatim = carriesAStance(stance.quote) && scope.isInWords(stance)
    if (!verbatim) note(scope, 'synthesis_quote_not_verbatim', `${id}: ${slot}`)
    return { slot, label: label.trim(), quote: stance.quote.trim(), verbatim }
  })
  // The note tells seats apart from stances: two stances that are both of seat A give `seats A; 2
  // stances given`, and an empty list gives `seats none; 0 stances given`.
  if (stances.length < 2) {
    const seats = stances.map(({ slot }) => slot).join('') || 'none'
    const detail = `${id}: seats ${seats}; ${item.stances.length} stances given`
    note(scope, 'synthesis_stances_incomplete', detail)
  }
  const texts = [item.question, item.settledBy, ...stances.map(({ quote }) => quote)]
  return {
    id,
    question: item.question.trim(),
    topic: trimmedOrNull(item.topic),
    stances,
    settledBy: item.settledBy.trim(),
    claimIds: knownClaims(new Set(item.claimIds), owners, organizer, diagnostics),
    sourceIds: citedSources(item.sourceIds, texts, citable, organizer, diagnostics),
  }
}

/**
 * `proposalIds` must already be resolved. Cites count in `when` as well as in the text.
 */
export function buildStep(
  item: StepReply,
  id: string,
  scope: ItemScope,
  proposalIds: readonly string[],
): StructureStep {
  const { organizer, diagnostics, citable } = scope
  return {
    id,
    when: item.when.trim(),
    text: item.text.trim(),
    proposalIds,
    sourceIds: citedSources(item.sourceIds, [item.when, item.text], citable, organizer, diagnostics),
  }
}

/**
 * The first picks are the ones kept, so the caller should drop invalid picks before this call;
 * otherwise they would take up places.
 */
export function capTopThree(picks: readonly TopPick[], scope: ItemScope): readonly TopPick[] {
  const max = DEPTH_LIMITS.topThreeMax
  if (picks.length <= max) return picks
  note(scope, 'synthesis_ref_invalid', `topThree: ${picks.length}; kept ${max}`)
  return picks.slice(0, max)
}

/** The ids at the given positions, which count from 1. `field` names what refers to them. */
export function refs(
  positions: readonly number[],
  ids: readonly string[],
  field: string,
  scope: ItemScope,
): string[] {
  // Position 0 and positions past the end both read undefined and are noted. With two ids,
  // position 3 gives `3 of 2`.
  const referred = positions.flatMap((position) => {
    const id = ids[position - 1]
    if (id !== undefined) return [id]
    note(scope, 'synthesis_ref_invalid', `${field}: ${position} of ${ids.length}`)
    return []
  })
  // Repeats are removed only after the lookup, so a valid position given twice yields one id,
  // while a wrong one given twice is noted twice.
  return [...new Set(referred)]
}

/** What insights, proposals and risks have in common. `texts` are all that the seat wrote in the item. */
function headOf(item: HeadReply, id: string, texts: readonly string[], scope: ItemScope): ItemHead {
  // The order matters: the known claims and the proven quotes are worked out first, because the
  // origin is decided from them. What the reply declares is then corrected to what they show.
  const { organizer, diagnostics, citable, owners, corrected } = scope
  const claimIds = knownClaims(new Set(item.claimIds), owners, organizer, diagnostics)
  const quotes = seatQuotesOf(item.seatQuotes, id, scope)
  // Without a declared origin the evidence alone decides, just as for `both`, and the result is
  // not noted as a correction.
  const origin = originOf(item.origin ?? 'both', claimIds, quotes, scope)
  if (item.origin !== undefined && origin !== item.origin) {
    note(scope, 'synthesis_origin_corrected', `${id}: ${item.origin} -> ${origin}`)
  }
  // A merge note is kept only on an item that ends up as a synthesis, whatever origin the reply
  // gave it.
  const mergeNote = origin === 'synthesis' ? trimmedOrNull(item.mergeNote) : null
  // Quotes of a seat that is not the origin are dropped. An item of origin A keeps only the quotes
  // of A, and a synthesis keeps none.
  const seatQuotes = quotes.filter(({ slot }) => origin === 'both' || origin === slot)
  return {
    id,
    origin,
    claimIds,
    sourceIds: citedSources(item.sourceIds, texts, citable, organizer, diagnostics),
    correctionOf: [...new Set(item.correctionOf)].filter((id) => corrected.has(id)),
    ...(mergeNote === null ? {} : { mergeNote }),
    ...(seatQuotes.length === 0 ? {} : { seatQuotes }),
  }
}

/** The offered quotes that show who proposed the item, each once. */
function seatQuotesOf(offered: readonly SeatQuote[], id: string, scope: ItemScope): SeatQuote[] {
  // The key holds the seat and the trimmed quote, so the same words from both seats count for
  // both.
  const kept = new Map<string, SeatQuote>()
  for (const { slot, quote } of offered) {
    const trimmed = { slot, quote: quote.trim() }
    if (carriesAnItem(quote) && scope.isInAnswer(trimmed)) kept.set(`${slot}${trimmed.quote}`, trimmed)
    else note(scope, 'synthesis_quote_not_verbatim', `${id}: origin ${slot}`)
  }
  return [...kept.values()]
}

/** Who proposed the item, as far as the seats' claims and quotes show it. */
function originOf(
  declared: ItemOrigin,
  claimIds: readonly string[],
  quotes: readonly SeatQuote[],
  { owners }: ItemScope,
): ItemOrigin {
  // Either kind of evidence is enough for a seat: a proven quote, or a claim that it owns.
  const shown = new Set([
    ...quotes.map(({ slot }) => slot),
    ...claimIds.flatMap((claimId) => owners.get(claimId) ?? []),
  ])
  // A declared `synthesis` stands even if the evidence points to a seat. `both` shrinks to what is
  // shown: A and B give `both`, A alone gives `A`, nothing gives `synthesis`. A single seat that
  // is not shown becomes `synthesis` and never the other seat.
  switch (declared) {
    case 'synthesis':
      return declared
    case 'both': {
      const [first, second] = shown
      return second === undefined ? (first ?? 'synthesis') : 'both'
    }
    case 'A':
    case 'B':
      return shown.has(declared) ? declared : 'synthesis'
  }
}

/**
 * A declared view is never raised to a fact. Otherwise one known source or one standing factual
 * claim is enough for a fact. Without such ground the item is a view, and that is noted only when
 * the reply had called it a fact.
 */
function natureOf(item: InsightReply, head: ItemHead, scope: ItemScope): StructureInsight['nature'] {
  if (item.nature === 'view') return 'view'
  const hasGround = head.sourceIds.length > 0 || head.claimIds.some((id) => scope.factClaims.has(id))
  if (hasGround) return 'fact'
  if (item.nature === 'fact') note(scope, 'synthesis_fact_unsourced', head.id)
  return 'view'
}

/**
 * The `||` is needed in place of `??`, since a blank text trims to an empty string and must also
 * become null.
 */
function trimmedOrNull(text: string | null): string | null {
  return text?.trim() || null
}

/**
 * Each note is booked on the organizer, even when its detail speaks of the other seat.
 */
export function note({ diagnostics, organizer }: ItemScope, code: string, detail: string): void {
  diagnostics.push({ code, slot: organizer, detail })
}
