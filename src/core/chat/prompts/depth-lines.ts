/**
 * What seats are told about depth: how far an answer of the tier goes, and how a deep answer is checked. Each
 * line is one item of a request's instructions. The wording decides how good the answers are.
 */
import { DEPTH_DIMENSIONS, type DepthDimension } from '../../../shared/question/answer/first-answer'
import type { QuestionTier } from '../../../shared/question/vocabulary'

/** What a claim of each dimension carries. */
const DIMENSION_LINES: Readonly<Record<DepthDimension, string>> = Object.freeze({
  why: 'why — the chain of reasoning from the premises to the conclusion, each step checkable; a calculation shows its inputs, the operation and the result.',
  options:
    'options — the other options, interpretations or viewpoints, compared on explicit criteria, including the strongest case against your own conclusion and whether it overturns it.',
  evidence:
    'evidence — the numbers and facts the answer rests on, with units and dates, each with its origin: a material id, a registered source id, or said to be general knowledge not verified here.',
  conditions:
    'conditions — when the conclusion holds and when it does not: its scope, the assumptions it needs, and at least one concrete counterexample or boundary case.',
  risks:
    'risks — what could make the answer wrong or costly: the uncertainties, what is unknown, and what new fact would change the answer.',
  next_steps:
    'next_steps — what the user can do next: concrete steps in order, or what to check first and how.',
})

const deepAnswer = [
  'The user chose depth over speed: unless they ask for less, this answer must visibly go further than a quick one.',
  'Think the question through at full depth before you fill in the fields.',
  'The conclusion still comes first, in summary, and answers the question directly. The claims then follow these depth dimensions, each claim naming its own in its dimension field:',
  ...DEPTH_DIMENSIONS.map((dimension) => DIMENSION_LINES[dimension]),
  'The dimension goes only in dimension; kind is one of fact / calculation / assumption / recommendation / insight / proposal (a why step is usually a fact or a calculation, an options comparison an assumption or a recommendation, an insight or an analogy is kind insight, a named proposal is kind proposal).',
].join(' ')

/** How a check judges the other seat's views, with or without a field for their stronger form. */
function viewRule(strengthening: boolean): string {
  return [
    "A claim of kind assumption, recommendation, insight or proposal is the other seat's own view: do not mark it unsupported or conditional merely because no source states it.",
    strengthening
      ? "Judge its reasoning: does it fit this user's situation, what would make it fail, and how would you make it stronger?"
      : "Judge its reasoning: does it fit this user's situation, and what would make it fail?",
    'Where the reasoning holds, the verdict is supported, and its reason says why the view fits this user.',
    ...(strengthening
      ? [
          "A sound view that could be stronger is still supported: put the stronger form (sharper or better fitted, never a retreat into a vaguer one) in the verdict's strengthening field, and add no issues entry for it.",
        ]
      : []),
    'Where a view holds only under a condition it leaves out, the verdict is conditional: its reason says what would make the view fail, and the better-fitted view goes in the proposedCorrection of an issues entry.',
    'The verdict incorrect is for reasoning that fails for this user.',
    "The thesis in the other seat's summary is a view and is judged the same way: a bold position is not incorrect unless its reasoning fails.",
    'A factual statement inside a view is still verified as a fact; when only that statement fails, correct it alone and let the view stand.',
  ].join(' ')
}

export const DEPTH_LINES = Object.freeze({
  quickAnswer:
    'The conclusion, given in summary, is the answer in its shortest complete form: a number or a phrase when that suffices, one sentence when it needs a qualifier; for a choice, the pick or the one condition it depends on. The claims are only the basis the answer cannot stand without: the decisive fact or number, the decisive calculation step, a condition only when it changes the answer. One sentence per claim, understood by itself, since the claims of both seats are shown together. An assumption says in its text that it is one. No background, history, alternatives, risks or advice that was not asked for.',
  deepAnswer,
  deepOriginal:
    'Original insights, analogies and named proposals are wanted, beyond what a reading of the sources alone gives. An insight, or an analogy carried over from another field, is a claim of dimension why and kind insight. Where the question is about what to do, decide or build, give proposals: claims of dimension options and kind proposal, each with a name, what it is, why it fits this user, its cost or first step, and a precedent if one exists. A purely factual or computational question gets no invented proposal.',
  deepKinds:
    'A fact or a calculation states its origin: a material id or a registered source id in evidenceIds or, when it has none, words in uncertainty saying that it is general knowledge (or a search lead) not verified here. An assumption, recommendation, insight or proposal is your own view: it needs reasoning, not a citation. Never present a view as a sourced fact, and never drop one because no page states it. A factual statement inside a view (a precedent, a name, a number, a date) follows the rule for facts.',
  deepUserContext:
    "Reason from the user's own background and materials, in their terms, and where what they wrote is in tension with itself, point it out.",
  deepCoverage:
    'Cover every dimension that applies with at least one claim specific to this question; leave one out only when it truly does not apply, and never fill it with a generic statement. A claim is one point and may run as long as its reasoning needs, without padding. Serve the need behind the question.',
  deepClose:
    'Where the question is about what to do, end the claims with those of dimension next_steps: the order of action (what first, what after, what waits), and one claim naming the three things to do if only three can be done, and why those.',
  deepSelfCheck:
    'Before you reply, check your answer as the other seat will: recompute every number, test the conclusion against a counterexample of your own, correct or drop a fact or calculation that fails, and make sure that no view reads as a sourced fact. A view stays, with its reasoning.',
  deepDecisionScope:
    'In a deep answer the conditions, options and next_steps claims already carry what the decision section, decisionConditions, would repeat. Write decisionConditions when outputScope.kind is choice, or when the answer includes both a recommendation and an essential assumption on which it rests. An outputScope.kind of "answer" is the default and does not mean that the user makes no decision: the current question and the latest user message decide, including a follow-up that asks for a choice. For a pure factual or calculation answer without such a recommendation and essential assumption, set decisionConditions to null; keep its real conditions, numbers and uncertainty in the claims and the answer, without a duplicate section.',
  deepCrossCheck:
    'This is a full check, dimension by dimension. why: is each step of the reasoning valid? options: is a stronger option or viewpoint missing, or dismissed unfairly? evidence: is each number right when you recompute it, and is its stated origin real? conditions: are the stated conditions right, and is there a counterexample the answer missed? risks: is a material risk missing? next_steps: can each step be carried out, and is it consistent with the conclusion?',
  deepCheckFacts:
    'Verify a claim of kind fact or calculation in full: is it true, is each number right when you recompute it, and is its stated origin real?',
  deepCheckViews: viewRule(true),
  deepCheckViewsLegacy: viewRule(false),
  deepEveryVerdict:
    'Give an explicit verdict on every claim of the other seat, not only the essential ones. A missing counter-argument, condition or risk that changes the answer is a conditional (or incorrect) verdict on the claim or conclusion it undermines, with issueType missing_condition and the missing point in proposedCorrection.',
})

/** Sent with deep answers when the question may use the web. */
export const DEEP_SOURCE_FLOOR_LINE =
  "Deep answer with the web on: unless the question truly needs no web page (pure reasoning or arithmetic, or only the user's materials), let candidateUrls hold 5 pages or more from as many sites, as far as you have them, primary sources first, so the answer rests on more than one site."

/** The lines for a first answer or an answer to a later message. */
export function answerDepthLines(tier: QuestionTier): string[] {
  if (tier !== 'deep') return [DEPTH_LINES.quickAnswer]
  return [
    DEPTH_LINES.deepAnswer,
    DEPTH_LINES.deepOriginal,
    DEPTH_LINES.deepKinds,
    DEPTH_LINES.deepUserContext,
    DEPTH_LINES.deepCoverage,
    DEPTH_LINES.deepClose,
    DEPTH_LINES.deepSelfCheck,
    DEPTH_LINES.deepDecisionScope,
  ]
}

/** The lines for a cross-check; `legacy` is the reply shape without a field for strengthenings. */
export function crossCheckDepthLines(tier: QuestionTier, legacy: boolean): string[] {
  if (tier !== 'deep') return []
  return [
    DEPTH_LINES.deepCrossCheck,
    DEPTH_LINES.deepCheckFacts,
    legacy ? DEPTH_LINES.deepCheckViewsLegacy : DEPTH_LINES.deepCheckViews,
    DEPTH_LINES.deepEveryVerdict,
  ]
}
