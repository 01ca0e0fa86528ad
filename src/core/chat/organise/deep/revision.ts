/** Reads the organiser's revision of a synthesis: a patch of its structure or its paragraphs, or a whole new one. */
import { isRecord } from '../../../../shared/basics/is-record'
import type {
  DeepSynthesis,
  SynthesisParagraph,
  SynthesisReview,
  SynthesisRevision,
} from '../../../../shared/question/answer/deep-synthesis'
import type { CheckedClaim } from '../../../../shared/question/checks'
import type { Diagnostic } from '../../../../shared/question/diagnostic'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import { keptOf } from '../../../../shared/rules/deep-answer'
import { invalidPatch } from '../../../seats/reply/invalid-reply'
import { readReply } from '../../../seats/reply/read-reply'
import { isStructurePatch } from '../../../seats/reply/reply-shape'
import { keptReplySchema, revisionPatchSeatSchema } from '../../../seats/reply/revise'
import { summaryText } from '../../answer/summary'
import { newsOf, patchedNews } from '../../answer/synthesis/news'
import { checkParagraph, joinParagraphs } from '../../answer/synthesis/paragraph-synthesis'
import { applyStructurePatch } from '../../answer/synthesis/structure/structure-patch'
import { differ, structureRevision } from '../../answer/synthesis/structure/structure-revision'
import { parseSynthesis } from '../../answer/synthesis/structured-synthesis'
import {
  checkedDecision,
  citedSources,
  claimOwners,
  correctedClaims,
  unfetchedLinksOf,
} from '../../answer/synthesis/synthesis-checks'
import type { RevisionOutcome, SynthesisContext } from '../../answer/synthesis/synthesis-context'
import { sameContent, synthesisHash } from '../../answer/synthesis/synthesis-hash'

/**
 * The outcome holds either a synthesis or the reason why the reply is unusable. The diagnostics
 * stand beside it, so a refusal can carry them too.
 */
type RevisionReading = { outcome: RevisionOutcome; diagnostics: Diagnostic[] }

/** The reply's own keys tell its form, whichever form was asked for. Never throws. */
export function parseRevision(
  reply: unknown,
  organizer: SeatSlot,
  questionVersion: number,
  checked: readonly CheckedClaim[],
  context: SynthesisContext,
  reviewed: DeepSynthesis,
): RevisionReading {
  // Both patch forms are tried before the whole synthesis. A reply that has a patch's keys but
  // faulty contents is therefore refused as a patch and is not read again as a whole one.
  if (isStructurePatch(reply)) return applyStructurePatch(reply, organizer, checked, context, reviewed)
  if (isPatch(reply)) return applyPatch(reply, organizer, checked, context, reviewed)
  const read = parseSynthesis(reply, organizer, questionVersion, checked, context)
  const { diagnostics } = read
  if (read.synthesis === null) return refused('invalid: no usable patch or whole synthesis', diagnostics)
  // The reviewed news comes first in the spread, so news in the reply replaces it and a reply
  // without any keeps it.
  const synthesis = { ...newsOf(reviewed), ...read.synthesis }
  const revision = wholeRevision(reviewed, synthesis)
  return { outcome: { synthesis: { ...synthesis, ...(revision && { revision }) } }, diagnostics }
}

/** With the organiser's reasons against the review. They are reviewed too, even where the text is as it was. */
export function withReasons(
  revised: DeepSynthesis,
  reviewed: DeepSynthesis,
  review: SynthesisReview,
  reply: unknown,
): DeepSynthesis {
  // Reasons that do not fit the schema count as none given; they do not cost the organiser its
  // revision.
  const kept = keptOf(review, keptReplySchema.safeParse(reply).data?.kept)
  // A patch that changes nothing returns the reviewed object itself, whose revision, if any, tells
  // of an earlier change. Comparing the synthesis with itself gives a fresh record without
  // changes, to which the reasons can be attached. The review loop recognises its second look by
  // these reasons.
  const revision = revised === reviewed ? wholeRevision(reviewed, reviewed) : revised.revision
  return kept.length === 0 || !revision ? revised : { ...revised, revision: { ...revision, kept } }
}

/** None for a synthesis that is one text: it has no parts to name. */
function wholeRevision(reviewed: DeepSynthesis, revised: DeepSynthesis): SynthesisRevision | null {
  // The empty map stands for a reply that names no reason for each part, so every changed
  // paragraph is listed with an empty one.
  if (revised.structure !== undefined) return structureRevision(reviewed, revised, new Map())
  return revised.paragraphs?.length ? revisionOf(reviewed, revised, new Map()) : null
}

/**
 * Looks at the key alone. Whether its value can be used is for applyPatch to decide, which can
 * then say what is wrong with it.
 */
export function isPatch(reply: unknown): boolean {
  return isRecord(reply) && 'changedParagraphs' in reply
}

/** Replaces the paragraphs that the patch names and keeps the others. One faulty entry refuses the whole patch. */
export function applyPatch(
  reply: unknown,
  organizer: SeatSlot,
  checked: readonly CheckedClaim[],
  context: SynthesisContext,
  reviewed: DeepSynthesis,
): RevisionReading {
  const read = readReply(revisionPatchSeatSchema, reply)
  if (!read.success) return refused(invalidPatch(read.issues))
  const { changedParagraphs } = read.data
  // The schema sees only the reply; this check needs the reviewed synthesis as well. It comes
  // before any paragraph is built, so a refused patch leaves nothing half applied.
  const fault = patchFault(changedParagraphs, reviewed)
  if (fault !== null) return refused(fault)

  // One list is handed to each of the checks below, so it tells of the paragraphs, the decision,
  // the links and the summary together.
  const diagnostics: Diagnostic[] = []
  const { citable } = context
  const known = claimOwners(checked)
  const corrected = correctedClaims(checked)
  const before = reviewed.paragraphs ?? []
  // Entries count from 1 and the array from 0, so index 1 replaces position 0. Taking the first
  // match is enough, since patchFault has refused duplicates. The number and order of the
  // paragraphs stay as they were.
  const paragraphs = before.map((kept, position) => {
    const changed = changedParagraphs.find(({ index }) => index === position + 1)
    return changed ? checkParagraph(changed, known, citable, organizer, diagnostics, corrected) : kept
  })
  // The lists for the whole synthesis follow the ids of its paragraphs before and after the patch,
  // by the same rule for claims and sources.
  const carry = (listed: readonly string[], field: 'claimIds' | 'sourceIds') => {
    const idsOf = (paragraph: SynthesisParagraph) => paragraph[field]
    return carried(listed, before.map(idsOf), paragraphs.map(idsOf))
  }

  const text = joinParagraphs(paragraphs)
  // A patch that gives no usable decision or no summary keeps the reviewed one, so leaving a field
  // out never removes it.
  const decisionConditions =
    checkedDecision(read.data.decisionConditions, context, organizer, diagnostics) ??
    reviewed.decisionConditions
  const summary = read.data.summary ?? reviewed.summary
  // The links are worked out again from the whole text, kept paragraphs included, since a patch
  // may add or drop any of them.
  const modelProvidedLinks = unfetchedLinksOf(
    text,
    decisionConditions,
    context,
    organizer,
    diagnostics,
    summary,
  )
  // Sources cited in the summary appear in no paragraph's list, so they are collected here and
  // joined to the others below.
  const citedInSummary = summary
    ? citedSources([], [summaryText(summary)], citable, organizer, diagnostics)
    : []
  // Built field by field and not spread from the reviewed synthesis, so an earlier revision record
  // does not come along. The equivalent claims are cloned, so the two versions share no arrays
  // there.
  const revised: DeepSynthesis = {
    questionVersion: reviewed.questionVersion,
    text,
    decisionConditions,
    ...(summary && { summary }),
    ...patchedNews(reply, reviewed),
    usedClaimIds: carry(reviewed.usedClaimIds, 'claimIds'),
    citeSourceIds: [...new Set([...carry(reviewed.citeSourceIds, 'sourceIds'), ...citedInSummary])],
    modelProvidedLinks,
    paragraphs,
    ...(reviewed.equivalentClaims && { equivalentClaims: structuredClone(reviewed.equivalentClaims) }),
  }
  // Returns the same object, not an equal one: withReasons tells an unchanged text by identity.
  // The diagnostics go with the discarded copy.
  if (sameContent(reviewed, revised)) return { outcome: { synthesis: reviewed }, diagnostics: [] }
  const reasons = new Map(changedParagraphs.map(({ index, reason }) => [index, reason]))
  return {
    outcome: { synthesis: { ...revised, revision: revisionOf(reviewed, revised, reasons) } },
    diagnostics,
  }
}

/** Why the entries cannot be applied to the synthesis, or null when they can. */
function patchFault(
  entries: readonly { readonly index: number; readonly text: string }[],
  reviewed: DeepSynthesis,
): string | null {
  // Comes before the paragraph count, so a structured synthesis is refused for its form, even when
  // the patch is empty.
  if (reviewed.structure !== undefined)
    return 'structured: a paragraph patch cannot change a structured synthesis'
  const count = reviewed.paragraphs?.length ?? 0
  if (count === 0) return 'no_paragraphs: the reviewed synthesis is one text'
  const named = new Set<number>()
  for (const { index, text } of entries) {
    // With two paragraphs, 1 and 2 are accepted, while 0 and 3 give "out_of_range: 0 of 2" and
    // "out_of_range: 3 of 2".
    if (index < 1 || index > count) return `out_of_range: ${index} of ${count}`
    if (named.has(index)) return `duplicate: ${index}`
    // Blank text is no way to delete a paragraph; it refuses the patch.
    if (text.trim() === '') return `empty_text: ${index}`
    named.add(index)
  }
  return null
}

function refused(unusable: string, diagnostics: Diagnostic[] = []): RevisionReading {
  return { outcome: { unusable }, diagnostics }
}

/** A list of ids after a patch: what only the old paragraphs named leaves it, what the new ones name joins it. */
export function carried(
  listed: readonly string[],
  oldParagraphs: readonly (readonly string[])[],
  newParagraphs: readonly (readonly string[])[],
): string[] {
  const before = new Set(oldParagraphs.flat())
  const after = new Set(newParagraphs.flat())
  // An id stays if no old paragraph named it or a new one still does. With a, b and c listed, old
  // paragraphs naming a and b, and new ones naming a and d, b leaves and the result is a, c, d.
  // Kept ids hold their order, and new ones follow without duplicates.
  return [...new Set([...listed.filter((id) => !before.has(id) || after.has(id)), ...after])]
}

/** What changed in a synthesis in paragraphs. `reasons` are the organiser's own, by position from 1. */
export function revisionOf(
  reviewed: DeepSynthesis,
  revised: DeepSynthesis,
  reasons: ReadonlyMap<number, string>,
): SynthesisRevision {
  // Texts are compared by position, not matched up. If X is put before A and B, all three
  // positions count as changed: X against A, A against B, and B against nothing.
  const paragraphs = (revised.paragraphs ?? []).flatMap(({ text }, position) => {
    const index = position + 1
    return text === reviewed.paragraphs?.[position]?.text ? [] : [{ index, reason: reasons.get(index) ?? '' }]
  })
  // The hash ties the record to the exact synthesis that was revised. The summary is mentioned
  // only if either version has one, and the news only if it changed.
  return {
    of: synthesisHash(reviewed),
    paragraphs,
    ...((reviewed.summary ?? revised.summary) && { summary: differ(reviewed.summary, revised.summary) }),
    decisionConditions: differ(reviewed.decisionConditions, revised.decisionConditions),
    ...(reviewed.news !== revised.news && { news: true }),
  }
}
