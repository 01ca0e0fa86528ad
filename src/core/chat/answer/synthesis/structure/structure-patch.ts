/**
 * Applies the organiser's patch to a reviewed structure: rewritten, new and removed items, and parts that are
 * replaced whole. A patch that names something wrong is refused as a whole. What it does not touch is carried over.
 */
import type { z } from 'zod'
import {
  type DeepStructure,
  KINDS,
  type StructureStep,
  type TopPick,
} from '../../../../../shared/question/answer/deep-structure'
import type { DeepSynthesis } from '../../../../../shared/question/answer/deep-synthesis'
import type { CheckedClaim } from '../../../../../shared/question/checks'
import type { Diagnostic } from '../../../../../shared/question/diagnostic'
import type { SeatSlot } from '../../../../../shared/question/vocabulary'
import { invalidPatch } from '../../../../seats/reply/invalid-reply'
import { readReply } from '../../../../seats/reply/read-reply'
import { structurePatchSeatSchema } from '../../../../seats/reply/revise'
import { patchedNews } from '../news'
import { structuredSynthesis, structureIds } from '../structured-synthesis'
import { checkedDecision } from '../synthesis-checks'
import type { RevisionOutcome, SynthesisContext } from '../synthesis-context'
import { sameContent } from '../synthesis-hash'
import { thesisProblems } from '../thesis-problems'
import {
  buildDisagreement,
  buildInsight,
  buildProposal,
  buildRisk,
  buildStep,
  capTopThree,
  type ItemScope,
  itemScope,
  note,
} from './structure-items'
import { structureRevision } from './structure-revision'

type StructurePatch = z.output<typeof structurePatchSeatSchema>

/**
 * Works in three stages: checks that can refuse the patch, the building of a new structure beside
 * the old one, and the comparison of the two. `reviewed` is not changed at any stage, and is
 * itself the result when the patch has no effect.
 */
export function applyStructurePatch(
  reply: unknown,
  organizer: SeatSlot,
  checked: readonly CheckedClaim[],
  context: SynthesisContext,
  reviewed: DeepSynthesis,
): { outcome: RevisionOutcome; diagnostics: Diagnostic[] } {
  if (reviewed.structure === undefined) {
    return refused('no_structure: the reviewed synthesis is not structured')
  }
  const read = readReply(structurePatchSeatSchema, reply)
  if (!read.success) return refused(invalidPatch(read.issues))
  // This must come before the building. `merge` would pass over an unknown id in silence, let the
  // last of two entries for one item win, and remove an item that was also rewritten.
  const misnamed = misnamedItem(read.data, reviewed.structure)
  if (misnamed !== null) return refused(misnamed)

  const diagnostics: Diagnostic[] = []
  // `patchedStructure` fills this while it builds, and `structureRevision` reads it at the end, so
  // the calls must stay in this order.
  const reasons = new Map<string, string>()
  const scope = itemScope(read.data, organizer, checked, context, diagnostics)
  const structure = patchedStructure(reviewed.structure, read.data, scope, reasons)
  // If this gives null, the reviewed conditions are carried over below.
  const decision = checkedDecision(read.data.decisionConditions, context, organizer, diagnostics)
  // What only the old structure rested on leaves the lists; the new one brings its own.
  const old = structureIds(reviewed.structure)
  // If the reviewed lists hold A.c1.v1 and A.c2.v1, and the old structure rested on A.c1.v1, only
  // A.c2.v1 is carried over here. A.c1.v1 returns only if an item of the new structure still rests
  // on it.
  const parts = {
    questionVersion: reviewed.questionVersion,
    usedClaimIds: without(reviewed.usedClaimIds, old.claimIds),
    citeSourceIds: without(reviewed.citeSourceIds, old.sourceIds),
    decisionConditions: decision ?? reviewed.decisionConditions,
    ...(reviewed.equivalentClaims && { equivalentClaims: reviewed.equivalentClaims }),
    ...patchedNews(reply, reviewed),
  }
  // A copy, taken before `structuredSynthesis` adds its own notes to the same list. If the
  // reviewed synthesis stays, only the notes on the patch are reported, not those on a text that
  // is thrown away.
  const dropped = [...diagnostics]
  const revised = structuredSynthesis(structure, parts, context, organizer, diagnostics)
  if (sameContent(reviewed, revised)) {
    // The organiser may decide to keep the text. But if parts of its patch were dropped, and it gave no reasons for keeping
    // the text, that was not its decision.
    return dropped.length > 0 && read.data.kept.length === 0
      ? refused('empty: the patch changes nothing', dropped)
      : { outcome: { synthesis: reviewed }, diagnostics: dropped }
  }
  // The record of changes is added only after the comparison above, so it plays no part in
  // deciding whether the content changed.
  const revision = structureRevision(reviewed, revised, reasons)
  return { outcome: { synthesis: { ...revised, revision } }, diagnostics }
}

function refused(unusable: string, diagnostics: Diagnostic[] = []) {
  return { outcome: { unusable }, diagnostics }
}

/** Why the ids in a patch cannot be followed, or null when they can. */
function misnamedItem(patch: StructurePatch, structure: DeepStructure): string | null {
  const removed = new Set(patch.removeIds)
  // Only items of the listed kinds can be removed by id. Steps and top picks are replaced as whole
  // lists, so an id like s1 is unknown here.
  const removable = new Set(KINDS.flatMap((kind) => structure[kind].map((item) => item.id)))
  for (const id of removed) if (!removable.has(id)) return `unknown_id: remove ${id}`

  // One set for all kinds, so an item can be changed only once in the whole patch.
  const changed = new Set<string>()
  for (const kind of KINDS) {
    // The id must belong to the kind that it is listed under: i1 among the risks is refused,
    // though i1 exists.
    const ofKind = new Set(structure[kind].map((item) => item.id))
    for (const { id } of patch[kind]) {
      // An entry without an id is a new item, and there is nothing to look up.
      if (id === null) continue
      if (!ofKind.has(id)) return `unknown_id: ${kind} ${id}`
      if (changed.has(id)) return `duplicate: ${id}`
      if (removed.has(id)) return `removed_and_changed: ${id}`
      changed.add(id)
    }
  }
  return null
}

/** The structure after the patch. The organiser's reason for each changed and new item goes to `reasons`. */
function patchedStructure(
  old: DeepStructure,
  patch: StructurePatch,
  scope: ItemScope,
  reasons: Map<string, string>,
): DeepStructure {
  const removed = new Set(patch.removeIds)

  // Gives the old items in their old order, rewritten ones in their old place, and new ones at the
  // end. An item that the patch does not name is passed on as it is and not built again, so it
  // brings no new notes.
  function merge<Item extends { readonly id: string }, Entry extends PatchEntry>(
    letter: string,
    items: readonly Item[],
    entries: readonly Entry[],
    build: (entry: Entry, id: string) => Item,
  ): Item[] {
    // The reason is kept outside the item, under its final id, because new items have no id of
    // their own in the patch.
    const rebuild = (entry: Entry, id: string) => {
      reasons.set(id, entry.reason)
      return build(entry, id)
    }
    // New entries all share the key null and overwrite each other here. That has no effect, as
    // only the ids of old items are looked up; the new ones are taken from `entries` below.
    const changes = new Map(entries.map((entry) => [entry.id, entry]))
    const kept = items.flatMap((item) => {
      if (removed.has(item.id)) return []
      const entry = changes.get(item.id)
      return [entry === undefined ? item : rebuild(entry, item.id)]
    })
    // Counted over the removed ones too: the review and the patch speak of those by their ids.
    const last = items.reduce((highest, { id }) => Math.max(highest, Number(id.slice(1))), 0)
    const added = entries.filter((entry) => entry.id === null)
    // With p1 to p3 in the old structure, two new proposals become p4 and p5. A kind that had no
    // items starts at 1.
    return [...kept, ...added.map((entry, index) => rebuild(entry, `${letter}${last + 1 + index}`))]
  }

  const thesis = patchedThesis(old.thesis, patch.thesis, scope)
  // Disagreements come first because proposals refer to them, and proposals come before the
  // sequence and the top three for the same reason. A reference can thus lead to an item that this
  // very patch adds.
  const disagreements = merge('d', old.disagreements, patch.disagreements, (entry, id) =>
    buildDisagreement(entry, id, scope),
  )
  const disagreementIds = idsOf(disagreements)
  // References that an old proposal loses through a removal go without a note, as they are no
  // mistake of the patch. The copies keep the reviewed proposals unchanged.
  const oldProposals = old.proposals.map((item) => ({
    ...item,
    disagreementIds: item.disagreementIds.filter((id) => disagreementIds.has(id)),
  }))
  const proposals = merge('p', oldProposals, patch.proposals, (entry, id) => {
    // Here the patch itself names the ids, so one that leads nowhere is noted.
    const referred = idRefs(entry.disagreementIds, disagreementIds, `${id}.disagreementIds`, scope)
    return buildProposal(entry, id, scope, referred)
  })
  const proposalIds = idsOf(proposals)
  return {
    thesis,
    insights: merge('i', old.insights, patch.insights, (entry, id) => buildInsight(entry, id, scope)),
    proposals,
    risks: merge('r', old.risks, patch.risks, (entry, id) => buildRisk(entry, id, scope)),
    disagreements,
    sequence: patchedSequence(old.sequence, patch.sequence, proposalIds, scope),
    topThree: patchedTopThree(old.topThree, patch.topThree, proposalIds, scope),
  }
}

/**
 * What `merge` needs of an entry of any kind: a null id marks a new item.
 */
type PatchEntry = { readonly id: string | null; readonly reason: string }

/** A new thesis takes the old one's place only when it is fit to be one. */
function patchedThesis(old: string, given: string | null, scope: ItemScope): string {
  // Null, a blank text and the same thesis again all mean that nothing changes, and none of them
  // is noted.
  const thesis = given?.trim() ?? ''
  if (thesis === '' || thesis === old) return old
  const problems = thesisProblems(thesis).join(', ')
  const oldProblems = thesisProblems(old).join(', ')
  if (problems !== '') {
    note(scope, 'thesis_kept_unfit', `rewrite: ${problems}`)
    return old
  }
  // Replacing one fit thesis by another brings no note; only the repair of an unfit one does.
  if (oldProblems !== '') note(scope, 'thesis_rewritten', `${oldProblems} -> fits`)
  return thesis
}

function patchedSequence(
  old: readonly StructureStep[],
  given: StructurePatch['sequence'],
  proposalIds: ReadonlySet<string>,
  scope: ItemScope,
): StructureStep[] {
  // Null keeps the old steps, less their references to removed proposals. A step stays even if it
  // loses all of them.
  if (given === null) {
    return old.map((step) => ({
      ...step,
      proposalIds: step.proposalIds.filter((id) => proposalIds.has(id)),
    }))
  }
  // A given sequence replaces the old one whole, so its steps are numbered from s1 again.
  return given.map((step, index) => {
    const id = `s${index + 1}`
    return buildStep(step, id, scope, idRefs(step.proposalIds, proposalIds, `${id}.proposalIds`, scope))
  })
}

function patchedTopThree(
  old: readonly TopPick[],
  given: StructurePatch['topThree'],
  proposalIds: ReadonlySet<string>,
  scope: ItemScope,
): readonly TopPick[] {
  // An old pick falls away without a note when its proposal was removed.
  if (given === null) return old.filter((pick) => proposalIds.has(pick.proposalId))
  // Each pick is looked up alone so that the note can name its place, counted from 1. A pick
  // without a proposal yields an empty list and disappears.
  const picks = given.flatMap((pick, index) =>
    idRefs([pick.proposalId], proposalIds, `topThree.${index + 1}`, scope).map((proposalId) => ({
      proposalId,
      reason: pick.reason.trim(),
    })),
  )
  // The limit comes after the lookup, so a pick that leads nowhere does not take the place of a
  // valid one.
  return capTopThree(picks, scope)
}

/** The references that lead to an item, each once; the others are noted. */
function idRefs(
  ids: readonly string[],
  known: ReadonlySet<string>,
  field: string,
  scope: ItemScope,
): string[] {
  // Repeats go first, so a wrong id given twice is noted once. With d3 known and d1 removed, the
  // ids d3, d1, d3 give d3 and one note on d1.
  return [...new Set(ids)].filter((id) => {
    if (known.has(id)) return true
    note(scope, 'synthesis_ref_invalid', `${field}: ${id}`)
    return false
  })
}

function idsOf(items: readonly { readonly id: string }[]): Set<string> {
  return new Set(items.map((item) => item.id))
}

/**
 * Returns a new list in the old order and leaves the reviewed one untouched.
 */
function without(ids: readonly string[], dropped: readonly string[]): string[] {
  const gone = new Set(dropped)
  return ids.filter((id) => !gone.has(id))
}
