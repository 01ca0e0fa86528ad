/** What a deep structure comes to as a whole: its contents, its picks, and the notes that close its sections. */
import type {
  DeepStructure,
  ItemOrigin,
  StructureDisagreement,
  StructureInsight,
  StructureProposal,
  StructureStance,
} from '../../../../shared/question/answer/deep-structure'
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionView } from '../../../../shared/question/view'
import { SEAT_SLOTS } from '../../../../shared/question/vocabulary'
import type { Translate } from '../../../texts/i18n'
import { clauses } from '../../../texts/labels/dotted'
import { seatProduct } from '../../model/seats'
import { isWhollyQuote } from '../../prose/markdown'
import type { SectionKey } from '../layout'

export type TocEntry = { readonly key: SectionKey; readonly n?: number }

/** `n` is the proposal's position among all proposals, from 1. */
type ThreeRow = { readonly n: number; readonly proposal: StructureProposal; readonly reason: string }

/** `folds` tells which of the two that close the detail are there. */
export function tocOf(
  structure: DeepStructure,
  folds: { readonly basis: boolean; readonly raw: boolean },
): TocEntry[] {
  const counted = (key: SectionKey, n: number) => (n > 0 ? [{ key, n }] : [])
  const listed = (key: SectionKey, shown: boolean) => (shown ? [{ key }] : [])
  return [
    ...counted('plans', structure.proposals.length),
    ...counted('risks', structure.risks.length),
    ...counted('dispute', structure.disagreements.length),
    ...listed('order', hasOrder(structure)),
    ...listed('basis', folds.basis),
    ...listed('raw', folds.raw),
  ]
}

export function hasOrder(structure: DeepStructure): boolean {
  return structure.sequence.length > 0 || topThreeRows(structure).length > 0
}

export function hasViews(items: readonly StructureInsight[]): boolean {
  return items.some(({ nature }) => nature === 'view')
}

/** A few words that only announce a text. A longer sentence, or one of several clauses, may advise something. */
const ANNOUNCEMENT = /^(?:here(?: is|['’]s) |以下是|这是|下面是)[\p{L}\p{N} ]{1,30}[.:。：]?$/iu

/** A structure always has a thesis, but a letter that was asked for needs no "Here is the letter" above it. */
export function opensWithLetter({ thesis, insights: [first] }: DeepStructure): boolean {
  return first?.title === '' && isWhollyQuote(first.text) && ANNOUNCEMENT.test(thesis.trim())
}

/** A pick that names no proposal is dropped. */
export function topThreeRows({ topThree, proposals }: DeepStructure): ThreeRow[] {
  return topThree.flatMap(({ proposalId, reason }) => {
    const proposal = proposals.find(({ id }) => id === proposalId)
    return proposal === undefined ? [] : [{ n: proposals.indexOf(proposal) + 1, proposal, reason }]
  })
}

export function orderTitle(t: Translate, structure: DeepStructure): string {
  if (topThreeRows(structure).length === 0) return t('chat.detail.order.sequence')
  return t(structure.sequence.length > 0 ? 'chat.detail.order.both' : 'chat.detail.order.three')
}

export function pickOrigins(rows: readonly ThreeRow[]): Record<ItemOrigin, number> {
  const counts = { both: 0, A: 0, B: 0, synthesis: 0 }
  for (const { proposal } of rows) counts[proposal.origin] += 1
  return counts
}

/** Speaks of three, so there is none for fewer. */
export function pickNote(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  rows: readonly ThreeRow[],
): string | null {
  if (rows.length < 3) return null
  const counts = pickOrigins(rows)
  if (counts.both === rows.length) return t('chat.detail.three.allBoth')
  const parts = clauses(t, [
    counts.both > 0 && t('chat.detail.three.both', { n: counts.both }),
    ...SEAT_SLOTS.map(
      (slot) =>
        counts[slot] > 0 &&
        t('chat.detail.three.seat', { n: counts[slot], seat: seatProduct(view, version, slot) }),
    ),
    counts.synthesis > 0 && t('chat.detail.three.merge', { n: counts.synthesis }),
  ])
  return t('chat.detail.three.note', { parts })
}

/** The fields of a proposal that have a text, each with its label. */
export function planFields(
  t: Translate,
  proposal: StructureProposal,
): (readonly [label: string, text: string])[] {
  const fields = [
    ['how', proposal.how],
    ['cost', proposal.cost],
    ['precedent', proposal.precedent],
    ['first', proposal.firstStep],
  ] as const
  return fields.flatMap(([name, text]) => (text ? [[t(`chat.detail.field.${name}`), text] as const] : []))
}

/** Quotation marks are kept for words that were found in what the seat wrote. */
export function stanceText(t: Translate, { quote, verbatim }: StructureStance): string {
  return verbatim ? t('chat.detail.quote', { text: quote }) : quote
}

export function disputeNote(t: Translate, disagreements: readonly StructureDisagreement[]): string {
  const stances = disagreements.flatMap(({ stances }) => stances)
  const quoted = stances.filter(({ verbatim }) => verbatim).length
  if (quoted === 0) return t('chat.detail.dispute.noteParaphrased')
  return t(quoted === stances.length ? 'chat.detail.dispute.noteVerbatim' : 'chat.detail.dispute.noteMixed')
}
