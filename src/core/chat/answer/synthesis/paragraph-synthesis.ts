/** Reads a deep synthesis that came as paragraphs, each with the claims and sources it rests on. */
import type { DeepSynthesis, SynthesisParagraph } from '../../../../shared/question/answer/deep-synthesis'
import type { CheckedClaim } from '../../../../shared/question/checks'
import type { Diagnostic } from '../../../../shared/question/diagnostic'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import { invalidReply } from '../../../seats/reply/invalid-reply'
import { deepSynthesisReplySchema } from '../../../seats/reply/organize'
import { readReply } from '../../../seats/reply/read-reply'
import { summaryDiagnostics, summaryText } from '../summary'
import { writtenNews } from './news'
import {
  checkedDecision,
  citedSources,
  claimOwners,
  correctedClaims,
  knownClaims,
  unfetchedLinksOf,
  validateEquivalentClaims,
} from './synthesis-checks'
import type { SynthesisContext } from './synthesis-context'

/** Also reads the older form, one text without paragraphs. No synthesis when the reply holds no text at all. */
export function parseDeepSynthesis(
  reply: unknown,
  organizer: SeatSlot,
  questionVersion: number,
  checked: readonly CheckedClaim[],
  context: SynthesisContext,
): { synthesis: DeepSynthesis | null; diagnostics: Diagnostic[] } {
  // A reply that does not fit its schema ends here, with the schema's issues as its only
  // diagnostic.
  const read = readReply(deepSynthesisReplySchema, reply)
  if (!read.success) return { synthesis: null, diagnostics: [invalidReply(organizer, read.issues)] }
  const { summary } = read.data
  const { citable } = context
  // The helpers below append to this one list, so the order of the calls is the order of the
  // notes.
  const diagnostics: Diagnostic[] = []
  const known = claimOwners(checked)
  const corrected = correctedClaims(checked)

  const usedClaimIds = knownClaims(read.data.usedClaimIds, known, organizer, diagnostics)
  // The empty second argument means that no text is searched for markers here; only the ids that
  // the reply lists are checked.
  const citeSourceIds = citedSources(read.data.citeSourceIds, [], citable, organizer, diagnostics)
  const decisionConditions = checkedDecision(read.data.decisionConditions, context, organizer, diagnostics)
  const paragraphs = read.data.paragraphs.map((paragraph) =>
    checkParagraph(paragraph, known, citable, organizer, diagnostics, corrected),
  )

  const whole = read.data.text ?? ''
  // Paragraphs win over a text given beside them, so the stored text and the stored paragraphs
  // cannot differ.
  const text = paragraphs.length === 0 ? whole : joinParagraphs(paragraphs)
  // The notes gathered so far go back with the failure, followed by the reason for it.
  if (text.trim() === '') {
    const issue = { path: ['paragraphs'], message: 'none, and no text' }
    return { synthesis: null, diagnostics: [...diagnostics, invalidReply(organizer, [issue])] }
  }
  // Both sides are trimmed, so a stray line break at either end is no mismatch. The text beside
  // the paragraphs is used only for this comparison.
  if (read.data.text !== undefined && whole.trim() !== text.trim()) {
    const detail = `${paragraphs.length} paragraphs`
    diagnostics.push({ code: 'synthesis_paragraphs_mismatch', slot: organizer, detail })
  }
  // One text without paragraphs only has its unknown sources noted: what it cites, the reply lists itself.
  if (paragraphs.length === 0) citedSources([], [text], citable, organizer, diagnostics)
  if (summary !== undefined) {
    // Unlike a text without paragraphs, a summary adds the known sources behind its markers to the
    // list.
    citeSourceIds.push(...citedSources([], [summaryText(summary)], citable, organizer, diagnostics))
  }

  const equivalentClaims = validateEquivalentClaims(
    read.data.equivalentClaims,
    checked,
    organizer,
    diagnostics,
  )
  // The fields are evaluated in this order, and `unfetchedLinksOf` appends its notes while the
  // object is built, after those on the equivalent claims. The sets keep the first place of each
  // id: S1 from the reply, S2 from the summary, then M1 and S2 from a paragraph give S1, S2, M1.
  const synthesis: DeepSynthesis = {
    questionVersion,
    text,
    decisionConditions,
    modelProvidedLinks: unfetchedLinksOf(text, decisionConditions, context, organizer, diagnostics, summary),
    ...(summary === undefined ? {} : { summary }),
    ...writtenNews(reply),
    usedClaimIds: [...new Set([...usedClaimIds, ...paragraphs.flatMap(({ claimIds }) => claimIds)])],
    citeSourceIds: [...new Set([...citeSourceIds, ...paragraphs.flatMap(({ sourceIds }) => sourceIds)])],
    paragraphs,
    equivalentClaims,
  }
  // Notes on the form of the summary come last and do not stop the synthesis.
  if (summary !== undefined) diagnostics.push(...summaryDiagnostics(summary, organizer))
  return { synthesis, diagnostics }
}

/** The paragraph with only those claims, sources and corrections that the host knows. */
export function checkParagraph(
  paragraph: SynthesisParagraph,
  known: Pick<ReadonlySet<string>, 'has'>,
  citable: ReadonlySet<string>,
  organizer: SeatSlot,
  diagnostics: Diagnostic[],
  corrected: ReadonlySet<string> = new Set(),
): SynthesisParagraph {
  // An unknown claim or source is noted, but a correction of a claim that is not in `corrected` is
  // dropped without a note. A caller that leaves `corrected` out therefore gets a paragraph
  // without corrections. The text itself is passed on unchanged, markers of unknown sources
  // included.
  const { text, correctionOf, claimIds, sourceIds } = paragraph
  return {
    text,
    correctionOf: correctionOf.filter((id) => corrected.has(id)),
    claimIds: knownClaims(claimIds, known, organizer, diagnostics),
    sourceIds: citedSources(sourceIds, [text], citable, organizer, diagnostics),
  }
}

/**
 * The paragraphs are not trimmed, so the stored text holds each of them exactly, with a blank line
 * between them.
 */
export function joinParagraphs(paragraphs: readonly Pick<SynthesisParagraph, 'text'>[]): string {
  return paragraphs.map((paragraph) => paragraph.text).join('\n\n')
}
