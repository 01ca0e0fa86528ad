/**
 * One version as the user has read it, line by line: the same parts in the same order as in the window, and
 * proposals, risks and steps under the same numbers. For the seats, to whom the next message speaks of "step 3".
 */
import type { DecisionConditions } from '../../../shared/question/answer/decision-conditions'
import type { DeepStructure, StructureInsight } from '../../../shared/question/answer/deep-structure'
import type { DeepAnswer } from '../../../shared/question/answer/deep-synthesis'
import type { QuickAnswer } from '../../../shared/question/answer/quick-answer'
import type { SingleAnswer } from '../../../shared/question/answer/single-answer'
import type { ShownEdit } from '../../../shared/question/checks'
import type { PhaseRow } from '../../../shared/question/timing'
import type { VersionState } from '../../../shared/question/version-state'
import { otherSlot, type SeatSlot } from '../../../shared/question/vocabulary'
import { isContested } from '../../../shared/rules/check-verdicts'
import { leadingReplies } from '../../../shared/rules/conclusions'
import { unfinishedAnswer } from '../../../shared/rules/deep-answer'
import { IN_TEXT } from '../../../shared/rules/edits'
import { unfinishedWriter } from '../../../shared/rules/first-writer'
import { contentGroups, type MarkGroupItem, quickGroups } from '../../../shared/rules/quick-groups'
import { settledTargets } from '../../../shared/rules/settled'
import {
  pointText,
  type Summarised,
  summaryOf,
  userNumbering,
  withUserNumbers,
} from '../../../shared/rules/summaries'
import type { Voices } from './voices'

/** A detail belongs to the line above it, and is the first to go where an old answer is shortened. */
export type ShownLine = { readonly text: string; readonly isDetail?: true }

export function shownAnswer(version: VersionState, voices: Voices, phases: readonly PhaseRow[]): ShownLine[] {
  const { answer, responses } = version
  return [
    ...(answer === null ? unfinishedLines(version, voices, phases) : answerLines(version, answer, voices)),
    ...responses.flatMap(({ slot, unresolved }) =>
      unresolved?.trim() ? plain(`${voices.authors[slot]} asked the user: ${unresolved}`) : [],
    ),
  ].filter(({ text }) => text.trim() !== '')
}

function answerLines(
  version: VersionState,
  answer: NonNullable<VersionState['answer']>,
  voices: Voices,
): ShownLine[] {
  switch (answer.tier) {
    case 'quick':
      return quickLines(version, answer, voices)
    case 'single':
      return singleLines(version, answer)
    case 'deep':
      return deepLines(version, answer, voices)
  }
}

/** What a version without an answer showed while it ran, and still shows. */
function unfinishedLines(version: VersionState, voices: Voices, phases: readonly PhaseRow[]): ShownLine[] {
  const organised = unfinishedAnswer(version)
  if (organised !== null) {
    const shown = { ...version, answer: organised }
    return [...plain('Stopped before its last check was finished.'), ...deepLines(shown, organised, voices)]
  }
  const writer = unfinishedWriter(version, phases)
  const cut = writer && version.summaryStreams?.[writer]
  if (cut) {
    return [
      ...plain('Stopped before it was finished.'),
      ...conclusionLines(version, { summary: cut }),
      ...(cut.whole ? [] : plain('The reply breaks off here.')),
    ]
  }
  const [first, rival] = leadingReplies(version)
  if (first === undefined) return plain('Stopped before there was an answer.')
  const author = rival ? '' : `; preliminary answer by ${voices.authors[first.slot]}`
  return [...plain(`Stopped before it was finished${author}.`), ...leadingLines(version, voices)]
}

/** The conclusion at the top, or both where neither model agreed with the other's. */
function leadingLines(version: VersionState, voices: Voices): ShownLine[] {
  const leading = leadingReplies(version)
  const [first, rival] = leading
  return [
    ...leading.flatMap(({ slot, summary, edits }) => [
      ...(rival ? plain(`${voices.authors[slot]} says:`) : []),
      ...conclusionLines(version, { summary }),
      ...objectionLines(version, slot, voices),
      ...edits.flatMap((edit) => changeLines(edit, voices)),
    ]),
    ...(first && !rival ? refutedLines(version, otherSlot(first.slot), voices) : []),
  ]
}

/** What a change that is not in the text would say, and what the reply's author makes of it. */
function changeLines({ slot, kind, text, reason, word }: ShownEdit, voices: Voices): ShownLine[] {
  if (IN_TEXT.has(kind)) return []
  const reply =
    word?.right === 'passage' && word.reason !== ''
      ? ` ${voices.authors[slot]} disagrees: ${word.reason}`
      : ''
  return plain(`${voices.reviewers[otherSlot(slot)]} adds: ${reason || text}${reply}`)
}

/** A conclusion that stands below the other one, since it was found wrong or without a basis. */
function refutedLines(version: VersionState, slot: SeatSlot, voices: Voices): ShownLine[] {
  const answer = version.initial[slot]
  const check = version.conclusionChecks?.[slot]
  if (!answer || !check || !isContested(check.mark)) return []
  // The author of the reply has come round to it.
  if (settledTargets(version).get(check.finding?.targetClaimId ?? '') === 'kept') return []
  return [
    ...plain(`${voices.authors[slot]} concluded otherwise: ${answer.conclusion}`),
    ...objectionLines(version, slot, voices),
  ]
}

/** What the other model holds against a conclusion. */
function objectionLines({ conclusionChecks }: VersionState, slot: SeatSlot, voices: Voices): ShownLine[] {
  const check = conclusionChecks?.[slot]
  if (!check?.finding || check.mark === 'agreed') return []
  return plain(`${voices.reviewers[otherSlot(slot)]} objects: ${check.finding.checkableReason}`)
}

function quickLines(version: VersionState, answer: QuickAnswer, voices: Voices): ShownLine[] {
  // The claims below a reply that stands alone only say again what it says.
  if (answer.page) return [...leadingLines(version, voices), ...decisionLines(answer.decisionConditions)]
  const isTitled = answer.groups?.some(({ title }) => title !== null)
  const groups = isTitled
    ? contentGroups(version, answer)
    : quickGroups(version).map(({ items }) => ({ title: null, rows: items }))
  return [
    ...leadingLines(version, voices),
    ...decisionLines(answer.decisionConditions),
    ...groups.flatMap(({ title, rows }) => [
      ...plain(title ?? ''),
      ...rows.map((row) => ({ text: `- ${row.entry.text} (${standingOf(row, voices)})` })),
    ]),
  ]
}

/** Who said it, and what the other model made of it. */
function standingOf({ entry, paired }: MarkGroupItem, voices: Voices): string {
  const author = paired === null ? voices.authors[entry.owner] : 'both'
  const reviewer = voices.reviewers[otherSlot(entry.owner)]
  if (entry.dispute !== null) return `${author}; ${reviewer} disagrees: ${entry.dispute.reason}`
  if (entry.qualifier !== null) return `${author}; on a condition: ${entry.qualifier}`
  return entry.mark === 'agreed' && paired === null ? `${author}, confirmed` : author
}

function singleLines(version: VersionState, answer: SingleAnswer): ShownLine[] {
  const { analysis, claims } = answer
  return [
    ...conclusionLines(version, answer),
    ...(analysis ? plain(analysis) : claims.map(({ text }) => ({ text: `- ${text}` }))),
  ]
}

function deepLines(version: VersionState, answer: DeepAnswer, voices: Voices): ShownLine[] {
  const { structure, paragraphs = [], summary, text, reservations, replyFrom } = answer
  if (replyFrom !== undefined) {
    const statements = paragraphs.slice(replyFrom.length)
    return [...leadingLines(version, voices), ...statements.flatMap((paragraph) => plain(paragraph.text))]
  }
  const body = paragraphs.length > 0 ? paragraphs.flatMap((paragraph) => plain(paragraph.text)) : plain(text)
  return [
    ...(structure === undefined
      ? [...(summary ? conclusionLines(version, answer) : []), ...body]
      : structureLines(structure, voices)),
    ...decisionLines(answer.decisionConditions),
    ...reservations.map((each) => ({ text: `Left open by the last check: ${each}` })),
  ]
}

function structureLines(structure: DeepStructure, voices: Voices): ShownLine[] {
  const { thesis, insights, proposals, risks, disagreements, sequence, topThree } = structure
  const numberOf = (proposalId: string) => proposals.findIndex(({ id }) => id === proposalId) + 1
  return [
    { text: `Conclusion: ${thesis}` },
    ...insights.map((item) => ({ text: `- ${titled(item)}` })),
    ...proposals.flatMap(({ name, summary, how, cost, precedent, firstStep }, place) => [
      { text: `Proposal ${place + 1}: ${name} - ${summary}` },
      ...details({ How: how, Cost: cost, Precedent: precedent, 'First step': firstStep }),
    ]),
    ...risks.map((item, place) => ({ text: `Risk ${place + 1}: ${titled(item)}` })),
    ...disagreements.flatMap(({ question, stances, settledBy }) => [
      { text: `The two disagree: ${question}` },
      ...stances.flatMap(({ slot, label, quote }) =>
        details({ [voices.authors[slot]]: `${label}: ${quote}` }),
      ),
      ...details({ 'Settled by': settledBy }),
    ]),
    ...sequence.map(({ when, text }, place) => ({ text: `Step ${place + 1}, ${when}: ${text}` })),
    ...topThree
      .filter(({ proposalId }) => numberOf(proposalId) > 0)
      .map(({ proposalId, reason }) => ({
        text: `To start with: proposal ${numberOf(proposalId)}. ${reason}`,
      })),
  ]
}

function titled({ title, text }: StructureInsight): string {
  return pointText({ heading: title, text })
}

function conclusionLines({ snapshot, answer }: VersionState, concluded: Summarised): ShownLine[] {
  const { lead, points } = withUserNumbers(summaryOf(concluded), userNumbering(snapshot))
  // A reply that stands alone is no conclusion of something below it.
  return [
    ...plain(answer?.page ? lead : `Conclusion: ${lead}`),
    // What carries the lead on is no point of a list.
    ...points.flatMap((point) =>
      point.heading === '' ? plain(point.text) : { text: `- ${pointText(point)}` },
    ),
  ]
}

function decisionLines(decision: DecisionConditions | null): ShownLine[] {
  if (decision === null) return []
  return [
    { text: `Recommendation: ${decision.recommendation.text}` },
    ...decision.whenToChange.flatMap(({ condition, change }) => details({ [`If ${condition}`]: change })),
  ]
}

/** A text of the models' own, which may run over several lines. */
function plain(text: string): ShownLine[] {
  return text.split('\n').map((line) => ({ text: line }))
}

function details(fields: Readonly<Record<string, string | null>>): ShownLine[] {
  return Object.entries(fields).flatMap(([name, text]) =>
    text ? plain(`  ${name}: ${text}`).map((line) => ({ ...line, isDetail: true as const })) : [],
  )
}
