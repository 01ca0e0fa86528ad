/** Works the accepted source statements into a quick answer that was laid out from the seats' claims. */
import type { QuickAnswer, QuickItem } from '../../../../shared/question/answer/quick-answer'
import type { CheckedClaim } from '../../../../shared/question/checks'
import type { StatementDecision } from '../../../../shared/question/statements'
import { origin, replacedIds, sourceIdsOf, supersededIds } from './accepted-statements'
import { adopted, type ConfirmedDecision, membersOf } from './statement-merge'

/**
 * Supplements stand in front, a correction stands where the claim stood that it corrects, and what a seat gave
 * up in favour of a statement is listed last among the omitted items. Applied again, it repeats nothing.
 */
export function applyQuickSourceStatements(
  answer: QuickAnswer,
  decisions: readonly StatementDecision[],
  checked: readonly CheckedClaim[],
): QuickAnswer {
  const accepted = adopted(decisions).filter(
    (decision) => decision.statement.questionVersion === answer.questionVersion,
  )
  if (accepted.length === 0) return answer

  const changes = changesOf(accepted, checked)
  const { itemOf, replacements, superseded } = changes
  const isGone = (claimId: string) => replacements.has(claimId) || superseded.has(claimId)
  const { sections, shown } = rebuildSections(answer.sections, changes)
  const items = [
    ...answer.sections.flatMap((section) => section.items),
    ...answer.disagreements,
    ...answer.omitted,
  ]
  const givenUp = new Map(
    items
      .filter(({ claimId }) => superseded.has(claimId) && !replacements.has(claimId))
      .map((item) => [item.claimId, item]),
  )
  return {
    ...answer,
    sections,
    disagreements: answer.disagreements.filter((item) => !isGone(item.claimId)),
    omitted: [
      ...answer.omitted.filter(({ claimId }) => !isGone(claimId) && !shown.has(itemOf.get(claimId))),
      ...givenUp.values(),
    ],
    citedSourceIds: [...new Set([...answer.citedSourceIds, ...accepted.flatMap(sourceIdsOf)])],
    ...(answer.equivalentClaims && {
      equivalentClaims: answer.equivalentClaims.filter(([a, b]) => !isGone(a) && !isGone(b)),
    }),
    ...(answer.groups && { groups: regroup(answer.groups, changes, sections) }),
  }
}

type Changes = {
  /** The items of the accepted statements, by their own ids and by those of what they unite. */
  readonly itemOf: ReadonlyMap<string, QuickItem>
  readonly additions: readonly QuickItem[]
  /** By the claim whose place the item takes; the first statement wins a claim. */
  readonly replacements: ReadonlyMap<string, QuickItem>
  readonly superseded: ReadonlySet<string>
}

function changesOf(accepted: readonly ConfirmedDecision[], checked: readonly CheckedClaim[]): Changes {
  const itemOf = new Map<string, QuickItem>()
  const additions: QuickItem[] = []
  const replacements = new Map<string, QuickItem>()
  for (const decision of accepted) {
    const item = itemFor(decision, checked)
    const members = membersOf(decision)
    for (const { statement } of members) itemOf.set(statement.statementId, item)
    if (members.every(({ statement }) => statement.replaces === null)) {
      additions.push(item)
      continue
    }
    for (const claimId of replacedIds(decision, checked)) {
      if (!replacements.has(claimId)) replacements.set(claimId, item)
    }
  }
  const superseded = new Set(accepted.flatMap((decision) => supersededIds(decision, checked)))
  return { itemOf, additions, replacements, superseded }
}

function itemFor(decision: ConfirmedDecision, checked: readonly CheckedClaim[]): QuickItem {
  return {
    claimId: decision.statement.statementId,
    owner: decision.statement.author,
    text: decision.statement.text,
    scope: '',
    uncertainty: '',
    mark: 'agreed',
    evidenceIds: sourceIdsOf(decision),
    qualifier: null,
    dispute: null,
    otherFindings: [],
    source: origin(decision, checked),
  }
}

/** The sections with the statements' items in them, and which of these they show. */
function rebuildSections(sections: QuickAnswer['sections'], changes: Changes) {
  const { itemOf, additions, replacements, superseded } = changes
  // Supplements get a section of their own, so wherever else they stand counts as a repetition.
  const shown = new Set<QuickItem | undefined>(additions)
  const settled = new Set<string>()
  const showOnce = (item: QuickItem) => {
    if (shown.has(item)) return []
    shown.add(item)
    return [item]
  }
  const rebuild = (old: QuickItem): readonly QuickItem[] => {
    const replacement = replacements.get(old.claimId)
    if (replacement !== undefined) settled.add(old.claimId)
    const item = itemOf.get(old.claimId) ?? replacement
    if (item !== undefined) return showOnce(item)
    if (superseded.has(old.claimId)) return []
    if (old.equivalentClaimIds === undefined) return [old]
    const equivalentClaimIds = old.equivalentClaimIds.filter(
      (id) => !replacements.has(id) && !superseded.has(id),
    )
    return [{ ...old, equivalentClaimIds }]
  }
  const rebuilt = sections.map((section) => ({ ...section, items: section.items.flatMap(rebuild) }))

  // A corrected claim that stood in no section, such as a disputed one, has no place to give.
  const unplaced = [...replacements].filter(([claimId]) => !settled.has(claimId)).map(([, item]) => item)
  const front = [...additions].sort(byOwnerThenId).concat(unplaced.flatMap(showOnce))
  return { sections: [{ items: front }, ...rebuilt].filter((section) => section.items.length > 0), shown }
}

function byOwnerThenId(one: QuickItem, other: QuickItem): number {
  if (one.owner !== other.owner) return one.owner < other.owner ? -1 : 1
  return one.claimId < other.claimId ? -1 : 1
}

type QuickGroups = NonNullable<QuickAnswer['groups']>

/**
 * The groups with each replaced claim's statement in its place, and every id only once. What no group had a place for
 * follows at the end: the organiser sorted the claims before there were any statements.
 */
function regroup(
  groups: QuickGroups,
  { replacements, itemOf }: Changes,
  sections: QuickAnswer['sections'],
): QuickGroups {
  const listed = new Set<string>()
  const regrouped = groups.map((group) => {
    const ids = group.claimIds.map((claimId) => replacements.get(claimId)?.claimId ?? claimId)
    const claimIds = [...new Set(ids)].filter((claimId) => !listed.has(claimId))
    for (const claimId of claimIds) listed.add(claimId)
    return { ...group, claimIds }
  })
  const statements = new Set([...itemOf.values()].map(({ claimId }) => claimId))
  const unplaced = sections
    .flatMap(({ items }) => items.map(({ claimId }) => claimId))
    .filter((claimId) => statements.has(claimId) && !listed.has(claimId))
  return [...regrouped, { title: null, claimIds: unplaced }].filter((group) => group.claimIds.length > 0)
}
