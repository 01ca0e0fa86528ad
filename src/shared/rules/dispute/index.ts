/** The one way into the rules on disputes: what the window, the engine and the prompts ask of them. */

// Which answer is read, and with which words:

export { IN_TEXT } from './reply/agreed-changes'
export { editedReply } from './reply/edited-reply'
export {
  asInView,
  conclusionsCoincide,
  draftReadAt,
  leadingReplies,
  leadingSlot,
  replyToStore,
  settlingOf,
} from './reply/leading-reply'

// What each AI would change, and who has yet to speak:

export { otherDecision, reversalsOf } from './changes/coming-round'
export {
  allChanges,
  areAllHeard,
  changesByOther,
  hasSpoken,
  objectionsTo,
  writtenSummary,
} from './changes/proposed'
export { seatsToHear, unheardSeats } from './reply/leading-reply'

// What is told beside the reply:

export { type DraftFault, faultsOfDraft, refutedWarnings } from './notes/draft-faults'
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

// How a change is quoted, and what proves it:

export { changedWords } from './notes/gone-words'
export { bySentence, type EditedSentence } from './reply/edited-sentences'
export { quotesBehind, quotesFor } from './reply/reply-quotes'
export { beginningOf, quotable, type Wish, wishesOf, wishOf } from './reply/wishes'
