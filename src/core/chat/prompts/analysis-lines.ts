/**
 * The instruction lines that carry the seats' full reasoning into a deep answer: each writes an analysis, the
 * checks single out its best and worst, the organiser builds a structure on both, and the review sees that
 * nothing of it was lost.
 */
import { DEPTH_LIMITS } from '../answer/depth-limits'
import { THESIS_MAX_CHARS } from '../answer/synthesis/thesis-problems'
import { SYNTHESIS_LIMITS_STRUCTURE, SYNTHESIS_PARTS } from './synthesis-lines'

/** What a synthesis owes to the things that the checks singled out. */
export const DEPTH_DUTIES = Object.freeze({
  strongest:
    'each strongestInsight is kept — as an insight or a proposal of the answer, at full strength — or the answer says why it does not hold',
  weakest: 'each weakestArgument is answered — made to hold, or left out — and never repeated as it stood',
  missed:
    "each missedAngle that bears on this user's question is taken up, as a view unless a checked claim or a registered source carries it",
  mergeable:
    'each mergeable pair is written as one merged proposal, or as two with the reason they stay apart',
})

/** Writer, reviser and reviewer are told the same words, so that the review asks for nothing the writer did not know. */
export const DUTIES = [
  DEPTH_DUTIES.strongest,
  DEPTH_DUTIES.weakest,
  DEPTH_DUTIES.missed,
  DEPTH_DUTIES.mergeable,
].join('; ')

const analysis = [
  `After summary, write analysis: your whole answer as you would write it alone, in free-form Markdown with your own headings, as long as the reasoning needs (the host keeps at most ${DEPTH_LIMITS.analysisMaxChars} characters).`,
  'It carries the thesis argued, the insights, each named proposal (what it is, why it fits this user, its cost, its first step and a precedent if one exists), the risks and the case against, the order of action, and the three things to do if only three can be done.',
  'The other seat reads it, and the final answer is written from both analyses.',
  'The claims that follow are the checkable points of that analysis in its own words, not a second answer: each fact or calculation it rests on, each insight and each named proposal; a proposal claim carries its cost, first step and precedent.',
  'Name a precedent (who, where, when, what came of it); say that it is unverified when you are unsure of it, say so when you know none, and never invent one.',
  'Each cost or size you state shows its working (inputs, operation, result).',
  'Say what you could not verify once, in a short closing paragraph.',
].join(' ')

const challenge = [
  "Beside your verdicts, challenge and strengthen the other seat's answer, its analysis included.",
  "strongestInsight: its strongest point, which the final answer must keep, as {claimId: the other seat's claim that carries it, or null; text: the point in a sentence; why: why it is the strongest}.",
  'weakestArgument: its weakest argument, in the same three fields, or null when none is weak.',
  `missedAngles: at most ${DEPTH_LIMITS.missedAnglesMax} angles that matter to this user and that neither answer covers.`,
  `mergeable: at most ${DEPTH_LIMITS.mergeableMax} proposals of the other seat that would be stronger merged with one of yours, each as {peerClaimId; ownClaimId; with: in words, what of yours it merges with; how: the merged proposal in one or two sentences}.`,
  "ownAnswer is your own first answer, when it had landed. A request without it means that you were still writing: then ownClaimId is null, the field with describes your side in words, and you judge the missed angles against the other seat's answer alone.",
  'Null and empty lists are valid answers; manufacture nothing. None of the four changes a verdict.',
].join(' ')

const structure = [
  'Return the answer as structure, not as paragraphs: the host lays it out and derives the summary and the plain text from it, so write no summary, paragraphs or text beside it.',
  `thesis: one sentence that takes a position and answers the question directly. ${SYNTHESIS_PARTS.thesis}`,
  `insights: the three to five key insights (fewer for a narrow factual question, never padded), each with title (the point in one sentence) and text (${SYNTHESIS_PARTS.insights}).`,
  'proposals: one per named proposal, in the order you recommend, each with name, summary (one line), how (what it is and why it fits this user), then the rows cost, firstStep and precedent; a cost or first step you have nothing for is null, never a filler.',
  'A text that the user asked for (a letter, a plan, code) stands whole, in Markdown, in the how of one proposal.',
  SYNTHESIS_PARTS.rows,
  `risks: ${SYNTHESIS_PARTS.risks}; each with title and text.`,
  'disagreements: only those that still stand between the seats, each with question, stances, settledBy (what would settle it) and topic (a word or two, or null).',
  "stances has one entry per seat: slot (A or B), label (that seat's position in its strongest form, in a few words of yours) and quote (one passage of that seat's own words, copied character for character from its analysis, its claims or its check, never reworded; the host shows a quote it does not find in that seat's text as your paraphrase).",
  `sequence: ${SYNTHESIS_PARTS.sequence}; each step with when (a time label), text (the timing and order only) and proposals (the 1-based positions of the proposals the step carries out).`,
  `topThree: if only three things can be done, ${SYNTHESIS_PARTS.topThree}; each with proposal (its 1-based position in proposals) and reason (one sentence on why this one).`,
  `A list stays empty when the question gives nothing for it: ${SYNTHESIS_PARTS.none}.`,
  SYNTHESIS_PARTS.keep,
  SYNTHESIS_PARTS.once,
  SYNTHESIS_LIMITS_STRUCTURE,
  SYNTHESIS_PARTS.length,
  SYNTHESIS_PARTS.voice,
  'The surface marks views itself (nature), so no text says "this is a view" or "this is my judgement".',
].join(' ')

const structureTags = [
  'Tag every insight, proposal and risk.',
  'origin: "both" when each seat\'s own first answer had it, "A" or "B" when one seat\'s did, "synthesis" when you merged or added it; for "synthesis", mergeNote says in one sentence what you merged or added, otherwise mergeNote is null.',
  'claimIds: the checked claims it renders or merges.',
  "seatQuotes: entries of slot and quote, the quote being one passage copied character for character from that seat's own first answer that shows the seat had the item; give one for each seat of the item's origin that has no claim among its claimIds, and none otherwise.",
  'sourceIds: the registered sources it cites, each also written in its text as a placeholder like [S1] right after the fact.',
  'correctionOf: the claim ids whose proposed corrections it adopts.',
  'The host credits a seat only with a claim of its own among claimIds or a quote that it finds, stores an item left with no seat as "synthesis", and never adds a seat.',
  'An insight and a risk also carry nature: fact only when a registered source or a checked fact claim stands behind it, otherwise view (the host stores an unbacked fact as a view); proposals, disagreements, the sequence and the top three are views by kind.',
  'A proposal lists in its disagreements field the 1-based positions of the disagreements that bear on it.',
].join(' ')

const synthesisInputs = [
  "You are given more than the checked claims. analyses carries, per seat, its own summary and its whole first answer (analysis; null for a seat that wrote none): write from both seats' full reasoning.",
  'An analysis is reasoning, not a source: a fact in it that no checked claim carries enters the answer only through the materials or a registered source, except as the cost or precedent of a proposal, under the rule for those rows.',
  `crossChecks carries what each check singled out (strongestInsight, weakestArgument, missedAngles, mergeable); use them so: ${DUTIES}.`,
  'Null or empty means that check named none. The final review is told the same four duties.',
  'Named precedents, cases and worked figures of the analyses go word for word into the cost or precedent of their proposal, except one that a check judged incorrect or unsupported: correct that as the check says or leave it out.',
].join(' ')

const revisionInputs = [
  "A depthLost item of the review names something the synthesis lost from a seat's own answer in analyses or from what a check singled out in crossChecks.",
  `Resolve it from there, under these duties: ${DUTIES}.`,
  'An analysis stays reasoning and not a source, except for the cost or precedent of a proposal (never one that a check judged incorrect or unsupported).',
].join(' ')

const structurePatch = [
  'Return only what changes, as a patch of synthesis.structure.',
  'In insights, proposals, risks and disagreements give each item you rewrite: its id exactly as the structure shows it, the complete new item, and reason (one sentence naming the review item it resolves).',
  'An item with id null is added after the kept ones. Items you leave out are kept; never return an unchanged item. removeIds lists the ids of the items to drop.',
  'sequence and topThree are the whole new list when you change them (naming proposals by id, in proposalIds and proposalId), else null. A proposal names its disagreements by id, in disagreementIds.',
  `thesis is the new thesis, or null to keep it. ${SYNTHESIS_PARTS.thesis}`,
  "Changed items follow the rules of the synthesis: facts come only from the checked claims, the materials and the registered sources, a source cited as a placeholder like [S1]; conditions, numbers and uncertainty are kept; no disagreement is written as consensus; a view that is already there stays marked as a view (nature) unless a review item is about it; a point stands in full in one place only; a stance quote is copied character for character from that seat's own words.",
  'In the cost and precedent rows of a proposal, a figure, name or case that a registered source supports carries its [S#]; one that only an analysis gives ends its row with the words "not verified" in parentheses, in the answer language; one that a check judged incorrect or unsupported is corrected as the check says or left out; one that nothing gives is not written.',
  'An origin is backed as in the synthesis: each seat of it by a claim of its own in claimIds, or by an entry in seatQuotes copied character for character from its first answer; anything else is "synthesis", with a mergeNote.',
  'decisionConditions is the whole revised section only when the revision changes it, else null.',
].join(' ')

const depthLost = [
  `depthLost is the fourth check and the only one about depth. Given the seats' own answers in analyses and what the checks singled out in crossChecks, hold the synthesis to exactly these duties: ${DUTIES}.`,
  'Report, in one sentence each and naming the claim id when there is one: an insight, named proposal or stated disagreement of a seat that the synthesis dropped, or blunted into a hedge, without saying why; a strongestInsight neither kept nor argued against; a missedAngle that bears on the question and is not taken up; a mergeable pair left as two with no reason.',
  'These are not lost: a proposal the synthesis argues against, or merges into another and says so; a weakestArgument left out; a fact of an analysis that no checked claim carries; what the length or scope that the user asked for leaves no room for.',
  'A factual question has nothing to lose, and the fourth check never excuses an unsourced fact.',
].join(' ')

const rowsCheck = [
  'Check the cost and precedent of each proposal. A figure, name or case that a registered source supports carries its [S#].',
  'One that no checked claim, material or registered source carries but a seat\'s analysis gives must end its row with the words "not verified" in parentheses, in the answer language; so ended, it is not a new fact.',
  'Without that ending, or when no analysis gives it, report it under newFacts.',
  'One that a check judged incorrect or unsupported and that stands in a proposal row is reported under newFacts with or without the ending.',
  'The ending is the only qualifier this check asks for.',
].join(' ')

export const DEPTH_B1_LINES = Object.freeze({
  analysis,
  searchedFirst:
    'When the answer rests on web pages and a name is shared by several people, places or products, begin analysis with one sentence that says which one you mean and what you looked up. That sentence, an address and a link never go in summary.lead.',
  searchedStructure:
    'When the answer rests on web pages and a name is shared by several people, places or products, say in the first insight which one is meant and what was looked up, citing its page as a placeholder like [S1]. That sentence, an address and a link never go in the thesis.',
  searchedHeaded:
    'When the answer rests on web pages and a name is shared by several people, places or products, say in the first section which one is meant and what was looked up, citing its page as a placeholder like [S1]. That sentence, an address and a link never go in summary.lead.',
  challenge,
  structure,
  structureTags,
  synthesisInputs,
  revisionInputs,
  structurePatch,
  depthLost,
  changedConditionsScope:
    'A view the synthesis made stronger as a check proposed (a strengthening or a proposedCorrection), or two proposals it merged and says so, is not a changed condition. Everything else stands as before: a condition, number or stated uncertainty of a checked claim that the synthesis drops or alters is reported under changedConditions, for a view as for a fact.',
  rowsCheck,
  hostItems: `hostItems lists what the host itself found wrong with the thesis of the reviewed synthesis, beside the review items. Rewrite the thesis and change nothing else for it: keep the position, its reasoning and every number as they stand, state the position in one sentence of ${THESIS_MAX_CHARS} characters or fewer, and leave out any account of what was looked up, read or checked and any web address or link. Return it as thesis; a thesis that still does not fit is not used.`,
  groupTitles: `Give each section a title: a few words in the answer language that name its topic (at most ${DEPTH_LIMITS.groupTitleMaxChars} characters, one line), with no number, no address and no statement in it, or null when you have none. A title is a label for the group — it is not part of the answer and is not checked, so the host drops a title that could state something. No other text you write is shown.`,
})
