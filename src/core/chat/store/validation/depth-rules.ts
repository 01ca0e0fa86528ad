/** The rules for what depth adds to a version: analyses, highlights, the deep structure, quick groups. */
import type {
  StructureStance,
  StructureStep,
  TopPick,
} from '../../../../shared/question/answer/deep-structure'
import type { MergeablePair, PeerHighlight } from '../../../../shared/question/checks'
import { all, each, ifPresent, inside, must, type Rule, when } from './rules'
import { boolean, is, listOf, nullable, oneOf, optional, record, shaped, slot, text, texts } from './values'

const rows = (...rules: readonly Rule[]): Rule => all(must('depth_rows', listOf(record)), each(...rules))

const item = all(
  must('depth_item', {
    id: text,
    origin: oneOf('both', 'A', 'B', 'synthesis'),
    claimIds: texts,
    sourceIds: texts,
    correctionOf: texts,
    mergeNote: optional(text),
  }),
  inside({ seatQuotes: ifPresent(rows(must('depth_seat_quote', { slot, quote: text }))) }),
)

const TITLED_ITEM = { title: text, text, nature: oneOf('fact', 'view') }

const structure = ifPresent(
  must('depth_thesis', { thesis: text }),
  inside({
    insights: rows(item, must('depth_insight', TITLED_ITEM)),
    risks: rows(item, must('depth_risk', TITLED_ITEM)),
    proposals: rows(
      item,
      must('depth_proposal', {
        name: text,
        summary: text,
        how: text,
        cost: nullable(text),
        precedent: nullable(text),
        firstStep: nullable(text),
        disagreementIds: texts,
      }),
    ),
    disagreements: rows(
      must('depth_disagreement', {
        id: text,
        question: text,
        topic: nullable(text),
        settledBy: text,
        claimIds: texts,
        sourceIds: texts,
      }),
      inside({
        stances: rows(
          must<StructureStance>('depth_stance', { slot, label: text, quote: text, verbatim: boolean }),
        ),
      }),
    ),
    sequence: rows(
      must<StructureStep>('depth_sequence', {
        id: text,
        when: text,
        text,
        proposalIds: texts,
        sourceIds: texts,
      }),
    ),
    topThree: rows(must<TopPick>('depth_top_three', { proposalId: text, reason: text })),
  }),
)

const highlight = must(
  'depth_highlight',
  optional(nullable(shaped<PeerHighlight>({ claimId: nullable(text), text, why: text }))),
)

const strengthenings = each(must('depth_strengthening', { strengthening: optional(nullable(text)) }))

const crossCheck = inside({
  strongestInsight: highlight,
  weakestArgument: highlight,
  missedAngles: must('depth_missed_angles', optional(texts)),
  findings: strengthenings,
  conclusionFindings: strengthenings,
  mergeable: ifPresent(
    rows(
      must<MergeablePair>('depth_mergeable', {
        peerClaimId: text,
        ownClaimId: nullable(text),
        with: text,
        how: text,
      }),
    ),
  ),
})

const firstAnswer = inside({ analysis: must('depth_initial_analysis', optional(text)) })

const synthesisAndReviews = inside({
  synthesis: inside({
    structure,
    revision: inside({ items: ifPresent(rows(must('depth_revision_item', { id: text, reason: text }))) }),
  }),
  reviews: each(inside({ depthLost: must('depth_lost', optional(texts)) })),
})

const answer = all(
  when(shaped({ tier: is('deep') }), inside({ structure })),
  when(shaped({ tier: is('single') }), must('depth_single_analysis', { analysis: optional(text) })),
  when(
    shaped({ tier: is('quick') }),
    inside({
      groups: ifPresent(rows(must('depth_quick_group', { title: nullable(text), claimIds: texts }))),
    }),
  ),
)

/** Looks at a version. */
export const depthFields = all(
  inside({
    initial: inside({ A: firstAnswer, B: firstAnswer }),
    crossChecks: inside({ A: crossCheck, B: crossCheck }),
  }),
  synthesisAndReviews,
  inside({ supersededSynthesis: each(synthesisAndReviews), answer }),
)
