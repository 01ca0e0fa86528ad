/** Tells what a revision changed in a structured synthesis. */
import { type DeepStructure, KINDS } from '../../../../../shared/question/answer/deep-structure'
import type { DeepSynthesis, SynthesisRevision } from '../../../../../shared/question/answer/deep-synthesis'
import { synthesisHash } from '../synthesis-hash'

/** `reasons` are the organiser's own, by the id of the item. */
export function structureRevision(
  reviewed: DeepSynthesis,
  revised: DeepSynthesis,
  reasons: ReadonlyMap<string, string>,
): SynthesisRevision {
  return {
    of: synthesisHash(reviewed),
    paragraphs: [],
    summary: differ(reviewed.summary, revised.summary),
    decisionConditions: differ(reviewed.decisionConditions, revised.decisionConditions),
    ...(reviewed.news !== revised.news && { news: true }),
    items:
      reviewed.structure && revised.structure
        ? changedItems(reviewed.structure, revised.structure, reasons)
        : [],
  }
}

/**
 * The list runs in a fixed order: thesis, the items of each of the `KINDS`, sequence, top three. A
 * part outside the kinds is compared whole, and is listed under its own name with an empty reason.
 */
function changedItems(
  reviewed: DeepStructure,
  revised: DeepStructure,
  reasons: ReadonlyMap<string, string>,
): { id: string; reason: string }[] {
  const changedPart = (part: 'thesis' | 'sequence' | 'topThree') =>
    differ(reviewed[part], revised[part]) ? [{ id: part, reason: '' }] : []
  return [
    ...changedPart('thesis'),
    ...KINDS.flatMap((kind) => {
      const before = new Map(reviewed[kind].map((item) => [item.id, item]))
      const after = new Set(revised[kind].map((item) => item.id))
      // An id that was not there before gives undefined, which differs from any item, so new items
      // count as changed. Items are matched by id, so a mere change of place within a kind lists
      // nothing.
      const changed = revised[kind].filter((item) => differ(before.get(item.id), item))
      const removed = reviewed[kind].filter((item) => !after.has(item.id))
      return [
        ...changed.map(({ id }) => ({ id, reason: reasons.get(id) ?? '' })),
        ...removed.map(({ id }) => ({ id, reason: 'removed' })),
      ]
    }),
    ...changedPart('sequence'),
    ...changedPart('topThree'),
  ]
}

/**
 * Compares the JSON forms, so the order of keys counts: `{a, b}` differs from `{b, a}`. Builders
 * must keep one field order, or unchanged items show up as changed. An undefined property equals
 * an absent one.
 */
export function differ(one: unknown, other: unknown): boolean {
  return JSON.stringify(one) !== JSON.stringify(other)
}
