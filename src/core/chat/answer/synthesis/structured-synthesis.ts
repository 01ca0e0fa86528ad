/** Reads a deep synthesis in either of its forms, and builds it from a structure. */
import type { z } from 'zod'
import type { DeepStructure } from '../../../../shared/question/answer/deep-structure'
import type { DeepSynthesis } from '../../../../shared/question/answer/deep-synthesis'
import type { CheckedClaim } from '../../../../shared/question/checks'
import type { Diagnostic } from '../../../../shared/question/diagnostic'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import { invalidReply } from '../../../seats/reply/invalid-reply'
import { readReply } from '../../../seats/reply/read-reply'
import { isStructuredReply } from '../../../seats/reply/reply-shape'
import { deepStructuredSeatSchema, type structureReplySchema } from '../../../seats/reply/structure'
import { summaryDiagnostics } from '../summary'
import { newsOf, writtenNews } from './news'
import { parseDeepSynthesis } from './paragraph-synthesis'
import {
  buildDisagreement,
  buildInsight,
  buildProposal,
  buildRisk,
  buildStep,
  capTopThree,
  type ItemScope,
  itemScope,
  refs,
} from './structure/structure-items'
import { deriveLegacy } from './structure/structure-text'
import {
  checkedDecision,
  citedSources,
  knownClaims,
  sourcePlaceholders,
  unfetchedLinksOf,
  validateEquivalentClaims,
} from './synthesis-checks'
import type { SynthesisContext } from './synthesis-context'

/**
 * Replies without a structure go to the paragraph reader, which returns the same shape. A null
 * synthesis comes with a diagnostic that names the cause. Otherwise the reply is accepted, and
 * what had to be dropped or corrected is told in the diagnostics.
 */
export function parseSynthesis(
  reply: unknown,
  organizer: SeatSlot,
  questionVersion: number,
  checked: readonly CheckedClaim[],
  context: SynthesisContext,
): { synthesis: DeepSynthesis | null; diagnostics: Diagnostic[] } {
  if (!isStructuredReply(reply)) {
    return parseDeepSynthesis(reply, organizer, questionVersion, checked, context)
  }
  const read = readReply(deepStructuredSeatSchema, reply)
  if (!read.success) return { synthesis: null, diagnostics: [invalidReply(organizer, read.issues)] }
  // The thesis becomes the lead of the summary, and is the whole text when there are no items, so
  // a blank one would leave an answer without words.
  if (read.data.structure.thesis.trim() === '') {
    const issue = { path: ['structure', 'thesis'], message: 'blank' }
    return { synthesis: null, diagnostics: [invalidReply(organizer, [issue])] }
  }

  const diagnostics: Diagnostic[] = []
  // The scope gets this very array, and the later checks push to it too. The order of the calls is
  // therefore the order of the notes: structure first, then the lists, then summary and links.
  const scope = itemScope(read.data.structure, organizer, checked, context, diagnostics)
  const structure = buildStructure(read.data.structure, scope)
  const { usedClaimIds, citeSourceIds, decisionConditions, equivalentClaims } = read.data
  // `citedSources` gets no texts here, so it judges just the listed ids. Sources that the
  // structure cites are added in `structuredSynthesis`.
  const parts = {
    questionVersion,
    decisionConditions: checkedDecision(decisionConditions, context, organizer, diagnostics),
    usedClaimIds: knownClaims(new Set(usedClaimIds), scope.owners, organizer, diagnostics),
    citeSourceIds: citedSources(citeSourceIds, [], context.citable, organizer, diagnostics),
    equivalentClaims: validateEquivalentClaims(equivalentClaims, checked, organizer, diagnostics),
    ...writtenNews(reply),
  }
  return { synthesis: structuredSynthesis(structure, parts, context, organizer, diagnostics), diagnostics }
}

/** Items that refer to others are built after them, because references are kept as ids. */
function buildStructure(reply: z.output<typeof structureReplySchema>, scope: ItemScope): DeepStructure {
  // Ids come from the position in the reply: the first disagreement is `d1`. A reply refers to
  // items by the same count from 1, which `refs` turns into ids.
  const disagreements = reply.disagreements.map((item, index) =>
    buildDisagreement(item, `d${index + 1}`, scope),
  )
  const disagreementIds = disagreements.map(({ id }) => id)
  const proposals = reply.proposals.map((item, index) => {
    const id = `p${index + 1}`
    return buildProposal(
      item,
      id,
      scope,
      refs(item.disagreements, disagreementIds, `${id}.disagreements`, scope),
    )
  })
  // Steps and top picks both refer to this list, so the proposals must be complete by now. Each
  // top pick is resolved on its own: its reason stays with its proposal, a note can name its
  // place, and an invalid one gives an empty list that `flatMap` drops.
  const proposalIds = proposals.map(({ id }) => id)
  return {
    thesis: reply.thesis.trim(),
    insights: reply.insights.map((item, index) => buildInsight(item, `i${index + 1}`, scope)),
    proposals,
    risks: reply.risks.map((item, index) => buildRisk(item, `r${index + 1}`, scope)),
    disagreements,
    sequence: reply.sequence.map((item, index) => {
      const id = `s${index + 1}`
      return buildStep(item, id, scope, refs(item.proposals, proposalIds, `${id}.proposals`, scope))
    }),
    topThree: capTopThree(
      reply.topThree.flatMap(({ proposal, reason }, index) =>
        refs([proposal], proposalIds, `topThree.${index + 1}`, scope).map((proposalId) => ({
          proposalId,
          reason: reason.trim(),
        })),
      ),
      scope,
    ),
  }
}

/** The synthesis that a structure gives. What the structure itself rests on is added to the lists in `parts`. */
export function structuredSynthesis(
  structure: DeepStructure,
  parts: Pick<
    DeepSynthesis,
    'questionVersion' | 'usedClaimIds' | 'citeSourceIds' | 'decisionConditions' | 'equivalentClaims' | 'news'
  >,
  context: SynthesisContext,
  organizer: SeatSlot,
  diagnostics: Diagnostic[],
): DeepSynthesis {
  // Text, paragraphs and summary are derived anew from the structure, so they cannot drift from
  // it. The caller's `diagnostics` array is added to in place.
  const { questionVersion, decisionConditions, equivalentClaims } = parts
  const { summary, paragraphs, text } = deriveLegacy(structure)
  diagnostics.push(...summaryDiagnostics(summary, organizer))
  const { claimIds, sourceIds } = structureIds(structure)
  // A source that the structure names but the context cannot cite is left out here without a note.
  const citable = sourceIds.filter((id) => context.citable.has(id))
  // The ids in `parts` come first, then those of the structure, without repeats: `[S1, S2]` and
  // `[S2, S3]` give `[S1, S2, S3]`. `equivalentClaims` is spread in so that its key is absent when
  // there is none. Keep the order of the fields, which the tests fix.
  return {
    questionVersion,
    text,
    decisionConditions,
    modelProvidedLinks: unfetchedLinksOf(text, decisionConditions, context, organizer, diagnostics, summary),
    summary,
    ...newsOf(parts),
    usedClaimIds: [...new Set([...parts.usedClaimIds, ...claimIds])],
    citeSourceIds: [...new Set([...parts.citeSourceIds, ...citable])],
    paragraphs,
    ...(equivalentClaims && { equivalentClaims }),
    structure,
  }
}

/** The claims and the sources that a structure rests on, each once. */
export function structureIds(structure: DeepStructure): { claimIds: string[]; sourceIds: string[] } {
  // Steps have sources but no claims, so the sequence joins in for the sources alone. The thesis
  // is bare text without id lists, so its sources are read from its brackets: `Rent [S2].` adds
  // `S2`.
  const { thesis, insights, proposals, risks, disagreements, sequence } = structure
  const items = [...insights, ...proposals, ...risks, ...disagreements]
  const sourceIds = [...items, ...sequence].flatMap((item) => item.sourceIds)
  return {
    claimIds: [...new Set(items.flatMap((item) => item.claimIds))],
    sourceIds: [...new Set([...sourceIds, ...sourcePlaceholders(thesis)])],
  }
}
