/** The rows of a quick answer in the groups that its organiser sorted them into. */
import type { QuickAnswer, QuickItem } from '../../../shared/question/answer/quick-answer'
import type { VersionState } from '../../../shared/question/version-state'
import { type MarkGroupItem, quickAnswerProjection } from '../model/quick-groups'

export type DetailGroup = { readonly title: string | null; readonly rows: readonly MarkGroupItem[] }

/** A row belongs to the first group that names it or its partner. Groups left without rows are dropped. */
export function quickGroupsOf(version: VersionState, answer: QuickAnswer): DetailGroup[] {
  const { answer: projected, canonical } = quickAnswerProjection(version, answer)
  const entries = [
    ...projected.sections.flatMap(({ items }) => items),
    ...projected.disagreements,
    ...projected.omitted,
  ]
  const unplaced = new Map<string, QuickItem>(entries.map((entry) => [entry.claimId, entry]))
  const partners = new Map(
    [...canonical].filter(([id, rowId]) => id !== rowId).map(([id, rowId]) => [rowId, id]),
  )

  const take = (claimId: string): MarkGroupItem[] => {
    const entry = unplaced.get(canonical.get(claimId) ?? claimId)
    if (entry === undefined) return []
    unplaced.delete(entry.claimId)
    return [{ entry, paired: partners.get(entry.claimId) ?? null }]
  }
  return (answer.groups ?? [])
    .map(({ title, claimIds }) => ({ title, rows: claimIds.flatMap(take) }))
    .filter(({ rows }) => rows.length > 0)
}
