/** What the organiser is told about writing a deep synthesis: its sections, what each holds, length and voice. */
import type { QuestionTier } from '../../../shared/question/vocabulary'
import { DEPTH_LINES } from './depth-lines'

/** The heads of the sections, in their order. */
const HEADS =
  'Insights and translation / Proposal: <its name> / Risks and the case against / Where the two seats disagree / Sequence / If only three things'

function limitsOfTheBasis(whatToSay: string): string {
  return `Say ${whatToSay}, once, in one place under the risks, titled as the limits of the basis (in the answer language); elsewhere use such a qualifier only where it changes what the user should decide.`
}

/** The first seven continue a sentence; the others are sentences of their own. */
export const SYNTHESIS_PARTS = Object.freeze({
  insights:
    'the reasoning that carries the thesis: the decisive facts and numbers with their origin, what they mean for this user, and analogies carried over from other fields',
  proposals:
    'what it is, why it fits this user, its cost, the first step, and a precedent only when a checked claim or a registered source gives one',
  risks:
    'what could make the answer wrong or costly, when it does not hold, the strongest objection and whether it overturns the thesis',
  disagreements:
    'only where the seats still disagree: the two positions side by side, each in its strongest form and close to its own words, then what would settle it',
  sequence: 'what first, what after, what waits',
  topThree: 'the three to do and why those',
  none: 'a factual question with nothing to propose gets no proposal and no three-things section, never an invented one',
  keep: 'Keep the reasoning behind what stays (steps, numbers with their origin, counterexamples, risks), merge claims that say the same thing, and repeat nothing across sections.',
  once: 'Say each point in full once, in the section where it fits best, and elsewhere only with a short pointer back (for example "see proposal 2"); the order of action and the three things refer to proposals by number and add only timing and reason. Written so, the answer runs about a quarter to a third shorter with nothing of substance lost.',
  thesis:
    'The thesis is a position, not a report of work: it never opens with what you looked up, read, reviewed or checked, it carries no web address and no link, and it runs 150 characters or fewer.',
  rows: 'In a proposal, a figure, name or case that a registered source supports carries its [S#]. One that no checked claim, material or registered source carries but a seat\'s analysis gives (its own precedent or worked figure) is taken over unchanged and ends its cost or precedent row with the words "not verified" in parentheses, in the answer language, on that row alone and with no qualifier elsewhere in the answer; if a check judged it incorrect or unsupported, write it as the check corrects it or leave it out. One that nothing gives is not written. When nothing given names a precedent, the precedent says so in the answer language; never invent one.',
  limits: limitsOfTheBasis(
    'what could not be checked or fetched, which sources are secondary or not binding, and what is only a view',
  ),
  length:
    'Unless the user asks for a length, it follows the content: there is no cap on paragraphs or sentences, and no padding; a full answer to an open question usually runs 2,500–4,500 characters in Chinese (1,000–2,000 words in English), a narrow factual one far less.',
  voice:
    'Write to the user, not about the process. Say plainly what is uncertain or disputed and why. Never mention claim ids, the checks or this run. Speak of the two seats only in the disagreement section, never by slot letter or model name.',
})

/** Takes the place of `limits` where the synthesis is a structure, which marks its views itself. */
export const SYNTHESIS_LIMITS_STRUCTURE = limitsOfTheBasis(
  'what could not be checked or fetched and which sources are secondary or not binding',
)

/** The layout of a synthesis in paragraphs. */
export const deepLayoutLine = [
  'Deep answer layout: write the thesis in summary.lead (one sentence that takes a position) and the three to five key insights in summary.points (headed points).',
  'Do not repeat the summary in the paragraphs.',
  'Write the body as sections: each paragraph begins with a heading line of its own, made of "# " and a short head in the answer language, then an empty line, then the prose.',
  `The sections come in this order, with the heads used the same way every time: ${HEADS}.`,
  `Insights and translation: ${SYNTHESIS_PARTS.insights}.`,
  `Proposals, one paragraph per named proposal: ${SYNTHESIS_PARTS.proposals}.`,
  `Risks and the case against: ${SYNTHESIS_PARTS.risks}.`,
  `Where the two seats disagree: ${SYNTHESIS_PARTS.disagreements}.`,
  `Sequence: ${SYNTHESIS_PARTS.sequence}.`,
  `If only three things: ${SYNTHESIS_PARTS.topThree}.`,
  `Leave out a section that the question gives nothing for: ${SYNTHESIS_PARTS.none}.`,
  SYNTHESIS_PARTS.keep,
  SYNTHESIS_PARTS.once,
  SYNTHESIS_PARTS.thesis,
  SYNTHESIS_PARTS.rows,
  SYNTHESIS_PARTS.limits,
  SYNTHESIS_PARTS.length,
  SYNTHESIS_PARTS.voice,
].join(' ')

/** The lines for a synthesis in paragraphs, first written or revised as a whole. */
export function synthesisDepthLines(tier: QuestionTier): string[] {
  return tier === 'deep' ? [deepLayoutLine, DEPTH_LINES.deepDecisionScope] : []
}
