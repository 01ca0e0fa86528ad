/** The one way into the rules on disputes: what the window, the engine and the prompts ask of them. */

// What each AI would change, and who has yet to speak.
export { otherDecision, reversalsOf } from './changes/coming-round'
export {
  areAllHeard,
  changesIn,
  changesOf,
  hasSpoken,
  objectionsTo,
  writtenSummary,
} from './changes/proposed'
// What is told beside the reply.
export { type DraftFault, faultsOfDraft } from './notes/draft-faults'
// How a change is quoted, and what proves it.
export { changedWords } from './notes/gone-words'
export {
  bringsItsWords,
  type ChangePoint,
  canHarm,
  changePoints,
  isBesideText,
  type Point,
  pointsBelow,
  pointsHeld,
} from './notes/points'
export { settledTargets } from './notes/settled'
export { sinceRead } from './notes/since-read'
export { IN_TEXT } from './reply/agreed-changes'
export { editedReply } from './reply/edited-reply'
export { bySentence, type EditedSentence } from './reply/edited-sentences'
// Which answer is read, and with which words.
export {
  asInView,
  conclusionsCoincide,
  draftReadBy,
  leadingReplies,
  leadingSlot,
  replyToStore,
  seatsToHear,
  settlingOf,
  unheardSeats,
} from './reply/leading-reply'
export { quotesBehind, quotesFor } from './reply/reply-quotes'
export { beginningOf, quotable, type Wish, wishesOf, wishOf } from './reply/wishes'
