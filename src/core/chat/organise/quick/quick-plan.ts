/**
 * The plan of a quick answer: which checked claims are shown, and in which order and groups. The organiser gives
 * it, or the host makes its own.
 */
import type { EquivalentPair, QuickAnswer } from '../../../../shared/question/answer/quick-answer'
import type { CheckedClaim, ClaimMark } from '../../../../shared/question/checks'
import type { Diagnostic } from '../../../../shared/question/diagnostic'
import { SEAT_SLOTS, type SeatSlot } from '../../../../shared/question/vocabulary'
import { isContested } from '../../../../shared/rules/verdicts/check-verdicts'
import { invalidReply } from '../../../seats/reply/invalid-reply'
import { quickGroupsReplySchema, quickPlanReplySchema } from '../../../seats/reply/organize'
import { readReply } from '../../../seats/reply/read-reply'
import { DEPTH_LIMITS } from '../../answer/depth-limits'
import { validateEquivalentClaims } from '../../answer/synthesis/synthesis-checks'

type QuickGroups = NonNullable<QuickAnswer['groups']>

export type QuickPlan = {
  readonly questionVersion: number
  /** No claim stands in two of them. */
  readonly sections: readonly { readonly claimIds: readonly string[] }[]
  /** The contested claims that stay in their sections. */
  readonly keepDisagreements: readonly string[]
  readonly citeSourceIds: readonly string[]
  readonly decisionConditionsFrom: SeatSlot | null
  readonly equivalentClaims: readonly EquivalentPair[]
  /** Only when at least one of them has a title. */
  readonly groups?: QuickGroups
}

const DEFAULT_ORDER: readonly ClaimMark[] = Object.freeze([
  'agreed',
  'conditional',
  'one_sided',
  'unsupported',
  'disputed',
])

/** Nobody checks a title, so it must not be able to state anything: no second line, number, address or citation. */
const UNFIT_TITLE = /\n|\p{Nd}|:\/\/|[wW]{3}\.|\[S/u

/** No plan when the reply does not fit its form or names no checked claim. Never throws. */
export function parseQuickPlan(
  reply: unknown,
  organizer: SeatSlot,
  questionVersion: number,
  checked: readonly CheckedClaim[],
  citable: ReadonlySet<string>,
): { plan: QuickPlan | null; diagnostics: Diagnostic[] } {
  const read = readReply(quickPlanReplySchema, reply)
  if (!read.success) return { plan: null, diagnostics: [invalidReply(organizer, read.issues)] }
  const diagnostics: Diagnostic[] = []
  const known = new Set(checked.map(idOf))
  const among = (allowed: ReadonlySet<string>, code: string) => (id: string) => {
    if (!allowed.has(id)) diagnostics.push({ code, slot: organizer, detail: id })
    return allowed.has(id)
  }
  const isKnown = among(known, 'organizer_unknown_claim')

  const sections = placedOnce(read.data.sections, isKnown)
  if (sections.length === 0) {
    diagnostics.push({
      code: 'organizer_plan_invalid',
      slot: organizer,
      detail: 'no section names a known claim',
    })
    return { plan: null, diagnostics }
  }
  const plan: QuickPlan = {
    questionVersion,
    sections,
    keepDisagreements: read.data.keepDisagreements.filter(isKnown),
    citeSourceIds: read.data.citeSourceIds.filter(among(citable, 'organizer_unknown_source')),
    decisionConditionsFrom: read.data.decisionConditionsFrom,
    equivalentClaims: validateEquivalentClaims(read.data.equivalentClaims, checked, organizer, diagnostics),
  }
  const groups = quickGroups(reply, known, organizer, diagnostics)
  return { plan: { ...plan, ...(groups && { groups }) }, diagnostics }
}

/** The sections with their titles. They are read apart from the plan, so that a faulty title costs no plan. */
export function quickGroups(
  reply: unknown,
  known: ReadonlySet<string>,
  organizer: SeatSlot,
  diagnostics: Diagnostic[],
): QuickGroups | undefined {
  const read = readReply(quickGroupsReplySchema, reply)
  if (!read.success) return undefined
  const titled = read.data.sections.map(({ title: given, claimIds }) => {
    const title = groupTitle(given)
    if (title === null && given?.trim()) {
      diagnostics.push({
        code: 'organizer_title_dropped',
        slot: organizer,
        detail: `${[...given].length} characters`,
      })
    }
    return { title, claimIds }
  })
  const groups = placedOnce(titled, (id) => known.has(id))
  return groups.some((group) => group.title !== null) ? groups : undefined
}

export function groupTitle(given: string | null): string | null {
  const title = given?.trim() ?? ''
  const fits =
    title !== '' && [...title].length <= DEPTH_LIMITS.groupTitleMaxChars && !UNFIT_TITLE.test(title)
  return fits ? title : null
}

/** Each known claim stays where it is first named; a section that keeps none goes. */
function placedOnce<Section extends { readonly claimIds: readonly string[] }>(
  sections: readonly Section[],
  isKnown: (id: string) => boolean,
): Section[] {
  const placed = new Set<string>()
  return sections.flatMap((section) => {
    const claimIds = [...new Set(section.claimIds.filter(isKnown))].filter((id) => !placed.has(id))
    for (const id of claimIds) placed.add(id)
    return claimIds.length === 0 ? [] : [{ ...section, claimIds }]
  })
}

/** The order in which the host shows claims: the essential ones first, and among them the best confirmed. */
function inDefaultOrder(checked: readonly CheckedClaim[]): CheckedClaim[] {
  return [...checked].sort(
    (one, other) =>
      Number(other.claim.essential) - Number(one.claim.essential) ||
      DEFAULT_ORDER.indexOf(one.mark) - DEFAULT_ORDER.indexOf(other.mark) ||
      SEAT_SLOTS.indexOf(one.owner) - SEAT_SLOTS.indexOf(other.owner),
  )
}

/** The host leaves nothing out: one section holds every claim. */
export function hostDefaultPlan(checked: readonly CheckedClaim[], questionVersion: number): QuickPlan {
  const ordered = inDefaultOrder(checked)
  return {
    questionVersion,
    sections: [{ claimIds: ordered.map(idOf) }],
    keepDisagreements: ordered.filter((row) => isContested(row.mark)).map(idOf),
    citeSourceIds: [...new Set(checked.flatMap((row) => row.claim.evidenceIds))],
    decisionConditionsFrom: null,
    equivalentClaims: [],
  }
}

/** Completes a plan that was made before the checks: it also cites the evidence of the claims that it places. */
export function hostQuickPlan(
  plan: QuickPlan,
  checked: readonly CheckedClaim[],
  citable: ReadonlySet<string>,
): QuickPlan {
  const placed = new Set(plan.sections.flatMap((section) => section.claimIds))
  const evidence = checked.filter((row) => placed.has(idOf(row))).flatMap((row) => row.claim.evidenceIds)
  return {
    ...plan,
    citeSourceIds: [...new Set([...plan.citeSourceIds, ...evidence.filter((id) => citable.has(id))])],
  }
}

/**
 * Of two claims that say the same, a plan shows only one. If a check has contested that one since, the other claim is put in
 * front of it.
 */
export function withStandIns(plan: QuickPlan, checked: readonly CheckedClaim[]): QuickPlan {
  const contested = new Set(checked.filter((row) => isContested(row.mark)).map(idOf))
  const placed = new Set(plan.sections.flatMap((section) => section.claimIds))
  const partners = new Map(
    plan.equivalentClaims.flatMap(([a, b]): EquivalentPair[] => [
      [a, b],
      [b, a],
    ]),
  )
  const withPartner = (id: string): string[] => {
    const other = partners.get(id)
    const isMissing = other !== undefined && !contested.has(other) && !placed.has(other)
    return contested.has(id) && isMissing ? [other, id] : [id]
  }
  const completed = <Section extends QuickPlan['sections'][number]>(sections: readonly Section[]) =>
    placedOnce(
      sections.map((section) => ({ ...section, claimIds: section.claimIds.flatMap(withPartner) })),
      () => true,
    )
  const { sections, groups } = plan
  return { ...plan, sections: completed(sections), ...(groups && { groups: completed(groups) }) }
}

function idOf(row: CheckedClaim): string {
  return row.claim.claimId
}
