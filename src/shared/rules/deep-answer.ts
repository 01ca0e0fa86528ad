/** A deep synthesis as the answer that it makes: of a finished version, and of one that stopped before its last check. */
import { wordsIn } from '../markdown/difference'
import type {
  DeepAnswer,
  DeepSynthesis,
  KeptObjection,
  SynthesisReview,
  SynthesisRevision,
} from '../question/answer/deep-synthesis'
import type { Summary } from '../question/answer/first-answer'
import type { VersionState } from '../question/version-state'
import { otherSlot } from '../question/vocabulary'
import { summaryOf, userNumbering } from './summaries'

/** `review` is one of this very text, or what `keptReview` leaves of the one before. */
export function answerOf(
  synthesis: DeepSynthesis,
  review: SynthesisReview | null,
  {
    organizer,
    reviewer,
    textHash,
    revisions,
  }: Pick<DeepAnswer, 'organizer' | 'reviewer' | 'textHash' | 'revisions'>,
): DeepAnswer {
  const { summary, news, paragraphs, equivalentClaims, structure, revision, ...rest } = synthesis
  const state = reviewState(review)
  const reservations = review === null ? [] : openItems(review)
  const kept = keptAgainst(reservations, revision?.kept)
  return {
    tier: 'deep',
    questionVersion: rest.questionVersion,
    organizer,
    reviewer,
    text: rest.text,
    ...(summary && { summary }),
    ...(news !== undefined && { news }),
    textHash,
    usedClaimIds: rest.usedClaimIds,
    citedSourceIds: rest.citeSourceIds,
    modelProvidedLinks: rest.modelProvidedLinks,
    decisionConditions: rest.decisionConditions,
    approval: state === 'approved' ? { reviewer, textHash } : null,
    reservations,
    ...(kept.length > 0 && { kept }),
    review: state,
    revisions,
    ...(paragraphs && { paragraphs }),
    ...(equivalentClaims && { equivalentClaims }),
    ...(structure && { structure }),
    page: true,
  }
}

/** Whether it is a deep answer that nobody organised, and gives the seats' own replies. */
export function standsAsWritten(answer: VersionState['answer']): boolean {
  return answer?.tier === 'deep' && answer.replyFrom !== undefined
}

/** A deep answer that was written out of both seats' replies. */
export function organisedAnswer(answer: VersionState['answer']): DeepAnswer | null {
  return answer?.tier === 'deep' && !standsAsWritten(answer) ? answer : null
}

/**
 * The conclusion of a deep answer as it is read. A reply that came in paragraphs is its lead and all of them; its points
 * answer what the user had numbered, and else only say the same in short.
 */
export function deepSummary({ snapshot }: VersionState, answer: DeepAnswer): Summary {
  const { page, structure, summary, text } = answer
  if (!page || structure) return summaryOf(answer)
  if (summary === undefined) return { lead: text, points: [] }
  const numbered = userNumbering(snapshot).length > 0 ? summary.points : []
  return { lead: summary.lead, points: [...numbered, { heading: '', text }] }
}

/** What a version without an answer has written of one. */
export function unfinishedAnswer(version: VersionState): DeepAnswer | null {
  const { synthesis, reviews, organizer, revisions, answer } = version
  if (synthesis === null || answer !== null) return null
  const last = reviews.at(-1)
  // A revision names the text that it has replaced, and the last review may be of that one.
  const review = last && last.textHash !== synthesis.revision?.of ? last : keptReview(synthesis, last)
  const textHash = review?.textHash ?? ''
  return answerOf(synthesis, review, { organizer, reviewer: otherSlot(organizer), textHash, revisions })
}

/** What both AIs' replies were made into: also before its last check, and where the version ended without that. */
export function writtenAnswer(version: VersionState): DeepAnswer | null {
  return organisedAnswer(version.answer) ?? unfinishedAnswer(version)
}

/**
 * The objections that the reviewer upheld and the writer still did not follow, where the reply now begins with what is right
 * in both cases. A reviewer that approves of such a reply has not given up its objection.
 */
export function leftOpen({ answer, synthesis, reviews }: VersionState): readonly KeptObjection[] {
  const revision = synthesis?.revision
  const last = reviews.findIndex(({ textHash }) => textHash === revision?.of)
  const review = reviews[last]
  const beginsAnew = revision?.summary || revision?.items?.some(({ id }) => id === 'thesis')
  if (organisedAnswer(answer)?.review !== 'approved' || !review || !beginsAnew) return []
  const before = reviews.slice(0, last).flatMap(openItems).map(itemText)
  const upheld = openItems(review).filter((item) => before.some((each) => beginsWith(itemText(item), each)))
  return keptAgainst(upheld, revision?.kept)
}

/** Whether the other seat has reviewed the very text that is read. Its review says itself what it still objects to there. */
export function isReviewed(answer: VersionState['answer']): boolean {
  return (organisedAnswer(answer)?.review ?? 'missing') !== 'missing'
}

/** The claims that the answer says it used, then those of its paragraphs, each once. */
export function textClaimIds({ usedClaimIds, paragraphs = [] }: DeepAnswer): Set<string> {
  return new Set([...usedClaimIds, ...paragraphs.flatMap(({ claimIds }) => claimIds)])
}

/** The claims that a deep answer gives as the other seat corrected them. */
export function correctedClaimIds({ structure, paragraphs = [] }: DeepAnswer): Set<string> {
  const items = structure ? [...structure.insights, ...structure.proposals, ...structure.risks] : paragraphs
  return new Set(items.flatMap(({ correctionOf = [] }) => correctionOf))
}

/**
 * Of the review that a revision answers, what still stands until the reviewer has spoken again: the objections that the
 * writer gave a reason against, or all of them where it left the text as it was.
 */
export function keptReview(
  { revision }: DeepSynthesis,
  review: SynthesisReview | null | undefined,
): SynthesisReview | null {
  if (!review || revision?.kept === undefined || review.textHash !== revision.of) return null
  if (!changesText(revision)) return review
  const { newFacts, changedConditions, disagreementAsConsensus, depthLost } = review
  const isKept = (item: string) => keptAmong([item], revision.kept).length > 0
  return {
    ...review,
    newFacts: newFacts.filter(isKept),
    changedConditions: changedConditions.filter(isKept),
    disagreementAsConsensus: disagreementAsConsensus.filter(isKept),
    ...(depthLost && { depthLost: depthLost.filter(isKept) }),
  }
}

/** What a review found amiss, as far as a writer gave a reason against it. */
export function keptOf(
  review: SynthesisReview,
  given: readonly KeptObjection[] | undefined,
): readonly KeptObjection[] {
  return keptAmong(openItems(review).map(itemText), given)
}

/** The writer's answers, each to an item as it stands there. */
function keptAgainst(items: readonly string[], given?: readonly KeptObjection[]): readonly KeptObjection[] {
  return items.flatMap((objection) =>
    answersTo(itemText(objection), given).map((answer) => ({ ...answer, objection })),
  )
}

/** The writer's answers to an objection in these very words. What the reviewer has added since, the writer has not seen. */
export function answersTo(objection: string, given: readonly KeptObjection[] = []): readonly KeptObjection[] {
  return given.filter((each) => wordsIn(each.objection) === wordsIn(objection))
}

/** Those of a review's items that a writer gave a reason against. Its reviewer may have added to an item since. */
export function keptAmong(
  items: readonly string[],
  given: readonly KeptObjection[] = [],
): readonly KeptObjection[] {
  return items.flatMap((objection) => {
    const [answer] = given
      .filter((each) => beginsWith(objection, each.objection))
      .sort((one, other) => other.objection.length - one.objection.length)
    const reason = answer?.reason.trim()
    return reason ? { ...answer, objection, reason } : []
  })
}

/** In whole words and figures: a model that copies an item may write other signs. */
function beginsWith(objection: string, beginning: string): boolean {
  const [words, first] = [wordsIn(objection), wordsIn(beginning)]
  const splitsFigure = /\d$/.test(first) && /^ \d/.test(words.slice(first.length))
  return first !== '' && `${words} `.startsWith(`${first} `) && !splitsFigure
}

function changesText(revision: SynthesisRevision): boolean {
  const { paragraphs, items = [], summary, news, decisionConditions } = revision
  return paragraphs.length + items.length > 0 || Boolean(summary || news || decisionConditions)
}

/** The other seat's review of the very text that is read. One of an earlier text counts as missing. */
export function reviewOfText(
  { synthesis, reviews }: VersionState,
  { review }: DeepAnswer,
): DeepAnswer['review'] {
  const revision = synthesis?.revision
  const isOfEarlier = revision !== undefined && reviews.at(-1)?.textHash === revision.of
  return isOfEarlier && changesText(revision) ? 'missing' : review
}

export function reviewIsClean(review: SynthesisReview): boolean {
  return openItems(review).length === 0
}

/** What the reviewer found amiss, each item behind the word for its kind. */
export function openItems(review: SynthesisReview): string[] {
  return [
    ...review.newFacts.map((text) => `new_fact: ${text}`),
    ...review.changedConditions.map((text) => `changed_condition: ${text}`),
    ...review.disagreementAsConsensus.map((text) => `disagreement_as_consensus: ${text}`),
    ...(review.depthLost ?? []).map((text) => `depth_lost: ${text}`),
  ]
}

/** An open item without the word for its kind. */
export function itemText(item: string): string {
  return item.replace(/^[a-z_]+: /, '')
}

function reviewState(review: SynthesisReview | null): DeepAnswer['review'] {
  if (review === null) return 'missing'
  return reviewIsClean(review) ? 'approved' : 'open_items'
}
