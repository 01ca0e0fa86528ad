/** The one way into the rules on disputes: what the window, the engine and the prompts ask of them. */

// Which answer is read, and with which words:

export { IN_TEXT } from './reply/agreed-changes'
export { editedReply } from './reply/edited-reply'
export { asInView, draftReadAt } from './reply/judges'
export { leadingReplies, leadingSlot, replyToStore } from './reply/leading-reply'
export { conclusionsCoincide, onlyCheckedReply } from './reply/order'
export { settlingOf } from './reply/safe-either-way'

// What each AI would change, and who has yet to speak:

export { otherDecision } from './changes/beginnings'
export { type Fate, fatesOf } from './changes/fates'
export {
  allChanges,
  changesByOther,
  hasEveryChangeAWord,
  hasSpoken,
  isInBeginning,
  writtenSummary,
} from './changes/proposed'
export { reversalsOf } from './changes/reversals'
export { seatsToHear, unheardSeats } from './reply/judges'

// What is told beside the reply:

export { canHarm, isHarmlessAddition, isWarning } from './changes/harm'
export { type DraftFault, faultsOfDraft, withdrawnWarnings } from './notes/draft-faults'
export {
  bringsItsWords,
  type ChangePoint,
  changePoints,
  isBesideText,
  isIdle,
  judgedSoFar,
  type Point,
  pointsBelow,
  pointsHeld,
} from './notes/points'
export { settledTargets } from './notes/settled'
export { sinceRead } from './notes/since-read'

// How a change is quoted, and what proves it:

export { changedWords } from './notes/gone-words'
export {
  beginningOf,
  type ChangeInWords,
  changeInWords,
  changesInWords,
  quotable,
} from './reply/changes-in-words'
export { bySentence, type EditedSentence } from './reply/edited-sentences'
export { quotesBehind, quotesFor } from './reply/reply-quotes'
