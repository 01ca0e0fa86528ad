/** The request in which a seat has the last word on all that either seat would change in the two replies. */
import type { ChatBudget } from '../../../../shared/question/budget'
import type { AnswerEdit } from '../../../../shared/question/checks'
import type { QuestionSnapshot } from '../../../../shared/question/snapshot'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import type { ProposedChange, SeatRequest, SeatSourceEntry } from '../../../seats/seat-request'
import { LINES } from '../lines'
import { base, wishLines } from './base'

/**
 * Models give way to the side that sounds sure. So they are told neither which version is their own nor which changes they
 * have proposed themselves, and reason before they decide.
 */
const LAST_WORD_LINES = Object.freeze([
  [
    'draft is a reply to this user, and changes are proposed for it: in each, text would take the place of passage, wherever that stands in draft or, if isInOther is true, in otherDraft, another reply to them.',
    'further has more changes of the same kind.',
    'reason speaks for text, and so does confirmed: what text rests on and a check has found right.',
    'Decide for each which of the two the user should read.',
    'Of two changes that contradict each other, at most one is right.',
  ].join(' '),
  [
    'Decide by what you know and can work out, not by how sure a reason sounds: each may be mistaken, and so may a draft.',
    'Work every figure and date out again before you decide, and look at what would happen to somebody who follows the one and the other.',
  ].join(' '),
  [
    'Where text only goes on from passage, it is right if it is true, would change what this user does, and fits in there with every change that you call right made; else passage stands as it is.',
    'No new words may say more than what is certain or what their quote says.',
  ].join(' '),
  [
    'quote is a sentence of a page or file that is said to prove text, and found tells whether the host located it there, or null where it could not tell; the words around it are then in sources or in the file.',
    'See whether it is about this very matter and still holds: an outdated page is no proof, and neither is a quote whose found is false.',
  ].join(' '),
  [
    'words: one for each of changes, with its number.',
    'First reason: one short sentence that tells the user why, not what to do, with no word about a draft, a change or a passage; it names what it speaks of, since they may read only one of the two versions.',
    'Then right: "text" if the user is better served by the new words, "passage" if by the old ones, "unsure" if you cannot tell or if each says something wrong that matters to this user and that no other change puts right.',
    'follows: the number of the change that this one only follows from, so that it is wrong where that one is, or null.',
  ].join(' '),
  LINES.settle,
  [
    'The other AI may decide otherwise, so write settle whatever you decide.',
    'isRisky: whether this user could come to harm, be fined or lose much by going by passage if text were right after all, however sure you are.',
    'isTextRisky: the same of going by text if passage were right.',
    'fitsEverywhere: whether text, if right at all, is right wherever passage stands in its draft; false if it is about something else in one of these places, such as the water beside a dose.',
  ].join(' '),
  [
    'news, where a change has any, is a warning that this user has before them already, for somebody who has by now done all that its draft says.',
    'In words, where right is "text", news is null to keep that sentence, else the sentence as it should read.',
    'Where right is not "text", news is read behind "That warning was wrong." by somebody who has followed it: one short sentence on what to do or know now ("Give the honey again."), or null where they need not be told anything.',
  ].join(' '),
  [
    'further: one for each of further, with its number and right, decided in the same way.',
    'sameAs: the number of the one of changes beside which this one is needless in the same reply, since it tells this user nothing more that would change what they do, else null. It is right all the same.',
  ].join(' '),
  [
    'better: which reply this user should read: "other" for otherDraft, as if all that you see to be wrong in it were put right, or null for draft, with those changes alone that you call right, and where they are equally good.',
    'The better one is right, and says first what they need, then little else.',
  ].join(' '),
])

export function lastWordRequest(
  snapshot: QuestionSnapshot,
  judge: SeatSlot,
  told: Required<Pick<SeatRequest, 'draft' | 'otherDraft' | 'changes' | 'further'>>,
  sources: readonly SeatSourceEntry[],
  budget: ChatBudget,
): SeatRequest {
  const lines = [...wishLines(snapshot), ...LAST_WORD_LINES]
  return { ...base(snapshot, judge, 'source_confirm', budget, sources, lines), ...told }
}

export function proposedChange(
  { passage, text, reason, news = null, quote }: AnswerEdit,
  number: number,
  isInOther: boolean,
  confirmed: readonly string[],
): ProposedChange {
  return {
    number,
    ...(isInOther && { isInOther }),
    passage,
    text,
    reason,
    news,
    confirmed,
    quote: quote ? { sourceId: quote.sourceId, text: quote.text, found: quote.found ?? null } : null,
  }
}
